/*
 * Draws text with a bitmap font of the game and checks where the ink and the pen end up, also for
 * characters that the font lacks. The fixture builds a font with known letter sizes and a whole
 * Runtime, because constructing that sets the global hooks by which outline fonts fill the gaps.
 * Tests that replace these hooks have to clear them again, since they outlive a single test.
 */
#include "app/text/game-text.h"

#include <gtest/gtest.h>

#include "app/runtime/runtime.h"
#include "app/text/modern-fonts.h"
#include "assets/store/asset-store.h"
#include "support/places.h"
#include "ui/frontend-renderer/game-text-drawing.h"

using namespace zq;
using namespace zq::ui::frontend_renderer;
using Picture = present::world_renderer::Surface;

namespace {

// A font of the game, with letters of 5 x 9 pixels from space to tilde.
formats::fnt::Font plain_font() {
  // Each glyph has 5 x 9 = 45 pixels, all ink in colour 255. Codes outside 32 to 126 keep an empty
  // glyph.
  formats::fnt::Font font;
  font.height = 9;
  for (std::size_t i = ' '; i < 127; ++i) {
    font.glyphs[i] = formats::fnt::Glyph{
        .width = 5, .height = 9, .colours = std::vector<u8>(45, 255), .ink = std::vector<u8>(45, 1)};
  }
  return font;
}

struct GameTextDrawing : testing::Test {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<app::Runtime> program;
  formats::fnt::Font font = plain_font();
  std::array<u8, 1024> palette{};

  GameTextDrawing() {
    assets.discover("", {});
    app::Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = true;
    program = std::make_unique<app::Runtime>(options, assets, app::Extension{}, nullptr, nullptr, nullptr);
    // Palette entries take four bytes. Colour 255 gets a first byte of 200, so that draw can find
    // ink by a first channel that isn't zero.
    palette[255 * 4] = 200;
  }
  // Columns with ink, and where the pen ends.
  std::pair<std::vector<i32>, i32> draw(std::string_view text, i32 right) {
    Picture picture{200, 30, std::vector<u8>(200 * 30 * 3)};
    const i32 pen = draw_fnt_game_text(picture, {font, text}, 10, 8, {200, 0, 0}, palette, {0, 0, right, 29});
    std::vector<i32> columns;
    for (i32 x = 0; x < 200; ++x)
      for (i32 y = 0; y < 30; ++y)
        if (picture.pixels[static_cast<std::size_t>((y * 200 + x) * 3)]) {
          columns.push_back(x);
          break;
        }
    return {columns, pen};
  }
};

}  // namespace

TEST_F(GameTextDrawing, LeavesOutWhatDoesNotFit) {
  // The pen starts at 10 and moves 5 for each letter, so it ends at 25.
  auto [columns, pen] = draw("abc", 199);
  EXPECT_EQ(pen, 25);
  EXPECT_EQ(columns.size(), 15u);
  // The c would cover columns 20 to 24 and pass the right edge at 23. It is left out whole, and
  // the pen stays at 20.
  std::tie(columns, pen) = draw("abc", 23);
  EXPECT_EQ(pen, 20);
  EXPECT_EQ(columns.back(), 19);
  EXPECT_EQ(draw("", 199).second, 10);
}

TEST_F(GameTextDrawing, WritesWithOutlineFontsWhatTheGamesLack) {
  ASSERT_TRUE(app::modern_fonts_open());
  const char* text = "a\xE9z";  // an accent of the game's code page
  const i32 width = measure_fnt_game_text({font, text});
  EXPECT_GT(width, 10);
  const auto [columns, pen] = draw(text, 199);
  EXPECT_EQ(pen, 10 + width);
  // The a and the z give 10 columns, so the accent between them must have added ink of its own.
  EXPECT_GT(columns.size(), 11u) << "the middle is not empty";

  // Spans count from the start of the text. The accent starts after the 5 pixels of the a, the z
  // takes the last 5, and index 3 is past the end.
  const auto span = fnt_game_text_character_span({font, text}, 1);
  ASSERT_TRUE(span);
  EXPECT_EQ(span->first, 5);
  EXPECT_EQ(fnt_game_text_character_span({font, text}, 2), (std::pair{width - 5, width}));
  EXPECT_EQ(fnt_game_text_character_span({font, text}, 3), std::nullopt);
}

TEST_F(GameTextDrawing, HooksGoWithTheirProgram) {
  EXPECT_EQ(present::game_text_hooks().context, program.get());
  present::GameTextHooks others;
  others.context = this;
  present::set_game_text_hooks(others);
  // The program may clear the hooks only if they are still its own. Here others were set in the
  // meantime and must stay.
  program.reset();
  EXPECT_EQ(present::game_text_hooks().context, this);
  // These hooks point to this test object, which is about to go.
  present::set_game_text_hooks({});
}
