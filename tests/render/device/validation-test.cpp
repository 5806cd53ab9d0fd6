// Independent judges of what the renderer hands to Vulkan: the validation layer and the validator of SPIR-V.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "render/device/shaders/shader-variants.h"
#include "stage.h"
#include "support/command.h"
#include "support/places.h"
#include "support/sanitizers.h"

namespace kry::render::test {
namespace {

using namespace d3d11;

// Runs chosen render tests in a child process under Vulkan's validation layer and searches their
// log for complaints, then compiles the shader variants a scene can ask for and puts each distinct
// program before spirv-val. The second test gathers its programs through an observer on
// ShaderVariants, which is set before the shaders are made and cleared before the programs are
// checked.
TEST(RenderValidation, TheValidationLayerHasNothingToSay) {
  if (zq::test::with_sanitizers()) GTEST_SKIP() << "the validation layer leaks";
  // None of these patterns matches a test of this suite, so the child run cannot start itself
  // again.
  constexpr const char* tests =
      "Direct3D.*:*ABallThrows*:*MoreSamples*:*CachedTerrainBlend*:*APhotographIs*:*HiddenByAWall/1:*GroupsWhatItCan*";
  std::string log;
  EXPECT_TRUE(zq::test::run("VK_INSTANCE_LAYERS=VK_LAYER_KHRONOS_validation VK_LOADER_DEBUG=layer '" +
                                (zq::test::program_folder() / "test-render").string() + "' '--gtest_filter=" + tests +
                                "'",
                            &log))
      << log;
  // Silence proves nothing unless the layer was loaded and tests ran, so the log must show both.
  EXPECT_THAT(log, testing::HasSubstr("Insert instance layer \"VK_LAYER_KHRONOS_validation\""));
  EXPECT_THAT(log, testing::HasSubstr("OK ] RenderSurfaces."));
  EXPECT_EQ(log.find("Validation "), std::string::npos) << log;
}

// Every combination that a scene can ask for.
void compile_all_variants(ShaderVariants& shaders) {
  for (unsigned bits = 0; bits < 1u << 9; ++bits) {
    const auto bit = [&](int n) { return (bits >> n & 1) != 0; };
    Shading s{bit(0), bit(1), bit(2), bit(3), bit(4), bit(5), bit(6), false, bit(7), bit(8)};
    // Physical shading must be on for layers or an environment, an environment for a photograph or
    // background, and vertex blending takes layers without lighting or shadows.
    if ((!s.physical && (s.layered || s.environment)) || (!s.environment && (s.photographic || s.background)) ||
        (s.vertex_blend && (!s.layered || s.lighting || s.shadows)))
      continue;
    shaders.scene_vertex(s);
    shaders.scene_pixel(s);
    s.cached = s.vertex_blend;
    shaders.scene_vertex(s);
    // Vertex blending implies layers, so cached is never on in this loop.
    for (int kind = 1; kind <= 7 && !s.layered && !s.background; ++kind) {
      s.volume = static_cast<EffectKind>(kind);
      shaders.scene_pixel(s);
    }
  }
  shaders.depth_pixel();
  for (const bool photographic : {false, true}) {
    shaders.sky_pixel(photographic);
    shaders.environment_pixel(photographic);
  }
  shaders.filter_environment();
  shaders.integrate_environment();
  for (const char* entry : {"filter_environment", "integrate_environment"})
    compile_text("reference", entry, "cs_5_0", {{"KRY_ENVIRONMENT_REFERENCE_SAMPLES", 1}});
  compile_text("defaults", "pixel_main", "ps_5_0", {});
}

TEST(RenderValidation, EveryShaderVariantIsValidCode) {
  // Static, so that the observer reaches it without a capture; the set keeps equal programs once.
  static std::set<std::vector<std::uint8_t>> programs;
  const Renderer renderer;
  ShaderVariants::code_observer = [](std::span<const std::byte> code) {
    const auto* bytes = reinterpret_cast<const std::uint8_t*>(code.data());
    programs.emplace(bytes, bytes + code.size());
  };
  ShaderVariants shaders(static_cast<ID3D11Device*>(renderer.device()));
  EXPECT_NO_THROW(compile_all_variants(shaders));
  ShaderVariants::code_observer = nullptr;

  // If the observer had never been called, the loop below would have nothing to fail on.
  EXPECT_GT(programs.size(), 70u);
  const zq::test::TemporaryFolder folder;
  for (const auto& program : programs) {
    zq::test::write_file(folder / "code.spv", program);
    std::string log;
    EXPECT_TRUE(zq::test::run("spirv-val --target-env vulkan1.3 '" + (folder / "code.spv").string() + "'", &log))
        << log;
  }
}

}  // namespace
}  // namespace kry::render::test
