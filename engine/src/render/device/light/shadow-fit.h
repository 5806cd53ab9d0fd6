// Where the sun's two shadow maps lie: a broad one over the view, and a close one around a perspective eye.
#pragma once

#include <span>

#include "render/device/draw-record.h"
#include "render/scene/camera.h"

namespace kry::render::d3d11 {

namespace shadow_fit_detail {

struct Sphere {
  Vec3 center;
  float radius;
};
// Nothing for a mesh without bounds, or a matrix that is not affine.
std::optional<Sphere> world_bounds(const Mesh& mesh, const Mat4& model);

}  // namespace shadow_fit_detail

// Enabled, constant, for each unit of slope, largest: in the depth of a map that spans `range`. Zeros when there is
// none.
Vec4 metric_shadow_bias(float texel, float range);

Camera fit_broad_shadow(const Camera& camera, Vec3 sun_direction, bool photographic);

struct ShadowCaster {
  const Mesh* mesh;
  Mat4 model;
};

struct CloseShadowRegion : D3D11ShadowRegionUniform {
  Camera camera;
  Vec3 right_axis, up_axis, forward_axis;  // of the light
  float margin = 0;

  bool exists() const { return bias.x > 0; }
  bool may_hold(const shadow_fit_detail::Sphere& sphere) const;
};

CloseShadowRegion close_shadow_region(const Camera& camera, const Camera& broad, std::uint32_t size,
                                      std::span<const ShadowCaster> casters);

}  // namespace kry::render::d3d11
