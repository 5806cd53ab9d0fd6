/*
 * Turns the shake that the match's scenery holds into an offset for drawing alone. Each step lets
 * the renderer move the view's camera, notes how far it went and puts it back; shaken_camera then
 * adds that offset to the camera.
 */
#include "app/match/view/camera/view-shake.h"

#include <algorithm>

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/outside/director/mode.h"
#include "present/world/camera.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {

void step_view_shake(Runtime& runtime) {
  MatchCamera& camera = match_camera(runtime);
  // Cleared before the test, or the last offset would stay in the picture once the shake has
  // ended.
  camera.shake = {};
  auto& shake = runtime.match->scenery->shake;
  if (!shake.active) return;
  const MapPoint before{runtime.view->camera_x, runtime.view->camera_z};
  present::world_renderer::camera_shake(*runtime.view, shake, {&camera.shake_random, [](void* user) {
                                                                 u32& state = *static_cast<u32*>(user);
                                                                 // The state is the camera's own and wraps around at
                                                                 // 32 bits; the renderer gets bits 16 to 30, a number
                                                                 // from 0 to 32767.
                                                                 state = state * 214013 + 2531011;
                                                                 return static_cast<i32>(state >> 16 & 0x7FFF);
                                                               }});
  camera.shake = {runtime.view->camera_x - before.x, runtime.view->camera_z - before.y};
  runtime.view->camera_x = before.x;
  runtime.view->camera_z = before.y;
}

MapPoint shaken_camera(Runtime& runtime) {
  const MapPoint camera = view_camera(runtime), shake = match_camera(runtime).shake;
  // In a pause the picture would stay beside what the pointer means.
  if (shake == MapPoint{} || director_mode(runtime) || match_clock(runtime).paused) return camera;
  const MapSize map = shown_map_size(runtime), visible = visible_map_size(runtime);
  // On a map 1000 wide with 800 visible, a camera at 195 shaken by 10 stops at 200. A map smaller
  // than the view gives a limit of 0, as std::clamp needs an upper bound that isn't below the
  // lower.
  return {std::clamp(camera.x + shake.x, 0, std::max(map.width - visible.width, 0)),
          std::clamp(camera.y + shake.y, 0, std::max(map.height - visible.height, 0))};
}

}  // namespace zq::app
