// What can be measured of a mesh.
#include "render/scene/mesh-measures.h"

namespace kry::render {

Box box_of(const Mesh& mesh) {
  if (mesh.vertices.empty()) return {};
  // Starts at a real vertex; an all-zero box would draw the origin into the result.
  Box box{mesh.vertices.front().position, mesh.vertices.front().position};
  for (const Vertex& vertex : mesh.vertices) box.include(vertex.position);
  return box;
}

MeshMeasurement measure_mesh(const Mesh& mesh, const Mat4& transform, Vec4 uv_scale) {
  constexpr double least_area = 1e-10, normal_tolerance = 0.001;
  // Half the length of the cross product of two edges: corners (0,0,0), (2,0,0) and (0,2,0) give
  // 2.
  const auto area_of = [](Vec3d a, Vec3d b, Vec3d c) { return 0.5 * length(cross(b - a, c - a)); };
  const auto placed = [&](const Vertex& vertex) { return widen(transform_point(transform, vertex.position)); };
  const auto mapped = [&](const Vertex& vertex) {
    return Vec3d{double{vertex.uv.x} * uv_scale.x, double{vertex.uv.y} * uv_scale.y, 0};
  };
  // Left-over indices are dropped here and in the loop alike: 7 indices count as 2 triangles.
  MeshMeasurement result{.triangles = mesh.indices.size() / 3};
  for (std::size_t first = 0; first + 2 < mesh.indices.size(); first += 3) {
    const Vertex &a = mesh.vertices.at(mesh.indices[first]), &b = mesh.vertices.at(mesh.indices[first + 1]),
                 &c = mesh.vertices.at(mesh.indices[first + 2]);
    const double area = area_of(placed(a), placed(b), placed(c)),
                 texture_area = area_of(mapped(a), mapped(b), mapped(c));
    // The comparison adds 0 or 1. Areas this small still go into the sums below.
    result.degenerate_triangles += area < least_area;
    result.degenerate_texture_triangles += texture_area < least_area;
    result.area += area;
    result.texture_area += texture_area;
  }
  // Normals are judged as stored, without `transform`, and also for vertices that no triangle
  // uses.
  for (const Vertex& vertex : mesh.vertices)
    result.abnormal_normals += std::abs(length(widen(vertex.normal)) - 1) > normal_tolerance;
  return result;
}

}  // namespace kry::render
