// Palette drawing on a picture of full colours, in bands and at finer resolutions.
#include <gtest/gtest.h>

#include "platform/processes/job-pool.h"
#include "present/model/supersampled-units.h"
#include "present/rectangles.h"
#include "test-model.h"

namespace zq::present::model {
namespace {

// A picture with three bytes a pixel. The pattern stays within 100 to 106, far from the drawn 0
// and 255. A copy owns its pixels and can serve as the state before drawing, while frame() points
// into this picture and must not outlive it.
struct Picture {
  u32 width, height;
  std::vector<u8> pixels;
  Picture(u32 w, u32 h) : width(w), height(h), pixels(std::size_t{w} * h * 3) {
    for (std::size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<u8>(100 + i % 7);
  }
  RgbFrame frame() { return {pixels.data(), width, height, width * 3}; }
  Rect32 all() const { return {0, 0, static_cast<i32>(width) - 1, static_cast<i32>(height) - 1}; }
  const u8* at(u32 x, u32 y) const { return &pixels[(y * width + x) * 3]; }
};

TEST(RgbBridge, WritesBackOnlyWhatWasDrawn) {
  const Palette palette = test::cube_palette();
  // The scale says how many picture pixels a canvas pixel covers in each direction. At 1.5,
  // columns 10 to 19 of the canvas become columns 15 to 29 of the picture, since 15 / 1.5 = 10 and
  // 29 / 1.5 = 19.3.
  for (const f32 scale : {1.0f, 2.0f, 1.5f}) {
    Picture picture{100, 70};
    const Picture before = picture;
    RgbBridge bridge;
    bridge_begin(bridge, picture.frame(), picture.all(), scale, palette);
    bridge_open(bridge, {0, 0, 999, 999});
    fill_rect(bridge.canvas, {10, 20, 19, 24}, 30);  // green
    bridge_end(bridge);
    for (u32 y = 0; y < 70; ++y)
      for (u32 x = 0; x < 100; ++x) {
        const i32 column = static_cast<i32>(static_cast<f32>(x) / scale),
                  row = static_cast<i32>(static_cast<f32>(y) / scale);
        const bool drawn = column >= 10 && column <= 19 && row >= 20 && row <= 24;
        ASSERT_EQ(picture.at(x, y)[1], drawn ? 255 : before.at(x, y)[1]) << x << ", " << y << " at " << scale;
        ASSERT_EQ(picture.at(x, y)[0], drawn ? 0 : before.at(x, y)[0]);
      }
    // The counter runs on from one begin to the next. At scale 1 the second round finds the
    // picture as the first left it, so no pixel has to be looked up again.
    const u64 looked_up = bridge.mapped_pixels;
    bridge_begin(bridge, picture.frame(), picture.all(), scale, palette);
    bridge_open(bridge, {0, 0, 999, 999});
    if (scale == 1) {
      EXPECT_EQ(bridge.mapped_pixels, looked_up) << "nothing is new";
    }
    bridge_end(bridge);
  }
}

TEST(RgbBridge, KnowsThePalettesOwnColours) {
  Palette palette = test::cube_palette();
  // Two entries now share a colour, and the lower index has to stand for both.
  palette[200] = palette[7];
  Picture picture{4, 4};
  RgbBridge bridge;
  bridge_begin(bridge, picture.frame(), picture.all(), 0, palette);
  EXPECT_EQ(bridge_index(bridge, palette[7].red, palette[7].green, palette[7].blue), 7);
  EXPECT_EQ(bridge.canonical[200], 7);
  EXPECT_EQ(bridge_index(bridge, 250, 3, 2), 180);
  EXPECT_EQ(bridge_index(bridge, 250, 3, 2), 180) << "from the cache";
  // The rectangle begins at 9, past the last column of a picture of 4, so nothing may be drawn and
  // no tile is marked for writing back.
  bridge_open(bridge, {9, 9, 12, 12});
  EXPECT_TRUE(empty(bridge.canvas.clip));
  EXPECT_TRUE(bridge.dirty_tiles.empty());
}

// The ground only spares the looking up: the canvas is the same with and without it, also where something covers it.
TEST(RgbBridge, TakesTheColoursOfKnownGroundAsTheyAre) {
  Palette palette = test::cube_palette();
  palette[200] = palette[7];
  const std::array<u8, 256> first = first_indices(palette);
  EXPECT_EQ(first[200], 7);
  Picture ground{100, 70};
  std::vector<u8> indices(100 * 70);
  for (std::size_t i = 0; i < indices.size(); ++i) {
    // The ground takes entries 0 to 250 in turn. Its index goes through the first entry of that
    // colour, so 200 is stored as 7, just as looking the colour up would give; otherwise the two
    // canvases would differ.
    const std::size_t index = i * 7 % 251;
    std::copy_n(&palette[index].red, 3, &ground.pixels[i * 3]);
    indices[i] = first[index];
  }
  RgbBridge knowing, asking;
  Picture picture = ground;
  for (int frame = 0; frame < 3; ++frame) {
    // Single bytes are overwritten, which gives colours that match neither the ground nor, as a
    // rule, a palette entry. The values change with the frame, so both bridges have new pixels to
    // look up each time.
    for (std::size_t i = 0; i < 3000; ++i) picture.pixels[i * 5 + 99] = static_cast<u8>(i * (frame + 1));
    bridge_begin(knowing, picture.frame(), picture.all(), 1, palette, {ground.pixels.data(), indices.data()});
    bridge_begin(asking, picture.frame(), picture.all(), 1, palette);
    for (RgbBridge* bridge : {&knowing, &asking}) bridge_open(*bridge, {0, 0, 999, 999});
    EXPECT_EQ(knowing.canvas_pixels, asking.canvas_pixels) << frame;
    EXPECT_LT(knowing.mapped_pixels, asking.mapped_pixels) << frame;
  }
}

TEST(RgbBridge, FinerRegionsMixByTheirSubpixels) {
  Picture picture{64, 64};
  const Picture before = picture;
  RgbBridge bridge;
  bridge_begin(bridge, picture.frame(), picture.all(), 1, test::cube_palette());
  SampledRegion region;
  // Both edges belong to the region, so 30 to 40 is 11 pixels, or 22 at two subpixels each way.
  // Subpixel (2, 2) then lies under picture pixel 30 + 2 / 2 = 31.
  bridge_open_sampled(bridge, region, {30, 30, 40, 40}, 2);
  ASSERT_EQ(region.surface.width, 22);
  region.surface.pixels[2 * 22 + 2] = 30;  // one of the four under (31, 31)
  bridge_end_sampled(bridge, region);
  for (u32 channel = 0; channel < 3; ++channel) {
    const int old = before.at(31, 31)[channel], drawn = channel == 1 ? 255 : 0;
    // One of four subpixels is new, and the 2 rounds to the nearest. With an old green of 105 this
    // gives (255 + 2 + 3 * 105) / 4 = 143.
    EXPECT_EQ(picture.at(31, 31)[channel], (drawn + 2 + 3 * old) / 4);
    EXPECT_EQ(picture.at(32, 31)[channel], before.at(32, 31)[channel]);
  }
}

TEST(RgbBridge, BandsDrawTheSamePicture) {
  platform::job_pool::Pool pool{4};
  for (const f32 scale : {1.0f, 2.0f, 1.3f}) {
    Picture whole{300, 260}, split{300, 260};
    const auto draw = [](const Surface& canvas) {
      // The lines run from row 0 to row 250, so they cross the borders between bands, where a
      // difference would show.
      for (i32 i = 0; i < 40; ++i) draw_clipped_line(&canvas, i * 7, 0, 290 - i * 5, 250, static_cast<u8>(i * 5));
    };
    RgbBridge bridge, banded;
    bridge_begin(bridge, whole.frame(), whole.all(), scale, test::cube_palette());
    bridge_open(bridge, {0, 0, 999, 999});
    draw(bridge.canvas);
    bridge_end(bridge);

    bridge_begin(banded, split.frame(), split.all(), scale, test::cube_palette());
    std::vector<BridgeBand> bands;
    const i32 count = bridge_split(banded, 4, bands);
    EXPECT_GT(count, 1) << scale;
    // Colours are prepared here, one band after another, before the bands are opened in parallel.
    for (std::size_t i = 1; i < bands.size(); ++i) bridge_band_colours(banded, bands[i]);
    platform::job_pool::run_bands(&pool, static_cast<u32>(count), [&](u32 i) {
      bridge_open(banded, bands[i], {0, 0, 999, 999});
      draw(bands[i].canvas);
      bridge_end(banded, bands[i]);
    });
    // Joining comes after all bands have ended and is done by one thread, as it brings what each
    // band kept for itself back into the shared bridge.
    for (BridgeBand& band : bands) bridge_join_band(banded, band);
    EXPECT_EQ(whole.pixels, split.pixels) << scale;
  }
}

// A side may have 4096 subpixels: 256 * 16 just fits, while 257 * 16 = 4112 falls back to 8.
// Levels are powers of two, so a factor of 3 gives 2. An empty rectangle gives 1.
TEST(SupersampledUnits, TakeTheGreatestLevelThatFits) {
  const struct {
    i32 width, height;
    u8 factor;
    u32 level;
  } cases[] = {{256, 256, 16, 16}, {257, 256, 16, 8}, {2048, 2048, 2, 2},
               {2049, 2048, 2, 1}, {9, 9, 3, 2},      {0, 9, 16, 1}};
  for (const auto& c : cases)
    EXPECT_EQ(fitting_supersampling({0, 0, c.width - 1, c.height - 1}, {c.factor, true}), c.level);
  EXPECT_FALSE(unit_supersampling_from_factor(3).set);
}

TEST(SupersampledUnits, LookLikeThePlainOnesWithSofterEdges) {
  ModelDisplay display;
  build_model_display(display, test::cube_palette());
  const DisplayScope scope = enter_display(&display);
  World world;
  ModelRenderer renderer;
  renderer.world = &world;
  renderer.origin_x = renderer.origin_y = 0;
  formats::objects3d::Model slab;  // with a block in its middle
  slab.objects.push_back(test::object_of("slab", {{-40, 40, 0, 6, -120, 120, 151}, {-9, 9, 6, 30, -90, 90, 210}}));
  const struct {
    const char* name;
    bool large;
    i32 y;
    u16 heading;
    u8 factor;
    u32 level;
    // At 0.5 the canvas has twice the rows of the picture, 520 for 260, so a unit at y 260 is in
    // view, in the middle of the picture.
    f32 scale = 1;
  } cases[] = {
      {"a small one", false, 130, 5000, 4, 4},
      {"faces of more rows than one can have", true, 130, 0, 16, 8},
      {"cut by the screen's edge", true, 10, 5000, 16, 4},
      {"zoomed out, farther down than the screen has rows", true, 260, 0, 4, 4, 0.5f},
  };
  for (const auto& c : cases) {
    test::TestUnit barge;
    if (c.large) {
      // The instance is made anew together with the model, since its pieces belong to the model it
      // was made from.
      barge.model = std::make_shared<const formats::objects3d::Model>(slab);
      const std::string_view names[]{"slab"};
      barge.instance = sim::model_runtime::make_instance(barge.model, 1, names);
      for (auto& piece : barge.instance.pieces) piece.flags = 7;
    }
    barge.unit.x = 100 << 16;
    barge.unit.z = c.y << 16;
    barge.unit.heading = c.heading;
    Picture plain{200, 260}, fine{200, 260};
    const Picture ground = plain;
    // Both pictures use the same unit, the plain one first, so the state checked at the end is
    // that of the finer drawing.
    for (Picture* picture : {&plain, &fine}) {
      RgbBridge bridge;
      SupersampleScratch scratch;
      bool open = false;
      bridge_begin(bridge, picture->frame(), picture->all(), c.scale, display.palette);
      draw_unit_supersampled(renderer, bridge, scratch, barge.ref(), {0, 0, 999, 999}, false,
                             unit_supersampling_from_factor(picture == &fine ? c.factor : 1), open);
      // A factor of 1 draws on the bridge's own canvas and leaves it open, so the caller has to
      // end it. The finer way has already written its pixels and leaves nothing open.
      EXPECT_EQ(open, picture == &plain);
      if (open) bridge_end(bridge);
    }
    std::size_t drawn = 0, close = 0;
    for (std::size_t i = 0; i < plain.pixels.size(); ++i) {
      // Colour channels are compared one by one, and only where the plain drawing changed the
      // ground. A quarter of them may differ by 40 or more, which leaves room for the softened
      // edges.
      if (plain.pixels[i] == ground.pixels[i]) continue;
      ++drawn;
      close += std::abs(plain.pixels[i] - fine.pixels[i]) < 40;
    }
    EXPECT_GT(drawn, 3000u) << c.name;
    EXPECT_GT(close, drawn * 3 / 4) << c.name;
    ASSERT_TRUE(barge.state.finer) << c.name;
    EXPECT_EQ(barge.state.finer->level, c.level) << c.name;
  }
  leave_display(scope);
}

}  // namespace
}  // namespace zq::present::model
