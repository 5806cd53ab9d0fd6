/*
 * Checks the sample directions used to filter a surrounding sky, first as numbers and then in a
 * drawn picture. The directions are tested for unit length and for how far they spread around +z.
 * The picture test puts a white ball under an equally bright sky, where it must reflect just what
 * lies behind it and so disappear.
 */
#include "render/device/light/environment-samples.h"

#include <gtest/gtest.h>

#include "stage.h"

namespace kry::render::test {
namespace {

using detail::prepared_environment_samples;

float mean_height(float roughness, bool diffuse) {
  float sum = 0;
  for (const Vec4 sample : prepared_environment_samples(roughness, diffuse, 64, 7).prepared_filter_samples) {
    EXPECT_NEAR(length(Vec3{sample.x, sample.y, sample.z}), 1, 1e-3f);
    EXPECT_TRUE(sample.w >= 0 && sample.w <= 6);
    sum += sample.z;
  }
  // A request for 64 yields 128 samples; with another count the mean at roughness 0 would not be
  // 1.
  return sum / 128;
}

TEST(RenderEnvironmentSamples, SpreadWithTheRoughness) {
  EXPECT_NEAR(mean_height(0, false), 1, 1e-3f);
  EXPECT_NEAR(mean_height(1, false), 0, 0.01f);        // the whole sphere
  EXPECT_NEAR(mean_height(1, true), 2.0f / 3, 0.01f);  // by the cosine
  // NAN compares false with both bounds, so a check for too small or too large alone would let it
  // through.
  for (const float roughness : {1.5f, NAN})
    EXPECT_EQ(refusal([&] { mean_height(roughness, false); }), "Invalid environment sampling parameters");
  EXPECT_THROW(prepared_environment_samples(0, false, 0, 1), std::invalid_argument);
}

// Filtering and the table neither add light nor lose it.
TEST(RenderEnvironmentSamples, AWhiteBallVanishesUnderAnEvenSky) {
  const auto sky = panorama(16, [](float, float) { return std::array<std::uint16_t, 3>{0x3400, 0x3400, 0x3400}; });
  Scene scene = physical_scene();
  scene.terrain_mesh = nullptr;
  scene.atmosphere = true;
  scene.cast_shadows = false;
  scene.photographic_environment = std::make_shared<PhotographicEnvironment>(PhotographicEnvironment{sky, sky});
  Stage stage(64, 64);
  const Picture empty = stage.draw(scene, from_above({}, 50));
  for (const float metallic : {0.0f, 1.0f}) {
    for (const float roughness : {0.1f, 0.5f, 1.0f}) {
      scene.instances = {
          {.mesh = ball(20),
           .material = std::make_shared<Material>(Material{.metallic = metallic, .roughness = roughness})}};
      EXPECT_EQ(differing(empty, stage.draw(scene, from_above({}, 50)), 2), 0) << metallic << " " << roughness;
    }
  }
  // The counter-check: a slightly grey ball must show, or a ball that was never drawn would pass
  // above.
  scene.instances[0].tint = {0.8f, 0.8f, 0.8f, 1};
  EXPECT_GT(differing(empty, stage.draw(scene, from_above({}, 50)), 2), 1500);
}

}  // namespace
}  // namespace kry::render::test
