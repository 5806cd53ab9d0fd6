/*
 * Draws and lays out short texts with the bundled fonts and measures the resulting grey pixels.
 * Most comparisons go through ink_of, which reduces a picture to the box and the amount of its
 * ink, so that pictures of different sizes can be compared once origin and ascent are subtracted.
 * One test holds the result against the picture of an external command, others compare draw with
 * layout or with itself. The limits of the input and the decoding of UTF-8 are checked at the end.
 */
#include "platform/graphics/text-font.h"

#include <gmock/gmock.h>

#include <numeric>

#include "support/command.h"
#include "support/places.h"

namespace zq::platform::text_font {
namespace {

struct Ink {
  i32 left, top, right, bottom;
  double amount;  // in pixels
};

Ink ink_of(const std::vector<u8>& pixels, i32 width) {
  // The box starts inside out, with left beyond right, so the first pixel that counts sets all
  // four sides. The amount adds up all pixels, including the faint ones that the box leaves out.
  Ink ink{width, INT32_MAX, -1, -1, std::accumulate(pixels.begin(), pixels.end(), 0.0) / 255};
  for (i32 i = 0; i < static_cast<i32>(pixels.size()); ++i) {
    if (pixels[i] < 100) continue;
    ink.left = std::min(ink.left, i % width);
    ink.right = std::max(ink.right, i % width);
    ink.top = std::min(ink.top, i / width);
    ink.bottom = std::max(ink.bottom, i / width);
  }
  return ink;
}

class TextFont : public testing::Test {
 protected:
  std::unique_ptr<FontStack> fonts = FontStack::open(bundled_font_directory());
  // A fatal failure here keeps the test body from running, so the tests may use fonts without
  // checking it.
  void SetUp() override { ASSERT_TRUE(fonts); }
};

TEST_F(TextFont, ASmallZeroIsRoundOnBothSides) {
  for (const Weight weight : {Weight::regular, Weight::bold}) {
    const auto zero = fonts->draw("0", {9, weight, false});
    ASSERT_TRUE(zero);
    const Ink ink = ink_of(zero->pixels, zero->width);
    for (i32 y = 0; y < zero->height; ++y) {
      const u8* row = &zero->pixels[std::size_t(y) * zero->width];
      // Compares the outermost columns of the glyph. A D would have ink at the left in its corner
      // rows and none at the right.
      EXPECT_EQ(row[ink.left], row[ink.right]) << "row " << y << ": it reads as a D";
    }
  }
}

TEST_F(TextFont, DrawsWhatAnotherProgramDraws) {
  test::TemporaryFolder folder;
  const struct {
    const char *text, *file;
    Weight weight;
  } cases[] = {{"Hamburg 1,204", "Latin.ttf", Weight::regular},
               {"Ölfäßchen", "Latin-Bold.ttf", Weight::bold},
               {"戦争 지도", "FarEast.ttf", Weight::regular}};
  for (const auto& c : cases) {
    const auto drawn = fonts->draw(c.text, {48, c.weight});
    ASSERT_TRUE(drawn);
    const std::string picture = (folder / "text.gray").string();
    std::string log;
    // At a density of 72 one point is one pixel, so both sides draw at size 48. The text starts at
    // x 20 on a baseline at y 60, which are the numbers subtracted below. The output is bare grey
    // bytes, 600 to a row. The text stands in single quotes and must not contain one.
    ASSERT_TRUE(test::run("convert -size 600x100 xc:black -fill white -density 72 -pointsize 48 -kerning 0 -font " +
                              (bundled_font_directory() / c.file).string() + " -annotate +20+60 '" + c.text +
                              "' -depth 8 " + picture,
                          &log))
        << log;
    const Ink ours = ink_of(drawn->pixels, drawn->width), theirs = ink_of(test::read_file(picture), 600);
    EXPECT_NEAR(ours.left - drawn->origin, theirs.left - 20, 1) << c.text;
    EXPECT_NEAR(ours.top - drawn->ascent, theirs.top - 60, 1) << c.text;
    EXPECT_NEAR(ours.bottom - drawn->ascent, theirs.bottom - 60, 1) << c.text;
    EXPECT_NEAR(ours.right - drawn->origin, theirs.right - 20, 4) << c.text << ": ours stand on whole pixels";
    EXPECT_NEAR(ours.amount / theirs.amount, 1, 0.05) << c.text;
  }
}

TEST_F(TextFont, LaysGlyphsWhereTheyAreDrawn) {
  const Style style{20, Weight::regular, true, 3};
  const auto glyphs = fonts->layout("A\u200BV\n.", style);
  ASSERT_TRUE(glyphs);
  ASSERT_EQ(glyphs->size(), 3) << "invisible characters have no place";
  const auto line = fonts->draw("AV.", style), letter = fonts->draw("A", style);
  EXPECT_EQ((*glyphs)[0].x, 0);
  // The extra spacing of 3 follows the last glyph too and is part of the advance.
  EXPECT_EQ((*glyphs)[2].x + (*glyphs)[2].width + 3, line->advance);
  EXPECT_LT((*glyphs)[1].x, letter->advance) << "A and V move together";
  // A single letter covers the same pixels as it does at the beginning of the line.
  const Ink single = ink_of(letter->pixels, letter->width), first = ink_of(line->pixels, line->width);
  EXPECT_EQ(single.left - letter->origin, first.left - line->origin);
  EXPECT_EQ(line->height, letter->height);
}

TEST_F(TextFont, DrawsOneBitGlyphsOnWholePixels) {
  const auto hard = fonts->draw("Waves", {13, Weight::regular, false}), soft = fonts->draw("Waves", {13});
  ASSERT_TRUE(hard && soft);
  // Without smoothing a pixel is either empty or full; the smoothed picture must have something in
  // between.
  EXPECT_THAT(hard->pixels, testing::Each(testing::AnyOf(0, 255)));
  EXPECT_THAT(soft->pixels, testing::Contains(testing::AllOf(testing::Gt(0), testing::Lt(255))));
  EXPECT_NE(fonts->draw("Waves", {13, Weight::bold})->pixels, soft->pixels);
}

TEST_F(TextFont, RefusesWhatItCannotDraw) {
  const struct {
    std::string text;
    Style style;
  } cases[] = {
      {"a", {0}},
      {"a", {257}},
      {"a", {10, Weight::regular, true, 17}},
      {"a", {10, Weight::regular, true, -1}},
      {std::string(4'097, 'a'), {10}},
      {"\xC0\x80", {10}},
  };
  for (const auto& c : cases) {
    EXPECT_FALSE(fonts->draw(c.text, c.style)) << c.text.substr(0, 9);
    EXPECT_FALSE(fonts->layout(c.text, c.style)) << c.text.substr(0, 9);
  }
  const auto longest = fonts->draw(std::string(4'096, 'W'), {256});
  ASSERT_TRUE(longest);
  // The picture is cut at 8,192 pixels while the advance still measures the whole text. An empty
  // text is likewise no refusal but a picture without width.
  EXPECT_EQ(longest->width, 8'192);
  EXPECT_GT(longest->advance, 500'000);
  EXPECT_EQ(fonts->draw("", {10})->width, 0);
  test::TemporaryFolder empty;
  EXPECT_FALSE(FontStack::open(empty.path()));
}

TEST(Utf8, IsRefusedWhenItIsNotWellFormed) {
  EXPECT_THAT(*decode_utf8("a\u00E4\u20AC\U0010FFFF"), testing::ElementsAre(U'a', U'\u00E4', U'\u20AC', U'\U0010FFFF'));
  // In order: a lone continuation byte, two characters cut short, three written longer than
  // needed, a surrogate, a value above U+10FFFF, a form of five bytes, a leading byte followed by
  // a bracket, and a byte that UTF-8 does not use.
  for (const char* text : {"\x80", "\xC3", "\xE2\x82", "\xC1\xBF", "\xE0\x9F\xBF", "\xF0\x8F\xBF\xBF", "\xED\xA0\x80",
                           "\xF4\x90\x80\x80", "\xF8\x88\x80\x80\x80", "\xC3(", "\xFF"})
    EXPECT_FALSE(decode_utf8(text)) << testing::PrintToString(text);
}

}  // namespace
}  // namespace zq::platform::text_font
