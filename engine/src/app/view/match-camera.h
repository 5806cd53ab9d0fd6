// The match's camera: which part of the map the battlefield shows, and how large.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

struct MatchCamera {
  i32 x = 0, z = 0;                    // left and top of the view, in pixels of the map
  f64 fraction_x = 0, fraction_z = 0;  // what scrolling has left over
  f32 zoom = 1.0f, target_zoom = 1.0f;
};

MatchCamera& match_camera(Runtime&);
void place_match_camera(Runtime&, i32 x, i32 z);

}  // namespace zq::app
