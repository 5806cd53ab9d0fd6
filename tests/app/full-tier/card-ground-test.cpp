// Ground and fog as the graphics card gets them.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "app/drawing/full-tier/full-fog.h"
#include "app/drawing/full-tier/world-target-plan.h"
#include "app/drawing/renderer/tiers/supersample-budget.h"
#include "formats/tnt.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::full_terrain;
using card::Sampling;

namespace {

// 6 x 6 tiles that all differ, on pages of 9.
struct CardGround : testing::Test {
  // Fresh for each test, as is the frame, so quads that one test appends never count in another's
  // cover().
  TerrainAtlas atlas;
  std::vector<card::PageHandle> pages{11, 12, 13, 14};
  card::CardFrame frame;

  CardGround() {
    // The tile map is the identity and tile n is 32 x 32 pixels of the value n, so no two tiles
    // can share a place in the atlas. At nine to a page, 36 tiles fill exactly the four pages that
    // have handles.
    formats::tnt::Map map;
    map.tiles_across = map.tiles_down = 6;
    map.tile_count = 36;
    for (u16 tile = 0; tile < 36; ++tile) {
      map.tile_map.push_back(tile);
      map.tile_pixels.insert(map.tile_pixels.end(), 1024, static_cast<u8>(tile));
    }
    const std::array<u8, 1024> palette{};
    EXPECT_EQ(build_terrain_atlas(map, 6, 6, palette, {}, 128, atlas), present::gpu_world::TerrainAtlasError::none);
    EXPECT_EQ(atlas.pages.size(), pages.size());
  }

  // The sum over all quads of the frame there, each by the mean alpha of its corners.
  f32 cover(f32 x, f32 y) const {
    // Three corners give the bounds, as the quads are upright rectangles. The bounds are half
    // open, so a point on a shared edge counts for one quad only. The mean of the corners is the
    // true alpha only in the middle of a quad, or where all four are alike.
    f32 sum = 0;
    for (auto quad = frame.vertices.begin(); quad != frame.vertices.end(); quad += 4) {
      const auto [left, right] = std::minmax({quad[0].x, quad[1].x, quad[2].x});
      const auto [top, bottom] = std::minmax({quad[0].y, quad[1].y, quad[2].y});
      for (int i = 0; i < 4 && x >= left && x < right && y >= top && y < bottom; ++i) sum += quad[i].colour.a / 4;
    }
    return sum;
  }
};

// The offset of -16 puts the corners of the cells on the middles of the 32-pixel tiles: cell 3
// begins at 3 * 32 - 16 = 80, the middle of tile 2.
full_fog::FogGrid fog_of(i32 columns, i32 rows, present::world_renderer::FogTile cell) {
  return {
      .columns = columns, .rows = rows, .offset_x = -16, .offset_y = -16, .tiles = {std::size_t(columns * rows), cell}};
}

}  // namespace

TEST(TerrainPlan, TakesTheLevelsAroundTheZoom) {
  const struct {
    f32 zoom;
    bool pixel_art;
    int level;
    Sampling sampling;
    // The expected weights follow log2(zoom * 2^level): 0.75 * 2 = 1.5 gives 0.585, and 0.3 * 4 =
    // 1.2 gives 0.263. At 0.5 the level fits exactly and one pass is enough; at 1/6 level 2 still
    // serves, without a second.
    f32 second_weight;
    u32 through_whole_zoom;
  } cases[] = {{2, true, 0, Sampling::nearest, 0, 0},        {1.5f, false, 0, Sampling::nearest, 0, 2},
               {1.5f, true, 0, Sampling::pixel_art, 0, 0},   {0.75f, true, 1, Sampling::linear, 0.585f, 0},
               {0.5f, false, 1, Sampling::linear, 0, 0},     {0.3f, false, 2, Sampling::linear, 0.263f, 0},
               {1.0f / 6, false, 2, Sampling::linear, 0, 0}, {-1, false, 0, Sampling::nearest, 0, 0}};
  for (const auto& c : cases) {
    const TerrainPlan plan = plan_terrain_draw(c.zoom, c.pixel_art);
    EXPECT_EQ(plan.passes[0].level, c.level) << c.zoom;
    EXPECT_EQ(plan.passes[0].sampling, c.sampling) << c.zoom;
    // A plan of one pass counts as a second weight of 0, so its unused second pass isn't read.
    EXPECT_NEAR(plan.pass_count > 1 ? plan.passes[1].weight : 0, c.second_weight, 0.001) << c.zoom;
    EXPECT_EQ(plan.between_whole_zooms ? plan.whole_zoom : 0, c.through_whole_zoom) << c.zoom;
  }
}

// A reduction that the executor refuses would end the tier in the middle of a turn of the wheel.
TEST(WorldTargetPlan, CoversTheViewAtEveryZoomWithAReductionThatIsAllowed) {
  // About 1190 zooms for each of the nine pairs. The fine step matters because rounding to whole
  // pixels goes wrong only at single zooms.
  for (const u32 factor : {2u, 4u, 16u})
    for (const u32 width : {512u, 819u, 1664u})
      for (f32 zoom = 1.0f / 6; zoom < 1; zoom += 0.0007f) {
        const auto plan = full_supersampling::plan_world_target(zoom, factor, width, 417);
        card::CardFrame frame;
        // The check needs no card: the batch only has to name a source and both rectangles, and an
        // empty message means that it is allowed.
        frame.batches.push_back({.operation = card::Operation::blend_reduce,
                                 .source = 1,
                                 .destination = plan.destination,
                                 .source_part = plan.source_part});
        ASSERT_EQ(check_frame(frame), "") << zoom;
        ASSERT_LE(u32(plan.source_part.w), plan.width * factor) << zoom;
        ASSERT_GE(u32(plan.destination.w), width) << zoom;
        ASSERT_GE(plan.destination.h, 417) << zoom;
        // Taking the level's zoom out of the source part and putting the wanted zoom in must give
        // the destination's width. The tolerance is one pixel of rounding and a little float
        // noise.
        ASSERT_NEAR(plan.source_part.w / plan.level_zoom * zoom, plan.destination.w, 1.001) << zoom;
      }
}

TEST(SupersampleBudget, KeepsToTheTextureLimitAndToTheBudget) {
  using render_policy::fit_supersample_factor;
  // Factor 4 on 1920 x 1080 costs its own 7680 x 4320 pixels and those of the half-size step, 3840
  // x 2160. One pixel less in the budget therefore falls to 2. A texture limit of 0 doesn't
  // restrict, while 2048 already rules out the 3840 that factor 2 needs.
  constexpr u64 at_four = 7680 * 4320 + 3840 * 2160;
  EXPECT_EQ(fit_supersample_factor(16, 1920, 1080, at_four, 8192), 4u);
  EXPECT_EQ(fit_supersample_factor(16, 1920, 1080, at_four - 1, 0), 2u);
  EXPECT_EQ(fit_supersample_factor(16, 1920, 1080, UINT64_MAX, 2048), 1u);
}

TEST_F(CardGround, TilesMeetWithoutGapsInOneBatchForEachPage) {
  // Six columns by five rows remain, as the first row ends at 32, above the camera's 40. It takes
  // tiles 0 to 5 from the first page, which leaves 6, 7 and 8 and so three quads.
  const TerrainView view{5, 40, 10, 20, 0.3f, 100, 100, true};
  EXPECT_EQ(append_terrain_tiles(frame, atlas, pages, view, {2, Sampling::linear}, {}), 30u);
  ASSERT_EQ(frame.batches.size(), 4u);
  EXPECT_EQ(frame.batches[0].index_count, 3 * 6u) << "the first row of the map is above the view";
  EXPECT_EQ(frame.batches[3].page, 14u);
  for (const card::Vertex& vertex : frame.vertices) ASSERT_EQ(vertex.x, std::round(vertex.x));
  // A diagonal walk through pixel centres, held at 21 until it is inside the view. The map ends at
  // 10 + (192 - 5) * 0.3 = 66.1, rounded to 66. A gap would give 0 and an overlap 2.
  for (f32 x = 10.5f; x < 66; ++x) ASSERT_EQ(cover(x, x - 1 < 20 ? 21 : x - 1), 1) << x;

  // A camera past the right edge of the map, and a level beyond the coarsest, both add nothing
  // rather than fail.
  EXPECT_EQ(append_terrain_tiles(frame, atlas, pages, {6 * 32, 0, 0, 0, 1, 100, 100}, {}, {}), 0u);
  EXPECT_EQ(append_terrain_tiles(frame, atlas, pages, view, {3}, {}), 0u);
}

TEST_F(CardGround, GreyGroundIsDrawnOnceAndFadesTowardsSight) {
  // The bits of a cell are its corners: 1 top left, 2 top right, 4 bottom left, 8 bottom right.
  // The four cells around (80, 80) each lose the bit that points there.
  full_fog::FogGrid grid = fog_of(7, 7, {0, 15});
  // The middle of tile (2, 2) is seen: it is a corner of four cells.
  for (const auto& [cell, corner] : {std::pair{2 * 7 + 2, 8}, {2 * 7 + 3, 4}, {3 * 7 + 2, 2}, {3 * 7 + 3, 1}})
    grid.tiles[std::size_t(cell)].unseen = u8(15 - corner);
  const full_fog::GreyedLevel level;
  // Nine tiles touch those cells, and go in quarters.
  EXPECT_EQ(full_fog::append_unseen_terrain(frame, grid, atlas, pages, {&level, 1}, {.width = 192, .height = 192}, {}),
            27u + 9 * 4);
  EXPECT_EQ(frame.batches.size(), 4u);
  // The samples are the middles of the 16-pixel quarters, where cover() is exact. At (72, 72)
  // sight is 0.75 * 0.75 = 0.5625, and the corner alphas 0, 0.5, 0.5 and 0.75 have the mean
  // 0.4375, which is the rest.
  for (int y = 8; y < 192; y += 16)
    for (int x = 8; x < 192; x += 16) {
      const auto seen = [](int at) { return std::max(1 - f32(std::abs(at - 80)) / 32, 0.0f); };
      ASSERT_FLOAT_EQ(cover(f32(x), f32(y)), 1 - seen(x) * seen(y)) << x << ", " << y;
    }
}

TEST_F(CardGround, BlackGoesInRunsAndLeavesNothingForTheGrey) {
  full_fog::FogGrid grid = fog_of(6, 1, {15, 15});
  // Cell 4 keeps a single black corner, which splits the row into three quads: cells 0 to 3, cell
  // 4 and cell 5. With the placement it begins at x = 128, where the mean alpha is 1 / 4.
  grid.tiles[4].unmapped = 1;
  const full_fog::FogPlacement placement{.output_x = 16, .output_y = 16};
  EXPECT_EQ(full_fog::append_unmapped(frame, grid, {0, 0, 0, 1}, placement, {}), 3u);
  EXPECT_EQ(cover(127, 5), 1);
  EXPECT_EQ(cover(128, 5), 0.25f);
  frame.clear();
  // The other five cells are wholly black, so only cell 4 gets a quad here.
  EXPECT_EQ(full_fog::append_unseen_dither(frame, grid, {0, 0, 0, 1}, placement, {}), 1u);
  EXPECT_EQ(cover(128, 5), 0.5f);
}

TEST(FullFog, TwoLevelsTogetherCoverAsMuchAsOne) {
  for (const f32 alpha : {0.0f, 0.25f, 0.8f, 1.0f}) {
    // The second pass dims the first, so the first must be stronger than its share. For alpha 0.8
    // the second is 0.468 and the first 0.332 / 0.532 = 0.624; together they cover 1 - 0.376 *
    // 0.532 = 0.8.
    const f32 first = full_fog::pass_alpha(alpha, 0.415f, 0.585f), second = full_fog::pass_alpha(alpha, 0.585f, 0);
    EXPECT_NEAR(first * (1 - second), alpha * 0.415f, 0.0001);
    EXPECT_NEAR(1 - (1 - first) * (1 - second), alpha, 0.0001);
  }
}
