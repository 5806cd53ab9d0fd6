// Where on the screen the checks of fingers and gamepads find units, open ground, buttons and building sites.
#include <algorithm>
#include <numbers>

#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/made-input.h"
#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/hud/overlay-area.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "base/measures.h"
#include "base/scoped-value.h"
#include "checks/controls/controls-run.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app::controls_check {
namespace {

// Outwards from `centre`, on circles `spacing` apart.
std::optional<FramePoint> first_around(FramePoint centre, f32 spacing, i32 rings, const auto& wanted) {
  // Ring 0 is the centre alone, and ring n has 4n + 8 points at n times the spacing: 12 on the
  // first, 16 on the second. The last ring is rings - 1, so 24 rings 8 apart reach 184. The
  // nearest ring with a match wins, and within a ring the smallest angle.
  for (i32 ring = 0; ring < rings; ++ring) {
    const i32 count = ring == 0 ? 1 : 4 * ring + 8;
    for (i32 i = 0; i < count; ++i) {
      const f32 angle = 2 * std::numbers::pi_v<f32> * static_cast<f32>(i) / static_cast<f32>(count);
      const FramePoint way = FramePoint{std::cos(angle), std::sin(angle)} * (spacing * static_cast<f32>(ring));
      // In the middle of a pixel, which stays the same on its way through the window's coordinates.
      const FramePoint point = frame_point(floored(centre + way)) + FramePoint{0.5f, 0.5f};
      if (wanted(point)) return point;
    }
  }
  return {};
}

}  // namespace

std::string rect_text(const Rect& rect) {
  return std::to_string(rect.x) + "," + std::to_string(rect.y) + " " + std::to_string(rect.width) + "x" +
         std::to_string(rect.height);
}

FramePoint centre_of(const Rect& rect) {
  // Doubles before halving, so that odd sizes keep their half pixel: x 10 and width 5 give 25 *
  // 0.5 = 12.5.
  return frame_point({2 * rect.x + rect.width, 2 * rect.y + rect.height}) * 0.5f;
}
bool near(FramePoint a, FramePoint b, f32 slack) {
  return std::abs(a.x - b.x) <= slack && std::abs(a.y - b.y) <= slack;
}

// The place is to end up in the middle, so half the visible size is taken off: 1000 with 640 in
// view sets 680. The camera is then set again from what the view reports, and the match is drawn
// at once without a frame passing.
void ControlsRun::look_at(MapPoint place) const {
  const MapSize visible = visible_map_size(runtime);
  set_camera(runtime, {place.x - visible.width / 2, place.y - visible.height / 2});
  set_camera(runtime, view_camera(runtime));
  render_match_surface(runtime);
}

void ControlsRun::look_at_units(std::initializer_list<u16> units) const {
  // Averages the positions in whole map units, with the world's z as the map's y. The list must
  // not be empty, as its size is the divisor.
  MapPoint sum;
  for (const u16 unit : units) {
    sum = {sum.x + (match().world.units[unit].x >> 16), sum.y + (match().world.units[unit].z >> 16)};
  }
  look_at({sum.x / static_cast<i32>(units.size()), sum.y / static_cast<i32>(units.size())});
}

void ControlsRun::centre_on_map() {
  look_at({match().world.width_cells * 8, match().world.height_cells * 8});
  step();
}

void ControlsRun::begin_with(u16 unit) {
  select_alone(unit);
  look_at_units({unit});
  step();
}

u16 ControlsRun::begin_paused_with_trooper() {
  // Set before begin_with(), whose frame then already runs under the pause.
  paused() = true;
  begin_with(troopers[0]);
  return troopers[0];
}

void ControlsRun::set_zoom(f32 zoom) const {
  MatchCamera& view = match_camera(runtime);
  // Zoom and target are set together, so no difference is left for later frames to close.
  view.zoom = view.target_zoom = zoom;
  view.anchor.active = false;
}

FramePoint ControlsRun::unit_point(u16 unit) const {
  const MapPoint at = unit_click_point(runtime, unit);
  return frame_point({at.x, at.y});
}

FramePoint ControlsRun::overlay_centre() const { return centre_of(overlay_area(runtime)); }

// Moves the match pointer to the point and reads what it finds there, 0 being no unit. Though
// const, it leaves the pointer at the last point asked about, and so do the searches built on it.
u16 ControlsRun::unit_at(FramePoint point) const {
  touch_dispatch_access::move_pointer(runtime, point);
  return pointer_state(runtime).cursor_unit;
}

bool ControlsRun::clear_of_controls(FramePoint point) const {
  const TouchState& touch = touch_state(runtime);
  const bool written_over =
      touch_hud::contains(touch.frame.hint, floored(point)) || touch_hud::contains(touch.frame.banner, floored(point));
  return touch_dispatch_access::on_open_battlefield(runtime, point) && !written_over &&
         !(touch.frame_valid && hit(touch.frame, floored(point), trunc_i32(std::ceil(control_reach * density))));
}

bool ControlsRun::clear_ground(FramePoint point, bool roomy) const {
  // The controls are tested first, so the pointer is not moved onto a point that one of them
  // covers.
  if (!clear_of_controls(point) || unit_at(point) || !match_world_point(runtime, point.x, point.y)) return false;
  // Roomy ground must also be free of units at sample points on circles of 5, 10 and 15 window
  // points around it.
  return !roomy || !first_around(point, 5 * density, 4, [this](FramePoint at) { return unit_at(at) != 0; });
}

// Tries the given point itself first and then goes outwards to 184 window points, so the result
// may lie well away from where it was asked for.
FramePoint ControlsRun::open_ground(FramePoint around) const {
  const auto found = first_around(around, 8 * density, 24, [this](FramePoint at) { return clear_ground(at, true); });
  require(found.has_value(), std::string{"found no open ground clear of the "} +
                                 (subject_ == "pad" ? "pad HUD" : "controls") + " near a test point");
  return *found;
}

// The offset only says where the search starts, and open_ground() may settle on a point further
// on.
FramePoint ControlsRun::ground_beside(u16 unit, f32 dx, f32 dy) const {
  return open_ground(unit_point(unit) + FramePoint{dx, dy} * density);
}

FixedVec3 ControlsRun::ground_under(FramePoint point, const std::string& otherwise) const {
  const auto ground = match_world_point(runtime, point.x, point.y);
  require(ground.has_value(), otherwise);
  return *ground;
}

std::pair<FramePoint, FramePoint> ControlsRun::box_around(std::initializer_list<u16> units) const {
  // The extremes start inside out, so the first unit replaces both corners.
  FramePoint low{1e9f, 1e9f}, high{-1e9f, -1e9f};
  for (const u16 unit : units) {
    const FramePoint at = unit_point(unit);
    const f32 margin = 36 * density;
    low = {std::min(low.x, at.x - margin), std::min(low.y, at.y - margin)};
    high = {std::max(high.x, at.x + margin), std::max(high.y, at.y + margin)};
  }
  // Only the two corners have to be clear, since a drag starts at one and ends at the other.
  require(clear_ground(low, false) && clear_ground(high, false),
          std::string{"a box's corners around the units are not "} + (subject_ == "pad" ? "open" : "clear") +
              " battlefield");
  const Rect box{floored(low).x, floored(low).y, floored(high - low).x, floored(high - low).y};
  // 3D looks at the map aslant, where rows are closer together.
  const f32 room = frame_painter(runtime) == FramePainter::metal_view ? 40 : 54;
  for (const u16 other : {commander, troopers[0], troopers[1], troopers[2], lab}) {
    // Units that were asked for are passed over. Any other must lie outside the box even after it
    // is grown by the room, which is 80 pixels for 40 points at a density of 2.
    require(std::ranges::count(units, other) ||
                !touch_hud::contains(touch_hud::grown(box, trunc_i32(room * density)), floored(unit_point(other))),
            "a box around the units would take in another unit");
  }
  return {low, high};
}

std::optional<std::size_t> ControlsRun::gadget_named(std::string_view name) const {
  const auto& gadgets = hud_gadgets(runtime);
  // Entry 0 is left out of the search. Where several names end alike, the first one wins.
  for (std::size_t i = 1; i < gadgets.size(); ++i) {
    if (gadgets[i].common.name.ends_with(name)) return i;  // orders begin with the name of their side
  }
  return {};
}

FramePoint ControlsRun::gadget_point(std::size_t gadget) const {
  // The index isn't checked, so it must come from gadget_named() on the page that is still
  // showing.
  const auto& common = hud_gadgets(runtime)[gadget].common;
  return frame_point(source_to_canvas(runtime.layout, common.xpos + common.width / 2, common.ypos + common.height / 2));
}

std::optional<PendingBuildSite> ControlsRun::site_at(FramePoint point) const {
  return build_site_shown(runtime, point.x, point.y);
}

FramePoint ControlsRun::legal_site_point(std::optional<FramePoint> away_from) const {
  // Well inside its plot, so that a pointer that comes near enough means the same site.
  const auto firmly_legal = [this](FramePoint at) {
    // Both points, 2 pixels up-left and 2 down-right, must give the same legal site. A point near
    // a plot's border would give two different ones.
    const auto one = site_at(at - FramePoint{2, 2}), other = site_at(at + FramePoint{2, 2});
    return one && other && one->buildable && !one->kickout && same_place(one->position, other->position);
  };
  const FramePoint start = unit_point(commander);
  // The distance tests come first because they are cheap, while clear_ground() moves the pointer.
  // near() measures on each axis, so a square of 64 points around the commander is ruled out, and
  // with it the first rings, which reach 48 points at most.
  const auto found = first_around(start, 16 * density, 24, [&](FramePoint at) {
    return !near(at, start, 64 * density) && !(away_from && near(at, *away_from, 80 * density)) &&
           clear_ground(at, false) && firmly_legal(at);
  });
  require(found.has_value(), "found no legal building site in view");
  return *found;
}

FramePoint ControlsRun::refused_site_point() const {
  // Only the controls are checked here: clear_ground() would turn down the very points wanted, as
  // the lab stands on them. A point with no site at all does not count as refused.
  const auto found = first_around(unit_point(lab), 4 * density, 12, [this](FramePoint at) {
    const auto site = clear_of_controls(at) ? site_at(at) : std::nullopt;
    return site && !site->buildable;
  });
  require(found.has_value(), "found no refused building site on the Walker Lab");
  return *found;
}

bool ControlsRun::edge_scrolls() const {
  MatchCamera& view = match_camera(runtime);
  const base::ScopedValue attended{runtime.options.unattended, false};  // runs without a player never scroll
  const base::ScopedValue kept_view{view, view};
  u64& time = frame_clock(runtime).frame_time;
  const base::ScopedValue kept_time{time, time};
  const MapPoint before = view.position;
  // Calls the panning 21 times with the frame clock 50 ms further on each time, so one second lies
  // between the first call and the last. The pointer stays where the caller put it. The result is
  // worked out before the scoped values put back the camera, the time and the option.
  for (i32 frame = 0; frame <= 20; ++frame, time += 50 * ns_in_ms) pan_match_camera(runtime);
  return view.position != before;
}

// With no dialog open the name is empty and the focus is -1.
std::tuple<std::string, i32, bool> ControlsRun::menu_state() const {
  const auto* panel = ui::frontend_dialogs::dialog_top();
  return {panel ? panel->name : "", panel ? panel->focus : -1, match_menu_shown(runtime)};
}

present::world_renderer::Surface ControlsRun::picture() const {
  present::world_renderer::Surface frame;
  // The match is drawn afresh first, so the composed frame shows the current state and not that of
  // the last step().
  render_match_surface(runtime);
  compose_match_frame(runtime, frame);
  return frame;
}

// An error in drawing or writing becomes a note that report() prints, so a picture that can't be
// saved does not fail the case.
void ControlsRun::snapshot(const std::string& file) {
  try {
    write_ppm(file, match_frame_to_keep(runtime));
  } catch (const std::exception& error) {
    notes.push_back(file + ": " + error.what());
  }
}

}  // namespace zq::app::controls_check
