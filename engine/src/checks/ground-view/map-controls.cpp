// Wheel and right drag over the native map must keep the ground under the pointer, however it is turned and tilted.
#include <SDL3/SDL.h>

#include <cstdio>

#include "app/controls/input/dispatch.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/native/main-camera.h"
#include "app/drawing/native/native-view.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "checks/frames/presented-frames.h"
#include "checks/ground-view/staging.h"
#include "checks/skirmish-view.h"

namespace zq::app::ground_view {
namespace {

using kry::render::Vec2;

// Sends the event through the program's own dispatcher, so its routing is tested too. Whatever the
// handler does to the running flag is dropped.
void deliver(Runtime& runtime, const SDL_Event& event) {
  bool running = true;
  handle_sdl_event(runtime, event, running);
}

// Takes a place on the canvas and converts it first, because the SDL mouse events built here carry
// window coordinates.
void deliver_right_button(Runtime& runtime, u32 type, Vec2 canvas) {
  Vec2 at;
  require(frame_to_window(runtime.sdl.renderer, canvas.x, canvas.y, &at.x, &at.y),
          "cannot map a terrain drag into the native window");
  SDL_Event event{};
  event.type = type;
  // Motion and button data share the storage of the SDL_Event union, so just the member that fits
  // the type is filled.
  if (type == SDL_EVENT_MOUSE_MOTION) {
    event.motion.windowID = SDL_GetWindowID(runtime.sdl.window);
    event.motion.x = at.x, event.motion.y = at.y;
  } else {
    event.button.windowID = SDL_GetWindowID(runtime.sdl.window);
    event.button.x = at.x, event.button.y = at.y;
    event.button.button = SDL_BUTTON_RIGHT;
    event.button.clicks = 1;
    event.button.down = type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  }
  deliver(runtime, event);
}

// One pixel of slack on each axis allows for rounding in the projection: a point at x 103 matches
// a pointer at 103.6, but not one at 104.2.
bool shows_at(const Runtime& runtime, const FixedVec3& ground, Vec2 canvas) {
  const MapPoint at = project(runtime, ground);
  return std::abs(static_cast<f32>(at.x) - canvas.x) <= 1 && std::abs(static_cast<f32>(at.y) - canvas.y) <= 1;
}

// Leans the map by repeated key presses, each of which must be consumed. The pitch has to end
// below 1.047 radians, about 60 degrees, with the map position exactly as before.
void tilt(Runtime& runtime) {
  constexpr int presses = 24;
  const MapPoint position = match_camera(runtime).position;
  for (int i = 0; i < presses; ++i)
    require(press_with_alt(runtime, SDLK_DOWN), "native map angle control was not consumed");
  require(metal_map_tilted(runtime) && !metal_ground_view(runtime) && metal_map_pitch(runtime) < 1.047f &&
              match_camera(runtime).position == position,
          "angle control changed map pan or entered the combat observer");
}

void check_wheel(Runtime& runtime, Vec2 anchor, const FixedVec3& ground) {
  runtime.state.pointer_x = runtime.state.pointer_y = 0;  // the event's own place must count
  // The camera is a reference and shows the zoom after each event, while the zoom below is a copy
  // of the starting value.
  const MatchCamera& camera = match_camera(runtime);
  const f32 zoom = camera.zoom;
  deliver(runtime, wheel_at(runtime, anchor, 2));
  require(camera.zoom > zoom, "native map wheel did not zoom in");
  require(shows_at(runtime, ground, anchor), "native map zoom moved its cursor anchor");
  // The same wheel amount marked as flipped must undo the first step, bringing back both the zoom
  // and the ground under the pointer.
  deliver(runtime, wheel_at(runtime, anchor, 2, true));
  require(std::abs(camera.zoom - zoom) < 0.00001f && shows_at(runtime, ground, anchor),
          "flipped native wheel failed its anchored round trip");
}

void check_grab(Runtime& runtime, Vec2 anchor, const FixedVec3& ground) {
  const std::vector<u16> selection = selected_local_ids(runtime);
  // A reference to the live drag state, so the checks below see what each event did to it.
  const RightDrag& right = pointer_state(runtime).right;
  const auto patrol_armed = [&] { return armed_command(runtime) == OrderCommand::patrol; };
  const auto untouched = [&] { return patrol_armed() && selected_local_ids(runtime) == selection; };
  // Patrol is armed so that a right button taken for a cancel, not a drag, would show.
  arm_command(runtime, OrderCommand::patrol);
  deliver_right_button(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, anchor);
  // The press alone starts a drag without panning; panning is expected from the first motion on.
  require(right.active && !right.panning && patrol_armed(), "native terrain press cancelled Patrol before drag intent");
  // The last offset is zero, so the drag ends where it began. An anchor at 400,300 goes to
  // 442,334, then 372,278, then back to 400,300, and the release happens there.
  for (const Vec2 offset : {Vec2{42, 34}, Vec2{-28, -22}, Vec2{0, 0}}) {
    const Vec2 to{anchor.x + offset.x, anchor.y + offset.y};
    deliver_right_button(runtime, SDL_EVENT_MOUSE_MOTION, to);
    render_match_surface(runtime);
    require(right.active && right.panning && untouched() && shows_at(runtime, ground, to),
            "native terrain grab lost its cursor anchor or changed Patrol/selection");
  }
  deliver_right_button(runtime, SDL_EVENT_MOUSE_BUTTON_UP, anchor);
  require(!right.active && untouched(), "native terrain grab release cancelled Patrol or changed selection");
  // Disarms Patrol, so the next view starts without an order left from this one.
  reset_match_command(runtime);
}

void check_sidebar(Runtime& runtime, const Area& field) {
  // Has to be a copy: a reference would be compared with itself after the wheel event.
  const MatchCamera before = match_camera(runtime);
  // Half of field.x is the middle of the strip left of the battlefield.
  deliver(runtime, wheel_at(runtime, {static_cast<f32>(field.x) / 2, static_cast<f32>(field.y + field.height / 2)}, 2));
  const MatchCamera& after = match_camera(runtime);
  require(after.zoom == before.zoom && after.position == before.position, "sidebar wheel changed the native map view");
}

}  // namespace

void check_map_controls(Runtime& runtime) {
  // Views 0 to 3 are overhead and 4 to 7 tilted; each is turned one orbit step further.
  constexpr int views = 8, first_tilted = 4;
  begin_battle(runtime);
  set_check_zoom(runtime, 2);
  const MapSize shown = shown_map_size(runtime), visible = visible_map_size(runtime);
  // Centres the view: with 1000 shown and 400 visible, the camera starts at 300.
  set_camera(runtime, {(shown.width - visible.width) / 2, (shown.height - visible.height) / 2});
  render_match_surface(runtime);
  const BattleState before = battle_state(runtime);
  const Area field = battlefield_area(runtime);
  // Lies off the centre on both axes, so a zoom about the middle of the view would move the ground
  // under it and fail. A field 1000 by 800 at 200,0 gives 580,536.
  const Vec2 anchor{static_cast<f32>(field.x + 0.38 * field.width), static_cast<f32>(field.y + 0.67 * field.height)};
  for (int view = 0; view < views; ++view) {
    if (view == first_tilted) tilt(runtime);
    require(press_with_alt(runtime, SDLK_RIGHT), "native map orbit was not consumed");
    // Looked up anew for each view, since turning and tilting bring other ground under the same
    // anchor.
    const auto ground = metal_world_point(runtime, anchor.x, anchor.y);
    require(ground.has_value(), "off-center native wheel point misses the terrain");
    check_wheel(runtime, anchor, *ground);
    check_grab(runtime, anchor, *ground);
  }
  check_sidebar(runtime, field);
  // Compared with the state taken after the opening render, so the wheel, drag, orbit and tilt
  // input are all covered.
  require(battle_state(runtime) == before, "native wheel controls changed the battle or random streams");
  require(press_with_alt(runtime, SDLK_HOME), "cannot reset the map view after wheel checks");
  require(!metal_map_tilted(runtime) && std::abs(metal_map_pitch(runtime) - map_pitch) < 0.0001f,
          "Option+Home did not restore the overhead map angle");
  leave_for_main_menu(runtime);
  std::puts(
      "native wheel check: off-center terrain anchors held within one pixel across four overhead and four tilted "
      "views, flipped direction and sidebar exclusion; simulation unchanged");
  std::puts(
      "native terrain grab check: routed right drags held elevated terrain anchors within one pixel across four "
      "overhead and four tilted views; Patrol, selection and simulation unchanged");
}

}  // namespace zq::app::ground_view
