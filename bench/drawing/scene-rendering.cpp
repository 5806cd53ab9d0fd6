// What a frame of the 3D renderer costs: recording it, and drawing it on this machine's device.
#include <benchmark/benchmark.h>

#include <cmath>

#include "render/device/offscreen.h"
#include "render/scene/camera.h"
#include "render/scene/quality.h"
#include "render/scene/scene.h"
#include "render/scene/terrain.h"

namespace {

using namespace kry::render;

// Times the 3D renderer on made-up scenes: the recording of 10,000 small draws on the calling
// thread, and whole battlefield frames drawn offscreen. Both use the same helpers, which build
// meshes from waves, textures from hashed numbers, and instances that combine them. Each benchmark
// draws one frame before its loop, so that first-time work is not counted.
std::shared_ptr<const Mesh> mound(unsigned samples, float cell_size, float height) {
  Terrain terrain{.width = samples, .height = samples, .cell_size = cell_size};
  // Samples go row by row: i % samples is the column and i / samples the row. The factor 1 + sin *
  // cos stays between 0 and 2, so a height of 30 gives ground between 0 and 60.
  for (unsigned i = 0; i < samples * samples; ++i)
    terrain.heights.push_back(height * (1 + std::sin(i % samples * 0.3f) * std::cos(i / samples * 0.23f)));
  return build_terrain(terrain);
}

std::shared_ptr<const Texture> speckles(unsigned seed) {
  auto texture = std::make_shared<Texture>(Texture{128, 128});
  // Every fourth byte is an opaque alpha. The others add the top six bits of a wrapping product, 0
  // to 63, to 96: for i = 0 and seed 1 that is 96 + 39 = 135.
  for (unsigned i = 0; i < 128 * 128 * 4; ++i)
    texture->pixels.push_back(i % 4 == 3 ? 255 : static_cast<std::uint8_t>(96 + ((i + seed) * 2654435761u >> 26)));
  return texture;
}

// Pieces of 200 kinds and 16 materials, in an order that changes both at every draw.
std::vector<Instance> pieces(int count) {
  std::vector<std::shared_ptr<const Mesh>> meshes;
  std::vector<std::shared_ptr<const Material>> materials;
  // The 200 meshes have the same shape but are separate objects.
  for (int i = 0; i < 200; ++i) meshes.push_back(mound(3, 4, 5));
  for (int i = 0; i < 16; ++i) materials.push_back(std::make_shared<Material>(Material{.base_color_map = speckles(i)}));
  std::vector<Instance> instances;
  // A pair of mesh and material comes back after 400 draws, the least common multiple of 200 and
  // 16, so 10,000 pieces hold 25 of each pair. Positions stay within x 724 to 1,323 and z 824 to
  // 1,223, round the camera's target: piece 20 lies at x = 864, z = 1,084.
  for (int i = 0; i < count; ++i)
    instances.push_back({.mesh = meshes[i % 200],
                         .model = translation({724.0f + i * 37 % 600, 60, 824.0f + i * 53 % 400}),
                         .material = materials[i % 16]});
  return instances;
}

// Looks at the middle of the battlefield's terrain, whose 128 cells of 16 are 2,048 wide.
const Camera overhead{.target = {1024, 30, 1024}, .aspect = 16.0f / 9};

// The time of this thread only; the device's work is waited for outside it.
void record_draws(benchmark::State& state) {
  Scene scene{.instances = pieces(10000), .cast_shadows = false, .physical = true, .ambient_contact = false};
  if (state.range(0) == 0)  // what is being built is never grouped
    for (Instance& instance : scene.instances) instance.build_effect.construction_parameters.w = 1;
  Renderer renderer;
  OffscreenTarget target(renderer, 64, 36);
  target.draw(scene, overhead);
  std::string error;
  for (auto _ : state) {
    renderer.render_to_texture(target.texture(), scene, overhead, error, Completion::flush);
    state.PauseTiming();
    // Without this wait, device work of one iteration could run on into the recording of the next.
    renderer.wait_idle(error);
    state.ResumeTiming();
  }
  // Shows how many draws the last frame needed, and so what grouping saves between the two
  // arguments.
  state.counters["draws"] = static_cast<double>(renderer.statistics().draws);
}
BENCHMARK(record_draws)->ArgName("grouped")->Arg(0)->Arg(1)->Iterations(10)->Unit(benchmark::kMillisecond);

// A battlefield at 1280 x 720, read back. On the software device the processor time is that of all its threads.
void draw_battlefield(benchmark::State& state) {
  const QualityOptions quality = quality_options(static_cast<QualityPreset>(state.range(0)));
  auto layers = std::make_shared<TerrainLayers>();
  layers->albedo_maps = {speckles(1), speckles(2), speckles(3)};
  // The visibility grid, 64 cells of 32, spans the same 2,048 as the terrain; the two sizes have
  // to change together.
  Scene scene{.terrain_mesh = mound(129, 16, 30),
              .terrain_material = std::make_shared<Material>(Material{.terrain_layers = layers}),
              .instances = pieces(1000),
              .visibility_width = 64,
              .visibility_height = 64,
              .visibility_cell_size = 32,
              .visibility = std::vector<std::uint8_t>(64 * 64, 255),
              .cast_shadows = quality.shadow_map_size != 0,
              .shadow_map_size = quality.shadow_map_size,
              .lighting = state.range(1) != 0,
              .sample_count = quality.sample_count,
              .physical = true,
              .atmosphere = true,
              .cached_terrain_blend = true};
  Renderer renderer;
  OffscreenTarget target(renderer, 1280, 720);
  target.draw(scene, overhead);
  for (auto _ : state) {
    // The sky moves on, so no frame repeats the input of the one before.
    scene.sky_time += 0.03f;
    benchmark::DoNotOptimize(target.draw(scene, overhead));
  }
}
BENCHMARK(draw_battlefield)
    ->ArgNames({"preset", "lit"})
    ->Args({0, 0})
    ->Args({0, 1})
    ->Args({1, 1})
    ->Iterations(3)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
