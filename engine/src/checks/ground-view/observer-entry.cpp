// The ground observer must be entered, moved and left by its keys without a trace in the map view or the battle.
#include <SDL3/SDL.h>

#include <cstdio>

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/scene/match-scene.h"
#include "checks/frames/presented-frames.h"
#include "checks/ground-view/staging.h"

namespace zq::app::ground_view {
namespace {

// The action camera looks down by half a radian, and by more over a hill.
bool is_action_pitch(f32 pitch) { return pitch >= 0.49f && pitch <= 1.5f; }

// The tuple holds copies, so it keeps the view as it was while the camera moves on.
auto map_view(Runtime& runtime) {
  const MatchCamera& camera = match_camera(runtime);
  return std::tuple{camera.position, camera.zoom, camera.target_zoom, camera.tracking, camera.tracked_unit};
}

// Puts the stored pointer and the wheel event at the same place in the middle of the battlefield.
// The eye must then move while the lens stays exactly equal.
void check_walking(Runtime& runtime) {
  const auto eye = metal_ground_eye(runtime);
  const f32 lens = metal_ground_fov(runtime);
  const Area field = battlefield_area(runtime);
  runtime.state.pointer_x = static_cast<f32>(field.x + field.width / 2);
  runtime.state.pointer_y = static_cast<f32>(field.y + field.height / 2);
  require(take_metal_event(runtime, wheel_at(runtime, {runtime.state.pointer_x, runtime.state.pointer_y}, 1)),
          "the observer did not consume wheel movement");
  require(metal_ground_eye(runtime) != eye && metal_ground_fov(runtime) == lens,
          "wheel movement changed the lens instead of moving the physical eye");
}

// Starts the tracking and measures the camera at once. The entry returned supplies the eye, lens,
// pitch and clearance of the proof report.
ObserverEntry follow_action(Runtime& runtime) {
  constexpr f32 degrees = 57.29578f, least_clearance = 5.9f;
  require(follow_metal_ground_action(runtime), "cannot begin shared action-camera tracking");
  const auto eye = metal_ground_eye(runtime);
  require(eye.has_value(), "the ground eye cannot be measured");
  const auto clearance = metal_ground_clearance(runtime);
  require(clearance.has_value(), "the real terrain clearance cannot be measured");
  const ObserverEntry entry{*eye, metal_ground_fov(runtime), metal_ground_pitch(runtime), *clearance};
  // A third of pi is 60 degrees in radians; the slack covers float rounding.
  require(std::abs(entry.lens - kry::render::pi / 3) < 0.0001f,
          "the proof is not using the fixed 60-degree perspective lens");
  require(is_action_pitch(entry.pitch), "the shared action camera is not near a horizontal view");
  require(entry.clearance >= least_clearance, "the eye is not close to the actual terrain");
  std::printf(
      "ground action camera: eye %.2f,%.2f,%.2f; perspective lens %.2f degrees; pitch %.4f degrees; terrain clearance "
      "%.2f\n",
      eye->x, eye->y, eye->z, entry.lens * degrees, entry.pitch * degrees, entry.clearance);
  return entry;
}

}  // namespace

// Goes in by call, walks, goes back by key and comes in again by key, then starts following the
// action. On success the ground view is still on for the caller.
ObserverEntry enter_observer(Runtime& runtime) {
  // Both snapshots are taken before the first entry, since they are what the return to the map and
  // the battle are held against.
  const auto view = map_view(runtime);
  const BattleState before = battle_state(runtime);
  require(set_metal_ground_view(runtime, true), "cannot enter a terrain-safe ground view");
  render_match_surface(runtime);
  require(metal_ground_view(runtime), "the camera did not enter perspective");
  require(is_action_pitch(metal_ground_pitch(runtime)), "observer entry inherited an overhead orbit");
  check_walking(runtime);
  require(press_with_alt(runtime, SDLK_HOME) && !metal_ground_view(runtime), "Alt+Home did not restore the map view");
  // Walking moved the observer's eye in between, so this also shows that none of that movement
  // reached the map camera.
  require(map_view(runtime) == view, "returning to the map did not restore its camera and tracking");
  require(press_with_alt(runtime, SDLK_G, true) && metal_ground_view(runtime),
          "Shift+Alt+G did not enter the ground observer");
  // Covers both entries, the walk and the return, and comes before the tracking begins.
  require(battle_state(runtime) == before, "camera controls changed the battle or its random streams");
  return follow_action(runtime);
}

}  // namespace zq::app::ground_view
