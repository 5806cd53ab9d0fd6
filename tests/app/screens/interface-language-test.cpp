/*
 * Checks that one choice of language reaches the tag of the interface, the word that picks the
 * game's data, the translated texts, the picture and caption of an open menu and the names of
 * computer players. Each test builds a Runtime over an asset store, makes the choice through
 * set_language_choice or apply_engine_settings, and reads the effects back. The word in force can
 * also be read without a Runtime, through installed_word, so it is looked at both while a program
 * lives and after it has gone.
 */
#include "app/core/text/interface-language.h"

#include <gtest/gtest.h>

#include <cstring>
#include <fstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/side-hud.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/settings/apply-settings.h"
#include "assets/store/asset-store.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/match.h"
#include "support/command.h"
#include "support/places.h"
#include "ui/engine-settings/settings.h"

using namespace zq;
using namespace zq::app;

namespace {

// Tests that need files of their own put them into folder, replace assets and call discover again,
// all before start() hands the store to a Runtime.
struct Languages : testing::Test {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};

  Languages() { assets.discover("", {}); }
  std::unique_ptr<Runtime> start(const char* launch_word = "") {
    Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = true;
    // A word given here outranks any later set_language_choice, as MayBeNamedOnTheCommandLine
    // checks.
    std::strcpy(options.switches.language.data(), launch_word);
    return std::make_unique<Runtime>(std::move(options), assets, Extension{}, nullptr, nullptr, nullptr);
  }
};

}  // namespace

TEST_F(Languages, FollowThePlayersChoice) {
  const auto program = start();
  set_language_choice(*program, "de");
  EXPECT_EQ(shown_language(*program).tag, "de");
  EXPECT_EQ(data_word_for(*program, "de"), "German");
  EXPECT_STREQ(data::languages::installed_word(), "German");
  EXPECT_STREQ(game_translation(*program, "Players"), "Spieler");
  EXPECT_EQ(data_word_for(*program, "fr"), "French");
  // The pointer is taken before the switch to English and read after it, so the old word must be
  // neither overwritten in place nor freed.
  const char* word = data::languages::installed_word();
  set_language_choice(*program, "en");
  EXPECT_STREQ(word, "German") << "others may have kept it";
  EXPECT_EQ(shown_language(*program).tag, "en");
  EXPECT_EQ(game_translation(*program, "no such text"), nullptr);
}

TEST_F(Languages, ReachTheMenuThatIsOpen) {
  for (const char* german : {"bitmaps-German", "fonts-German"}) std::filesystem::create_directories(folder / german);
  test::write_file(folder / "fonts-German/fxafont.fnt", assets.read("fonts/fxafont.fnt").bytes);
  // The German picture is really another menu's, so a changed background proves that the German
  // folder was used.
  test::write_file(folder / "bitmaps-German/singlebg.pcx", assets.read("bitmaps/options4x.pcx").bytes);
  assets = AssetStore{{folder.path(), test::program_folder() / "Content"}, 10'000};
  assets.discover("", {});
  const auto program = start();
  const auto& menu = frontend_view(*program).resources;
  // Looks the layout up anew at each call, so it sees a reloaded menu. std::get throws if the last
  // gadget is not a button.
  const auto caption = [&] { return std::get<ui::gui_layout::ButtonFields>(menu.layout.back().fields).text; };
  const auto side_font = [&] { return match_side_file(*program, data::defs::SideFile::font); };
  load(*program, Screen::single_player);
  const std::vector<u8> picture = menu.background.rgb;
  EXPECT_EQ(caption(), "Back");

  auto settings = engine_settings(*program);
  settings.language = "de";
  // No load() follows, so the menu that is already open has to change by itself.
  apply_engine_settings(*program, settings);
  // \374 is the single byte 0xFC, a Latin-1 u with two dots, not UTF-8.
  EXPECT_EQ(caption(), "Zur\374ck");
  EXPECT_NE(menu.background.rgb, picture) << "the game may have it with German words";
  EXPECT_NE(side_font().find("German"), std::string::npos);
  settings.language = "en";
  apply_engine_settings(*program, settings);
  EXPECT_EQ(caption(), "Back");
  EXPECT_EQ(menu.background.rgb, picture);
  EXPECT_EQ(side_font().find("German"), std::string::npos);
}

TEST_F(Languages, HaveWordsForWhatTheProgramSaysAndTheGameDoesNotKnow) {
  std::filesystem::create_directories(folder / "gamedata");
  // Only Patrolling gets a word here; the German for Guarding has to come from somewhere else.
  std::ofstream{folder / "gamedata/translate.tdf"} << "[Patrolling] { German=Wandert; }";
  assets = AssetStore{{folder.path(), test::program_folder() / "Content"}, 10'000};
  assets.discover("", {});
  const auto program = start();
  set_language_choice(*program, "de");
  EXPECT_STREQ(game_translation(*program, "Patrolling"), "Wandert");
  EXPECT_STREQ(game_translation(*program, "Guarding"), "Als Schutz");
  EXPECT_STREQ(game_translation(*program, "The game is full"), "Das Spiel ist voll");
  EXPECT_EQ(game_translation(*program, "SWITCH"), nullptr) << "the game's own buttons stay as they are";
  set_language_choice(*program, "fr");
  EXPECT_STREQ(game_translation(*program, "The game is full"), "La partie est compl\350te") << "as the game writes";
  set_language_choice(*program, "en");
  EXPECT_EQ(game_translation(*program, "Guarding"), nullptr);
}

TEST_F(Languages, NameComputersAfterTheirSides) {
  const auto program = start();
  set_language_choice(*program, "es");
  start_benchmark_skirmish(*program);
  // Player 0 is the human and keeps a plain name; only the opponent takes the translated name of
  // its side.
  EXPECT_STREQ(program->match->world.players[0].name, "Player");
  EXPECT_STREQ(program->match->world.players[1].name, "Dominio");
}

TEST_F(Languages, MayBeNamedOnTheCommandLine) {
  const struct {
    const char *word, *tag, *data_word;
  } cases[] = {{"German", "de", "German"}, {"Elvish", "en", "Elvish"}};
  for (const auto& c : cases) {
    const auto program = start(c.word);
    set_language_choice(*program, "fr");
    EXPECT_EQ(shown_language(*program).tag, c.tag);
    EXPECT_EQ(data_word_for(*program, "fr"), c.data_word);
  }
  EXPECT_STREQ(data::languages::installed_word(), "") << "nothing stays behind";
}
