/*
 * Checks that a picture larger than the renderer's texture limit is cut into tiles that together
 * show it unchanged, and that the 640 by 480 menu frame lands where its scaling mode puts it in a
 * window. The first test is arithmetic on plan_tiles and tile_at alone. The others need a hidden
 * window: one draws a TiledTexture and reads the pixels back, the other asks SDL for the
 * presentation rectangle.
 */
#include "app/drawing/output/pixels/tiled-texture.h"

#include <gtest/gtest.h>

#include "../output-window.h"
#include "app/drawing/output/frame-drawing.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/present-error.h"
#include "present/world/viewport.h"
#include "ui/engine-settings/menu-scaling.h"

using namespace zq;
using namespace zq::app;

// A limit of 0 means no limit, and a side of 0 with one tile means that the picture needs no
// cutting. An empty picture, or a limit of 2, gives a grid without tiles. A width of 5 with side 3
// takes three columns where plain cutting would take two, so a tile may show less than its texture
// holds.
TEST(TileGrid, CutsPicturesUnderTheLimit) {
  using render_policy::plan_tiles;
  const struct {
    u32 width, height, limit, columns, rows, side;
  } cases[] = {
      {640, 480, 0, 1, 1, 0},
      {640, 480, 4096, 1, 1, 0},
      {5000, 100, 2048, 3, 1, 2048},
      {2048, 2049, 2048, 1, 2, 2048},
      {9000, 9000, 8192, 5, 5, 2048},
      {10, 10, 2, 0, 0, 0},
      {0, 10, 0, 0, 0, 0},
      {5, 3, 3, 3, 1, 3},
  };
  for (const auto& c : cases) {
    const auto grid = plan_tiles(c.width, c.height, c.limit);
    EXPECT_EQ(grid.columns, c.columns) << c.width << ' ' << c.limit;
    EXPECT_EQ(grid.rows, c.rows) << c.width << ' ' << c.limit;
    EXPECT_EQ(grid.tile_side, c.side) << c.width << ' ' << c.limit;
    // What the tiles show covers each column once, and no texture is longer than the limit.
    u32 next = 0;
    for (u32 column = 0; column < grid.columns; ++column) {
      const auto tile = tile_at(grid, column, 0);
      EXPECT_EQ(tile.visible.x, next);
      EXPECT_LE(tile.extent.width, c.limit ? c.limit : c.width);
      // Ties the two coordinate systems together: where the texture starts in the picture, plus
      // the offset of its shown part, has to be the place in the picture where that part is drawn.
      EXPECT_EQ(tile.extent.x + tile.visible_in_texture.x, tile.visible.x);
      next = tile.visible.x + tile.visible.width;
    }
    EXPECT_EQ(next, grid.columns ? c.width : 0);
  }
}

TEST(TiledTexture, ShowsOnePictureWhateverTheLimit) {
  constexpr u32 width = 100, height = 60;
  present::world_renderer::Surface picture{width, height, {}};
  // A row is 300 bytes, so i / 300 adds the row number. Row 1 starts with 300 * 7 + 1 = 2101,
  // which is 53 as a byte, while row 0 starts with 0; a tile drawn a row too high or low therefore
  // shows.
  for (u32 i = 0; i < width * height * 3; ++i) picture.pixels.push_back(static_cast<u8>(i * 7 + i / 300));
  test::HiddenWindow hidden{width, height};

  for (const u32 limit : {0u, 40u, 7u}) {
    for (const SDL_PixelFormat format : {SDL_PIXELFORMAT_XRGB8888, SDL_PIXELFORMAT_RGB24}) {
      TiledTexture texture;
      EXPECT_TRUE(texture.ensure(hidden.renderer, format, width, height, limit, SDL_BLENDMODE_NONE));
      // The same request again finds textures that already fit, so ensure returns false and keeps
      // them.
      EXPECT_FALSE(texture.ensure(hidden.renderer, format, width, height, limit, SDL_BLENDMODE_NONE));
      if (format == SDL_PIXELFORMAT_RGB24) {
        texture.update(picture.pixels.data(), width * 3, 3, 0, height);
      } else {
        texture.upload_rgb24(picture, nullptr, nullptr);
      }
      draw_frame(hidden.renderer, texture, SDL_SCALEMODE_NEAREST);
      // The pixels are read without presenting first, as SDL leaves the back buffer undefined
      // after a present.
      SDL_Surface* read = SDL_RenderReadPixels(hidden.renderer, nullptr);
      SDL_Surface* rgb = SDL_ConvertSurface(read, SDL_PIXELFORMAT_RGB24);
      for (u32 y = 0; y < height; ++y) {
        // SDL may pad its rows, so the row's start comes from the pitch and not from width * 3.
        const u8* row = static_cast<const u8*>(rgb->pixels) + y * static_cast<u32>(rgb->pitch);
        ASSERT_TRUE(std::equal(row, row + width * 3, picture.pixels.data() + y * width * 3)) << limit << ' ' << y;
      }
      SDL_DestroySurface(rgb);
      SDL_DestroySurface(read);
    }
  }
  TiledTexture texture;
  try {
    texture.ensure(hidden.renderer, SDL_PIXELFORMAT_RGB24, 10, 4, 2, SDL_BLENDMODE_NONE);
    FAIL();
  } catch (const PresentError& error) {
    EXPECT_STREQ(error.what(), "texture of 10x4 beyond the renderer's limit of 2");
  }
}

TEST(FramePresentation, FitsTheMenuIntoTheWindow) {
  using enum ui::engine_settings::MenuScaling;
  // Whole steps take 1600 / 640 = 2.5 down to 2, which gives 1280 by 960 with margins of 160 and
  // 120. The other modes use the full factor: 1080 / 480 = 2.25 makes 1440 wide and leaves 240 on
  // each side. A window of 600 by 450 has no whole step, so the frame shrinks to fill it.
  const struct {
    int width, height;
    ui::engine_settings::MenuScaling scaling;
    SDL_FRect area;
  } cases[] = {
      {1600, 1200, whole_steps, {160, 120, 1280, 960}},
      {1600, 1200, sharp, {0, 0, 1600, 1200}},
      {1920, 1080, unfiltered, {240, 0, 1440, 1080}},
      {600, 450, whole_steps, {0, 0, 600, 450}},  // smaller than the frame
  };
  for (const auto& c : cases) {
    test::HiddenWindow hidden{c.width, c.height};
    ASSERT_TRUE(set_frame_presentation(hidden.renderer, c.scaling, 640, 480));
    SDL_FRect area{};
    ASSERT_TRUE(SDL_GetRenderLogicalPresentationRect(hidden.renderer, &area));
    EXPECT_EQ(area.x, c.area.x);
    EXPECT_EQ(area.y, c.area.y);
    EXPECT_EQ(area.w, c.area.w);
    EXPECT_EQ(area.h, c.area.h);
  }
}
