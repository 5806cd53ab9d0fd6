// Triangle meshes as a unit visual pack stores them.
#pragma once

#include <string>
#include <vector>

#include "units/model.h"

namespace fixture {

struct Corner {
  Point place, normal;
  float u = 0, v = 0;
};

struct Triangles {
  std::vector<Corner> corners;
  std::vector<std::array<std::size_t, 3>> faces;

  // A polygon, which may be concave. Its triangles look where its normals do; those without an area are left out.
  void add(const std::vector<Corner>& polygon);
  bool empty() const { return faces.empty(); }
};

// Towards where the polygon runs anticlockwise, twice as long as its area.
Point area_of(const std::vector<Point>& polygon);
Point middle_of(const std::vector<Point>& points);

std::string mesh_text(const Triangles& mesh);

}  // namespace fixture
