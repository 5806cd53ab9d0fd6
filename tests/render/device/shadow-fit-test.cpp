/*
 * Checks the shadow fitting by its numbers alone, without drawing a picture. The regions come by
 * one path: a camera, the broad fit for it under a fixed sun, then the close region with its
 * casters. The tests read from it whether a close map exists, whether it keeps to its texel grid
 * and how far its near plane reaches.
 */
#include "render/device/light/shadow-fit.h"

#include <gtest/gtest.h>

#include "stage.h"

namespace kry::render::test {
namespace {

using namespace d3d11;

constexpr Vec3 sun{-0.4f, 0.8f, -0.3f};

CloseShadowRegion region_of(const Camera& camera, std::span<const ShadowCaster> casters = {}) {
  return close_shadow_region(camera, fit_broad_shadow(camera, sun, false), 1024, casters);
}

TEST(RenderShadowFit, TheBiasFollowsTheTexel) {
  const Vec4 bias = metric_shadow_bias(0.5f, 100);
  EXPECT_FLOAT_EQ(bias.y, 0.000125f);
  EXPECT_FLOAT_EQ(bias.z, 0.000625f);
  EXPECT_FLOAT_EQ(bias.w, 0.00125f);
  EXPECT_EQ(metric_shadow_bias(0.5f, 0), Vec4{});
}

TEST(RenderShadowFit, OnlyANearPerspectiveViewHasACloseMap) {
  Camera camera = eye_at({0, 30, 0}, {50, 0, 80});
  EXPECT_TRUE(region_of(camera).exists());
  EXPECT_FALSE(region_of(from_above({}, 100)).exists());
  EXPECT_EQ(fit_broad_shadow(from_above({}, 100), sun, false).view_height, 512);
  camera.perspective_near = 200;
  EXPECT_FALSE(region_of(camera).exists());
  camera.perspective_near = 1;
  camera.eye.x = NAN;
  EXPECT_FALSE(region_of(camera).exists());
}

TEST(RenderShadowFit, TheCloseMapMovesByWholeTexels) {
  Camera camera = eye_at({0, 30, 0}, {50, 0, 80});
  for (int step = 0; step < 20; ++step) {
    camera.eye += {0.037f, 0, 0.011f};
    const CloseShadowRegion region = region_of(camera);
    for (const Vec3 axis : {region.right_axis, region.up_axis}) {
      // 2 * margin / 1024 is the size of one texel, so a whole number here means that the grid
      // stays put while the eye creeps.
      const float texels = dot(axis, region.camera.target) / (2 * region.margin / 1024);
      EXPECT_NEAR(texels, std::round(texels), 0.01f);
    }
  }
}

TEST(RenderShadowFit, TheCloseMapReachesUpToCastersAboveIt) {
  const Camera camera = eye_at({0, 30, 0}, {50, 0, 80});
  const CloseShadowRegion bare = region_of(camera);
  const Vec3 above = bare.camera.target + normalize(sun) * 900;
  const auto mesh = ball(5);
  const auto near_with = [&](Vec3 place) {
    return region_of(camera, {{{mesh.get(), translation(place)}}}).camera.near;
  };
  EXPECT_FALSE(bare.may_hold({above, 5}));
  // The ball's far end lies 900 + 5 from the target towards the sun, so near must pass -905 to
  // take it in.
  EXPECT_LT(near_with(above), -905);
  EXPECT_EQ(near_with(above + bare.right_axis * 500), bare.camera.near);
  // A caster with a negative radius must leave the near plane where it was.
  mesh->bounds_radius = -1;
  EXPECT_EQ(near_with(above), bare.camera.near);
}

}  // namespace
}  // namespace kry::render::test
