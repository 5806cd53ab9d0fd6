/*
 * Checks how rectangles, letters and pictures get from a layout's coordinates to pixels. A
 * Placement shifts and scales what is drawn and may clip it, and the tests draw onto small black
 * surfaces. The drawn function turns these into text, so an expected picture can be read row by
 * row; it shows where something was drawn but not in which colour. Exact values are checked on the
 * pixels, the letter coverage or the resampled picture instead.
 */
#include "ui/frontend-renderer/placement-drawing.h"

#include <gtest/gtest.h>

#include <string>

#include "ui/frontend-renderer/colours/blended-rectangles.h"

namespace zq::ui::frontend_renderer {
namespace {

constexpr Colour white{255, 255, 255}, red{200, 0, 0};

Surface black(u32 width, u32 height) { return {width, height, std::vector<u8>(std::size_t{width} * height * 3)}; }

// "#" where the picture isn't black, row by row.
std::string drawn(const Surface& surface) {
  std::string text;
  for (std::size_t i = 0; i < surface.pixels.size(); i += 3) {
    text += surface.pixels[i] || surface.pixels[i + 1] || surface.pixels[i + 2] ? '#' : '.';
    if ((i / 3 + 1) % surface.width == 0) text += '/';
  }
  return text;
}

// A letter with a dark edge (colour 1) around one bright pixel (colour 2).
formats::fnt::Font edged_font() {
  formats::fnt::Font font;
  font.glyphs['A'] = formats::fnt::Glyph{3, 3, 0, 0, {1, 1, 1, 1, 2, 1, 1, 1, 1}, std::vector<u8>(9, 1)};
  return font;
}

TEST(BlendedRectangles, MoveTowardsTheColour) {
  Surface surface = black(2, 1);
  std::fill(surface.pixels.begin(), surface.pixels.end(), u8{255});
  const u8 dark[3] = {};
  // Strength counts to 256, so 128 is half: 255 goes to 127.5, rounded to 128.
  blend_rect(surface, 0, 0, 1, 1, dark, 128);
  // Even at full strength a negative width draws nothing, and the second pixel stays white.
  blend_rect(surface, 1, 0, -1, 1, dark, 256);
  EXPECT_EQ(surface.pixels, (std::vector<u8>{128, 128, 128, 255, 255, 255}));
}

TEST(PlacementDrawing, ScalesShiftsAndClips) {
  // In turn: scale 1 as it is; one unit at scale 2, shifted by 1, as 2 x 2 pixels; a rectangle
  // that starts left of the surface and keeps one of its two columns; a clip that leaves column 2;
  // and scale 0, which draws nothing.
  const struct {
    Placement placement;
    SourceRect rect;
    const char* picture;
  } cases[] = {
      {{0, 0, 1, {}}, {1, 1, 2, 1}, "..../.##./..../"},  {{1, 0, 2, {}}, {0, 0, 1, 1}, ".##./.##./..../"},
      {{0, 0, 1, {}}, {-1, 0, 2, 1}, "#.../..../..../"}, {{0, 0, 1, {2, 0, 1, 3}}, {0, 0, 4, 2}, "..#./..#./..../"},
      {{0, 0, 0, {}}, {0, 0, 4, 3}, "..../..../..../"},
  };
  for (const auto& c : cases) {
    Surface surface = black(4, 3);
    fill_source_rect(surface, c.placement, c.rect, white);
    EXPECT_EQ(drawn(surface), c.picture);
  }
}

TEST(PlacementDrawing, LettersLoseTheirDarkEdge) {
  std::array<u8, 1024> palette{};
  // The palette has four bytes for a colour, so colour 2 starts at 8 and colour 1 at 4. Colour 1
  // is still black here and counts as the edge.
  palette[8] = palette[9] = palette[10] = 255;
  const TextFont font = text_font(edged_font(), palette);
  EXPECT_EQ(font.coverage[1], 0);
  EXPECT_EQ(font.coverage[2], 256);

  palette[4] = palette[5] = palette[6] = 204;
  // 204 of 255, on a scale to 256, is 204.8.
  EXPECT_EQ(text_font(edged_font(), palette).coverage[1], 205) << "no edge but shaded ink";

  Surface surface = black(8, 4);
  const i32 lift = formats::fnt::row_lift(font.font);
  // The font was made while the edge was black, so just the middle pixel is drawn, as 2 x 2. The
  // returned width, 3, isn't scaled.
  EXPECT_EQ(draw_text(surface, {0, 0, 2, {}}, font, "A", 0, lift, red), 3);
  EXPECT_EQ(drawn(surface), "......../......../..##..../..##..../");
  surface = black(4, 3);
  // Without the palette's coverage all nine pixels are ink; the clip cuts off the third column.
  draw_text(surface, {0, 0, 1, {0, 0, 2, 3}}, font.font, "A", 0, lift, red);
  EXPECT_EQ(drawn(surface), "##../##../##../");
}

TEST(PlacementDrawing, PicturesKeepWhatIsClearAndShrinkByTheirOpacity) {
  const std::vector<u8> pixels{100, 0, 0, 255, 0, 200, 0, 0, 100, 0, 0, 255, 0, 200, 0, 0};
  const RgbaPicture picture{2, 2, pixels};
  const std::vector<u32> one = resample_picture(picture, 1, 1);
  ASSERT_EQ(one.size(), 1u);
  // The clear green pixels add nothing to the colour, so red stays 100. Opacity is the plain
  // average, 127.5 rounded to 128, in the top byte.
  EXPECT_EQ(one[0], 100u | 128u << 24);
  EXPECT_TRUE(resample_picture(picture, 4097, 1).empty());

  Surface surface = black(2, 2);
  draw_picture(surface, {}, {0, 0, 2, 2}, picture);
  EXPECT_EQ(drawn(surface), "#./#./");
  surface = black(2, 2);
  // 8 bytes are half of what 2 x 2 pixels need.
  draw_picture(surface, {0, 0, 2, {}}, {0, 0, 1, 1}, {2, 2, std::span{pixels}.first(8)});
  EXPECT_EQ(drawn(surface), "../../") << "too few bytes";
}

}  // namespace
}  // namespace zq::ui::frontend_renderer
