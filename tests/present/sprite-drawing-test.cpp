/*
 * Draws small pictures written as digits and compares the result with text, with entries of the
 * display's tables or with raw bytes. Pair keeps a sprite in two forms over its own buffers, so
 * one expected picture serves both plain and run-length coded drawing. Table lookups go through
 * the display that a TestDisplay binds while it lives, so it has to exist before such a draw.
 * Encoding takes two passes: one without output yields the size, the next one writes.
 */
#include "present/sprites/sprite-drawing.h"

#include <gtest/gtest.h>

#include "present/sprites/depth-sprites.h"
#include "present/sprites/lens-sprites.h"
#include "present/sprites/row-codec.h"
#include "test-display.h"

namespace zq::present {
namespace {

using test::text_of;

// With key 0, as its own and run-length coded.
struct Pair {
  // raw points into pixels and coded into rows, so both buffers must stay where they are while the
  // sprites are in use.
  SurfaceBuffer pixels;
  std::vector<u8> rows;
  Sprite raw, coded;

  explicit Pair(std::initializer_list<const char*> text) : pixels(test::picture(text)) {
    sprite_from_surface_keyed(raw, pixels.surface, 0);
    RleEncoder encoder;
    rows.resize(encode_rle_sprite(encoder, nullptr, raw));
    encode_rle_sprite(encoder, rows.data(), raw);
    // Size and key come from raw. The pointer is taken after rows has its final size, since
    // resizing may move the bytes.
    coded = raw;
    coded.compressed = 1;
    coded.pixels = rows.data();
  }
};

TEST(SpriteDrawing, EveryModeClipsAndKeepsToTheBandInBothForms) {
  test::TestDisplay display;
  const Pair sprite{{"123", "4.6", "789", "111"}};
  const std::array<u8, 65'536> doubled = [] {
    std::array<u8, 65'536> table{};
    for (std::size_t s = 0; s < 256; ++s)
      for (std::size_t t = 0; t < 256; ++t) table[s * 256 + t] = static_cast<u8>(s + t);
    return table;
  }();
  for (const Sprite& form : {sprite.raw, sprite.coded}) {
    auto to = test::picture({"1111", "1111", "1111", "1111"});
    set_surface_clip(to.surface, {0, 0, 2, 3});
    set_surface_band(to.surface, 1, 3);
    // The clip keeps columns up to and including 2, the band rows 1 and 2, as its end is left out.
    // The key in "4.6" lets the 1 below show.
    draw_sprite(&to.surface, &form, 1, 0);
    EXPECT_EQ(text_of(to.surface), "1111\n1411\n1781\n1111\n");
    // Source and ground are added, and the ground is the picture just drawn: 4 + 4 = 8, while 7 +
    // 7 = 14 shows as #. The sprite's last row would leave 2s if the band let it through.
    draw_sprite_blended_through(&to.surface, &form, 1, 0, doubled.data());
    EXPECT_EQ(text_of(to.surface), "1111\n1811\n1##1\n1111\n");
  }
}

TEST(SpriteDrawing, TablesDecideWhatBecomesOfPixels) {
  test::TestDisplay display;
  const DisplayContext& context = display.context;
  const Pair sprite{{"5"}};
  u8 pixel = 43;
  Surface to;
  init_surface(to, 1, 1, 1, &pixel);

  draw_sprite_lit(&to, &sprite.raw, 0, 0, 32);
  EXPECT_EQ(pixel, 43) << "no such level";
  draw_sprite_lit(&to, &sprite.coded, 0, 0, 3);
  // Lighting takes the level as row and the sprite's pixel as column; blending takes the sprite's
  // pixel as row and the ground as column.
  EXPECT_EQ(pixel, context.light_table[3 * 256 + 5]);
  pixel = 43;
  draw_sprite_blended(&to, &sprite.raw, 0, 0);
  EXPECT_EQ(pixel, context.alpha_table[5 * 256 + 43]);

  pixel = 43;
  draw_sprite_gray(&to, &sprite.coded, 0, 0);
  EXPECT_EQ(pixel, 43) << "coded sprites are left out";
  // The sprite gives just the shape: the ground's 43 is looked up, not the sprite's 5.
  draw_sprite_gray(&to, &sprite.raw, 0, 0);
  EXPECT_EQ(pixel, context.gray_table[43]);

  // Shadow levels start at 79, so 91 picks row 12 and 200 would pick row 121.
  u8 shade = 79 + 12;
  Sprite shadow;
  shadow.width = shadow.height = 1;
  shadow.pixels = &shade;
  pixel = 43;
  draw_sprite_shadow(&to, &shadow, 0, 0);
  EXPECT_EQ(pixel, context.light_table[12 * 256 + 43]);
  shade = 200;  // no row of the table
  pixel = 43;
  draw_sprite_shadow(&to, &shadow, 0, 0);
  EXPECT_EQ(pixel, 43);
}

TEST(SpriteDrawing, ChildrenAreDrawnInPlaceOfTheirParent) {
  const Pair first{{"12"}}, second{{".3"}};
  Sprite see_through = second.raw;
  see_through.blend_child = 1;
  const Sprite* children[]{&first.raw, &see_through};
  Sprite parent;
  parent.child_count = 2;
  parent.children = children;

  auto to = create_surface(2, 1);
  // With no display bound there is no table to blend through, and the second child is skipped.
  draw_sprite(&to.surface, &parent, 0, 0);
  EXPECT_EQ(text_of(to.surface), "12\n") << "without an alpha table";
  test::TestDisplay display;
  draw_sprite(&to.surface, &parent, 0, 0);
  EXPECT_EQ(to.storage[1], display.context.alpha_table[3 * 256 + 2]);
}

TEST(SpriteDrawing, ErasesEveryOtherPixel) {
  const Pair sprite{{"11", "11"}};
  auto to = test::picture({"99", "99"});
  // Phase 0 clears pixels where x + y is even and phase 1 the others, so both together clear the
  // picture.
  erase_sprite_dithered(&to.surface, &sprite.raw, 0, 0, 0);
  EXPECT_EQ(text_of(to.surface), ".9\n9.\n");
  erase_sprite_dithered(&to.surface, &sprite.raw, 0, 0, 1);
  EXPECT_EQ(text_of(to.surface), "..\n..\n");
}

TEST(SpriteDrawing, AStampCutsItsShapeOut) {
  const Pair stamp{{"1.1"}};
  auto target = test::picture({"5555", "5555"});
  Sprite sprite;
  // The sprite shares the target's memory, which is why the cut shows in target.
  sprite_from_surface_keyed(sprite, target.surface, 0);
  stamp_sprite_mask(stamp.raw, sprite, -1, -1);  // lies one further right and below
  EXPECT_EQ(text_of(target.surface), "5555\n5.5.\n");
}

TEST(SpriteDrawing, HalvingKeepsAnEvenColour) {
  test::TestDisplay display;
  const Pair large{{"7777", "7777", "7777", "7777"}};
  auto small = create_sprite(2, 2);
  blend_downsample_sprite(&display.context, large.raw, small.sprite);
  EXPECT_EQ(small.storage, (std::vector<u8>{7, 7, 7, 7}));
}

TEST(LensSprites, MagnifyTheMiddle) {
  auto lens = build_lens_frame(64, 64, 1);
  const auto offset = [&](std::size_t x, std::size_t y) {
    return static_cast<i16>(lens_offset(lens.sprite, y * 64 + x));
  };
  EXPECT_EQ(offset(0, 0), lens_hole);
  EXPECT_EQ(offset(48, 32), lens_hole);
  EXPECT_EQ(offset(32, 32), 0);

  auto ground = create_surface(64, 64);
  for (std::size_t i = 0; i < ground.storage.size(); ++i) ground.storage[i] = static_cast<u8>(i % 64 + 1);
  draw_displacement_sprite(&ground.surface, lens.sprite, 32, 32);
  EXPECT_EQ(ground.storage[32 * 64 + 10], 11) << "outside the disc";
  // Colours count columns from 1, so 33 is column 32: column 42 shows what lies ten columns to its
  // left.
  EXPECT_EQ(ground.storage[32 * 64 + 42], 33) << "what lies nearer to the middle";
}

TEST(RowCodec, CutsRowsIntoRuns) {
  // As the cases show, an odd byte skips half its value in key pixels. In an even one the upper
  // six bits plus one are a count: of values that follow if bit 1 is clear, of repeats of one
  // value if it is set. So 0x0A is 2 + 1 = 3 repeats and 0x0C four values. A row of nothing but
  // key gives no bytes.
  const struct {
    std::vector<u8> pixels, runs;
  } cases[] = {
      {{1, 2, 2, 3}, {0x0C, 1, 2, 2, 3}},
      {{255, 255, 1, 1, 1, 2, 255}, {0x05, 0x0A, 1, 0x00, 2, 0x03}},
      {{1, 1}, {0x06, 1}},
      {{1, 2, 2, 2, 3}, {0x00, 1, 0x0A, 2, 0x00, 3}},
      {{1, 1, 2}, {0x06, 1, 0x00, 2}},
      {{255, 255}, {}},
      {std::vector<u8>(129, 4), {0xFE, 4, 0xFE, 4, 0x00, 4}},
      {std::vector<u8>(130, 4), {0xFE, 4, 0xFE, 4, 0x06, 4}},
  };
  for (const auto& c : cases) {
    RleEncoder encoder;
    std::vector<u8> runs(encode_rle_row(encoder, nullptr, c.pixels.data(), static_cast<u32>(c.pixels.size()), 255));
    encode_rle_row(encoder, runs.data(), c.pixels.data(), static_cast<u32>(c.pixels.size()), 255);
    EXPECT_EQ(runs, c.runs) << c.pixels.size() << " pixels";
  }
  // A skip byte reaches 127 at most, so 300 is cut into 127 + 1 + 127 + 1 + 44.
  std::vector<u8> gap(301, 255);
  gap[300] = 1;
  RleEncoder encoder;
  std::vector<u8> runs(64);
  runs.resize(encode_rle_row(encoder, runs.data(), gap.data(), 301, 255));
  EXPECT_EQ(runs, (std::vector<u8>{0xFF, 0x03, 0xFF, 0x03, 0x59, 0x00, 1}));
}

TEST(RowCodec, WhatWasEncodedComesBackWholeAndInParts) {
  u32 state = 1;
  const auto random = [&state](u32 below) { return (state = state * 1'664'525 + 1'013'904'223) / 65'536 % below; };
  auto source = create_sprite(200, 40);
  for (u8* at = source.sprite.pixels; at != source.sprite.pixels + 8000;) {
    // Runs take no heed of row ends and may be longer than the 64 a repeat can hold. The bound
    // keeps the last one inside the 8000 pixels.
    const u32 length =
        std::min<u32>(random(random(2) ? 4 : 150) + 1, static_cast<u32>(source.sprite.pixels + 8000 - at));
    std::fill_n(at, length, static_cast<u8>(random(3)));
    at += length;
  }
  RleEncoder encoder;
  std::vector<u8> rows(encode_rle_sprite(encoder, nullptr, source.sprite));
  encode_rle_sprite(encoder, rows.data(), source.sprite);
  for (const Rect32& part : {Rect32{0, 0, 199, 39}, {17, 3, 20, 9}, {130, 0, 199, 0}, {0, 39, 0, 39}}) {
    std::vector<u8> out(8000);
    ASSERT_TRUE(decode_rle_rows(out.data(), 200, {part.left, part.top, 0, 0}, rows, part));
    for (i32 y = 0; y < 40; ++y)
      for (i32 x = 0; x < 200; ++x) {
        const bool inside = x >= part.left && x <= part.right && y >= part.top && y <= part.bottom;
        ASSERT_EQ(out[std::size_t(y * 200 + x)], inside ? source.sprite.pixels[y * 200 + x] : 0) << x << ", " << y;
      }
  }
}

TEST(RowCodec, DamagedRowsStopTheDrawing) {
  // A row begins with its byte count, low byte first: 2, then 0x0E and 5 for four fives.
  const std::vector<u8> sound{2, 0, 0x0E, 5};
  const struct {
    const char* what;
    std::vector<u8> data;
    Rect32 source;
  } cases[] = {
      {"a row is missing", sound, {0, 0, 3, 1}},
      {"its bytes are missing", {9, 0, 0x0E, 5}, {0, 0, 3, 0}},
      {"it ends too early", {2, 0, 0x02, 5}, {0, 0, 3, 0}},
      {"a value is missing", {1, 0, 0x0E}, {0, 0, 3, 0}},
      {"pixels are missing", {2, 0, 0x0C, 5}, {0, 0, 3, 0}},
      {"before the first row", sound, {0, -1, 3, 0}},
  };
  for (const auto& c : cases) {
    std::array<u8, 8> out{};
    EXPECT_FALSE(decode_rle_rows(out.data(), 4, {}, c.data, c.source)) << c.what;
  }
  std::array<u8, 8> out{};
  EXPECT_FALSE(decode_rle_rows(out.data(), 4, {}, sound, {0, 0, 3, 1}));
  EXPECT_EQ(out[3], 5) << "the rows before it are drawn";
}

TEST(DepthSprites, ShowWhatIsNearer) {
  test::TestDisplay display;
  auto from = create_two_plane_sprite(3, 1), to = create_two_plane_sprite(4, 1);
  from.storage = {1, 2, 0, 10, 10, 10};
  to.storage = {9, 9, 9, 9, 50, 15, 16, 0};
  // The bias of 5 lifts depth 10 to 15, which draws over an equal 15 but not over 16. The third
  // pixel has colour 0 and is left out.
  composite_depth_sprite(from.sprite, to.sprite, 1, 0, 5);
  EXPECT_EQ(to.storage, (std::vector<u8>{9, 1, 9, 9, 50, 15, 16, 0}));
  // 10 + 255 wraps to 9 and loses to 50.
  composite_depth_sprite(from.sprite, to.sprite, -1, 0, 255);
  EXPECT_EQ(to.storage[0], 9);
  auto narrow = create_two_plane_sprite(2, 2);
  narrow.storage = {9, 9, 9, 9, 0, 0, 0, 0};
  composite_depth_sprite(from.sprite, narrow.sprite, 1, 0, 0);
  EXPECT_EQ(narrow.storage, (std::vector<u8>{9, 1, 9, 9, 0, 10, 0, 0})) << "cut at the edge";

  // The limit itself counts as below: 15 is changed, 16 is not.
  tint_sprite_below_depth(to.sprite, 15);
  EXPECT_EQ(to.storage[1], display.context.blue_table[1]);
  EXPECT_EQ(to.storage[2], 9);
  clear_sprite_below_depth(to.sprite, 15);
  EXPECT_EQ(to.storage, (std::vector<u8>{9, 0, 9, 0, 50, 15, 16, 0}));
}

}  // namespace
}  // namespace zq::present
