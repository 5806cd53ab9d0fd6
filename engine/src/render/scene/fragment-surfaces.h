// The surfaces of what flies off a breaking unit. Input that cannot be used gives an empty result.
#pragma once

#include <span>

#include "render/scene/scene.h"

namespace kry::render {

using Quad = std::array<Vec3, 4>;

// What lies behind the plane `dot(normal, p) = offset` is kept.
struct MeshClipPlane {
  Vec3 normal{0, 1, 0};
  float offset = 0;
  bool keep_on_plane = false;
};

// The rigid motion that carries `rest` to `current`; nothing when the two differ in shape.
std::optional<Mat4> fragment_quad_frame(const Quad& rest, const Quad& current);

// One to six flat faces, without bounds. With a `texel_size` of 0 each shows the whole texture.
std::optional<Mesh> fragment_surface_mesh(std::span<const Quad> quads, Vec4 color, float texel_size);

// The part of the placed mesh behind all of at most 64 planes, in world space; it may be without triangles.
// Fails as a whole when more than `triangle_cap` (1 to 16,384) triangles remain.
std::optional<Mesh> clip_fragment_surface(const Mesh& mesh, const Mat4& model, std::span<const MeshClipPlane> planes,
                                          std::uint64_t triangle_cap);

}  // namespace kry::render
