// Where a ray meets a triangle, a mesh or the ground. Both faces of a triangle count.
#pragma once

#include <optional>

#include "render/scene/camera.h"
#include "render/scene/scene.h"

namespace kry::render {

struct MeshHit {
  Vec3 point{};
  float distance = 0;  // in lengths of the ray's direction
  std::uint32_t triangle = 0;
};

std::optional<float> triangle_hit(Vec3 a, Vec3 b, Vec3 c, Vec3 origin, Vec3 direction);

// The nearest hit ahead of `origin`.
std::optional<MeshHit> intersect_mesh(const Mesh& mesh, Vec3 origin, Vec3 direction, const Mat4& model);

// The ground under a screen point.
std::optional<Vec3> pick_terrain(const Terrain& terrain, const Camera& camera, float x, float y);

}  // namespace kry::render
