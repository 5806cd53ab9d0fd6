// Procedural shapes of flat triangles.
#include "render/visuals/facets.h"

#include <numeric>

#include "render/scene/mesh-measures.h"

namespace kry::render {

// Collects loose triangles into a mesh and then stretches the whole to fill a given box. triangle
// gives each corner its own vertex, so every three vertices in a row form one face. fitted_into
// relies on that to set one flat normal per face, after the stretch because uneven scaling tilts
// faces, and then gives the mesh away.
void Facets::triangle(Vec3 a, Vec3 b, Vec3 c, Vec4 color) {
  for (const Vec3 corner : {a, b, c}) {
    mesh_.indices.push_back(static_cast<std::uint32_t>(mesh_.vertices.size()));
    mesh_.vertices.push_back({.position = corner, .color = color});
  }
}

Mesh Facets::fitted_into(const Box& box) && {
  const Box own = box_of(mesh_);
  const Vec3 from = own.size(), to = box.size();
  for (Vertex& vertex : mesh_.vertices) {
    const Vec3 p = vertex.position - own.minimum;
    vertex.position = box.minimum + Vec3{p.x * to.x / from.x, p.y * to.y / from.y, p.z * to.z / from.z};
  }
  for (std::size_t first = 0; first < mesh_.vertices.size(); first += 3) {
    Vertex* corners = &mesh_.vertices[first];
    const Vec3d area =
        cross(widen(corners[1].position - corners[0].position), widen(corners[2].position - corners[0].position));
    const double size = length(area);
    // A triangle without area has no direction, so it gets straight up rather than a division by
    // zero.
    corners[0].normal = corners[1].normal = corners[2].normal = size > 0 ? narrow(area / size) : Vec3{0, 1, 0};
  }
  return std::move(mesh_);
}

Vec3 centroid(std::span<const Vec3> points) {
  return std::accumulate(points.begin(), points.end(), Vec3{}) / static_cast<float>(points.size());
}

}  // namespace kry::render
