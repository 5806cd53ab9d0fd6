// The game's code page, the characters of its fonts, and text in outline fonts.
#include <gtest/gtest.h>

#include <algorithm>

#include "present/text/modern-text.h"
#include "test-display.h"

namespace zq::present {
namespace {

TEST(GameText, ChangesBetweenTheCodePageAndUtf8) {
  // Without mixed a byte is a character, so 0xC3 0xA9 gives two. With it, valid UTF-8 stays whole
  // and a lone 0xE9 is still read from the code page.
  const struct {
    const char *game, *utf8;
    bool mixed;
  } cases[] = {{"\x80 1", "\u20AC 1", false},       {"\x81", "\u0081", false},  {"\xE9", "\u00E9", false},
               {"\xC3\xA9", "\u00C3\u00A9", false}, {"\u00E9", "\u00E9", true}, {"\xE9 \u00E9", "\u00E9 \u00E9", true}};
  for (const auto& c : cases) EXPECT_EQ(decode_game_text(c.game, c.mixed), c.utf8) << c.utf8;

  // Byte 0x80 is taken by the euro sign, so U+0080 has none. A character outside the page gives
  // one ?, however long it is, while broken UTF-8 gives one for each byte.
  const struct {
    const char *utf8, *game;
  } back[] = {{"\u20AC", "\x80"}, {"\u0080", "?"}, {"\u65E5x", "?x"}, {"\xA9", "?"}, {"\xC1\x81", "??"}};
  for (const auto& c : back) EXPECT_EQ(encode_game_text(c.utf8, false), c.game) << c.utf8;
  EXPECT_EQ(encode_game_text("\u65E5", true), "\u65E5");
}

TEST(GameText, NamesFilesThatAreNamedInEitherEncoding) {
  for (const char* name : {"Gr\u00F6\u00DFte H\u00F6he", "Gr\xF6\xDFte H\xF6he"})
    EXPECT_EQ(file_name_text(name), "Gr\xF6\xDFte H\xF6he");
}

TEST(GameText, FindsTheLastCharacter) {
  // Cut-off sequences: a lead byte at the end counts as a character, and of 0xE2 0x82 just the
  // last byte does.
  const struct {
    const char* text;
    std::size_t start;
  } cases[] = {{"", 0}, {"a", 0}, {"a\xC3\xA9", 1}, {"a\xC3", 1}, {"a\xE2\x82", 2}, {"\xE2\x82\xAC", 0}};
  for (const auto& c : cases) EXPECT_EQ(last_character_start(c.text), c.start) << c.text;
}

TEST(GameText, FontsKnowTheirCharacters) {
  // The callback says which bytes have a glyph. A character with two places takes the one at its
  // own code, 0xBF, and falls back to 0xA8 when the font lacks that.
  const auto all = FontCharacters::gui_font([](u8) { return true; });
  EXPECT_EQ(all.byte_for(0xBF), 0xBF) << "not 0xA8, which has it, too";
  EXPECT_EQ(all.byte_for(0x192), 0x9F);
  EXPECT_EQ(all.byte_for(' '), ' ');
  EXPECT_EQ(all.byte_for('\t'), std::nullopt);
  const auto dos_only = FontCharacters::gui_font([](u8 byte) { return byte < 0xB0; });
  EXPECT_EQ(dos_only.byte_for(0xBF), 0xA8);
  EXPECT_EQ(dos_only.byte_for(0xC1), 0xA6);
  EXPECT_EQ(FontCharacters::fnt_font([](u8) { return true; }).byte_for(0x2019), 0x92);

  // Bytes of the game's font and UTF-8 for the outline font must not share a run, so the one
  // character the font lacks splits the text in three.
  const std::vector<TextRun> runs = split_text("ab\u65E5c\u00BF", all);
  ASSERT_EQ(runs.size(), 3u);
  EXPECT_EQ(runs[0].text, "ab");
  EXPECT_TRUE(runs[1].modern);
  EXPECT_EQ(runs[1].text, "\u65E5");
  EXPECT_EQ(runs[2].text, "c\xBF");
}

// Text hooks that lay every character 10 pixels wide and 4 high, one of them filled.
struct TestHooks {
  // The hooks are lambdas without captures, so what they return has to be static. Tests may change
  // the settings after construction.
  static inline GameTextSettings settings;
  static inline std::array<u8, 1024> palette;
  TestHooks() {
    settings = {};
    settings.modern_interface = true;
    settings.style.outline = settings.style.shadow = false;
    const Palette cube = test::cube_palette();
    std::copy_n(&cube[0].red, 1024, palette.begin());
    GameTextHooks hooks;
    hooks.settings = [](void*) { return settings; };
    hooks.palette = [](void*) { return std::span<const u8>{palette}; };
    hooks.text_mask = [](void*, std::string_view text, TextFace, i32, i32) {
      auto mask = std::make_shared<TextMask>();
      // Bytes of the form 10xxxxxx continue a UTF-8 character and add no width, so a two-byte
      // character is 10 pixels wide like the others.
      for (std::size_t i = 0; i < text.size(); ++i)
        if ((static_cast<u8>(text[i]) & 0xC0) != 0x80) mask->character_ends.push_back(mask->advance += 10);
      mask->width = mask->advance;
      mask->height = mask->ascent = 4;
      mask->coverage.assign(static_cast<std::size_t>(mask->width * 4), 255);
      return std::shared_ptr<const TextMask>{mask};
    };
    set_game_text_hooks(hooks);
  }
  ~TestHooks() { set_game_text_hooks({}); }
};

TEST(GameText, CaptionsKeepOneCapitalLetter) {
  const struct {
    const char *text, *caption;
  } cases[] = {{"LOAD GAME", "Load game"},
               {"2 PLAYERS", "2 Players"},
               {"\u00C9T\u00C9", "\u00C9t\u00E9"},
               {"OK", "Ok"},
               {"Embar Plateau", "Embar plateau"}};
  for (const auto& c : cases) EXPECT_EQ(sentence_case_caption(c.text), c.caption);
  EXPECT_EQ(interface_caption("LOAD GAME"), "LOAD GAME") << "without outline fonts";
  TestHooks hooks;
  EXPECT_EQ(interface_caption("LOAD GAME"), "Load game");
  // The capital of 0xFF lies at 0x9F in the code page, not 32 below.
  EXPECT_EQ(interface_caption("\xFF"), "\x9F");
  TestHooks::settings.noun_capitals = true;
  // With noun capitals, text that has small letters is left as it is; text in capitals alone is
  // still lowered.
  EXPECT_EQ(interface_caption("Dieses Gefecht aufgeben?"), "Dieses Gefecht aufgeben?");
  EXPECT_EQ(interface_caption("SPIEL LADEN"), "Spiel laden");
}

TEST(GameText, SizesAreRoundedAndBounded) {
  EXPECT_EQ(face_pixel_size(14, 1, 100), 14);
  EXPECT_EQ(face_pixel_size(11, 1, 60), 7);
  // Rounding comes before the whole scale: 14 * 1.25 = 17.5 becomes 18, times 2 is 36, not 35.
  EXPECT_EQ(face_pixel_size(14, 2, 125), 36);
  EXPECT_EQ(text_border(1, 50), 1);
  EXPECT_EQ(text_border(2, 150), 3);
  EXPECT_EQ(text_border(3, 110), 3);
  EXPECT_EQ(text_border(3, 117), 4);
}

TEST(ModernText, LayersGrowByEdgeAndShadow) {
  TextMask mask{10, 12, 9, 1, 10, std::vector<u8>(120), {}};
  mask.coverage[5 * 10 + 5] = 200;
  TextStyle style{true, true, true, true, 100};
  // The edge is 2 wide and the shadow lies 2 further on, so width and height grow by 2 + 2 + 2 = 6
  // and the ascent by 2. The pixel moves from row 5 to 7. Its edge takes 5 x 5 less itself, 24,
  // from row 5 on; its shadow takes 25, down to row 11.
  const TextLayers layers = build_text_layers(mask, style, 2);
  EXPECT_EQ(layers.width, 16);
  EXPECT_EQ(layers.height, 18);
  EXPECT_EQ(layers.ascent, 11);
  EXPECT_EQ(layers.advance, 12);
  EXPECT_EQ(std::count(layers.outline.begin(), layers.outline.end(), 1), 24);
  EXPECT_EQ(std::count(layers.shadow.begin(), layers.shadow.end(), 1), 25);
  EXPECT_EQ(layers.first_row, 5);
  EXPECT_EQ(layers.last_row, 11);

  mask.coverage.assign(120, 0);
  EXPECT_FALSE(build_text_layers(mask, style, 2).background);
}

TEST(ModernText, FitsWidthsAndBreaksBetweenWords) {
  TestHooks hooks;
  const auto face = TextFace::small_regular;
  // The result counts bytes: 25 holds two characters, which take 1 + 2 bytes.
  EXPECT_EQ(modern_text_fit("a\u00E9c", face, 1, 100, 25), 3u);
  EXPECT_EQ(modern_text_fit("abc", face, 1, 100, 0), 0u);
  EXPECT_EQ(modern_text_tail("abc", face, 1, 100, 25), 1u);
  EXPECT_EQ(modern_text_tail("abc", face, 1, 100, 5), 2u) << "at least one character";
  // "one two" is 70 wide and fits 70 exactly, so the blank at the break is not counted. A word
  // wider than the row is cut. Blanks at the end go, but a text of nothing else keeps one.
  const struct {
    const char* text;
    i32 width;
    std::vector<std::string> rows;
  } cases[] = {{"one two three", 80, {"one two", "three"}},
               {"one two three", 70, {"one two", "three"}},
               {"one two three", 65, {"one", "two", "three"}},
               {"abcdefg hi", 30, {"abc", "def", "g", "hi"}},
               {"ab   ", 90, {"ab"}},
               {"   ", 90, {" "}}};
  for (const auto& c : cases) {
    std::vector<std::string> rows;
    for (const auto& row : modern_text_rows(c.text, face, 1, 100, c.width))
      rows.push_back(std::string{c.text}.substr(row.offset, row.length));
    EXPECT_EQ(rows, c.rows) << c.text << " in " << c.width;
  }
}

TextLayers one_pixel(u8 coverage, bool outline, bool shadow) {
  TextLayers layers;
  layers.width = layers.height = 1;
  layers.glyph = {coverage};
  layers.outline = {outline};
  layers.shadow = {shadow};
  return layers;
}

TEST(ModernText, MixesWithWhatLiesBelow) {
  // A shadow halves the ground, 255 to 127. The last two grounds differ by one step of blue: under
  // an outline the first is left alone, the second turns black.
  const struct {
    TextLayers layers;
    Rgb ground, result;
  } cases[] = {{one_pixel(128, false, false), {}, {128, 128, 128}},
               {one_pixel(0, false, true), {255, 255, 255}, {127, 127, 127}},
               {one_pixel(0, true, false), {43, 43, 43}, {43, 43, 43}},
               {one_pixel(0, true, false), {43, 43, 42}, {}}};
  for (const auto& c : cases) {
    u8 pixel[3]{c.ground.red, c.ground.green, c.ground.blue};
    lay_text(rgb_canvas(pixel, 1, 1, {}), c.layers, 0, 0, {255, 255, 255});
    EXPECT_EQ((Rgb{pixel[0], pixel[1], pixel[2]}), c.result);
  }
  u8 pixel[3]{};
  // Two bytes cannot hold the pixel's three, so nothing is drawn.
  lay_text(rgb_canvas({pixel, 2}, 1, 1, {}), one_pixel(255, false, false), 0, 0, {9, 9, 9});
  EXPECT_EQ(pixel[0], 0) << "a canvas without its last byte";
}

TEST(ModernText, HandsOnWhatLiesOverTheKey) {
  u8 pixels[12]{};
  std::vector<TextWorldRun> runs;
  TextCanvas canvas = rgb_canvas(pixels, 4, 1, {});
  canvas.keyed = true;
  canvas.user_data = &runs;
  canvas.run_sink = [](void* user, const TextWorldRun& run) {
    static_cast<std::vector<TextWorldRun>*>(user)->push_back(run);
  };
  TextLayers layers;
  layers.width = 4;
  layers.height = 1;
  // The first pixel is fully covered and written directly. The others would mix with the key, so
  // they go to run_sink, equal neighbours joined: a shadow over 1 to 3, coverage 200 over 1 and 2,
  // then 201 at 3.
  layers.glyph = {255, 200, 200, 201};
  layers.outline.resize(4);
  layers.shadow = {0, 1, 1, 1};
  lay_text(canvas, layers, 0, 0, {7, 8, 9});
  EXPECT_EQ(pixels[1], 8);
  EXPECT_EQ(pixels[4], 0);
  ASSERT_EQ(runs.size(), 3u);
  EXPECT_EQ(runs[0].kind, TextWorldRun::shadow);
  EXPECT_EQ(runs[0].length, 3);
  EXPECT_EQ(runs[1].coverage, 200);
  EXPECT_EQ(runs[1].length, 2);
  EXPECT_EQ(runs[2].x, 3);
}

TEST(ModernText, RemembersHowItWasAligned) {
  TestHooks hooks;
  EXPECT_FALSE(modern_text("a", TextFace::small_bold, 1, 100, true)->anchor);
  {
    // A scope holds until its block ends. The inner one has to give way to the outer again before
    // modern_text() is called.
    const TextAnchorScope outer{TextAlignment::right, 100, 80, "ab"};
    { const TextAnchorScope inner{TextAlignment::left, 1, 1, "x"}; }
    const auto text = modern_text("ab", TextFace::small_bold, 1, 100, true);
    ASSERT_TRUE(text->anchor);
    EXPECT_EQ(text->anchor->anchor_x, 100);
    // At scale 2 the right edge rules: (100 - 10) * 2 + 5 = 185, less the width of 30. At scale 1
    // the pen given is kept: 80 - 10 + 5 = 75.
    EXPECT_EQ(anchored_text_pen(*text->anchor, 30, 80, 2, 1, 10, 5), 5 + 180 - 30);
    EXPECT_EQ(anchored_text_pen(*text->anchor, 30, 80, 1, 1, 10, 5), 75);
  }
  EXPECT_FALSE(modern_text("a", TextFace::small_bold, 1, 100, true)->anchor);
}

}  // namespace
}  // namespace zq::present
