/*
 * Checks the pictures drawn from a tile map, the way between screen and map positions, and the
 * order of display modes. small_map and red_palette make an input whose colours can be worked out
 * by hand, and expected looks up the same pixel without any scaling, so that the drawing code is
 * compared with a much simpler one. The failure cases damage copies of that map or ask for views
 * that don't fit.
 */
#include "present/world/viewport.h"

#include <gtest/gtest.h>

#include <cmath>

#include "formats/tnt.h"
#include "platform/processes/job-pool.h"
#include "present/world/display-modes.h"

namespace zq::present::world_renderer {
namespace {

// 3 x 2 tiles of two kinds; the palette gives red the index.
formats::tnt::Map small_map() {
  formats::tnt::Map map;
  map.tiles_across = 3;
  map.tiles_down = 2;
  map.tile_count = 2;
  map.tile_map = {0, 1, 0, 1, 0, 1};
  map.tile_pixels.resize(2048);
  // Tile, row and column all add to the index, and a sum above 255 wraps: the last pixel of tile 1
  // is 128 + 62 + 93 = 283, stored as 27.
  for (std::size_t i = 0; i < 2048; ++i)
    map.tile_pixels[i] = static_cast<u8>(i / 1024 * 128 + i / 32 % 32 * 2 + i % 32 * 3);
  return map;
}
PaletteBytes red_palette() {
  PaletteBytes palette{};
  for (std::size_t i = 0; i < 256; ++i) {
    palette[4 * i] = static_cast<u8>(i);
    // Green is the same for each index, so that a map pixel of index 0 still differs from the
    // black outside the view.
    palette[4 * i + 1] = 7;
    palette[4 * i + 3] = 99;
  }
  return palette;
}
u8 expected(const formats::tnt::Map& map, u64 x, u64 y) {
  // At x 40 and y 33 this reads tile_map[4], which is tile 0, and there pixel 1 * 32 + 8 = 40.
  const u16 tile = map.tile_map[y / 32 * 3 + x / 32];
  return map.tile_pixels[tile * 1024u + y % 32 * 32 + x % 32];
}

TEST(Viewport, ShowsTheMapAtAnyScaleOnAnyNumberOfThreads) {
  const formats::tnt::Map map = small_map();
  platform::job_pool::Pool pool{4};
  // A scale of 0 counts as 1, and the others are rounded to 65536ths before they are used.
  const struct {
    f32 scale;
    f64 real;
  } cases[] = {{0, 1},
               {1, 1},
               {2, 2},
               {0.5f, 0.5},
               {1.37f, std::round(1.37f * 65536.0) / 65536},
               {0.7f, std::round(0.7f * 65536.0) / 65536}};
  for (const auto& c : cases) {
    constexpr u32 width = 150, height = 100, stride = 160;
    std::vector<u8> pixels(stride * height * 3, 55);
    const ScaledTarget target{pixels.data(), stride, width, height};
    ASSERT_FALSE(fill_scaled_viewport(map, red_palette(), 5, 9, 90, 60, target, c.scale, &pool));
    for (u32 row = 0; row < height; ++row) {
      for (u32 column = 0; column < width; ++column) {
        const u64 x = 5 + static_cast<u64>(column / c.real), y = 9 + static_cast<u64>(row / c.real);
        const u8* pixel = &pixels[(row * stride + column) * 3];
        // The view ends at 90 and 60, short of the map's edge: at scale 1, column 84 shows map
        // column 89, and column 85 is black.
        const bool inside = x < 90 && y < 60;
        ASSERT_EQ(pixel[0], inside ? expected(map, x, y) : 0) << column << ", " << row << " at " << c.scale;
        ASSERT_EQ(pixel[1], inside ? 7 : 0);
        ASSERT_EQ(pixel[2], 0);
      }
      ASSERT_EQ(pixels[(row * stride + width) * 3], 55) << "behind the row";
    }
  }
}

TEST(Viewport, SaysWhyThereIsNoPicture) {
  const formats::tnt::Map map = small_map();
  const PaletteBytes palette = red_palette();
  formats::tnt::Map missing = map, torn = map;
  missing.tile_map[1] = 2;
  // The lost byte belongs to tile 1, while the view below needs one pixel of tile 0: the map is
  // checked as a whole.
  torn.tile_pixels.pop_back();
  const struct {
    RenderResult result;
    RenderCode code;
  } cases[] = {{render_viewport(map, palette, {0, 0, 97, 1}), RenderCode::out_of_bounds},
               {render_viewport(missing, palette, {0, 0, 96, 1}), RenderCode::bad_map},
               {render_viewport(torn, palette, {0, 0, 1, 1}), RenderCode::bad_map},
               {render_scaled_viewport(map, palette, 0, 0, 8193, 8192, 1), RenderCode::over_limit},
               {render_battlefield_viewport(map, palette, {0, 0, 3, 0, 8, 8, 10, 10, 1}), RenderCode::out_of_bounds},
               {render_battlefield_viewport(map, palette, {-1, 0, 0, 0, 8, 8, 8, 8, 1}), RenderCode::out_of_bounds}};
  for (const auto& c : cases) {
    ASSERT_TRUE(c.result.failure);
    EXPECT_EQ(c.result.failure->code, c.code) << c.result.failure->message;
    EXPECT_FALSE(c.result.surface);
  }
  EXPECT_TRUE(render_viewport(map, palette, {0, 0, 96, 64}).surface);
  EXPECT_TRUE(render_viewport(map, palette, {0, 0, 0, 5}).surface);
}

TEST(Viewport, FindsTheWayBetweenScreenAndMap) {
  auto view = *game_battlefield_viewport(0, 0, 640, 480);
  EXPECT_EQ(view.width, 512u);
  EXPECT_EQ(view.height, 416u);
  EXPECT_FALSE(game_battlefield_viewport(0, 0, 127, 480));
  view.map_x = 1000;
  view.map_y = 500;
  // The view's top left corner on the screen is 128, 32, and it shows the map's 1000, 500.
  EXPECT_EQ(screen_to_map_pixel(view, {128, 32})->x, 1000u);
  EXPECT_FALSE(screen_to_map_pixel(view, {127, 32}));
  EXPECT_EQ(map_pixel_to_screen(view, {990, 500}).x, 118);
  view.scale = 2.5f;
  // One map pixel is 2.5 on the screen, and 130.5 goes up to 131.
  EXPECT_EQ(map_pixel_to_screen(view, {1001, 500}).x, 131);
  EXPECT_EQ(screen_to_map_pixel(view, {138, 32})->x, 1004u);
  EXPECT_EQ(screen_span(view, 10), 25);
  view.scale = 0.25f;
  // A span never shrinks to nothing here: a quarter of a pixel still gives 1.
  EXPECT_EQ(screen_span(view, 1), 1);
}

TEST(DisplayModes, GoRoundInOrder) {
  DisplayMode modes[]{{800, 600, 1}, {640, 480, 2}, {320, 200, 3}, {640, 400, 4}, {1024, 768, 5}}, next;
  EXPECT_TRUE(cycle_display_mode(modes, 5, 1024, 768, false, next));
  EXPECT_EQ(next.detail, 2u);
  // Only three modes are passed now, and detail 5 stood last at first: the call above has to have
  // moved the usable modes to the front, in order of size.
  EXPECT_TRUE(cycle_display_mode(modes, 3, 640, 480, true, next));
  EXPECT_EQ(next.detail, 5u);
  EXPECT_FALSE(cycle_display_mode(modes, 3, 640, 400, true, next));
}

}  // namespace
}  // namespace zq::present::world_renderer
