// Comparing the renderer's vectors within a tolerance.
#pragma once

#include <gmock/gmock.h>

#include <ostream>

#include "render/scene/math.h"

namespace kry::render {

// Lets test failures show a vector's numbers; it must share the vector's namespace to be found.
inline void PrintTo(Vec3 v, std::ostream* out) { *out << '(' << v.x << ", " << v.y << ", " << v.z << ')'; }

// The tolerance applies to each coordinate separately, not to the distance.
inline testing::Matcher<Vec3> IsAt(Vec3 point, float tolerance = 0.001f) {
  using testing::FloatNear;
  return testing::FieldsAre(FloatNear(point.x, tolerance), FloatNear(point.y, tolerance),
                            FloatNear(point.z, tolerance));
}

}  // namespace kry::render
