// The player's folder, and what moves into it.
#include <gtest/gtest.h>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/files/user-folder/earlier-files.h"
#include "app/files/user-folder/folder-opening.h"
#include "app/files/user-folder/player-folder.h"
#include "app/files/user-folder/user-paths.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "assets/store/asset-store.h"
#include "support/command.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

namespace fs = std::filesystem;
using ui::frontend::SavePathUse;

// Makes the folders above the file first. The single byte of content lets a test tell two files of
// the same name apart after a move.
void write(const fs::path& file, u8 content = 0) {
  fs::create_directories(file.parent_path());
  test::write_file(file, {content});
}

// Gives paths relative to the folder, and files only, so an empty folder left behind would not
// show here.
std::vector<std::string> files_below(const fs::path& folder) {
  std::vector<std::string> names;
  for (const auto& entry : fs::recursive_directory_iterator{folder}) {
    if (entry.is_regular_file()) names.push_back(fs::relative(entry.path(), folder).string());
  }
  // The order in which a folder is walked is unspecified, and the tests compare whole lists.
  std::sort(names.begin(), names.end());
  return names;
}

}  // namespace

TEST(UserPaths, TheFolderIsNamedStoredOrUsual) {
  std::string problem;
  // The stored folder is given in every case, so each one also shows which of the two sources
  // wins. The preferences file lies in /test, where the usual folder is expected.
  const auto choose = [&](std::optional<fs::path> named, const char* stored) {
    return own_user_folder({std::move(named), "/test/prefs.conf", "/test/prefs.conf"},
                           {{"zaqmire.user-folder", stored}}, problem);
  };
  // The folder named for this run goes before the stored one, and loses its closing slash.
  EXPECT_EQ(choose("/players/first/", "/players/second"), "/players/first");
  // The stored path is tidied before use: /players/x/../second/ becomes /players/second.
  EXPECT_EQ(choose("", "/players/x/../second/"), "/players/second");
  EXPECT_EQ(choose({}, "players"), "/test/Zaqmire") << "only whole paths count";
}

TEST(UserPaths, EachModHasFoldersOfItsOwn) {
  EXPECT_EQ(saves_folder("/u", ""), "/u/Saves/default");
  // A mod that is itself called default gets an addition to its name, or it would share the folder
  // of the game without mods.
  EXPECT_EQ(recordings_folder("/u", "default"), "/u/Recordings/default (mod)");
  const struct {
    const char *path, *placed;
  } cases[] = {
      {"/u/screenshots/SHOT0001.pcx", "/u/Screenshots/arctic/SHOT0001.pcx"},
      {"/u/x/../Movie001/a/FRAM0001.pcx", "/u/Films/arctic/Movie001/a/FRAM0001.pcx"},
      {"/u/MOVIE*", "/u/Films/arctic/MOVIE*"},
      {"/u/MOVIES/a", "/u/MOVIES/a"},
      {"/other/screenshots/a", "/other/screenshots/a"},
      {"/u", "/u"},
  };
  // Only the first part below the player's folder decides, in any case: screenshots, or MOVIE
  // followed by digits or a star. MOVIES is an ordinary name and stays, as does everything outside
  // the folder. What follows the first part is carried over unchanged.
  for (const auto& c : cases) EXPECT_EQ(place_capture_path(c.path, "/u", "arctic"), c.placed);
}

TEST(UserPaths, TakenNamesGetNumbers) {
  const struct {
    const char *name, *free;
  } cases[] = {{"game.sav", "game (3).sav"}, {"a.b.c", "a.b (2).c"}, {".profile", ".profile (2)"}, {"new", "new"}};
  for (const auto& c : cases) {
    // Taken names are compared without regard to case: GAME.SAV and GAME (2).SAV are there, so
    // game.sav becomes game (3).sav. The number goes before the last dot, giving a.b (2).c, but a
    // dot at the very start begins no ending, so .profile gets it at the end.
    EXPECT_EQ(free_file_name(c.name, {"GAME.SAV", "GAME (2).SAV", "A.B.C", ".PROFILE"}), c.free);
  }
}

TEST(EarlierFiles, MoveWithoutLoss) {
  const test::TemporaryFolder folder;
  const fs::path earlier = folder / "data", own = folder / "own";
  // Differs only in case from the alpha.sav already in the player's folder. On some systems the
  // two would be one file, so the newcomer has to get a number.
  write(earlier / "SaveGame/ALPHA.SAV", 1);
  write(earlier / "SaveGame/notes.txt");
  write(earlier / "Mods/arctic/savegame/b.sav");
  write(earlier / "demos/r.bmd");
  write(own / "Saves/default/alpha.sav", 2);
  // Lies in Saves itself instead of in a folder of a mod; move_loose_saves() deals with it, not
  // the first move.
  write(own / "Saves/loose.sav");

  const FilesMove saves = move_earlier_saves(earlier, own);
  // ALPHA.SAV and the b.sav of the arctic mod. notes.txt is counted apart, among the others.
  EXPECT_EQ(saves.moved, 2u);
  EXPECT_EQ(saves.kept_as, 1u);
  EXPECT_EQ(saves.others_moved, 1u);
  EXPECT_NE(saves.lines.front().find("ALPHA (2).SAV, since " + (own / "Saves/default/alpha.sav").string() +
                                     " was there already"),
            std::string::npos)
      << saves.lines.front();
  EXPECT_EQ(move_loose_saves(own).moved, 1u);
  EXPECT_EQ(move_earlier_recordings(earlier, own).moved, 1u);
  EXPECT_EQ(files_below(own), (std::vector<std::string>{"Recordings/default/r.bmd", "Saves/arctic/b.sav",
                                                        "Saves/default/ALPHA (2).SAV", "Saves/default/alpha.sav",
                                                        "Saves/default/loose.sav", "Saves/default/notes.txt"}));
  // The content 1 shows that the renamed file is the one from the earlier folder, and not the
  // player's own alpha.sav, which holds 2.
  EXPECT_EQ(test::read_file(own / "Saves/default/ALPHA (2).SAV"), std::vector<u8>{1});
  // Once everything in it has moved, the earlier folder goes as well.
  EXPECT_FALSE(fs::exists(earlier / "SaveGame"));
}

TEST(EarlierFiles, StayWhereTheyCannotMove) {
  const test::TemporaryFolder folder;
  write(folder / "data/SAVEGAME/a.sav");
  write(folder / "data/SAVEGAME/b.txt");
  // A file where the folder Saves should be, so that no place for the saved games can be made.
  write(folder / "blocked/Saves");
  const FilesMove blocked = move_earlier_saves(folder / "data", folder / "blocked");
  EXPECT_EQ(blocked.left, 1u) << "only saved games count";
  EXPECT_TRUE(blocked.lines.front().ends_with("; they stay there, and the game lists them where they are"));

  // Another volume: renaming fails, and so does the copy of one file.
  const auto refuse = [](const fs::path&, const fs::path&, std::error_code& error) {
    error = std::make_error_code(std::errc::cross_device_link);
  };
  // Cuts a saved game to nothing after copying it, but reports no error. The move has to compare
  // the result with the source instead of trusting the error code.
  const auto copy = [](const fs::path& from, const fs::path& to, std::error_code& error) {
    fs::copy_file(from, to, error);
    if (from.extension() == ".sav") fs::resize_file(to, 0);
  };
  // An hour earlier than the file was written. A copy would otherwise bear the present time, and
  // the check below couldn't tell whether the time was carried over.
  const auto written = fs::last_write_time(folder / "data/SAVEGAME/b.txt") - std::chrono::hours{1};
  fs::last_write_time(folder / "data/SAVEGAME/b.txt", written);
  // The two functions stand in for renaming and copying, in that order. b.txt gets across by the
  // copy, while a.sav fails both ways.
  const FilesMove halves = move_earlier_saves(folder / "data", folder / "own", {refuse, copy});
  EXPECT_EQ(halves.left, 1u);
  EXPECT_EQ(halves.others_moved, 1u);
  // The incomplete copy of a.sav must not stay behind, or the game would list a broken save beside
  // the good one.
  EXPECT_EQ(files_below(folder / "own"), std::vector<std::string>{"Saves/default/b.txt"});
  EXPECT_EQ(fs::last_write_time(folder / "own/Saves/default/b.txt"), written);
  EXPECT_TRUE(fs::exists(folder / "data/SAVEGAME/a.sav"));
}

TEST(EarlierFiles, MovesAreRememberedAndToldOnce) {
  platform::preferences::Map preferences;
  // A move that found nothing is recorded too, as two zeros. That differs from no record at all,
  // and it makes no notice due.
  record_move(preferences, loose_saves_keys, {});
  EXPECT_EQ(recorded_move(preferences, loose_saves_keys), MoveCounts{});
  EXPECT_FALSE(saves_notice_due_in(preferences));
  FilesMove move;
  move.moved = 5;
  record_move(preferences, saves_keys, move);
  EXPECT_TRUE(saves_notice_due_in(preferences));
  EXPECT_EQ(moves_to_tell(preferences).saves, (MoveCounts{5, 0}));
  // The loose saves have a record, but of nothing moved, so there is nothing to tell about them.
  EXPECT_FALSE(moves_to_tell(preferences).loose_saves);
  record_saves_notice_told(preferences);
  EXPECT_FALSE(saves_notice_due_in(preferences));

  // A record is two whole numbers with one space between them and nothing around them. The last
  // entry is 2 to the power of 64, one more than 64 bits hold, and must be refused instead of
  // wrapping to 0.
  for (const char* unreadable : {"3", "3 0 ", "3  0", " 3 0", "-1 0", "18446744073709551616 0"}) {
    EXPECT_FALSE(recorded_move({{saves_keys.counts, unreadable}}, saves_keys)) << unreadable;
  }
}

TEST(FolderOpening, MakesTheFolderFirst) {
  const test::TemporaryFolder folder;
  std::vector<fs::path> opened;
  // Only notes the path and claims success, so no window opens and the test sees what would have
  // been opened.
  const FolderOpener opener = [&opened](const fs::path& path) -> FolderOpening {
    opened.push_back(path);
    return {true, "", ""};
  };
  // Neither a nor b exists yet; both have to be made before the opener is called.
  EXPECT_TRUE(open_folder(opener, folder / "a/b").opened);
  EXPECT_EQ(opened, std::vector{folder / "a/b"});
  EXPECT_TRUE(fs::is_directory(folder / "a/b"));
  // A regular file in the place of the folder makes the creation fail.
  write(folder / "file");
  const FolderOpening refused = open_folder(opener, folder / "file");
  EXPECT_EQ(refused.message, "The folder cannot be made.");
  EXPECT_TRUE(refused.detail.starts_with("cannot make " + (folder / "file").string() + ": "));
  // Slashes stay, while the percent sign, the space and the hash are escaped. The é becomes two
  // escapes, one for each of its bytes in UTF-8.
  EXPECT_EQ(file_uri("/Spiele/50% #é"), "file:///Spiele/50%25%20%23%C3%A9");
}

TEST(PlayerFolder, HoldsWhatTheGameNames) {
  const test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  assets.discover("", {});
  Options options;
  options.game_dir = test::program_folder() / "Content";
  options.preferences_file = folder / "preferences.conf";
  options.headless_check = options.unattended = true;
  // Has to be there before the Runtime is made, since that is when earlier files would be moved.
  write(folder / "savegame/old.sav");
  const Runtime runtime{std::move(options), assets, {}, nullptr, nullptr, nullptr};
  const fs::path own = folder / "Zaqmire";
  EXPECT_TRUE(fs::exists(folder / "savegame/old.sav")) << "a run with preferences of its own moves nothing";
  const struct {
    const char* name;
    SavePathUse use;
    fs::path place;
  } cases[] = {
      {"SAVEGAME\\new.sav", SavePathUse::reading, own / "Saves/default/new.sav"},
      {"SaveGame/OLD.SAV", SavePathUse::writing, own / "Saves/default/OLD.SAV"},
      {"SAVEGAME\\old.sav", SavePathUse::reading, folder / "savegame/old.sav"},
      {"SAVEGAME\\a\\..\\..\\x.sav", SavePathUse::reading, {}},
      {"..\\x", SavePathUse::writing, {}},
      {"Restrict\\a", SavePathUse::writing, folder / "Restrict/a"},
  };
  // Reading prefers the player's folder but falls back to an older file that exists: old.sav is
  // found in savegame, while new.sav, found nowhere, gets its place in the new folder. Writing
  // goes to the new folder even if an older file has that name. A path that climbs out with ..
  // gives an empty path, and other folders stay beside the preferences.
  for (const auto& c : cases) EXPECT_EQ(game_file_path(runtime, c.name, c.use), c.place) << c.name;
  // A full path, as captures use, is sorted by kind and mod instead of being taken as a name
  // within the game.
  const std::string picture = path_to_utf8(own / "screenshots/SHOT0001.pcx");
  EXPECT_EQ(game_file_path(runtime, picture, SavePathUse::writing), own / "Screenshots/default/SHOT0001.pcx");
}
