/*
 * Keeps the match's camera in the runtime. Placing it also clears the scrolling fractions, which
 * would otherwise carry over into the new position; the zoom stays.
 */
#include "app/view/match-camera.h"

#include "app/runtime/runtime.h"

namespace zq::app {

MatchCamera& match_camera(Runtime& runtime) { return runtime.camera.make(); }

void place_match_camera(Runtime& runtime, i32 x, i32 z) {
  MatchCamera& camera = match_camera(runtime);
  camera.x = x;
  camera.z = z;
  camera.fraction_x = camera.fraction_z = 0;
}

}  // namespace zq::app
