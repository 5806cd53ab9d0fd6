// What can be measured of a mesh.
#pragma once

#include "render/scene/scene.h"

namespace kry::render {

Box box_of(const Mesh& mesh);  // of its vertices; all zero without any

inline std::uint64_t mesh_bytes(const Mesh& mesh) {
  return mesh.vertices.size() * sizeof(Vertex) + mesh.indices.size() * sizeof(std::uint32_t);
}

struct MeshMeasurement {
  std::uint64_t triangles = 0, degenerate_triangles = 0, degenerate_texture_triangles = 0;
  std::uint64_t abnormal_normals = 0;  // not of length 1
  double area = 0, texture_area = 0;
};

// Uses x and y of `uv_scale`. Throws `std::out_of_range` for an index beyond the vertices.
MeshMeasurement measure_mesh(const Mesh& mesh, const Mat4& transform, Vec4 uv_scale);

}  // namespace kry::render
