/*
 * Draws one small test unit into a 100 by 90 RGB surface and checks the pixels together with the
 * returned report. Picture holds what a draw needs, so a test changes its fields first and then
 * calls draw(), which hands them all to the renderer. The surface is not cleared between draws, so
 * a second draw goes over the first. The shadow pass is state outside Picture and has to be reset
 * by the test that begins one.
 */
#include "present/world/instances/colored-instance.h"

#include <gtest/gtest.h>

#include "test-model.h"

namespace zq::present::world_renderer {
namespace {

struct Picture {
  test::TestUnit barge;
  // 100 x 90 pixels of three bytes make 27,000. All start at 200, the value by which changed() and
  // the clip test know an untouched byte.
  Surface surface{100, 90, std::vector<u8>(27'000, 200)};
  PaletteBytes palette;
  UnitProjection projection;
  UnitMaterialState material;
  TextureCatalog catalog;

  Picture() {
    const Palette cube = test::cube_palette();
    // The 256 entries of four bytes are copied as one flat run, so colour n starts at byte 4n.
    std::copy_n(&cube[0].red, 1024, palette.begin());
    barge.instance.rebuild_transforms({});
    projection.origin = {50 << 16, 0, 45 << 16};
    formats::gaf::RenderedFrame frame;
    frame.width = frame.height = 32;
    frame.pixels = barge.chequers;
    frame.mask.assign(1024, 1);
    catalog["chequers"].frames.push_back(frame);
  }
  ColoredInstanceReport draw() {
    return render_colored_instance(surface, barge.instance, palette, projection, &catalog, material);
  }
  Rgb at(u32 x, u32 y) const {
    const u8* pixel = &surface.pixels[(y * 100 + x) * 3];
    return {pixel[0], pixel[1], pixel[2]};
  }
  // Counts bytes, not pixels: one drawn pixel can add three, and a byte that is drawn as 200 adds
  // nothing.
  std::size_t changed() const {
    return 27'000 - static_cast<std::size_t>(std::count(surface.pixels.begin(), surface.pixels.end(), 200));
  }
};

TEST(ColoredInstance, DrawsFacesByTheirDepth) {
  Picture picture;
  const ColoredInstanceReport report = picture.draw();
  ASSERT_FALSE(report.failure);
  EXPECT_EQ(report.coloured, 24u);
  EXPECT_EQ(report.textured, 1u);
  const Rgb roof = picture.at(50, 39);
  EXPECT_TRUE(roof == (Rgb{0, 255, 0}) || roof == (Rgb{255, 255, 255}));

  picture.catalog.clear();
  // A piece without flags is skipped and reported as hidden.
  picture.barge.instance.pieces[2].flags = 0;
  const ColoredInstanceReport without = picture.draw();
  EXPECT_EQ(without.missing_textures, 1u);
  EXPECT_EQ(without.hidden_pieces, 1u);
}

TEST(ColoredInstance, KeepsToItsClip) {
  Picture picture;
  // Columns 50 to 59 from row 40 down. The height of 1000 runs past the 90 rows, so the surface
  // has to limit it as well.
  picture.projection.clip = ClipArea{50, 40, 10, 1000};
  picture.material.cast_shadow = true;
  picture.draw();
  for (u32 y = 0; y < 90; ++y)
    for (u32 x = 0; x < 100; ++x)
      if (x < 50 || x >= 60 || y < 40) {
        ASSERT_EQ(picture.at(x, y), (Rgb{200, 200, 200})) << x << ", " << y;
      }
  EXPECT_GT(picture.changed(), 100u);
}

TEST(ColoredInstance, ShadowsOfOnePassDarkenOnce) {
  for (const bool pass : {false, true}) {
    Picture picture;
    picture.material.cast_shadow = true;
    // A width of 0 leaves no pass to remember darkened pixels, so two draws take 200 to 100 and
    // then to 50. Within a pass the second draw leaves the 100 alone.
    begin_shadow_pass(pass ? 100 : 0, 90);
    picture.draw();
    picture.draw();
    // Ends the pass, which would otherwise carry over into later draws.
    begin_shadow_pass(0, 0);
    const std::size_t once =
        static_cast<std::size_t>(std::count(picture.surface.pixels.begin(), picture.surface.pixels.end(), 100));
    const std::size_t twice =
        static_cast<std::size_t>(std::count(picture.surface.pixels.begin(), picture.surface.pixels.end(), 50));
    EXPECT_GT(pass ? once : twice, 100u);
    EXPECT_EQ(pass ? twice : once, 0u);
  }
}

TEST(ColoredInstance, ConstructionGlows) {
  Picture picture;
  picture.material.under_construction = true;
  picture.material.shimmer_colour = 5;
  picture.material.shimmer_edge_colour = 180;
  picture.material.build_progress = 0.9f;
  picture.draw();
  std::size_t edges = 0;
  for (u32 i = 0; i < 9000; ++i) edges += picture.at(i % 100, i / 100) == Rgb{255, 0, 0};
  EXPECT_GT(edges, 100u);

  // The selection lies on top in its own colour, and no texture counts as missing.
  const auto selectable = std::make_shared<formats::objects3d::Model>(*picture.barge.model);
  selectable->objects[0].selection_primitive = 0;
  picture.barge.instance.model = selectable;
  picture.catalog.clear();
  picture.material.draw_outline = picture.material.shaded = true;
  picture.material.outline_colour = 215;
  // Colour 215 starts at byte 215 x 4 = 860.
  const Rgb outline{picture.palette[860], picture.palette[861], picture.palette[862]};
  const ColoredInstanceReport report = picture.draw();
  EXPECT_EQ(report.missing_textures, 0u);
  std::size_t outlined = 0;
  for (u32 i = 0; i < 9000; ++i) outlined += picture.at(i % 100, i / 100) == outline;
  EXPECT_GT(outlined, 20u);
}

TEST(ColoredInstance, SaysWhatIsWrong) {
  Picture picture;
  picture.projection.screen_left = 1'000'001;
  EXPECT_EQ(picture.draw().failure->code, RenderCode::over_limit);
  picture.projection.screen_left = 1'000'000;
  EXPECT_FALSE(picture.draw().failure);
  picture.surface.pixels.pop_back();
  EXPECT_EQ(picture.draw().failure->code, RenderCode::bad_map);
  // The byte goes back first, or the short surface would be reported again instead of the vertex
  // count.
  picture.surface.pixels.push_back(0);
  picture.barge.instance.pieces[1].vertices.pop_back();
  EXPECT_EQ(picture.draw().failure->message, "model transformed vertex count mismatch");
}

}  // namespace
}  // namespace zq::present::world_renderer
