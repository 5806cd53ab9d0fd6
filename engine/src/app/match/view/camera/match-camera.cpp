/*
 * Keeps the view of a match as a whole map position, a fraction of a map pixel and a zoom.
 * Scrolling, zooming and centring write `position`, which may lie beyond the map; what is shown is
 * read through `view_camera`, which clamps it. `step_match_zoom` eases `zoom` towards
 * `target_zoom` and, while an anchor is active, derives the position from that anchor again.
 * Anchor and tracking would pull against each other, so beginning one ends the other.
 * `bind_match_view` hands the result to the match's records.
 */
#include "app/match/view/camera/match-camera.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/frame-painter.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/view/camera/world-scaling.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/outside/director/mode.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/next-game.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "view/selection.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// A zoom of zero or less counts as 1, so that the divisions by it stay finite.
f32 divisor(f32 zoom) { return zoom > 0 ? zoom : 1; }

World* world_of(Runtime& runtime) { return runtime.match ? runtime.match->state.world.get() : nullptr; }

// The last corner at which the view still ends with the map: 1000 shown and 640 visible pixels
// give 360. A map smaller than the view gives 0, which keeps the bounds of the clamps in order.
MapPoint last_camera(Runtime& runtime) {
  const MapSize shown = shown_map_size(runtime), visible = visible_map_size(runtime);
  return {std::max(0, shown.width - visible.width), std::max(0, shown.height - visible.height)};
}

// `step_match_zoom` calls this because a new zoom changes the visible size, and with it the corner
// that has the unit in the middle.
void keep_tracked_unit_in_view(Runtime& runtime) {
  const MatchCamera& camera = match_camera(runtime);
  if (camera.tracking && match_unit_present(runtime, camera.tracked_unit)) {
    center_camera_on_unit(runtime, camera.tracked_unit);
  }
}

// A rounded map pixel lies up to half a pixel to either side of the exact place, and a view offset
// adds 0 to 1, hence -0.5 to 1.5.
f64 anchor_fraction(f64 value) { return std::clamp(value, -0.5, 1.5); }

}  // namespace

MatchCamera& match_camera(Runtime& runtime) { return runtime.camera.make(); }

MapPoint battlefield_corner(const ui::display_layout::MatchLayout& layout) {
  return {layout.side_width, layout.top_bar_height};
}

MapSize battlefield_size(const ui::display_layout::MatchLayout& layout) {
  return {layout.canvas_width - layout.side_width,
          layout.canvas_height - layout.top_bar_height - layout.bottom_bar_height};
}

// Map pixels that fit in the battlefield: 1280 canvas pixels at zoom 2 show 640. The floor of 1
// holds even when the bars leave no room.
MapSize visible_map_size(Runtime& runtime) {
  const f64 zoom = divisor(match_camera(runtime).zoom);
  const MapSize size = battlefield_size(runtime.layout);
  return {std::max(1, static_cast<i32>(std::lround(size.width / zoom))),
          std::max(1, static_cast<i32>(std::lround(size.height / zoom)))};
}

// The world's own scroll size goes before the terrain's, but only if both sides of it are set.
// Without a world or terrain the size is empty, which leaves 0, 0 as the only clamped camera.
MapSize shown_map_size(Runtime& runtime) {
  const World* world = world_of(runtime);
  if (!world) return {};
  if (director_mode(runtime)) return {world->map_width, world->map_height};  // a film's views reach its edges
  if (world->scroll_width > 0 && world->scroll_height > 0) return {world->scroll_width, world->scroll_height};
  // The last columns and rows of a map have no ground of their own.
  const auto& terrain = selected_map(runtime).terrain;
  if (!terrain) return {};
  return {std::max(0, static_cast<i32>(terrain->width) * plot_size - 32),
          std::max(0, static_cast<i32>(terrain->height) * plot_size - 128)};
}

// Zoomed out fully, the card painter shows six map pixels to a canvas pixel, the others two. The
// value can thus change with the painter, which `step_match_zoom` allows for.
f32 least_match_zoom(Runtime& runtime) { return flat_painter(runtime) == FramePainter::card ? 0.16666667f : 0.5f; }

// Only the returned copy is clamped; `position` keeps its stray value, which `keep_camera_centre`
// relies on.
MapPoint view_camera(Runtime& runtime) {
  const MapPoint position = match_camera(runtime).position;
  if (!runtime.match || director_mode(runtime)) return position;
  const MapPoint last = last_camera(runtime);
  return {std::clamp(position.x, 0, last.x), std::clamp(position.y, 0, last.y)};
}

FinePoint most_view_offsets(Runtime& runtime, MapPoint camera) {
  if (!runtime.match) return {};
  const MapPoint last = last_camera(runtime);
  return {most_view_offset(camera.x, last.x), most_view_offset(camera.y, last.y)};
}

// The stored part counts only for the corner it was made for. Once the camera has gone elsewhere
// it reads as zero, so that an old fraction can't shift the new place.
FinePoint view_offset(Runtime& runtime) {
  const ViewOffset& offset = match_camera(runtime).offset;
  const bool current = offset.valid && runtime.state.screen == Screen::match && offset.camera == view_camera(runtime);
  return current ? offset.part : FinePoint{};
}

// Invalidating the offset also makes `scroll_match_view` and `apply_zoom_anchor` skip their work
// on fractions, so the view then moves by whole map pixels.
FinePoint settle_view_offset(Runtime& runtime, MapPoint camera, bool keep) {
  ViewOffset& offset = match_camera(runtime).offset;
  if (!keep) {
    offset = {};
    return {};
  }
  // A part left from another corner is dropped first; one of this corner is still clamped, since
  // its limit may have shrunk.
  if (!offset.valid || offset.camera != camera) offset.part = {};
  const FinePoint most = most_view_offsets(runtime, camera);
  offset.valid = true;
  offset.camera = camera;
  offset.part = {std::clamp(offset.part.x, 0.0, most.x), std::clamp(offset.part.y, 0.0, most.y)};
  return offset.part;
}

present::world_renderer::BattlefieldViewport live_viewport(Runtime& runtime, MapPoint camera) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  // A negative size would wrap to a huge one as u32, hence the floor of 0.
  return {camera.x,
          camera.y,
          corner.x,
          corner.y,
          static_cast<u32>(std::max(0, size.width)),
          static_cast<u32>(std::max(0, size.height)),
          static_cast<u32>(runtime.layout.canvas_width),
          static_cast<u32>(runtime.layout.canvas_height),
          match_camera(runtime).zoom};
}

// Puts the corner on a whole map pixel. An active zoom anchor outlives this call, and the next
// zoom step would set the position from it again, so a caller that means to stay must end it.
void set_camera(Runtime& runtime, MapPoint camera) {
  if (director_mode(runtime)) return;
  match_camera(runtime).position = camera;
  match_camera(runtime).offset.part = {};
}

void scroll_match_view(Runtime& runtime, i32 dx, i32 dy, f64 distance) {
  if (director_mode(runtime)) return;
  MatchCamera& camera = match_camera(runtime);
  const MapPoint before = view_camera(runtime);
  const FinePoint offset = view_offset(runtime);
  // Canvas pixels become map pixels, and what is less than a whole one waits for the next call. At
  // zoom 2 a distance of 3 is 1.5; with a remainder of 0.75 that makes 2.25, so the view moves by
  // 2 and keeps 0.25. Both axes share the remainder.
  const f64 way = distance / divisor(camera.zoom), fraction = camera.scroll_remainder;
  const f64 whole = std::floor(fraction + way);
  camera.scroll_remainder = fraction + way - whole;
  const auto sign = [](i32 value) { return value > 0 ? 1 : value < 0 ? -1 : 0; };
  // Only a scroll of a whole map pixel frees the view from its unit and its zoom anchor; less than
  // that just adds to the remainder.
  if (whole != 0) {
    stop_match_tracking(runtime);
    camera.anchor.active = false;
    // From what is on the screen: what was scrolled or zoomed past the map's edge needs no way back.
    camera.position = {before.x + sign(dx) * static_cast<i32>(whole), before.y + sign(dy) * static_cast<i32>(whole)};
    runtime.state.view_moved = true;
  }
  // An anchor that is still active works out the fraction itself in `apply_zoom_anchor`.
  if (!camera.offset.valid || camera.anchor.active || !runtime.match) return;
  const MapPoint after = view_camera(runtime);
  const FinePoint most = most_view_offsets(runtime, after);
  // The steps passed on are those really shown, not `whole`: 2 pixels before the edge, a scroll by
  // 5 gives `after.x - before.x` = 2.
  const FinePoint next{scrolled_view_offset(offset.x, way * sign(dx), fraction, after.x - before.x, most.x),
                       scrolled_view_offset(offset.y, way * sign(dy), fraction, after.y - before.y, most.y)};
  if (after != before || next.x != offset.x || next.y != offset.y) runtime.state.view_moved = true;
  camera.offset.camera = after;
  camera.offset.part = next;
}

// Takes a place in map pixels with fractions: 100.25 puts the corner at 100 and leaves the rest to
// the offset. The clamp comes before the split, so that neither part can point beyond the last
// corner.
void place_match_view(Runtime& runtime, f64 x, f64 y) {
  if (director_mode(runtime)) return;
  MatchCamera& camera = match_camera(runtime);
  const MapPoint last = last_camera(runtime);
  x = std::clamp(x, 0.0, static_cast<f64>(last.x));
  y = std::clamp(y, 0.0, static_cast<f64>(last.y));
  camera.position = {static_cast<i32>(std::floor(x)), static_cast<i32>(std::floor(y))};
  const FinePoint most = most_view_offsets(runtime, camera.position);
  camera.offset = {true,
                   camera.position,
                   {view_offset_at(x, camera.position.x, most.x), view_offset_at(y, camera.position.y, most.y)}};
  runtime.state.view_moved = true;
}

// Index 0 stands for no unit. The tests run in this order so that the unit is read only with a
// world and an index in range; a remembered unit may have died since.
bool match_unit_present(Runtime& runtime, u16 unit) {
  const World* world = world_of(runtime);
  return world && unit != 0 && unit < world->unit_count && lives(world->units[unit]);
}

// Places are 16.16 fixed point, so `>> 16` gives whole map pixels and `>> 17` half of them. On the
// flat battlefield a place at z 500 and height 40 is drawn at 500 - 20 = 480, and that row goes to
// the middle.
void center_camera_on(Runtime& runtime, const FixedVec3& place) {
  const MapSize visible = visible_map_size(runtime);
  const i32 up = frame_painter(runtime) == FramePainter::metal_view ? 0 : place.y >> 17;  // on the flat battlefield
  set_camera(runtime, {(place.x >> 16) - visible.width / 2, (place.z >> 16) - up - visible.height / 2});
}

void center_camera_on_unit(Runtime& runtime, u16 index) {
  if (!match_unit_present(runtime, index)) return;
  const Unit& unit = world_of(runtime)->units[index];
  // The height is passed as 0, so a unit that rises or sinks doesn't move the view up or down.
  center_camera_on(runtime, {unit.x, 0, unit.z});
}

void keep_camera_centre(Runtime& runtime, MapSize before) {
  MatchCamera& camera = match_camera(runtime);
  // A zoom ends here. Going on, it would keep to the map, and a screen that turns back would show another place.
  if (std::exchange(camera.anchor.active, false)) camera.zoom = camera.target_zoom;
  const MapSize shown = visible_map_size(runtime);
  // The corner is taken unclamped so that opposite changes cancel out: from 640 to 800 visible
  // pixels it goes 80 to the left, and back again 80 to the right.
  const MapPoint corner = camera.position;
  set_camera(runtime, {corner.x + before.width / 2 - shown.width / 2, corner.y + before.height / 2 - shown.height / 2});
}

void bind_view(WorldView& view, MapPoint corner, MapSize visible) {
  view.camera_x = corner.x;
  view.camera_z = corner.y;
  // The game's own screen: the battlefield begins at (128, 32) and is as large as what it shows of the map.
  const i32 rectangle[] = {128, 32, visible.width + 127, visible.height + 31};
  // The right and bottom edges are inclusive: 640 by 480 visible pixels end at 767 and 511.
  std::copy(std::begin(rectangle), std::end(rectangle), view.view_rect);
  CameraView& camera = view.camera;
  camera.width = visible.width;
  camera.height = visible.height;
  camera.columns = visible.width / plot_size;
  camera.rows = visible.height / plot_size;
}

void bind_match_view(Runtime& runtime) {
  if (director_mode(runtime)) return bind_director_view(runtime);
  if (runtime.match) bind_view(*runtime.view, view_camera(runtime), visible_map_size(runtime));
}

// Remembers which map pixel lies under the point, and where within that pixel. With the corner at
// 300 and zoom 2, point 101 lies at 300 + 50.5 = 350.5: pixel 350, fraction 0.5. The corner used
// is the clamped one, because that is what the player sees.
void anchor_match_zoom(Runtime& runtime, MapPoint at) {
  MatchCamera& camera = match_camera(runtime);
  const MapPoint corner = battlefield_corner(runtime.layout), shown = view_camera(runtime);
  const auto pixel = screen_to_map_pixel(live_viewport(runtime, shown), {at.x, at.y});
  // With no map pixel under the point, the earlier anchor stays as it was.
  if (!pixel) return;
  const f64 zoom = divisor(camera.zoom);
  const FinePoint offset = view_offset(runtime);
  const MapPoint point{at.x - corner.x, at.y - corner.y}, map{static_cast<i32>(pixel->x), static_cast<i32>(pixel->y)};
  camera.anchor = {true,
                   map,
                   point,
                   {anchor_fraction(point.x / zoom + shown.x + offset.x - map.x),
                    anchor_fraction(point.y / zoom + shown.y + offset.y - map.y)}};
}

void apply_zoom_anchor(Runtime& runtime) {
  MatchCamera& camera = match_camera(runtime);
  const ZoomAnchor& anchor = camera.anchor;
  if (!anchor.active || director_mode(runtime)) return;
  const f64 zoom = divisor(camera.zoom);
  // Solves for the corner that puts the anchored pixel back under its point. For pixel 350 and
  // point 101, zoom 4 gives 350 - 25.25 = 324.75, rounded to 325.
  camera.position = {static_cast<i32>(std::llround(anchor.map.x - anchor.screen.x / zoom)),
                     static_cast<i32>(std::llround(anchor.map.y - anchor.screen.y / zoom))};
  camera.position = view_camera(runtime);  // from where a window that changes its size finds the middle
  if (!camera.offset.valid || !runtime.match) return;
  const MapPoint shown = camera.offset.camera = view_camera(runtime);
  const FinePoint most = most_view_offsets(runtime, shown);
  // The same sum with the fraction gives the exact corner, here 350.5 - 25.25 = 325.25, and the
  // offset makes up for what rounding took.
  camera.offset.part = {view_offset_at(anchor.map.x + anchor.fraction.x - anchor.screen.x / zoom, shown.x, most.x),
                        view_offset_at(anchor.map.y + anchor.fraction.y - anchor.screen.y / zoom, shown.y, most.y)};
}

// A power of 0 returns before anything is touched, so an idle wheel ends neither tracking nor a
// zoom under way. So does a point outside the battlefield.
void handle_match_zoom(Runtime& runtime, f32 power, f32 x, f32 y) {
  if (power == 0 || !runtime.match || director_mode(runtime)) return;
  MatchCamera& camera = match_camera(runtime);
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  const MapPoint point{static_cast<i32>(x) - corner.x, static_cast<i32>(y) - corner.y};
  if (point.x < 0 || point.y < 0 || point.x >= size.width || point.y >= size.height) return;

  // Anchored before the zoom begins to change, since the point's place on the map is worked out
  // with the current zoom.
  anchor_match_zoom(runtime, {static_cast<i32>(x), static_cast<i32>(y)});
  // Multiplies the target, not the eased zoom, so quick steps add up: a power of 2 takes a target
  // of 1 to 1.3225, and -1 to about 0.87.
  camera.target_zoom =
      std::clamp(camera.target_zoom * std::pow(1.15f, power), least_match_zoom(runtime), MatchCamera::greatest_zoom);
  stop_match_tracking(runtime);
}

void step_match_zoom(Runtime& runtime) {
  hold_path_credit(runtime);
  if (director_mode(runtime)) return;
  MatchCamera& camera = match_camera(runtime);
  const f32 least = least_match_zoom(runtime);
  // Another painter may have raised the least zoom, say from a sixth to a half. Target and
  // starting point are then lifted to it at once, without easing from a scale that is no longer
  // allowed.
  camera.target_zoom = std::max(camera.target_zoom, least);
  const bool was_allowed = camera.zoom >= least;
  const f32 current = std::max(camera.zoom, least);
  if (!was_allowed) runtime.state.view_moved = true;

  const u64 now = frame_clock(runtime).frame_time;
  // A clock that stands before the last step counts as a first step too; the unsigned difference
  // would wrap.
  const bool first = !camera.last_zoom_step || now < *camera.last_zoom_step;
  // The share of the way left shrinks by exp(-12 t), so the pace doesn't depend on the frame rate:
  // 10 ms cover about 11% of it. At most 50 ms count, so that a long frame doesn't finish the zoom
  // in one jump.
  const f64 exponent =
      first ? -0.10000001f : -12 * std::min(static_cast<f64>(now - *camera.last_zoom_step) / 1e9, 0.05);
  camera.last_zoom_step = now;

  // Easing alone would come ever nearer without arriving, so a tiny rest is skipped. The anchor is
  // applied once more at the final zoom before it is let go.
  if (std::abs(current - camera.target_zoom) < 0.0001f) {
    camera.zoom = camera.target_zoom;
    if (camera.anchor.active) {
      apply_zoom_anchor(runtime);
      camera.anchor.active = false;
      runtime.state.view_moved = true;
    }
    // Centres only if this step changed the zoom; otherwise the frames at rest would each set the
    // camera anew.
    if (!was_allowed || current != camera.target_zoom) keep_tracked_unit_in_view(runtime);
    return;
  }
  camera.zoom = static_cast<f32>(current + (camera.target_zoom - current) * (1 - std::exp(exponent)));
  // Both calls divide by the zoom and so must come after it is set.
  apply_zoom_anchor(runtime);
  keep_tracked_unit_in_view(runtime);
  runtime.state.view_moved = true;
}

void zoom_about_centre(Runtime& runtime, f32 zoom) {
  if (!runtime.match || director_mode(runtime)) return;
  MatchCamera& camera = match_camera(runtime);
  const f32 target = std::clamp(zoom, least_match_zoom(runtime), MatchCamera::greatest_zoom);
  // A tracked unit is the better centre: `step_match_zoom` keeps it in the middle at each step, so
  // no anchor is needed and tracking goes on.
  if (camera.tracking && match_unit_present(runtime, camera.tracked_unit)) {
    camera.anchor.active = false;
    camera.target_zoom = target;
    return;
  }
  const MapSize size = battlefield_size(runtime.layout);
  const MapPoint centre{size.width / 2, size.height / 2};
  const f64 x = centre.x / static_cast<f64>(divisor(camera.zoom)),
            y = centre.y / static_cast<f64>(divisor(camera.zoom));
  const MapPoint shown = view_camera(runtime);
  // Rounds to the nearest pixel, so the fraction can be negative: 260.5 gives pixel 261 and
  // fraction -0.5.
  const MapPoint map{static_cast<i32>(std::llround(shown.x + x)), static_cast<i32>(std::llround(shown.y + y))};
  const FinePoint offset = view_offset(runtime);
  camera.anchor = {true,
                   map,
                   centre,
                   {anchor_fraction(x + shown.x + offset.x - map.x), anchor_fraction(y + shown.y + offset.y - map.y)}};
  camera.target_zoom = target;
  stop_match_tracking(runtime);
}

// Clears the world's record along with the camera's. With only the latter cleared,
// `follow_match_camera_unit` would find a followed unit and begin tracking again.
void stop_match_tracking(Runtime& runtime) {
  MatchCamera& camera = match_camera(runtime);
  camera.tracking = false;
  camera.tracked_unit = 0;
  if (World* world = world_of(runtime)) world->followed_unit = no_unit;
}

void begin_match_tracking(Runtime& runtime, u16 unit) {
  World* world = world_of(runtime);
  if (!world) return;
  MatchCamera& camera = match_camera(runtime);
  camera.tracking = true;
  camera.tracked_unit = unit;
  // The anchor would pull the view from the unit at the next zoom step. The zoom itself still runs
  // on to its target.
  camera.anchor.active = false;
  world->followed_unit = {unit};
  center_camera_on_unit(runtime, unit);
  runtime.state.status_text = "Track " + unit_info_name(runtime, unit);
}

// The world's `followed_unit` leads and the camera adopts it. While both name the same unit
// nothing happens, so the status text isn't written again.
void follow_match_camera_unit(Runtime& runtime) {
  const World* world = world_of(runtime);
  if (!world) return;
  MatchCamera& camera = match_camera(runtime);
  if (!world->followed_unit) {
    if (camera.tracking) stop_match_tracking(runtime);
    return;
  }
  const u16 unit = world->followed_unit.index;
  if (!camera.tracking || camera.tracked_unit != unit) begin_match_tracking(runtime, unit);
}

// The selection code picks the next unit and writes it to the world. If none is left to follow,
// tracking ends, and the text appears only if there was any.
void cycle_match_tracking(Runtime& runtime, bool backward) {
  World* world = world_of(runtime);
  if (!world) return;
  sim::selection::follow_next_selected(*world, backward);
  if (world->followed_unit) {
    begin_match_tracking(runtime, world->followed_unit.index);
  } else if (match_camera(runtime).tracking) {
    stop_match_tracking(runtime);
    runtime.state.status_text = "Free cam";
  }
}

}  // namespace zq::app
