// The order in which the battlefield is painted, and the fog over it.
#include <gtest/gtest.h>

#include "platform/processes/job-pool.h"
#include "present/world/draw-planning.h"
#include "present/world/fog-grid.h"
#include "present/world/viewport.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::present::world_renderer {
namespace {

// Features with a last value of 9 go to the flat list, those with 10, 12 or -1 among the units.
// Units with an odd second value are interleaved, the others listed apart. Within a row, units
// keep the order they were given in, while features are sorted by their first value: 3 comes
// before 5.
TEST(DrawPlanning, GoesRowByRowWithUnitsBeforeFeatures) {
  const FeatureDrawSite features[]{{5, 2, 10}, {3, 2, -1}, {9, 0, 9}, {0, 1, 9}, {0, 1, 12}};
  const UnitDrawSite units[]{{40 << 16, 1}, {5 << 16, 5}, {35 << 16, 1}, {0, 2}, {-9 << 16, 0}};
  BattlefieldDrawPlan plan;
  plan_battlefield_draws(features, units, 0, plan);
  EXPECT_EQ(plan.flat_features, (std::vector<u32>{2, 3}));
  EXPECT_EQ(plan.other_units, (std::vector<u32>{3, 4}));
  const auto feature = BattlefieldDraw::feature, unit = BattlefieldDraw::unit;
  EXPECT_EQ(plan.interleaved,
            (std::vector<BattlefieldDraw>{{unit, 1}, {feature, 4}, {unit, 0}, {unit, 2}, {feature, 1}, {feature, 0}}));
  // A row is 16 high and the second argument is taken off first: 20 - 8 is still in row 0, 24 - 8
  // is exactly the start of row 1.
  EXPECT_EQ(unit_draw_row(20 << 16, 8), 0);
  EXPECT_EQ(unit_draw_row(24 << 16, 8), 1);
}

constexpr u8 player = 1;

// 6 x 5 cells, of which the player has seen the inner ones and sees one now.
struct Ground {
  sim::visibility_state::PlayerSightGrid sight{6, 5, std::vector<u16>(30), player, nullptr};
  std::vector<u16> coverage = std::vector<u16>(30);
  Ground() {
    for (std::size_t y = 1; y < 4; ++y)
      for (std::size_t x = 1; x < 5; ++x) sight.mapped[y * 6 + x] = 1 << player;
    // Being seen now is kept apart from having been seen: mapped has a bit for each player,
    // coverage an entry for each cell.
    coverage[2 * 6 + 2] = 1;
  }
};

// Gives each way of painting its own red value, so one byte tells which was used: 1 for unmapped,
// 4 for dithered, and 50 for the grey of a ground of 100.
FogShading shading() {
  FogShading shading;
  for (std::size_t i = 0; i < 256; ++i) shading.grey[i] = {static_cast<u8>(i / 2), 0, 0};
  shading.unmapped_rgb = {1, 2, 3};
  shading.dither_rgb = {4, 5, 6};
  return shading;
}

TEST(FogGrid, CornersAreTheMiddlesOfCells) {
  const Ground ground;
  const FogGrid grid = build_fog_grid(ground.sight, player, ground.coverage, {true, true}, 0, 0, 192, 160);
  EXPECT_EQ(grid.first_column, -1);
  EXPECT_EQ(grid.offset_x, -16);
  // A tile spans the middles of four cells, from (x, y) to (x + 1, y + 1), with bits 1, 2, 4 and 8
  // row by row. The grid begins one tile outside the map, hence the + 1. Tile (2, 2) has the
  // visible cell as its first corner, so 15 - 1 = 14; tile (1, 1) has it as its last, so 15 - 8 =
  // 7.
  const auto tile = [&](i32 x, i32 y) { return grid.tiles[static_cast<std::size_t>((y + 1) * grid.columns + x + 1)]; };
  EXPECT_EQ(tile(2, 2).unseen, 14) << "all but the cell that is seen";
  EXPECT_EQ(tile(1, 1).unseen, 7);
  EXPECT_EQ(tile(0, 0).unmapped, 7);
  EXPECT_EQ(tile(1, 1).unmapped, 0);
  EXPECT_EQ(tile(-1, 1).unmapped, 15) << "the border looks like the cells inside";
  EXPECT_EQ(build_fog_grid(ground.sight, player, ground.coverage, {}, 0, 0, 192, 160).tiles[0].unseen, 0);
  EXPECT_TRUE(build_fog_grid(ground.sight, player, {}, {}, 0, 0, -63, 9).tiles.empty());
}

TEST(FogGrid, DrawsWholeTilesAndShapesAtAnyScale) {
  const Ground ground;
  const FogGrid grid = build_fog_grid(ground.sight, player, ground.coverage, {true, true}, 0, 0, 192, 160);
  FogTileSet tiles;
  tiles.shapes.resize(112);
  // With a single pixel in the mask, a tile drawn from a shape can be told from one that is filled
  // whole.
  for (FogTileArt& shape : tiles.shapes) shape.mask[0] = 1;
  platform::job_pool::Pool pool{3};
  for (const u32 scale : {1u, 2u}) {
    for (const bool dithered : {false, true}) {
      FogShading shades = shading();
      shades.dithered = dithered;
      const u32 width = 192 * scale, height = 160 * scale;
      Surface surface{width, height, std::vector<u8>(std::size_t{width} * height * 3, 100)};
      const FogView view{0, 0, static_cast<i32>(width), static_cast<i32>(height), 0, 0, scale << 16};
      draw_fog_grid(surface, view, grid, tiles, shades, &pool);
      // Reads the red byte of the first screen pixel that belongs to a pixel of the map, so the
      // same expectations serve both scales.
      const auto at = [&](u32 x, u32 y) { return surface.pixels[(y * scale * width + x * scale) * 3]; };
      EXPECT_EQ(at(5, 5), 1) << "never seen";
      // Between four cells that were seen and aren't now.
      EXPECT_EQ(at(120, 80), dithered ? 4 : 50);
      EXPECT_EQ(at(121, 80), dithered ? 100 : 50);
      // Tiles start at 80, so this is pixel (5, 5) of tile (2, 2), and (80, 80) is its first.
      EXPECT_EQ(at(85, 85), 100) << "inside a shape that covers only its first pixel";
      EXPECT_EQ(at(80, 80), dithered ? 4 : 50);
      EXPECT_EQ(at(48, 16), 0) << "a black shape in the colour of its pixel";
      if (scale == 2) {
        // At scale 2, screen pixel (241, 161) still belongs to map pixel (120, 80), so the dither
        // must give both the same colour.
        EXPECT_EQ(surface.pixels[(161 * width + 241) * 3], dithered ? 4 : 50) << "a pixel of the map is a square";
      }
    }
  }
}

}  // namespace
}  // namespace zq::present::world_renderer
