/*
 * Tests how the game folder is settled and how a mod folder on top of it is read and checked. The
 * GameFolder tests work on real files: the program's own Content folder is the playable game, and
 * a temporary folder holds what each test writes. The Choice tests replace the inspection and the
 * dialog with scripted answers, so that they see just the order in which the sources are tried and
 * what the player is told. Both go through resolve_game_directory, which returns a folder, returns
 * nothing after telling why or asking for a screen, or throws.
 */
#include "app/files/game-folder/game-directory.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-settings.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

namespace fs = std::filesystem;

// Content is inspected as a real installation, while the temporary folder starts empty and so
// cannot be played until a test puts something there.
struct GameFolder : testing::Test {
  test::TemporaryFolder folder;
  const fs::path content = test::program_folder() / "Content";
  // Holds just the last message, since a later one overwrites it.
  std::string told;

  // The host gets its first two functions, to tell and to inspect, and no dialog. A request that
  // would need an answer from the player therefore ends in a message or an exception, and the test
  // run cannot hang on a window.
  std::optional<GameDirectory> resolve(const GameDirectoryRequest& request) {
    return resolve_game_directory(request, {[this](Notice, const std::string& message) { told = message; },
                                            [](const fs::path& path) { return inspect_game_install(path, {}); }});
  }
  // Turns the exception into its text so that whole messages can be compared. "accepted" means
  // that nothing was thrown, which includes a resolve that came back empty.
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
  // An ofstream does not make missing folders, so they have to exist before it opens the file.
  fs::create_directories(file.parent_path());
  std::ofstream{file} << text;
}

}  // namespace

TEST_F(GameFolder, IsTheNamedOneOrTheRunEnds) {
  const auto named = resolve({.game_dir = content});
  ASSERT_TRUE(named);
  EXPECT_EQ(named->search_folders, std::vector{content});
  EXPECT_FALSE(named->archives.empty());

  // The expected messages hold paths as UTF-8, so they are built with the same conversion and not
  // with path::string().
  const std::string missing = path_to_utf8(folder / "nowhere"), empty = path_to_utf8(folder.path());
  EXPECT_EQ(refusal({.game_dir = folder / "nowhere"}),
            "game directory does not exist: " + missing + " (name it with --game-dir PATH)");
  EXPECT_EQ(refusal({.game_dir = folder.path()}), "the folder --game-dir names cannot be played: " + empty +
                                                      " (It holds no Brunmark archives (.hpi, .ufo, .vmx or rev31.gp3 "
                                                      "files) and no installer of the Brunmark demo (1997).)");
  // The folder was empty a moment ago and now has an archive without a valid marker, so the reason
  // changes from holding nothing to the name of the broken file.
  write(folder / "broken.hpi", "no archive");
  EXPECT_TRUE(refusal({.game_dir = folder.path()}).ends_with(" (broken.hpi cannot be opened: invalid HPI marker.)"));
  // broken.hpi still lies beside the link, so this shows that one good archive is enough.
  fs::create_symlink(content / "content.hpi", folder / "content.hpi");
  EXPECT_TRUE(resolve({.game_dir = folder.path()})) << "the other archives play on";
  // A path that exists but is a file is refused in the same words as one that is missing.
  EXPECT_TRUE(refusal({.game_dir = folder / "broken.hpi"}).starts_with("game directory does not exist: "));
  EXPECT_EQ(refusal({.unattended = true}),
            "no Brunmark folder is known and nobody can answer the folder dialog in this run; name it with "
            "--game-dir PATH");
}

TEST_F(GameFolder, IsTheOneChosenEarlierThenTheOnlyOneInstalled) {
  EXPECT_EQ(resolve({.stored = path_to_utf8(content)})->source, GameDirectorySource::stored);

  // The temporary folder is still empty here, so of the two candidates one drops out and the other
  // is taken without a question.
  const platform::game_installs::Candidate playable{content, {}, false}, useless{folder.path(), {}, false};
  const auto found = resolve({.candidates = {useless, playable}});
  ASSERT_TRUE(found);
  EXPECT_EQ(found->source, GameDirectorySource::found);

  // Two playable candidates are not decided between, even when both name the same folder: they are
  // counted, not merged.
  EXPECT_FALSE(resolve({.candidates = {playable, playable}})) << "the player must choose";
  EXPECT_NE(told.find("zaqmire --game-dir PATH"), std::string::npos);
  // The single playable candidate was enough above, but a stored folder that fails stops it from
  // being taken silently: the player had chosen something else and has to hear of it.
  EXPECT_FALSE(resolve({.stored = path_to_utf8(folder.path()), .candidates = {playable}}));
  EXPECT_NE(told.find("chosen earlier can no longer be used"), std::string::npos);
}

TEST_F(GameFolder, CarriesTheModThatWasChosen) {
  // The game below is playable, so it is the mod's profile alone that makes this install unusable.
  write(folder / "mod/zqmod.yaml", "format: nonsense\n");
  const GameInstall broken = inspect_game_install(content, {folder / "mod"});
  EXPECT_FALSE(usable(broken));
  EXPECT_TRUE(describe_install_problem(broken).starts_with("Its mod profile cannot be used:\n  "));

  // The mod folder is searched before the game, so its empty mainmenu.gui hides the good one in
  // the archives and counts as lacking.
  write(folder / "plain/guis/mainmenu.gui", "");
  const GameInstall emptied = inspect_game_install(content, {folder / "plain"});
  EXPECT_EQ(emptied.search_folders, (std::vector<fs::path>{folder / "plain", content}));
  EXPECT_EQ(describe_install_problem(emptied), "Its archives lack guis/mainmenu.gui.");

  // A missing mod folder ends up among the profile errors and is not thrown.
  const GameInstall gone = inspect_game_install(content, {folder / "gone"});
  EXPECT_EQ(gone.profile_errors, std::vector{path_to_utf8(folder / "gone") + ": the mod folder does not exist"});
}

TEST(GameFolderRules, KnowWhenNobodyWatches) {
  // The place in the list matters: dummy in second place does not make the run unattended,
  // OffScreen in first place does. A "1" as the first argument is enough with an empty list.
  EXPECT_FALSE(unattended_environment("", "x11,dummy"));
  EXPECT_TRUE(unattended_environment("", "OffScreen,x11"));
  EXPECT_TRUE(unattended_environment("1", ""));
  platform::preferences::Map preferences;
  // The path comes back without its detour, /mods/a/../b as /mods/b. With true as the second
  // argument the remembered folder is passed over.
  remember_mod_directory(preferences, "/mods/a/../b");
  EXPECT_EQ(chosen_mod_directory({}, false, preferences), fs::path{"/mods/b"});
  EXPECT_TRUE(chosen_mod_directory({}, true, preferences).empty());
}

namespace {

// A player's computer: folders whose names begin with "good" can be played, those with "gone" don't exist.
struct Choice : testing::Test {
  GameFilesNeeded needed;
  std::vector<std::string> told;
  std::vector<std::pair<FolderPick, const char*>> picks;  // what the dialog will answer, the last one first
  // Where the latest dialog was opened, which shows what the player would have seen first.
  fs::path dialog_start;

  // The functions hold a pointer to the fixture, so a host must not outlive the test that made it.
  GameDirectoryHost host() {
    GameDirectoryHost host;
    host.tell = [this](Notice, const std::string& message) { told.push_back(message); };
    host.inspect = [](const fs::path& folder) {
      GameInstall install;
      // "bad" matches neither prefix, so it exists but has no archives: a folder that is there and
      // cannot be played.
      install.exists = !folder.string().starts_with("gone");
      install.search_folders = {folder};
      if (folder.string().starts_with("good")) install.archives = {"a.hpi"};
      return install;
    };
    // The text of a pick is the error when the dialog failed and the picked folder otherwise. A
    // test must supply one pick for each dialog that opens, as back() on an empty vector is
    // undefined.
    host.pick = [this](const fs::path& start, fs::path& picked, std::string& error) {
      const auto [answer, text] = picks.back();
      picks.pop_back();
      dialog_start = start;
      (answer == FolderPick::failed ? error = text, picked : picked = text);
      return answer;
    };
    return host;
  }
  // Sums up the outcome in one word: the folder, the screen that is asked for, or "nothing".
  // Without screens a null pointer is passed, and without a dialog the host's pick is emptied.
  std::string choose(const GameDirectoryRequest& request, bool with_screens = true, bool with_dialog = true) {
    GameDirectoryHost ways = host();
    if (!with_dialog) ways.pick = {};
    const auto directory = resolve_game_directory(request, ways, with_screens ? &needed : nullptr);
    if (directory) return directory->folder.string();
    return needed.needed ? needed.chooser ? "chooser" : "files screen" : "nothing";
  }
  static platform::game_installs::Candidate found(const char* folder) { return {folder, {}, false}; }
};

}  // namespace

TEST_F(Choice, GoesFromTheSurestToTheLast) {
  const auto good = found("good-1"), other = found("good-2"), bad = found("bad");
  // Each row adds or spoils one source. A playable default folder beats the stored one,
  // "good-default" over "good"; a bad default falls back to the stored one; a single playable
  // candidate is taken, but two lead to the chooser, and so does one beside a stored folder that
  // fails.
  const struct {
    GameDirectoryRequest request;
    const char* answer;
  } cases[] = {
      {{.stored = "good", .default_folder = "good-default"}, "good-default"},
      {{.stored = "good", .default_folder = "bad"}, "good"},
      {{.stored = "gone", .default_folder = "gone", .files_screen_offered = true}, "files screen"},
      {{.candidates = {bad, good}}, "good-1"},
      {{.candidates = {good, other}, .chooser_offered = true}, "chooser"},
      {{.stored = "bad", .candidates = {good}, .chooser_offered = true}, "chooser"},
      {{.stored = "good", .choose = true, .chooser_offered = true, .steam_game_mode = true}, "chooser"},
      {{.chooser_offered = true, .steam_game_mode = true}, "chooser"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(choose(c.request), c.answer);
    EXPECT_TRUE(told.empty());
  }
  // needed still describes the last row, which ran in Game Mode.
  EXPECT_FALSE(needed.dialog_offered) << "nobody would see it in Steam's Game Mode";
  EXPECT_EQ(choose({.stored = "bad", .default_folder = "gone", .candidates = {good, bad}, .chooser_offered = true}),
            "chooser");
  // "bad" was dropped from the two candidates, so one is left to offer.
  EXPECT_EQ(needed.candidates.size(), 1u);
  EXPECT_EQ(needed.earlier_folder->folder, "bad");
  EXPECT_FALSE(needed.default_folder) << "a folder that isn't there is no news";
}

TEST_F(Choice, AsksUntilThePlayerHasPickedAGame) {
  // Read from the back: "bad" is picked and refused, the next dialog fails once and is tried again
  // without a word, and the third gives "good". That makes two messages, one for the stored "gone"
  // and one for "bad", and the last dialog starts at "bad".
  picks = {{FolderPick::picked, "good"}, {FolderPick::failed, "once"}, {FolderPick::picked, "bad"}};
  EXPECT_EQ(choose({.stored = "gone"}), "good");
  EXPECT_EQ(dialog_start, "bad");
  ASSERT_EQ(told.size(), 2u);
  EXPECT_TRUE(told[0].starts_with("The Brunmark folder chosen earlier can no longer be used:\n\ngone\n\n"));
  EXPECT_TRUE(told[1].starts_with("This folder does not hold a Brunmark installation:\n\nbad\n\n"));

  told.clear();
  picks = {{FolderPick::cancelled, ""}};
  // The stored folder is playable, yet choose asks anyway and opens the dialog there. Cancelling
  // does not fall back to it.
  EXPECT_EQ(choose({.stored = "good", .choose = true}), "nothing");
  EXPECT_EQ(dialog_start, "good");
  EXPECT_TRUE(told.back().starts_with("Zaqmire cannot start without your Brunmark folder."));
}

TEST_F(Choice, HasAWayWithoutDialogs) {
  // One failure is retried, so it takes two in a row to give the dialog up. An empty error text is
  // replaced by words of its own.
  picks = {{FolderPick::failed, ""}, {FolderPick::failed, ""}};
  EXPECT_EQ(choose({.chooser_offered = true}), "chooser");
  EXPECT_EQ(needed.dialog_failure, "it gave no reason");
  picks = {{FolderPick::failed, "no bus"}, {FolderPick::failed, "no bus"}};
  EXPECT_EQ(choose({}), "nothing");
  EXPECT_TRUE(told.back().starts_with("Zaqmire could not get a folder from the system's folder dialog:\nno bus\n\n"));
  EXPECT_EQ(choose({.chooser_offered = true}, true, false), "chooser");
  // An explicit wish to choose needs the dialog. With none it throws, although the chooser is
  // offered and served the request before.
  EXPECT_THROW(choose({.choose = true, .chooser_offered = true}, true, false), std::runtime_error);
  EXPECT_EQ(choose({.command_line_hint = "Ask your device."}, false, false), "nothing");
  EXPECT_EQ(told.back(), "Zaqmire needs your Brunmark installation.\n\nAsk your device.");
}

TEST_F(Choice, CanBeRepeatedAfterCopyingFiles) {
  GameDirectoryHost device = host();
  device.pick = {};
  int asked = 0;
  device.ask = [&asked](Notice, const std::string& message, const std::string& button) {
    EXPECT_TRUE(message.starts_with("Zaqmire needs your Brunmark files."));
    EXPECT_EQ(button, "Look again");
    // Gives up at the fourth question, so a search that fails cannot repeat without end.
    return ++asked < 4;
  };
  // Runs after the question: with asked at 1 and 2 it finds "bad", at 3 "good", so the player is
  // asked three times.
  device.find_default = [&asked] { return std::optional<fs::path>{asked < 3 ? "bad" : "good"}; };
  const auto directory = resolve_game_directory({.default_folder = "bad", .retry_text = "Look again"}, device, &needed);
  ASSERT_TRUE(directory);
  EXPECT_EQ(asked, 3);
}

TEST(ModSettings, ComeFromTheGamesFileAndThePreferences) {
  // Dropped are early, which has no section, =x, which has no name, and lost, whose section name
  // is empty. Text after a closing bracket and after a semicolon is cut, spaces and \r are
  // trimmed, and an empty value is kept.
  const auto values = read_ini_settings(
      "early = 1\n[ Sound ] loud\r\nfxvol = 27 ; of 31\r\n=x\nempty=\n[]\nlost=1\n[broken\n;[No]\n[Video]\nw=1");
  std::string text;
  for (const auto& value : values) text += value.name + "=" + value.value + " ";
  EXPECT_EQ(text, "Sound/fxvol=27 Sound/empty= Video/w=1 ");

  data::mod_profile::ModProfile profile;
  // Keys are a section, a bar and a name. Without a registry root just "a" passes: the first key
  // has no name and "brunmark" differs in case. With the root "Mod" the prefix becomes
  // registry:Mod\Brunmark and "c" is the one that fits.
  const platform::preferences::Map preferences{
      {"Brunmark|", "0"}, {"Brunmark|a", "1"}, {"brunmark|b", "2"}, {"registry:Mod\\Brunmark|c", "3"}};
  // Reads the profile anew at each call, so the registry root set further down takes effect.
  const auto registry_of = [&] { return mod_settings_from(profile, {}, &preferences).registry_values; };
  ASSERT_EQ(registry_of().size(), 1u);
  EXPECT_EQ(registry_of()[0].name, "a");
  profile.identity.registry_root = "Mod";
  ASSERT_EQ(registry_of().size(), 1u);
  EXPECT_EQ(registry_of()[0].value, "3");
}

TEST_F(GameFolder, HasModsInAllFoldersOfThatName) {
  // Where case matters these are three folders, elsewhere one. The result is the same, and a set
  // is compared because the order of a folder listing is not fixed.
  for (const char* mod : {"Mods/Anvil", "mods/League", "MODS/Storm"}) fs::create_directories(folder / mod);
  std::set<fs::path> found;
  for (const fs::path& mod : list_mod_folders(folder.path())) found.insert(mod.filename());
  EXPECT_EQ(found, (std::set<fs::path>{"Anvil", "League", "Storm"}));
}

TEST_F(GameFolder, IsCheckedBeforeItBecomesAMod) {
  write(folder / "plain/a.txt", "");
  write(folder / "broken/zqmod.yaml", "format: nonsense\n");
  write(folder / "winter/ZQMOD.yaml", "zqmod: 1\nid: winter\nname: Winter\nversion: 1\n");
  const auto check = [&](const char* name) { return check_picked_mod_folder(folder / name, content, {}); };
  // A file in place of a folder is treated as missing.
  EXPECT_EQ(check("plain/a.txt").problem, "That folder cannot be found.");
  // A folder without a profile is accepted as it is and gets an id made for it, beginning with
  // "folder:".
  EXPECT_TRUE(check("plain").folder_only);
  EXPECT_TRUE(check("plain").overrides_id.starts_with("folder:"));
  EXPECT_EQ(check("broken").problem, "Its zqmod.yaml cannot be played; the log says why.");
  EXPECT_FALSE(check("broken").details.empty());
  // The profile is found although its name is written in capitals.
  EXPECT_EQ(check("winter").overrides_id, "winter");
}
