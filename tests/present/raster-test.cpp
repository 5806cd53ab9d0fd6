/*
 * Draws small shapes, lines, rectangles, text and texture rows into surfaces in memory and
 * compares the result pixel by pixel. Surfaces start out as 0, so a test can count what was drawn
 * or read a surface as text, with a dot for 0 and a digit for a colour. Several tests check a rule
 * by drawing the same thing in two ways and comparing the storage. The tests on shading and text
 * set up a test display first, because those calls take tables or colours from it.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "present/polygons.h"
#include "present/rectangles.h"
#include "present/text/bitmap-text.h"
#include "present/texture-rows.h"
#include "test-display.h"

namespace zq::present {
namespace {

using test::picture;
using test::text_of;

// Counts the pixels that are not 0, so anything drawn in colour 0 goes unnoticed.
std::size_t drawn(const SurfaceBuffer& surface) {
  return surface.storage.size() -
         static_cast<std::size_t>(std::count(surface.storage.begin(), surface.storage.end(), 0));
}

// The square from 10 to 20 fills 10 to 19 in both directions, which makes 100 pixels. The reversed
// one goes first, while the surface is still empty, so that a count of 0 proves it drew nothing.
TEST(Polygons, FillOnlyWhenClockwiseWithoutTheirLastRowAndColumn) {
  auto to = create_surface(40, 40);
  const PolygonVertex clockwise[]{{10, 10}, {20, 10}, {20, 20}, {10, 20}};
  const PolygonVertex reversed[]{{10, 20}, {20, 20}, {20, 10}, {10, 10}};
  fill_polygon(&to.surface, reversed, 4, 1);
  EXPECT_EQ(drawn(to), 0u);
  EXPECT_TRUE(fill_polygon(&to.surface, clockwise, 4, 1));
  EXPECT_EQ(drawn(to), 100u);
  EXPECT_EQ(to.storage[10 * 40 + 10], 1);

  const PolygonVertex flat[]{{1, 5}, {9, 5}, {5, 5}};
  EXPECT_FALSE(fill_polygon(&to.surface, flat, 3, 1));
  // Corners outside are brought to the edge, 0 to 39, and the last row and column are left out as
  // usual, which leaves 39 by 39.
  const PolygonVertex wide[]{{-5, -5}, {700, -5}, {700, 500}, {-5, 500}};
  EXPECT_TRUE(fill_polygon(&to.surface, wide, 4, 1));
  EXPECT_EQ(drawn(to), 39u * 39);
}

// A random point splits the square into four triangles, each drawn on a surface of its own and
// then added up. A sum of 2 would be a shared pixel and a sum of 0 a gap. Row and column 63 are
// the last ones and stay empty.
TEST(Polygons, NeighboursShareNoPixelAndLeaveNoGap) {
  auto to = create_surface(64, 64);
  u32 state = 7;
  // The top 6 bits of the state give 0 to 63. The generator is fixed, so a failing round comes
  // back in the next run.
  const auto random = [&state] { return static_cast<i32>((state = state * 1'664'525 + 1'013'904'223) >> 26); };
  for (int round = 0; round < 200; ++round) {
    std::fill(to.storage.begin(), to.storage.end(), u8{0});
    const PolygonVertex middle{random(), random()}, corners[]{{0, 0}, {63, 0}, {63, 63}, {0, 63}};
    for (int side = 0; side < 4; ++side) {
      auto part = create_surface(64, 64);
      const PolygonVertex triangle[]{corners[side], corners[(side + 1) % 4], middle};
      fill_polygon(&part.surface, triangle, 3, 1);
      for (std::size_t i = 0; i < part.storage.size(); ++i)
        to.storage[i] = static_cast<u8>(to.storage[i] + part.storage[i]);
    }
    for (i32 y = 0; y < 63; ++y)
      for (i32 x = 0; x < 63; ++x) ASSERT_EQ(to.storage[std::size_t(y * 64 + x)], 1) << x << ", " << y;
  }
}

// Which way a polygon runs is looked at beforehand only when it has three or four.
TEST(Polygons, ShowTheSameWhenACornerIsRepeated) {
  u32 state = 7;
  // Coordinates of 0 to 7 are so few that flat triangles and coinciding corners turn up often in
  // the 20,000 rounds.
  const auto random = [&state] { return static_cast<i32>((state = state * 1'664'525 + 1'013'904'223) >> 29); };
  for (int round = 0; round < 20'000; ++round) {
    std::array<PolygonVertex, 5> corners;
    const std::size_t count = 3 + round % 2;
    // Filling up with copies of the last corner makes five corners of the same shape, which takes
    // the way without the check beforehand.
    for (std::size_t i = 0; i < corners.size(); ++i)
      corners[i] = i < count ? PolygonVertex{random(), random()} : corners[count - 1];
    auto once = create_surface(9, 9), repeated = create_surface(9, 9);
    fill_polygon(&once.surface, corners.data(), static_cast<i32>(count), 1);
    fill_polygon(&repeated.surface, corners.data(), 5, 1);
    ASSERT_EQ(once.storage, repeated.storage) << round;
  }
}

// A greater depth is nearer. Against a plane of 200, depth 100 changes nothing, 200 replaces and
// 250 wins, and the new depth is stored along with the colour.
TEST(Polygons, NearerPixelsWin) {
  auto sprite = create_two_plane_sprite(4, 3);
  std::fill_n(sprite.sprite.plane, 12, u8{200});
  const auto square = [](i32 depth) {
    return std::array<DepthVertex, 4>{{{0, 0, depth}, {9, 0, depth}, {9, 9, depth}, {0, 9, depth}}};
  };
  fill_depth_polygon(sprite.sprite, square(100).data(), 4, 1);
  EXPECT_EQ(sprite.sprite.pixels[0], 0);
  fill_depth_polygon(sprite.sprite, square(200).data(), 4, 2);
  EXPECT_EQ(sprite.sprite.pixels[0], 2) << "equals replace each other";
  fill_depth_polygon(sprite.sprite, square(250).data(), 4, 3);
  const std::vector<u8> pixels(sprite.sprite.pixels, sprite.sprite.pixels + 12);
  EXPECT_EQ(pixels, (std::vector<u8>{3, 3, 3, 0, 3, 3, 3, 0, 0, 0, 0, 0}));
  EXPECT_EQ(sprite.sprite.plane[0], 250);
}

TEST(Polygons, ShadesRunFromCornerToCorner) {
  test::TestDisplay display;
  auto sprite = create_two_plane_sprite(34, 3);
  // The fourth number runs from 0 to 32 over 32 columns, so column x gets shade x. The corner
  // value 32 lies in the column that is left out, and the rows used are 0 to 31.
  const ShadedVertex quad[]{{0, 0, 9, 0}, {32, 0, 9, 32}, {32, 2, 9, 32}, {0, 2, 9, 0}};
  fill_shaded_polygon(sprite.sprite, quad, 4, 43);
  for (std::size_t x = 0; x < 32; ++x)
    EXPECT_EQ(sprite.sprite.pixels[x], display.context.shade_table[x * 256 + 43]) << x;
}

TEST(Lines, CoverTheSamePixelsFromEitherEnd) {
  auto one = create_surface(8, 8), other = create_surface(8, 8);
  // At columns 1 and 3 the line passes exactly between two rows, and both times the lower one on
  // screen is taken. The choice must not depend on the direction, or the reversed lines below
  // would differ.
  fill_line(one.surface, 0, 0, 4, 2, 1);
  EXPECT_EQ(text_of(one.surface).substr(0, 27), "1.......\n.11.....\n...11...\n");
  for (i32 y = 0; y < 8; ++y) {
    fill_line(one.surface, 0, y, 7, 5, 1);
    fill_line(other.surface, 7, 5, 0, y, 1);
  }
  fill_line(other.surface, 4, 2, 0, 0, 1);
  EXPECT_EQ(one.storage, other.storage);
}

TEST(Lines, StopAtTheClipRectangleAndTheBand) {
  auto to = create_surface(6, 5);
  set_surface_clip(to.surface, {1, 1, 4, 3});
  // The clip rectangle includes its row 3, but the band ends before row 3, so only rows 1 and 2
  // are left.
  set_surface_band(to.surface, 0, 3);
  for (i32 x = -9; x < 15; ++x) draw_clipped_line(&to.surface, x, -3, x, 9, 1);
  EXPECT_EQ(text_of(to.surface), "......\n.1111.\n.1111.\n......\n......\n");
  // This line reaches column 0 at its end and never enters the clip rectangle, which begins at
  // column 1.
  draw_clipped_line(&to.surface, -9, 0, 0, 4, 2);
  EXPECT_EQ(text_of(to.surface).find('2'), std::string::npos);
}

TEST(Lines, RingsAreRoundAndDashesAlternate) {
  auto ring = create_surface(41, 41), dashes = create_surface(41, 41), others = create_surface(41, 41);
  draw_range_ring(&ring.surface, 20, 20, 18, 1);
  for (i32 y = 0; y < 41; ++y)
    for (i32 x = 0; x < 41; ++x)
      if (ring.storage[std::size_t(y * 41 + x)]) {
        EXPECT_NEAR(std::hypot(x - 20, y - 20), 18, 1) << x << ", " << y;
      }
  // The last argument picks which half of the 32 pieces is drawn. Together the two halves give the
  // full ring, and one alone stays well under it.
  draw_dashed_range_ring(&dashes.surface, 20, 20, 18, 1, 32, 0);
  draw_dashed_range_ring(&others.surface, 20, 20, 18, 1, 32, 1);
  for (std::size_t i = 0; i < ring.storage.size(); ++i)
    EXPECT_EQ(ring.storage[i], dashes.storage[i] | others.storage[i]);
  EXPECT_LT(drawn(dashes), drawn(ring) * 2 / 3);
}

// Rectangles include their right and bottom edges. One that begins outside reports false, and one
// whose bottom is above its top draws nothing.
TEST(Rectangles, ClipFillAndClear) {
  auto to = create_surface(5, 4);
  EXPECT_TRUE(fill_clipped_rect(&to.surface, {3, 2, 90, 90}, 1));
  EXPECT_FALSE(fill_clipped_rect(&to.surface, {9, 2, 90, 90}, 1));
  fill_rect(to.surface, {0, 3, 4, 2}, 1);
  EXPECT_EQ(text_of(to.surface), ".....\n.....\n...11\n...11\n");
  fill_rect(to.surface, {0, 0, 4, 3}, 1);
  // Pixels whose column and row add up to an even number are cleared, the others stay.
  clear_dithered_rect(&to.surface, {0, 0, 3, 1}, 0);
  EXPECT_EQ(text_of(to.surface), ".1.11\n1.1.1\n11111\n11111\n");
  draw_rect_outline(&to.surface, {1, 1, 3, 3}, 2);
  EXPECT_EQ(text_of(to.surface), ".1.11\n12221\n12121\n12221\n");
}

// Each corner must be touched just once in a pass: a second XOR would set it back to 0 and break
// the outline.
TEST(Rectangles, XorOutlinesUndoThemselves) {
  auto to = create_surface(6, 5);
  const PitchedBitmap bitmap{6, to.surface.pixels};
  xor_rect_outline(bitmap, 6, 5, {1, 1, 4, 3}, 3);
  EXPECT_EQ(text_of(to.surface), "......\n.3333.\n.3..3.\n.3333.\n......\n");
  xor_rect_outline(bitmap, 6, 5, {1, 1, 4, 3}, 3);
  EXPECT_EQ(drawn(to), 0u);
}

TEST(Rectangles, ShadeThroughTheRowOfTheirLevel) {
  test::TestDisplay display;
  const DisplayContext& context = display.context;
  // Negative levels count back from 32, so -1 is row 31 and -31 is row 1 of the shade table.
  // Positive ones are rows of the light table, with 40 held at the last row, 31.
  const struct {
    i32 level;
    const u8* table;
    i32 row;
  } cases[] = {{-1, context.shade_table, 31},
               {-31, context.shade_table, 1},
               {5, context.light_table, 5},
               {40, context.light_table, 31}};
  for (const auto& c : cases) {
    auto to = picture({"99"});
    // The rectangle is passed by pointer and comes back cut to the surface.
    Rect32 rect{1, 0, 7, 7};
    EXPECT_TRUE(shade_rect_level(&to.surface, &rect, c.level));
    EXPECT_EQ(rect, (Rect32{1, 0, 1, 0}));
    EXPECT_EQ(to.storage[0], 9);
    EXPECT_EQ(to.storage[1], c.table[c.row * 256 + 9]) << c.level;
  }
  auto to = create_surface(2, 1);
  to.storage = {100, 200};
  // Assigning a new list may move the storage, so the surface gets its pointer again.
  to.surface.pixels = to.storage.data();
  shade_rect_level(&to.surface, nullptr, -40);
  EXPECT_EQ(to.storage, (std::vector<u8>{context.shade_table[100], 200})) << "the upper half stays in the darkest row";
}

// Height 3, glyphs from "A" on: A is 2 wide, B is missing, C is 3 wide.
constexpr u8 font[]{3, 0, 1, 'A', 10, 0, 0, 0, 12, 0, 2, 0b11'10'01'00, 3, 0b111'100'11, 0b1'0000000};

TEST(BitmapText, DrawsGlyphsWithoutGaps) {
  test::TestDisplay display;
  set_active_font(font);
  set_text_colors(5, 0);
  set_text_transparent(0);
  // A and C add up to 2 + 3 = 5, and the missing B takes no room. The line break ends both the
  // measured width and the drawn text.
  EXPECT_EQ(measure_text_width(font, "ABC\nA"), 5);
  auto to = create_surface(8, 6);
  draw_text(&to.surface, "ABC\nA", 1, 2, -1);
  EXPECT_EQ(text_of(to.surface), "........\n.55555..\n.5.5....\n..5555..\n........\n........\n");
  // A colour of -1 keeps the one set before, here 5. The background is now 7, not the transparent
  // 0, so the gaps in the glyph are painted as well.
  set_text_colors(-1, 7);
  draw_text(&to.surface, "A", 0, 1, -1);
  EXPECT_EQ(text_of(to.surface).substr(0, 27), "55......\n575555..\n75.5....\n");
}

TEST(BitmapText, AFontsOwnOffsetDoesNotLeadOutOfTheSurface) {
  test::TestDisplay display;
  set_text_colors(5, 0);
  for (const i8 offset : {3, -3}) {
    std::vector<u8> shifted(std::begin(font), std::end(font));
    shifted[2] = static_cast<u8>(offset);
    set_active_font(shifted.data());
    auto memory = create_surface(8, 16);
    Surface middle;
    // The surface is rows 5 to 10 of a taller block, so a stray write above or below it would be
    // counted. The offsets put the glyph at rows -2 to 0 or 4 to 6, and it is left out as a whole.
    init_surface(middle, 8, 6, 8, &memory.storage[5 * 8]);
    draw_text(&middle, "A", 1, 1, -1);
    EXPECT_EQ(drawn(memory), 0u) << int{offset};
  }
}

TEST(BitmapText, CutsWhatIsTooWideAndLeavesOutWhatIsClipped) {
  test::TestDisplay display;
  set_active_font(font);
  set_text_colors(5, 0);
  auto to = create_surface(12, 5);
  // Five glyphs are 10 wide and would run past column 11, so nothing appears. With a limit of 7,
  // three glyphs fit, and each A has four set pixels.
  draw_text(&to.surface, "AAAAA", 8, 1, -1);
  EXPECT_EQ(drawn(to), 0u);
  draw_text(&to.surface, "AAAAA", 0, 1, 7);
  EXPECT_EQ(drawn(to), 4u * 3);
}

TEST(TextureRows, ReadAlongALine) {
  std::vector<u8> texture(32 * 32);
  for (std::size_t i = 0; i < texture.size(); ++i) texture[i] = static_cast<u8>(i / 32 * 8 + i % 32 / 4);
  std::array<u8, 6> out;
  // Positions and steps are 16.16: from column 0.5 and row 1.5, each step goes 4 columns and 1 row
  // on. The texture grows by 8 a row and by 1 every 4 columns, so the values rise by 9.
  sample_texture_row_w32(out.data(), texture.data(), 6, 0x8000, 0x18000, 0x40000, 0x10000);
  EXPECT_EQ(out, (std::array<u8, 6>{8, 17, 26, 35, 44, 53}));

  auto surface = create_surface(11, 6);
  for (std::size_t i = 0; i < surface.storage.size(); ++i) surface.storage[i] = static_cast<u8>(i);
  // The line begins at pixel 5 * 11 + 10 = 65. Its last sample is pixel 1, so the end point (0, 0)
  // is not among the six.
  sample_surface_line(out.data(), surface.surface, 10, 5, 0, 0, 6);
  EXPECT_EQ(out, (std::array<u8, 6>{65, 53, 40, 27, 14, 1}));
}

}  // namespace
}  // namespace zq::present
