// Everything that one frame draws.
#include "render/scene/scene.h"

#include <algorithm>

#include "render/scene/mesh-measures.h"

namespace kry::render {

void fit_bounds(Mesh& mesh) {
  mesh.bounds_center = {};
  // Set before the early return, so an empty mesh loses any old bounds.
  mesh.bounds_radius = -1;
  if (mesh.vertices.empty()) return;
  mesh.bounds_center = box_of(mesh).center();
  double farthest = 0;
  for (const Vertex& vertex : mesh.vertices) {
    const Vec3d offset = widen(vertex.position) - widen(mesh.bounds_center);
    // Squared lengths are enough to find the farthest vertex; a single root after the loop gives
    // the radius.
    farthest = std::max(farthest, dot(offset, offset));
  }
  mesh.bounds_radius = static_cast<float>(std::sqrt(farthest));
}

}  // namespace kry::render
