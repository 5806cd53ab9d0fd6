// The preview under the pointer: strokes on the terrain, and moves of the camera.
#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "editor/window/app.h"
#include "render/scene/ray-hits.h"

namespace kry::editor {
namespace {

using forms::Pointer;
using forms::PointerEvent;

// Turns pointer events over the preview into brush strokes and camera moves. App::pointed takes
// every event: during a job it keeps those of a stroke for later, otherwise follow starts,
// continues or ends a gesture. The flags in App tell which gesture is under way, and last_pointer
// is updated after an event is handled, so handlers can compare the two places. A stroke changes
// the document cell by cell, and its release ends the undo step and has the picture rebuilt.
constexpr float radians_a_pixel = 0.006f;

render::Vec2 screen_point(const App& app, int x, int y) {
  const forms::Rect rect = app.window.at(id::preview).rect;
  // From pixels to -1 to 1, with y pointing up: in a view 922 wide, x 0 gives -1, 461 gives 0 and
  // 922 gives 1.
  return {2.0f * x / std::max(rect.w, 1) - 1, 1 - 2.0f * y / std::max(rect.h, 1)};
}

std::optional<render::Vec3> ground_at(App& app, int x, int y) {
  const forms::Rect rect = app.window.at(id::preview).rect;
  if (rect.w <= 0 || rect.h <= 0) return std::nullopt;
  app.camera.aspect = app.preview.aspect();
  const render::Vec2 point = screen_point(app, x, y);
  // Picks on the last built picture, so ground raised during this stroke is still hit at its old
  // height.
  return render::pick_terrain(app.terrain_preview.terrain, app.camera, point.x, point.y);
}

void press_left(App& app, const PointerEvent& event) {
  app.orbiting = event.alt;
  // A typed draft goes into the document before the stroke, since show_texts at its end would
  // overwrite it.
  if (event.alt || !app.commit()) return;
  app.controller.begin_stroke();
  app.stroking = true;
  app.stroke_cell.reset();
  app.last_pointer = event;
  app.stroke(event.x, event.y);
}

std::pair<int, int> cell_of(const render::Vec3& ground) {
  return {static_cast<int>(std::lround(ground.x / cell_size)), static_cast<int>(std::lround(ground.z / cell_size))};
}

// The last cell on the pointer's way from a place on the map to one beside it.
std::optional<std::pair<int, int>> last_cell(App& app, int x, int y, int beside_x, int beside_y) {
  std::optional<std::pair<int, int>> last;
  // Halves the way until both ends are a pixel apart. With x 0 on the map, 8 beside it and the
  // edge after 5, it tries 4, 6 and 5 and returns the cell under 5.
  while (std::max(std::abs(beside_x - x), std::abs(beside_y - y)) > 1) {
    const int middle_x = (x + beside_x) / 2, middle_y = (y + beside_y) / 2;
    const auto ground = ground_at(app, middle_x, middle_y);
    if (ground) last = cell_of(*ground);
    std::tie(ground ? x : beside_x, ground ? y : beside_y) = std::pair{middle_x, middle_y};
  }
  return last;
}

// Where the pointer comes upon the map if its way begins and ends beside it, say across a corner.
std::optional<PointerEvent> first_on_map(App& app, int x, int y) {
  constexpr int pixels = 4;
  const int way_x = x - app.last_pointer.x, way_y = y - app.last_pointer.y;
  // A way of 40 pixels gives 10 steps and tries the nine places between its ends, which are known
  // to be beside the map. Ways under 8 pixels try none.
  const int steps = std::max(std::abs(way_x), std::abs(way_y)) / pixels;
  for (int i = 1; i < steps; ++i) {
    PointerEvent event = app.last_pointer;
    event.x += way_x * i / steps, event.y += way_y * i / steps;
    if (ground_at(app, event.x, event.y)) return event;
  }
  return std::nullopt;
}

void move(App& app, const PointerEvent& event) {
  if (app.orbiting) {
    app.camera.orbit((event.x - app.last_pointer.x) * radians_a_pixel,
                     (event.y - app.last_pointer.y) * radians_a_pixel);
  } else if (app.panning && app.pan_anchor) {
    app.camera.pan_at(*app.pan_anchor, screen_point(app, event.x, event.y));
  } else if (app.stroking) {
    app.stroke(event.x, event.y);
  }
  // Strokes need no repaint here, as the picture changes when it is rebuilt.
  if (app.orbiting || app.panning) app.window.repaint(id::preview);
}

// True when it was a stroke.
bool end_gesture(App& app) {
  app.panning = app.orbiting = false;
  app.pan_anchor.reset();
  // Cleared in the same step, so end_stroke runs once for a begun stroke even if an error and then
  // the release both end the gesture.
  if (!std::exchange(app.stroking, false)) return false;
  app.controller.end_stroke();
  app.show_texts();
  return true;
}

void follow(App& app, const PointerEvent& event) {
  switch (event.kind) {
    case Pointer::left_down:
      return press_left(app, event);
    case Pointer::right_down:
      app.panning = true;
      app.pan_anchor = ground_at(app, event.x, event.y);
      return;
    case Pointer::move:
      return move(app, event);
    case Pointer::wheel:
      app.camera.zoom(event.notches);
      return app.window.repaint(id::preview);
    default:
      if (end_gesture(app)) app.follow_document("Rebuilding edited terrain");
  }
}

}  // namespace

void App::reset_view() {
  const float width = controller.document.map.width, height = controller.document.map.height;
  camera.reset();
  camera.target = {width * cell_size / 2, 32, height * cell_size / 2};
  // A map 128 high gives 2304; the minimum of 256 holds up to a height of 14.
  camera.view_height = std::max(18 * height, 256.0f);
  window.repaint(id::preview);
}

void App::paint() {
  if (!terrain_preview.scene.terrain_mesh) return;
  camera.aspect = preview.aspect();
  if (std::string error; !preview.draw(terrain_preview.scene, camera, error)) report(error);
}

bool App::pointed(const PointerEvent& event) {
  if (busy) {
    const bool begins_stroke = event.kind == Pointer::left_down && !event.alt;
    const bool continues_stroke =
        !waiting_events.empty() && (event.kind == Pointer::move || event.kind == Pointer::left_up);
    // On another map the stroke would mean something else.
    if (!job.reset_camera && (begins_stroke || continues_stroke)) waiting_events.push_back(event);
    return true;
  }
  try {
    follow(*this, event);
    last_pointer = event;
    return true;
  } catch (const std::exception& error) {
    // Ends the gesture, so that the moves that follow do not repeat the failure.
    end_gesture(*this);
    failure(error.what());
    return false;
  }
}

// A quick pointer is reported only here and there, and brushes paint all the way.
void App::stroke(int x, int y) {
  const auto ground = ground_at(*this, x, y);
  const int tool = selection(id::tool_list);
  const bool places =
      (tool >= native::place_unit && tool <= native::set_player_start) || tool == native::scatter_features;
  // Emptied at once, so a stroke that leaves the map has no cell to go on from.
  const auto before = std::exchange(stroke_cell, std::nullopt);
  if (places && !ground) return;
  if (!ground && !before) {
    if (const auto on_map = first_on_map(*this, x, y)) {
      // Splits the way at the point found: the first call starts on the map there, the second goes
      // on from that cell. last_pointer moves in between because last_cell searches from it.
      stroke(on_map->x, on_map->y);
      last_pointer = *on_map;
      stroke(x, y);
    }
    return;
  }
  if (ground) stroke_cell = cell_of(*ground);
  // Placing tools begin and end on the present cell, so they act once an event instead of along
  // the way. A brush coming from beside the map starts at the cell where it crossed the edge.
  const auto from = places ? stroke_cell : before ? before : last_cell(*this, x, y, last_pointer.x, last_pointer.y);
  const auto to = ground ? stroke_cell : last_cell(*this, last_pointer.x, last_pointer.y, x, y);
  if (!to) return;
  const native::Stroke stroke{tool,
                              integer("radius"),
                              integer("strength"),
                              integer("value"),
                              integer("player"),
                              window.at(id::mirror_x).checked,
                              window.at(id::mirror_z).checked,
                              read("unit"),
                              read("feature")};
  const auto [from_x, from_z] = from.value_or(*to);
  const int way_x = to->first - from_x, way_z = to->second - from_z;
  // At least 1, so a pointer resting on one cell still paints it. From (10, 10) to (14, 12) there
  // are 4 steps: (11, 10), (12, 11), (13, 11), (14, 12). The first cell is left out because the
  // event before has painted it.
  const int steps = std::max({std::abs(way_x), std::abs(way_z), 1});
  if (!before && from && from != to) controller.stroke(from_x, from_z, stroke);  // it comes in over the edge
  for (int i = 1; i <= steps; ++i) controller.stroke(from_x + way_x * i / steps, from_z + way_z * i / steps, stroke);
  report("Terrain stroke in progress; release to rebuild preview");
}

}  // namespace kry::editor
