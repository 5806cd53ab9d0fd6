// The band and the boxes of a selection, judged in the drawn frame.
#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>
#include <iostream>
#include <stdexcept>

#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/match/setup/seats/side-table.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "base/scoped-value.h"
#include "checks/frames/presented-frames.h"
#include "checks/hud/finished-structure.h"
#include "checks/hud/hud-check.h"
#include "checks/match-layers/match-layers-check.h"
#include "checks/match-units.h"
#include "checks/synthetic-clicks.h"
#include "formats/objects3d.h"
#include "present/model/model-renderer.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "ui/console/console.h"

namespace zq::app {
namespace {

using Corners = std::array<MapPoint, 4>;

constexpr i32 margin = 48;  // between the band and what it encloses, or the battlefield's edge

[[noreturn]] void fail_selection(const std::string& text) { throw std::runtime_error("selection check: " + text); }

std::string point_text(MapPoint at) { return std::to_string(at.x) + "," + std::to_string(at.y); }

// The order of the fields matters: check_boxes unpacks them by position.
struct OutlineCount {
  u64 matching = 0, judged = 0;
};

// Walks the closed outline corner by corner and compares the pixels with one colour. A side takes
// as many steps as its longer axis: from 0,0 to 4,2 it visits 0,0, 1,1, 2,1, 3,2 and 4,2. Both
// ends are included, so a corner counts for two sides, in both numbers alike.
OutlineCount count_outline(const FramePicture& picture, const Corners& corners, const RgbColour& colour,
                           const Area& left_out) {
  OutlineCount count;
  for (std::size_t side = 0; side < corners.size(); ++side) {
    const MapPoint from = corners[side], to = corners[(side + 1) % corners.size()];
    const i32 steps = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y));
    for (i32 step = 0; step <= steps; ++step) {
      // A side of no length is one pixel, and must not divide by zero.
      const f64 part = steps ? static_cast<f64>(step) / steps : 0;
      const i32 x = from.x + static_cast<i32>(std::lround(part * (to.x - from.x)));
      const i32 y = from.y + static_cast<i32>(std::lround(part * (to.y - from.y)));
      // Left out of both numbers, so a covered pixel is neither a hit nor a miss.
      if (left_out.contains(x, y)) continue;
      ++count.judged;
      // A pixel beyond the picture is judged and counts as a miss; the test on the left keeps
      // colour_at from reading it.
      count.matching += whole_area(picture).contains(x, y) && colour_at(picture, x, y) == colour;
    }
  }
  return count;
}

// One of the player's units, with a walker on either side.
std::vector<u16> gather_units(Runtime& runtime) {
  // Unit number 0 stands for none.
  std::vector<u16> units{first_local_unit(runtime)};
  if (units[0] == 0) throw std::runtime_error("selection check found no local unit");
  const u16 walker =
      type_named(runtime, match_side_prefix(runtime.match.get(), side_table(runtime)) == "cor" ? "CORAK" : "ARMPW");
  if (walker == 0) throw std::runtime_error("selection check lacks the side's walker");
  const Unit& middle = runtime.match->world.units[units[0]];
  for (const i32 aside : {-40, 40}) {
    // Positions hold the fraction in their low 16 bits. The shift drops it before the offset is
    // added: x of 100.5 with -40 gives 60. The mask drops it from z.
    const auto* slot = spawn_finished_unit(runtime, walker, ((middle.x >> 16) + aside) << 16, middle.z & ~0xFFFF);
    if (!slot) throw std::runtime_error("selection check could not add a walker");
    units.push_back(slot->index);
  }
  return units;
}

// From above the units and left of them, to the far corner of the map that shows.
DragCorners band_around(Runtime& runtime, std::span<const u16> units) {
  const Area field = battlefield_area(runtime);
  // Starts at the far corner of the battlefield, so that a unit inside it pulls the point up and
  // left.
  MapPoint press{field.x + field.width, field.y + field.height};
  for (const u16 unit : units) {
    const auto at = unit_on_canvas(runtime, unit);
    press = {std::min(press.x, at.x), std::min(press.y, at.y)};
  }
  const MapPoint camera = view_camera(runtime);
  const MapSize map = shown_map_size(runtime);
  // The press stays a margin inside the battlefield: with field.x 128, a leftmost unit at 300
  // gives 252, but one at 150 gives 176 instead of 102. The far corner stops at the end of the map
  // if that comes first: with the camera at 0, a map 1000 wide in a field of 1280 ends at 1000 -
  // 48 = 952 from field.x.
  return {{std::max(press.x - margin, field.x + margin), std::max(press.y - margin, field.y + margin)},
          {field.x + std::min(map.width - camera.x, field.width) - margin,
           field.y + std::min(map.height - camera.y, field.height) - margin}};
}

// Answers how many of its pixels were looked at.
u64 check_band(Runtime& runtime, const FramePicture& picture, const DragCorners& dragged) {
  const auto [first, last] = match_drag_corners(runtime);
  // The game's corners may lie up to two pixels from those sent on either axis. From here on the
  // game's own corners are used, since the pixels are judged exactly.
  const auto near = [](MapPoint a, MapPoint b) { return std::abs(a.x - b.x) <= 2 && std::abs(a.y - b.y) <= 2; };
  if (!near(first, dragged.first) || !near(last, dragged.last))
    fail_selection("the drag box runs " + point_text(first) + " to " + point_text(last) +
                   ", not from the press to the pointer");
  u64 judged = 0, wrong = 0;
  // Two outlines, one inside the other: the outer in the plain colour, the inner in the dark one.
  // An outer box from 100 to 300 has its inner one from 101 to 299.
  for (const i32 inset : {0, 1}) {
    const i32 left = std::min(first.x, last.x) + inset, right = std::max(first.x, last.x) - inset;
    const i32 top = std::min(first.y, last.y) + inset, bottom = std::max(first.y, last.y) - inset;
    const OutlineCount count =
        count_outline(picture, {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}},
                      ui_colour_rgb(runtime, inset ? hud_colour::dark : hud_colour::plain), pointer_square(runtime));
    judged += count.judged;
    wrong += count.judged - count.matching;
  }
  // Unlike the unit boxes, the band has to match in every judged pixel. With nothing judged there
  // would be nothing wrong either, so that fails too.
  if (judged == 0 || wrong != 0)
    fail_selection(std::to_string(wrong) + " of " + std::to_string(judged) +
                   " drag box pixels are not UI colours 15 and 0");
  return judged;
}

// The lower face of its model's bounds, on the canvas.
Corners box_of(Runtime& runtime, const Unit& unit, const formats::objects3d::Object& body) {
  // Takes the bounds of the one object it is given; check_boxes passes the first object of the
  // model.
  const auto [x0, y0, z0, x1, y1, z1] = formats::objects3d::object_bounds(body);
  const auto view = live_viewport(runtime, view_camera(runtime));
  const auto corner = [&](i32 x, i32 z) {
    const auto turned = sim::model_runtime::rotate_vector({x, y0, z}, present::model::rotation_of(unit));
    // The turned z is subtracted, as the model's z axis runs against that of the map.
    const auto at = project_match_point(view, {unit.x + turned.x, unit.y + turned.y, unit.z - turned.z});
    return MapPoint{at.x, at.y};
  };
  // In order around the face, because count_outline joins neighbours; another order would trace
  // the diagonals.
  return {corner(x0, z0), corner(x1, z0), corner(x1, z1), corner(x0, z1)};
}

// Answers how many units were looked at. A box must show in `selected` far more than in the other two.
std::size_t check_boxes(Runtime& runtime, const FramePicture& selected, const FramePicture& switched_off,
                        const FramePicture& unselected) {
  std::size_t measured = 0;
  for (const u16 number : selected_local_ids(runtime)) {
    const auto at = unit_on_canvas(runtime, number);
    const auto* instance = runtime.match->instance(number);
    // A unit that is skipped here is missing from the answer, which the caller compares with the
    // number it expects.
    if (!instance || !battlefield_area(runtime).contains(at.x, at.y)) continue;
    const Corners box = box_of(runtime, runtime.match->world.units[number], instance->model.model->objects.front());
    const auto count = [&](const FramePicture& picture) {
      return count_outline(picture, box, ui_colour_rgb(runtime, hud_colour::good), pointer_square(runtime));
    };
    const auto [shown, judged] = count(selected);
    const u64 off = count(switched_off).matching, before = count(unselected).matching;
    // A quarter of the outline is enough, but it must be at least twice what the other pictures
    // show by chance. Of 200 judged pixels 50 must match; with 60 matching, the others may have 30
    // at most.
    if (judged == 0 || shown * 4 < judged || shown < 2 * off || shown < 2 * before) {
      fail_selection("unit " + std::to_string(number) + " shows " + std::to_string(shown) + " of " +
                     std::to_string(judged) + " selection box pixels (" + std::to_string(off) + " with SelBoxes off, " +
                     std::to_string(before) + " unselected)");
    }
    ++measured;
  }
  return measured;
}

FramePicture without_boxes(World& world, const DrawMatch& draw) {
  // The picture is drawn before the option is put back, as the guard lives until the return value
  // is made.
  const base::ScopedValue options{world.game_options,
                                  static_cast<u16>(world.game_options & ~game_option::selection_boxes)};
  return draw();
}

void select_by_band(Runtime& runtime, const DrawMatch& draw, std::span<const u16> units) {
  World& world = runtime.match->world;
  // Drawn before the press, while nothing is selected, as the baseline for the boxes.
  const FramePicture unselected = draw();
  const DragCorners band = band_around(runtime, units);
  // The pointer moves to the start of the band first, so that it is already there when the button
  // goes down.
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, band.first);
  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, band.first, SDL_BUTTON_LEFT);
  if (!pointer_state(runtime).left.active)
    fail_selection("a press on the battlefield at " + point_text(band.first) + " started no drag box");
  send_check_pointer(runtime, SDL_EVENT_MOUSE_MOTION, band.last, SDL_BUTTON_LEFT);
  const FramePicture dragging = draw();
  // Saved before it is judged, so that a failing band can be looked at.
  write_ppm(report_folder / "native-match-drag-box.ppm", dragging);
  const u64 band_pixels = check_band(runtime, dragging, band);

  send_check_pointer(runtime, SDL_EVENT_MOUSE_BUTTON_UP, band.last, SDL_BUTTON_LEFT);
  if (pointer_state(runtime).left.active) fail_selection("the release kept the drag box");
  for (const u16 unit : units) {
    if (!(world.units[unit].state_flags & unit_state::selected))
      fail_selection("the drag box left unit " + std::to_string(unit) + " unselected");
  }
  const FramePicture selected = draw();
  write_ppm(report_folder / "native-match-selection-boxes.ppm", selected);
  // The units are still selected while the extra frame is drawn, so it differs from `selected` in
  // the option.
  const std::size_t boxes = check_boxes(runtime, selected, without_boxes(world, draw), unselected);
  // The band may catch other units of the player, so more boxes than units are allowed. Fewer mean
  // that some were skipped.
  if (boxes < units.size()) fail_selection("fewer boxes than selected units were checked");
  std::cout << "selection check: drag box " << band_pixels << " pixels from " << point_text(band.first) << " to "
            << point_text(band.last) << ", " << boxes << " selection boxes" << std::endl;
}

}  // namespace

void check_selection_visuals(Runtime& runtime, const DrawMatch& draw) {
  const FlatDrawing flat{runtime};
  // The walkers are added first and stay in the match. The player's selection is noted before it
  // is cleared below.
  const std::vector<u16> units = gather_units(runtime), selection = selected_local_ids(runtime);
  const f32 pointer_x = runtime.state.pointer_x, pointer_y = runtime.state.pointer_y;
  const MatchCamera camera = match_camera(runtime);
  // Takes the current command away and leaves an empty state, so that the press starts a drag box
  // instead of carrying out an armed order.
  const CommandState command = std::exchange(command_state(runtime), {});
  set_check_zoom(runtime, 1);
  clear_local_selection(runtime);
  adopt_selected_units(runtime);
  // The walkers stand 40 to either side of this unit, so centring on it brings the three into view
  // together.
  center_camera_on_unit(runtime, units[0]);

  select_by_band(runtime, draw, units);

  // Puts back the selection in the same order as above: clear what the band selected, set the
  // flags of the noted units, then let the game adopt them. Without the clearing, the walkers
  // would stay selected.
  clear_local_selection(runtime);
  for (const u16 unit : selection) runtime.match->world.units[unit].state_flags |= unit_state::selected;
  adopt_selected_units(runtime);
  command_state(runtime) = command;
  match_camera(runtime) = camera;
  move_check_pointer(runtime, pointer_x, pointer_y);
}

}  // namespace zq::app
