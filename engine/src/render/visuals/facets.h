// Procedural shapes of flat triangles, each with three vertices of its own.
#pragma once

#include <span>

#include "render/scene/scene.h"

namespace kry::render {

using Ring = std::vector<Vec3>;

class Facets {
 public:
  void triangle(Vec3 a, Vec3 b, Vec3 c, Vec4 color);

  // Stretches the shape so that it fills `box`, and gives every triangle its normal.
  Mesh fitted_into(const Box& box) &&;

 private:
  Mesh mesh_;
};

Vec3 centroid(std::span<const Vec3> points);

}  // namespace kry::render
