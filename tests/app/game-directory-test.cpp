/*
 * Checks how a request for a game folder ends: in a chosen directory, in an empty answer with a
 * notice for the player, or in an exception whose text tells what to do. The fixture's resolve()
 * hands the request to resolve_game_directory with two callbacks, one that keeps the notice and
 * one that inspects a real folder on the disk. refusal() wraps it and turns an exception into
 * text. The later tests go below that path and call the inspection, the environment rule and the
 * stored choice of a mod directly.
 */
#include "app/game-folder/game-directory.h"

#include <gtest/gtest.h>

#include <fstream>

#include "app/startup/text-paths.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

namespace fs = std::filesystem;

struct GameFolder : testing::Test {
  test::TemporaryFolder folder;
  // A playable install shared by the tests, which only read it; whatever they write goes into the
  // temporary folder.
  const fs::path content = test::program_folder() / "Content";
  // Holds the latest notice only, since each one overwrites the last. Check it right after the
  // resolve() that should have caused it.
  std::string told;

  std::optional<GameDirectory> resolve(const GameDirectoryRequest& request) {
    return resolve_game_directory(request, {[this](Notice, const std::string& message) { told = message; },
                                            [](const fs::path& path) { return inspect_game_install(path, {}); }});
  }
  // An empty answer counts as "accepted" too, because only an exception is a refusal here.
  std::string refusal(const GameDirectoryRequest& request) {
    try {
      resolve(request);
      return "accepted";
    } catch (const std::exception& error) {
      return error.what();
    }
  }
};

void write(const fs::path& file, std::string_view text) {
  // An output stream creates no folders, and without this the file would silently not be written.
  fs::create_directories(file.parent_path());
  std::ofstream{file} << text;
}

}  // namespace

TEST_F(GameFolder, IsTheNamedOneOrTheRunEnds) {
  const auto named = resolve({.game_dir = content});
  ASSERT_TRUE(named);
  EXPECT_EQ(named->search_folders, std::vector{content});
  EXPECT_FALSE(named->archives.empty());

  const std::string missing = path_to_utf8(folder / "nowhere"), empty = path_to_utf8(folder.path());
  EXPECT_EQ(refusal({.game_dir = folder / "nowhere"}),
            "game directory does not exist: " + missing + " (name it with --game-dir PATH)");
  EXPECT_EQ(refusal({.game_dir = folder.path()}),
            "the folder --game-dir names cannot be played: " + empty +
                " (It holds no Brunmark archives (.hpi, .ufo, .vmx or rev31.gp3 files).)");
  write(folder / "broken.hpi", "no archive");
  // A file that has the right extension but is no archive is counted as skipped and doesn't make
  // the inspection throw.
  EXPECT_EQ(inspect_game_install(folder.path(), {}).skipped.size(), 1u);
  EXPECT_EQ(refusal({.unattended = true}),
            "no Brunmark folder is known and nobody can answer the folder dialog in this run; name it with "
            "--game-dir PATH");
}

TEST_F(GameFolder, IsTheOneChosenEarlierThenTheOnlyOneInstalled) {
  EXPECT_EQ(resolve({.stored = path_to_utf8(content)})->source, GameDirectorySource::stored);

  const platform::game_installs::Candidate playable{content, {}, false}, useless{folder.path(), {}, false};
  // The empty folder is passed over, which leaves one playable candidate, and that one is taken
  // without a question.
  const auto found = resolve({.candidates = {useless, playable}});
  ASSERT_TRUE(found);
  EXPECT_EQ(found->source, GameDirectorySource::found);

  // Two playable candidates give no answer, even though both name the same folder here.
  EXPECT_FALSE(resolve({.candidates = {playable, playable}})) << "the player must choose";
  EXPECT_NE(told.find("zaqmire --game-dir PATH"), std::string::npos);
  // A stored folder that fails isn't quietly replaced by the single playable candidate; the player
  // is told and has to choose.
  EXPECT_FALSE(resolve({.stored = path_to_utf8(folder.path()), .candidates = {playable}}));
  EXPECT_NE(told.find("chosen earlier can no longer be used"), std::string::npos);
}

TEST_F(GameFolder, CarriesTheModThatWasChosen) {
  write(folder / "mod/zqmod.yaml", "format: nonsense\n");
  const GameInstall broken = inspect_game_install(content, {folder / "mod"});
  EXPECT_FALSE(usable(broken));
  EXPECT_TRUE(describe_install_problem(broken).starts_with("Its mod profile cannot be used:\n  "));

  write(folder / "plain/guis/mainmenu.gui", "");
  const GameInstall emptied = inspect_game_install(content, {folder / "plain"});
  // The mod folder stands before the game, so its guis/mainmenu.gui is found ahead of the one in
  // the archives.
  EXPECT_EQ(emptied.search_folders, (std::vector<fs::path>{folder / "plain", content}));
  EXPECT_EQ(describe_install_problem(emptied), "Its archives lack guis/mainmenu.gui.");

  const GameInstall gone = inspect_game_install(content, {folder / "gone"});
  EXPECT_EQ(gone.profile_errors, std::vector{path_to_utf8(folder / "gone") + ": the mod folder does not exist"});
}

TEST(GameFolderRules, KnowWhenNobodyWatches) {
  EXPECT_FALSE(unattended_environment("", "x11,dummy"));
  // The first driver named decides: dummy in second place doesn't count above, while OffScreen in
  // first place does, in any case of letters.
  EXPECT_TRUE(unattended_environment("", "OffScreen,x11"));
  EXPECT_TRUE(unattended_environment("1", ""));
  platform::preferences::Map preferences;
  remember_mod_directory(preferences, "/mods/a/../b");
  // The path is normalised on the way, so a/../b comes back as b. The flag in the next line
  // overrides the remembered folder.
  EXPECT_EQ(chosen_mod_directory({}, false, preferences), fs::path{"/mods/b"});
  EXPECT_TRUE(chosen_mod_directory({}, true, preferences).empty());
}
