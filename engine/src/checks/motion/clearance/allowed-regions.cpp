/*
 * Decides whether a fixture exempts a contact between two triangles of the same unit. An exemption
 * has two sides, and each must name its surface, list the triangle by number and enclose that
 * triangle at rest in a region. The sides may match the two samples in either order. Bad data met
 * on the way throws and does not count as a mere mismatch.
 */
#include "checks/motion/clearance/allowed-regions.h"

#include "checks/motion/geometry/geometry-cache.h"
#include "checks/motion/geometry/witness-bounds.h"

namespace zq::app::motion_clearance {
namespace {

using namespace motion_document;

constexpr i64 last_object = 255, last_surface = 31;

Point point(const Node& region, std::string_view name) {
  const auto& list = array(region, name);
  if (list.size() != 3) throw std::runtime_error("component region point unresolved");
  return {number(list[0]), number(list[1]), number(list[2])};
}

// Projects each vertex on the axis: t is the fraction of the way from start to end, and what
// remains is the distance across. With an axis of (0, 0, 2), a vertex at (1, 0, 1) from the start
// gives t = 0.5 and a distance of 1. The shape is convex, so three vertices inside mean the whole
// triangle is inside.
bool in_cylinder(const Node& region, const Triangle& triangle) {
  const Point start = point(region, "start"), axis = minus(point(region, "end"), start);
  const double radius = number(region, "radius"), length_sq = dot(axis, axis);
  // A cylinder without length would divide by zero below.
  if (length_sq <= 0 || radius <= 0) throw std::runtime_error("invalid component cylinder");
  return std::ranges::all_of(triangle, [&](const Point& vertex) {
    const Point way = minus(vertex, start);
    const double t = dot(axis, way) / length_sq;
    const Point across = minus(way, {t * axis[0], t * axis[1], t * axis[2]});
    return t >= 0 && t <= 1 && dot(across, across) <= radius * radius;
  });
}

bool in_sphere(const Node& region, const Triangle& triangle) {
  const Point centre = point(region, "center");
  const double radius = number(region, "radius");
  if (radius <= 0) throw std::runtime_error("invalid component sphere");
  // Squared distances suffice here, and a vertex exactly on the surface counts as inside.
  return std::ranges::all_of(triangle, [&](const Point& vertex) {
    const Point way = minus(vertex, centre);
    return dot(way, way) <= radius * radius;
  });
}

bool in_region(const Node& region, const Triangle& triangle) {
  const std::string kind = text(region, "kind");
  if (kind == "cylinder") return in_cylinder(region, triangle);
  if (kind == "sphere") return in_sphere(region, triangle);
  // Cylinders and spheres have returned by now; what is left must be a box with three coordinates
  // at each corner.
  const auto &minimum = array(region, "minimum"), &maximum = array(region, "maximum");
  if (kind != "box" || minimum.size() != 3 || maximum.size() != 3)
    throw std::runtime_error("unsupported or unresolved component region");
  Box box;
  for (std::size_t axis = 0; axis < 3; ++axis) {
    box.lo[axis] = number(minimum[axis]);
    box.hi[axis] = number(maximum[axis]);
    // Equal bounds pass, so a box may be flat along an axis.
    if (box.lo[axis] > box.hi[axis]) throw std::runtime_error("invalid component region");
  }
  return contains(box, triangle);
}

// Goes from the surface's identity to the triangle list and then to the region, so a region is
// read only for a triangle that is listed.
bool matches(const Node& component, const MeshSample& sample, u64 triangle) {
  if (text(component, "geometry_sha256") != sample.geometry_sha256 ||
      integer(component, "object_index", 0, last_object) != sample.object_index ||
      integer(component, "surface_index", 0, last_surface) != sample.surface_index)
    return false;
  const auto& triangles = array(component, "triangles");
  // An empty list is an error, not a wildcard: an exemption has to name its triangles one by one.
  if (triangles.empty()) throw std::runtime_error("whole-owner motion overlap exemption refused");
  const auto names_it = [&](const Node& listed) {
    return local_control::integer_value(&listed) == static_cast<i64>(triangle);
  };
  if (std::ranges::none_of(triangles, names_it)) return false;
  // The region is tested against the rest matrix, not the matrix drawn in this tick, so the answer
  // does not change as the piece moves.
  const Triangle at_rest = world_triangle(*sample.mesh, sample.surface_rest_matrix, triangle);
  return in_region(need(component, "region"), at_rest);
}

}  // namespace

bool region_allows(const Node& fixture, const MeshSample& a, u64 triangle_a, const MeshSample& b, u64 triangle_b) {
  return std::ranges::any_of(array(fixture, "allowed_regions"), [&](const Node& exemption) {
    if (whole<u32>(exemption, "unit_id", 1) != a.unit_id || a.unit_id != b.unit_id) return false;
    const Node &first = need(exemption, "a"), &second = need(exemption, "b");
    // The caller's order of the samples need not follow the order of the sides in the fixture.
    // Both sides must hold in the same arrangement.
    return (matches(first, a, triangle_a) && matches(second, b, triangle_b)) ||
           (matches(first, b, triangle_b) && matches(second, a, triangle_a));
  });
}

}  // namespace zq::app::motion_clearance
