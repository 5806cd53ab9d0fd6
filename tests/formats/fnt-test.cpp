/*
 * Checks the two font loaders, one for FNT bytes and one for GAF sprite sheets, and the drawing
 * code they share. Small font files are built in memory, so a test can name exact pixels or spoil
 * a single detail. A parsed Font goes to raster_text, which writes palette indices and coverage
 * into a Canvas and returns the new x of the pen. The loaders report failure through an error code
 * or message, while a surface whose planes are too small makes raster_text throw.
 */
#include "formats/fnt.h"

#include <gmock/gmock.h>

#include "assets/store/asset-store.h"
#include "support/byte-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::formats::fnt {
namespace {

using base::bytes::DecodeCode;
using testing::ElementsAre;

// 3 rows high, lifted by 1; a space, and an A whose 9 bits run on from row to row.
test::ByteWriter letters() {
  test::ByteWriter w;
  // Four header bytes and 224 two-byte offsets, one for each code from 32 to 255, put the first
  // glyph at 452. The space takes two bytes, so the A lies at 454. An offset of 0 means that the
  // code has no glyph.
  const u16 glyphs = 4 + (256 - 32) * 2;
  w.bytes_of({3, 0, 1, 32});
  for (int code = 32; code < 256; ++code) w.put(static_cast<u16>(code == ' ' ? glyphs : code == 'A' ? glyphs + 2 : 0));
  w.bytes_of({2, 0xFF});              // the space has ink that is never drawn
  w.bytes_of({3, 0b01010111, 0x80});  // .#. #.# ###
  return w;
}

struct Canvas {
  // Both vectors must be declared before surface, which is set up to point into them.
  std::vector<u8> indices = std::vector<u8>(5 * 4), coverage = std::vector<u8>(5 * 4);
  IndexedSurface surface{5, 4, 5, indices, coverage};
};

TEST(Fnt, DrawsBitsAsInk) {
  const auto font = parse_fnt(letters().bytes);
  ASSERT_TRUE(font) << font.error.message;
  EXPECT_EQ(row_lift(*font.value), 1);
  EXPECT_EQ(line_height(*font.value), 5);
  EXPECT_EQ(measure_text(*font.value, "A A\nB\x01"), 8u);  // no glyph, no width

  Canvas canvas;
  // The pen ends at -1 + 2 + 3 = 4. The space moves the A to x = 1, and the lift puts its top row
  // at y = 2 - 1 = 1.
  EXPECT_EQ(raster_text(canvas.surface, *font.value, " A", -1, 2), 4);
  EXPECT_THAT(canvas.coverage, ElementsAre(0, 0, 0, 0, 0,  //
                                           0, 0, 1, 0, 0,  //
                                           0, 1, 0, 1, 0,  //
                                           0, 1, 1, 1, 0));
  EXPECT_EQ(canvas.indices[7], 255);
}

TEST(Fnt, CutsTextAtTheEdgesAndChecksThePlanes) {
  const Font font = *parse_fnt(letters().bytes).value;
  Canvas canvas;
  // Only the blank top left pixel of the A falls on the canvas, yet the pen moves its full 3.
  EXPECT_EQ(raster_text(canvas.surface, font, "A", 4, 4), 7);
  // Rows land on y = -2 to 0 and columns on x = -2 to 0, which leaves the bottom right pixel at
  // (0, 0).
  EXPECT_EQ(raster_text(canvas.surface, font, "A", -2, -1), 1);
  // Four glyphs would carry the pen 8 past INT32_MAX; it stops there instead of wrapping round.
  EXPECT_EQ(raster_text(canvas.surface, font, "AAAA", INT32_MAX - 4, 0), INT32_MAX);
  EXPECT_THAT(canvas.coverage, ElementsAre(1, 0, 0, 0, 0,  //
                                           0, 0, 0, 0, 0,  //
                                           0, 0, 0, 0, 0,  //
                                           0, 0, 0, 0, 0));
  // 5 x 4 pixels need 20 bytes of coverage, so 19 throw, whereas a plane left empty is accepted.
  canvas.surface.coverage = std::span(canvas.coverage).first(19);
  EXPECT_THROW(raster_text(canvas.surface, font, "A", 0, 0), std::runtime_error);
  canvas.surface.coverage = {};
  EXPECT_EQ(raster_text(canvas.surface, font, "A", 0, 0), 3);
  // A fifth row needs 25 indices and the vector holds 20.
  canvas.surface.height = 5;
  EXPECT_THROW(raster_text(canvas.surface, font, "A", 0, 0), std::runtime_error);
}

// `count` raw glyphs of 2 x `height`, capital I being 3 high.
test::ByteWriter sprites(int count, int height) {
  test::ByteWriter w;
  w.numbers({0x10100, 1, 0, 16});
  w.numbers<u16>({count, 0});
  w.put(0);
  w.text("font", 32);
  // The file header, one sequence offset and the sequence record take 12 + 4 + 40 = 56 bytes. An
  // 8-byte entry and a 24-byte header per glyph follow, then one block of pixels that all glyphs
  // share.
  const u32 headers = 56 + static_cast<u32>(count) * 8, pixels = headers + static_cast<u32>(count) * 24;
  for (int i = 0; i < count; ++i) w.numbers({headers + i * 24, 0});
  for (int i = 0; i < count; ++i) {
    w.numbers<u16>({2, i == 'I' ? 3 : height, 1, 5});
    w.bytes_of({0, 0, 0, 0});
    w.numbers({0, pixels, 0});
  }
  // Odd bytes are the transparent 0, so only the left column of a glyph shows: 1, 3, 5, 7.
  for (int i = 0; i < 2 * std::max(height, 3); ++i) w.bytes_of({i % 2 ? 0 : i + 1});
  return w;
}

TEST(Fnt, PutsTheTopOfACapitalOnThePen) {
  const auto font = parse_gaf(sprites(100, 4).bytes);
  ASSERT_TRUE(font) << font.error.message;
  EXPECT_EQ(line_height(*font.value), 5);
  // The origin's y of 5 less the 3 rows of the capital I.
  EXPECT_EQ(font.value->glyphs['A']->y_offset, 2);
  EXPECT_EQ(font.value->glyphs['A']->x_offset, 1);
  EXPECT_FALSE(font.value->glyphs[100]);
  Canvas canvas;
  // The offsets are subtracted from the pen, so the A starts at x = 2 - 1 = 1 and y = 2 - 2 = 0.
  EXPECT_EQ(raster_text(canvas.surface, *font.value, "A", 2, 2), 4);
  EXPECT_THAT(canvas.indices, ElementsAre(0, 1, 0, 0, 0,  //
                                          0, 3, 0, 0, 0,  //
                                          0, 5, 0, 0, 0,  //
                                          0, 7, 0, 0, 0));
}

TEST(Fnt, SaysWhyAFontCannotBeUsed) {
  test::ByteWriter empty;
  empty.numbers({0x10100, 0, 0});
  const struct {
    std::vector<u8> file;
    const char* message;
  } cases[] = {
      {std::vector<u8>((4 << 20) + 1), "GAF font exceeds the 4 MiB safety limit"},
      {std::vector<u8>(3), "cannot parse GAF font"},
      {empty.bytes, "GAF font contains no sequence"},
      {sprites(257, 4).bytes, "GAF font has more than 256 glyph frames"},
      {sprites(2, 129).bytes, "GAF font glyph dimensions exceed 128 pixels"},
  };
  for (const auto& c : cases) EXPECT_STREQ(parse_gaf(c.file).error.message, c.message);

  test::ByteWriter cut = letters();
  // Nine bits of ink need two bytes, so the A is now cut short. The 400 bytes below end inside the
  // offset table.
  cut.bytes.pop_back();
  EXPECT_EQ(parse_fnt(cut.bytes).error.code, DecodeCode::truncated);
  EXPECT_EQ(parse_fnt(std::span(cut.bytes).first(400)).error.code, DecodeCode::truncated);
}

TEST(Fnt, LooksInTheFolderOfTheLanguageFirst) {
  const test::TemporaryFolder game;
  test::ByteWriter french = letters();
  french.bytes[2] = 9;  // lifted higher
  for (const char* folder : {"fonts", "fonts-french"}) std::filesystem::create_directory(game / folder);
  test::write_file(game / "fonts/small.fnt", letters().bytes);
  test::write_file(game / "fonts-french/small.fnt", french.bytes);
  const AssetStore store{game.path(), 100};
  // The lift tells which of the two files was read. A language without a folder, or no language,
  // falls back to fonts.
  EXPECT_EQ(load_named_fnt(store, "small", "french").value.value().row_lift, 9);
  EXPECT_EQ(load_named_fnt(store, "small", "german").value.value().row_lift, 1);
  EXPECT_EQ(load_named_fnt(store, "small", "").value.value().row_lift, 1);
  EXPECT_STREQ(load_named_fnt(store, "large", "french").error.message, "missing font file");
}

}  // namespace
}  // namespace zq::formats::fnt
