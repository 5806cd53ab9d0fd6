/*
 * Places the orthographic cameras through which the sun's shadow maps are drawn. The broad one is
 * sized from the view and turned along the sunlight. The close one borrows that orientation,
 * encloses the first stretch of a perspective frustum in a sphere and moves in whole texels. Its
 * depth range then grows to take in casters that overlap it sideways. Where no close map can be
 * made, an empty region comes back, for which exists() is false.
 */
#include "render/device/light/shadow-fit.h"

#include <limits>

#include "render/scene/placement.h"

namespace kry::render::d3d11 {
namespace {

constexpr float close_reach = 128;  // how far from the eye the close map is used
using Corners = std::array<Vec3, 8>;

std::optional<Corners> frustum_corners(const Camera& camera, float near, float far) {
  const Vec3 forward = camera.ray_direction();
  Corners corners;
  // The bits of i choose the corner: 1 for the side, 2 for the height, 4 for the far plane.
  for (unsigned i = 0; i < corners.size(); ++i) {
    const Vec3 ray = camera.ray_direction(i & 1 ? 1 : -1, i & 2 ? 1 : -1);
    const float along = dot(forward, ray);
    // Near and far are measured along the view direction, not along the ray, so the slanted ray is
    // lengthened by dividing by its share of forward. A share of zero or less, or NaN, is caught
    // on the next line.
    corners[i] = camera.eye + ray * ((i & 4 ? far : near) / along);
    if (!(along > 0) || !finite(corners[i])) return std::nullopt;
  }
  return corners;
}

shadow_fit_detail::Sphere sphere_around(const Corners& corners) {
  shadow_fit_detail::Sphere sphere{{}, 0};
  for (const Vec3 corner : corners) sphere.center += corner / 8;
  for (const Vec3 corner : corners) sphere.radius = std::max(sphere.radius, length(corner - sphere.center));
  return sphere;
}

// Tests the sphere against the square of the map across the light, leaving depth aside. A caster
// outside the depth range may still throw a shadow into it, which is why fit_depth asks this and
// not may_hold.
bool beside(const CloseShadowRegion& region, Vec3 offset, float radius) {
  const float reach = region.margin + radius;
  return std::abs(dot(region.right_axis, offset)) > reach || std::abs(dot(region.up_axis, offset)) > reach;
}

// Deep enough for all that is seen, and for all that can throw a shadow on it.
void fit_depth(CloseShadowRegion& region, const Corners& corners, std::span<const ShadowCaster> casters, float texel) {
  // Starts as an inverted range that the first corner replaces. The corners are taken in before
  // the casters, so the range is filled even when there are none.
  float low = std::numeric_limits<float>::infinity(), high = -low;
  const auto take_in = [&](Vec3 offset, float radius) {
    low = std::min(low, dot(region.forward_axis, offset) - radius);
    high = std::max(high, dot(region.forward_axis, offset) + radius);
  };
  for (const Vec3 corner : corners) take_in(corner - region.camera.target, 0);
  for (const ShadowCaster& caster : casters) {
    const auto sphere = caster.mesh ? shadow_fit_detail::world_bounds(*caster.mesh, caster.model) : std::nullopt;
    if (sphere && !beside(region, sphere->center - region.camera.target, sphere->radius))
      take_in(sphere->center - region.camera.target, sphere->radius);
  }
  // Pads both ends and rounds them outwards to whole steps, so that small movements mostly leave
  // the depth range as it was. With a texel of 0.25 the step is 1 and the pad 0.5: -10.2 to 20.3
  // becomes -11 to 21.
  const float step = std::max(texel, 1.0f), pad = std::max(2 * texel, 0.05f);
  region.camera.near = std::floor((low - pad) / step) * step;
  region.camera.far = std::ceil((high + pad) / step) * step;
}

}  // namespace

std::optional<shadow_fit_detail::Sphere> shadow_fit_detail::world_bounds(const Mesh& mesh, const Mat4& model) {
  if (!(mesh.bounds_radius >= 0) || !finite_affine(model)) return std::nullopt;
  const Vec3 center = transform_point(model, mesh.bounds_center);
  // Held as a double so that a product too large for a float is refused below instead of becoming
  // infinite.
  const double radius = mesh.bounds_radius * greatest_stretch(model);
  if (!finite(center) || !(radius <= std::numeric_limits<float>::max())) return std::nullopt;
  return Sphere{center, static_cast<float>(radius)};
}

Vec4 metric_shadow_bias(float texel, float range) {
  if (!(texel > 0 && range > 0 && std::isfinite(texel) && std::isfinite(range))) return {};
  // Biases are set in world units and then divided by the range to become map depth. A texel of
  // 0.1 over a range of 1000 gives 0.0025 / 1000 as the constant and 0.025 / 1000 as the largest.
  // The inner maximum keeps the largest from falling below the constant for tiny texels.
  const float constant = std::max(0.025f * texel, 0.0005f), largest = std::max(0.25f * texel, constant);
  const Vec4 bias{1, constant / range, 0.125f * texel / range, largest / range};
  return finite(bias) ? bias : Vec4{};
}

Camera fit_broad_shadow(const Camera& camera, Vec3 sun_direction, bool photographic) {
  Camera broad;
  if (camera.is_perspective()) {
    const float extent = bounded(camera.view_height, 128, 4096, 600) * bounded(camera.aspect, 1, 4, 1);
    broad.view_height = std::clamp(2 * extent, 512.0f, 8192.0f);
    // Puts the centre a quarter of the map's height ahead of the eye, as more of the map is needed
    // in front than behind.
    broad.target = camera.eye + camera.ray_direction() * std::clamp(broad.view_height / 4, 64.0f, 2048.0f);
  } else {
    const float extent = bounded(camera.view_height, 1, 65536, 600) * bounded(camera.aspect, 1, 100, 1);
    broad.view_height = std::max(2 * extent, 512.0f);
    broad.target = camera.target;
  }
  broad.aspect = 1;
  broad.far = 2 * broad.view_height;
  // The depth range reaches equally far to both sides of the target, so casters between the target
  // and the sun are included.
  broad.near = -broad.far;
  const Vec3 sun = finite_unit(widen(sun_direction)).value_or(Vec3{-0.4f, 0.8f, -0.3f});
  broad.yaw = std::atan2(-sun.x, -sun.z);
  // The sine is kept away from 0 and 1, so the light neither grazes the horizon nor points
  // straight down. The floor of 0.15 is about 8.6 degrees; a photographed sun may sink to 0.015,
  // about 0.9 degrees.
  broad.pitch = std::asin(photographic ? std::clamp(sun.y, 0.015f, 0.9999f) : std::clamp(sun.y, 0.15f, 0.997f));
  return broad;
}

bool CloseShadowRegion::may_hold(const shadow_fit_detail::Sphere& sphere) const {
  const Vec3 offset = sphere.center - camera.target;
  const float depth = dot(offset, forward_axis);
  return !beside(*this, offset, sphere.radius) && depth + sphere.radius >= camera.near &&
         depth - sphere.radius <= camera.far;
}

CloseShadowRegion close_shadow_region(const Camera& camera, const Camera& broad, std::uint32_t size,
                                      std::span<const ShadowCaster> casters) {
  if (!camera.is_perspective() || broad.projection != orthographic_projection || size == 0) return {};
  const Lens view = lens(camera);
  const float reach = std::min(view.far, close_reach);
  const auto corners = reach > view.near ? frustum_corners(camera, view.near, reach) : std::nullopt;
  if (!corners) return {};
  // A sphere is as wide whichever way the eye turns, so the texels keep their size.
  const auto [center, radius] = sphere_around(*corners);
  const auto texels = static_cast<float>(size);
  CloseShadowRegion close;
  // The slack of 2 / texels leaves room for the shift to the grid below, and rounding up to
  // eighths absorbs small float differences in the radius. A radius of 100 with 2048 texels gives
  // 100.125.
  close.margin = std::ceil((2 / texels + 1) * radius * 8) / 8;
  const CameraBasis axes = basis(broad);
  if (!(close.margin > 0 && close.margin <= 65536) || !finite(axes.right) || !finite(axes.up) || !finite(axes.forward))
    return {};
  close.right_axis = axes.right;
  close.up_axis = axes.up;
  close.forward_axis = axes.forward;

  // The map moves by whole texels only, else the edges of shadows would crawl.
  const float texel = 2 * close.margin / texels;
  // The shift along one axis to the nearest multiple of a texel: at 10.3 with texels of 0.25, the
  // nearest is 10.25 and the shift -0.05.
  const auto to_grid = [&, from = center](Vec3 axis) {
    return axis * (std::floor(dot(axis, from) / texel + 0.5f) * texel - dot(axis, from));
  };
  close.camera = broad;
  close.camera.view_height = 2 * close.margin;
  close.camera.aspect = 1;
  close.camera.target = center + to_grid(axes.right) + to_grid(axes.up);
  // Needs the axes, the margin and the snapped target set above. The view matrix in turn needs the
  // near and far set here.
  fit_depth(close, *corners, casters, texel);

  const float range = close.camera.far - close.camera.near;
  close.view = close.camera.view_projection();
  if (!(range >= 1 && range <= 1e7f) || !finite_affine(close.view)) return {};
  close.bias = metric_shadow_bias(texel, range);
  close.region = joined(camera.ray_direction(), reach);
  return close;
}

}  // namespace kry::render::d3d11
