// What a frame of the battlefield costs at 1920 x 1080 with 500 units, and each of its steps.
// The argument is the number of threads.
#include <benchmark/benchmark.h>

#include <algorithm>

#include "formats/tnt.h"
#include "platform/processes/job-pool.h"
#include "present/model/supersampled-units.h"
#include "present/test-model.h"
#include "present/world/area-filter.h"
#include "present/world/fog-grid.h"
#include "present/world/viewport.h"
#include "sim/rules/sight/visibility-state.h"

namespace {

using namespace zq;
using namespace zq::present;
using namespace zq::present::model;
namespace wr = zq::present::world_renderer;

// Times the steps of drawing a battlefield into one RGB frame: terrain, unit planning and fog
// apart, and a whole frame that also draws the units. One field, filled from a fixed number
// generator, is built once and shared, so pixels, plans and camera carry over from one benchmark
// to the next. Units take two passes: a plan made on the calling thread, then bands of rows drawn
// on the pool and joined at the end. Planning must come before drawing, which reads the bridge and
// the plans. The area filter is timed on buffers of its own.
constexpr u32 width = 1920, height = 1080, unit_count = 500;

struct Battlefield {
  Palette palette = test::cube_palette();
  wr::PaletteBytes palette_bytes;
  formats::tnt::Map map;
  wr::Surface frame{width, height, std::vector<u8>(std::size_t{width} * height * 3)};
  ModelDisplay display;
  World world;
  ModelRenderer renderer;
  std::vector<std::unique_ptr<test::TestUnit>> units;
  std::vector<SupersampledUnitPlan> plans = std::vector<SupersampledUnitPlan>(unit_count);
  RgbBridge bridge;
  std::vector<BridgeBand> bands;
  std::vector<ModelRenderer> band_renderers = std::vector<ModelRenderer>(32);
  std::vector<SupersampleScratch> scratch = std::vector<SupersampleScratch>(32);
  sim::visibility_state::PlayerSightGrid sight;
  std::vector<u16> coverage;
  wr::FogTileSet fog_tiles;
  wr::FogShading fog_shading;
  i32 camera = 0;

  Battlefield() {
    // Reads the palette as one run of 1,024 bytes from the first red one on, so it relies on the
    // entries lying in memory without gaps.
    std::copy_n(&palette[0].red, 1024, palette_bytes.begin());
    map.tiles_across = map.tiles_down = 128;
    map.tile_count = 1000;
    map.tile_map.resize(128 * 128);
    // 1,000 tiles of 1,024 pixels, matching tile_count; tile_map holds numbers below 1,000, so
    // each of them has its pixels.
    map.tile_pixels.resize(1'024'000);
    u32 state = 1;
    // A linear congruential generator whose u32 state wraps on overflow. The upper half is
    // returned because the low bits of such a generator repeat soon. From state 1 the first result
    // is 1,015,568,748 >> 16 = 15,496, so the first tile is number 496.
    const auto random = [&state] { return (state = state * 1'664'525 + 1'013'904'223) >> 16; };
    for (u16& tile : map.tile_map) tile = static_cast<u16>(random() % 1000);
    for (u8& pixel : map.tile_pixels) pixel = static_cast<u8>(random() % 40 + 50);
    build_model_display(display, palette);
    renderer.world = &world;
    renderer.origin_x = renderer.origin_y = 0;
    renderer.display_flags = display_shadows | display_silhouettes | display_shaded | display_antialiased;
    renderer.ground_height = [](void*, const FixedVec3&) { return 0; };
    for (u32 i = 0; i < unit_count; ++i) {
      test::TestUnit& unit = *units.emplace_back(std::make_unique<test::TestUnit>());
      unit.unit.index = static_cast<u16>(i);
      // Positions are 16.16 fixed point. The generator gives 0 to 65,535, enough for the remainder
      // to reach all columns and rows of the frame.
      unit.unit.x = static_cast<i32>(random() % width) << 16;
      unit.unit.z = static_cast<i32>(random() % height) << 16;
      unit.unit.heading = static_cast<u16>(random());
      unit.instance.pieces[2].flags =
          sim::model_runtime::piece_visible | sim::model_runtime::piece_shaded;  // the lantern moves
    }
    sight.width = sight.height = 128;
    sight.mapped.assign(128 * 128, 1);
    coverage.resize(128 * 128);
    // About two cells in three become 1 and the rest 0, so the fog has many borders.
    for (u16& cell : coverage) cell = random() % 3 != 0;
    fog_tiles.shapes.resize(112);
    for (auto& shape : fog_tiles.shapes)
      for (u8& mask : shape.mask) mask = random() % 2;
  }

  // The camera wraps at 64 pixels, so the view stays near the map's left edge however long the
  // benchmark runs.
  void terrain(platform::job_pool::Pool* pool) {
    wr::fill_scaled_viewport(map, palette_bytes, static_cast<u32>(camera % 64), 0, 4096, 4096,
                             {frame.pixels.data(), width, width, height}, 1, pool);
  }

  // Plans lie at the index of their unit, and draw_units pairs them the same way. The box of 64
  // pixels round a unit is also what draw_units uses to tell which bands the unit touches, so the
  // two have to change together.
  void plan_units(u32 factor) {
    const Rect32 all{0, 0, width - 1, height - 1};
    const DisplayScope scope = enter_display(&display);
    bridge_begin(bridge, {frame.pixels.data(), width, height, width * 3}, all, 1, palette);
    for (u32 i = 0; i < unit_count; ++i) {
      note_piece_changes(units[i]->ref());
      const Unit& unit = units[i]->unit;
      const i32 x = unit.x >> 16, y = unit.z >> 16;
      plan_unit_supersampled(renderer, bridge, units[i]->ref(), {x - 64, y - 64, x + 64, y + 64}, false,
                             unit_supersampling_from_factor(factor), plans[i]);
    }
    leave_display(scope);
  }

  // Bands share the bridge, the units and the plans, but each has a renderer and scratch space of
  // its own, prepared before the pool starts.
  void draw_units(platform::job_pool::Pool* pool, u32 threads) {
    // Two bands are asked for per thread: 8 threads ask for 16, within the 32 renderers and
    // scratch slots.
    const i32 count = bridge_split(bridge, static_cast<i32>(threads * 2), bands);
    for (std::size_t i = 1; i < bands.size(); ++i) bridge_band_colours(bridge, bands[i]);
    for (i32 i = 0; i < count; ++i) copy_renderer_settings(renderer, band_renderers[std::size_t(i)]);
    platform::job_pool::run_bands(pool, static_cast<u32>(count), [&](u32 band) {
      const DisplayScope scope = enter_display(&display);
      BridgeBand& own = bands[band];
      // Starts false in each band and is handed to every draw of it, so a band that no unit
      // reaches skips bridge_end.
      bool open = false;
      for (u32 i = 0; i < unit_count; ++i) {
        const i32 y = units[i]->unit.z >> 16;
        // A unit at y = 100 spans rows 36 to 163: a band that starts at row 165 or ends before row
        // 36 skips it. A unit across a border is drawn in both bands. The units go by rising index
        // everywhere, so overlaps keep the same order in all bands.
        if (y + 64 < own.first_row || y - 64 >= own.end_row) continue;
        draw_planned_unit(band_renderers[band], bridge, &own, scratch[band], units[i]->ref(), plans[i], open);
      }
      if (open) bridge_end(bridge, own);
      leave_display(scope);
    });
    // Joining waits until run_bands is done with the bands, and goes through them one by one on
    // the calling thread.
    for (BridgeBand& band : bands) bridge_join_band(bridge, band);
  }

  // Takes the same camera remainder as terrain, so that the fog scrolls with the ground.
  void fog(platform::job_pool::Pool* pool) {
    const wr::FogGrid grid = wr::build_fog_grid(sight, 0, coverage, {true, true}, camera % 64, 0, width, height);
    wr::draw_fog_grid(frame, {0, 0, width, height, camera % 64, 0, 0}, grid, fog_tiles, fog_shading, pool);
  }
};

// The field is built at the first call, which run makes before its timed loop.
Battlefield& battlefield() {
  static Battlefield field;
  return field;
}

// Starting the pool, a first terrain and a first plan at factor 1 stay outside the timing, so a
// step finds a filled frame and valid plans.
template <class Step>
void run(benchmark::State& state, Step&& step) {
  platform::job_pool::Pool pool{static_cast<u32>(state.range(0))};
  Battlefield& field = battlefield();
  field.terrain(&pool);
  field.plan_units(1);
  for (auto _ : state) step(field, &pool);
}

void Terrain(benchmark::State& state) {
  run(state, [](Battlefield& field, auto* pool) { field.terrain(pool); });
}
void PlanUnits(benchmark::State& state) {
  run(state, [](Battlefield& field, auto*) { field.plan_units(1); });
}
void Fog(benchmark::State& state) {
  run(state, [](Battlefield& field, auto* pool) { field.fog(pool); });
}
// The first argument sets both the pool's size and the number of bands, the second the
// supersampling factor. The camera moves one pixel a frame, so that successive frames differ.
void WholeFrame(benchmark::State& state) {
  const u32 threads = static_cast<u32>(state.range(0)), factor = static_cast<u32>(state.range(1));
  run(state, [&](Battlefield& field, auto* pool) {
    ++field.camera;
    field.terrain(pool);
    field.plan_units(factor);
    field.draw_units(pool, threads);
    field.fog(pool);
  });
}
void AreaFilter(benchmark::State& state) {
  platform::job_pool::Pool pool{static_cast<u32>(state.range(0))};
  wr::AreaPlan plan;
  // The plan decides how large the scene must be, so it comes before the scene is allocated.
  wr::plan_area_filter(plan, 0xA000, width, height, 0, 0);
  const std::vector<u8> scene(std::size_t{plan.scene_width} * plan.scene_height * 3, 77);
  std::vector<u8> picture(std::size_t{width} * height * 3);
  for (auto _ : state)
    wr::area_filter_rgb24(plan, {scene.data(), plan.scene_width, plan.scene_height, plan.scene_width},
                          {picture.data(), width, height, width}, &pool);
}

// Real time is measured because pool threads do part of the work, which the main thread's
// processor time would leave out.
BENCHMARK(Terrain)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(PlanUnits)->Arg(1)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Fog)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(AreaFilter)->Arg(1)->Arg(8)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(WholeFrame)
    ->Args({1, 1})
    ->Args({4, 1})
    ->Args({8, 1})
    ->Args({8, 2})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}  // namespace

BENCHMARK_MAIN();
