// Picking: which units lie under a point of the screen.
#pragma once

#include <span>
#include <vector>

#include "base/geometry.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::gameplay_input {

// Pixels of the whole screen, not of the view, whose beginning project adds.
struct ScreenPoint {
  i32 x = 0, y = 0;
};

struct Camera {  // whole world units
  i32 x = 0, z = 0;
};

// Its position is 16.16 fixed point, unlike the camera's. Without a model it is never hit.
struct PickUnit {
  u16 index = 0;
  i32 x = 0, y = 0, z = 0;
  model_runtime::RotationWords rotation;
  const formats::objects3d::Model* model = nullptr;
};

ScreenPoint project(const FixedVec3& offset, const FixedVec3& position, const Camera& camera);
bool inside_clockwise(std::span<const ScreenPoint> polygon, ScreenPoint point);
bool hits_root_bounds(const PickUnit& unit, const Camera& camera, ScreenPoint point);
// Keeps the order of `units` and returns their `index`, not their places in the span.
std::vector<u16> hit_candidates(std::span<const PickUnit> units, const Camera& camera, ScreenPoint point);

}  // namespace zq::sim::gameplay_input
