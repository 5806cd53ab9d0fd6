// Camera curve: the ground camera travels level along a cubic Bézier path and turns at an even pace.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::app {

struct CameraCurveSample {
  std::array<f32, 3> eye{};
  f32 yaw = 0, pitch = 0;
};

// Failures are `std::runtime_error`.
struct HorizontalCameraCurve {
  f64 validate() const;  // answers the yaw of one tick
  CameraCurveSample sample(u32 tick) const;

  std::array<std::array<f64, 3>, 4> control_points{};
  u32 start_tick = 0, end_tick = 0;
  f64 first_yaw = 0, last_yaw = 0;
  f64 maximum_horizontal_speed_per_tick = 0, maximum_yaw_speed_per_tick = 0;
};

}  // namespace zq::app
