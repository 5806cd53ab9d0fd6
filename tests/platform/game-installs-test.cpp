/*
 * Builds launcher folders inside a temporary home and checks which game folders the search
 * reports, in which order and under which launcher's name. The search tests first lay out files
 * and links, then fill a SearchRoots, and last pass it to found, which turns each candidate into a
 * short text. A whole result, order included, is thus compared with one list of strings.
 */
#include "platform/launchers/game-installs.h"

#include <gtest/gtest.h>

#include <fstream>

#include "support/places.h"

using namespace zq::platform::game_installs;
namespace fs = std::filesystem;

namespace {

class GameInstalls : public testing::Test {
 protected:
  void write(const fs::path& path, const std::string& text) {
    fs::create_directories((home / path).parent_path());
    std::ofstream{home / path} << text;
  }
  // An empty file is enough, because the tests rely on the archive's name and never on its
  // contents.
  void install(const fs::path& folder, const char* archive = "brunma1.hpi") { write(folder / archive, ""); }
  // What was found, as "launcher:folder" below the home folder, with "*" for removable media.
  std::vector<std::string> found(const SearchRoots& roots) {
    std::vector<std::string> result;
    for (const auto& candidate : find_candidates(roots)) {
      // Candidates come back with symbolic links resolved, so the home folder has to be resolved
      // too. Otherwise a temporary folder that is itself reached through a link would give paths
      // full of "..".
      result.push_back(std::string(source_words(candidate.source, false)) + (candidate.on_sd_card ? "*:" : ":") +
                       candidate.folder.lexically_relative(fs::canonical(home.path())).string());
    }
    return result;
  }
  const zq::test::TemporaryFolder home;
};

std::string manifest(int app, const std::string& folder) {
  return "\"AppState\" { \"appid\" \"" + std::to_string(app) + "\" \"installdir\" \"" + folder + "\" }";
}

using Found = std::vector<std::string>;

}  // namespace

TEST_F(GameInstalls, AreFoundThroughEveryLauncher) {
  const std::string steam = ".local/share/Steam/";
  install(steam + "steamapps/common/Brunmark", "BRUNMA1.HPI");
  write(steam + "steamapps/appmanifest_12.acf", manifest(12, "Brunmark"));
  write(steam + "steamapps/appmanifest_13.acf", manifest(13, "Another Game"));
  fs::create_directories(home / ".steam");
  // The same library can now be reached by two paths, yet its game is expected once.
  fs::create_directory_symlink(home / steam, home / ".steam/steam");  // as the client makes it

  install("card/Library/steamapps/common/Copy");
  write("card/Library/steamapps/appmanifest_12.acf", manifest(12, "Copy"));
  // One absolute and one relative folder; only the first leads to a find. The list is written to
  // two places below, and Copy must still appear once.
  const std::string libraries = "l { 1 \"" + (home / "card/Library").string() + "\" 2 relative }";
  write(steam + "steamapps/libraryfolders.vdf", libraries);
  write(steam + "config/libraryfolders.vdf", libraries);

  install("Games/gog");
  write(
      ".config/heroic/gog_store/installed.json",
      "{\"installed\":[{\"install_path\":\"relative\"},{\"install_path\":\"" + (home / "Games/gog").string() + "\"}]}");
  install("Games/prefix/drive_c/GOG Games/Brunmark");
  install(".local/share/bottles/bottles/mine/drive_c/Brunmark");

  SearchRoots roots = search_roots_under(home.path());
  EXPECT_EQ(roots.media_roots, std::vector<fs::path>{"/run/media"});
  // The first root does not exist and must not stop the search. The second makes everything below
  // card count as removable, hence the "*" on Copy.
  roots.media_roots = {home / "missing", home / "card"};
  EXPECT_EQ(found(roots), (Found{"your Steam library:.local/share/Steam/steamapps/common/Brunmark",
                                 "your Steam library*:card/Library/steamapps/common/Copy", "Heroic:Games/gog",
                                 "Lutris:Games/prefix/drive_c/GOG Games/Brunmark",
                                 "Bottles:.local/share/bottles/bottles/mine/drive_c/Brunmark"}));
  EXPECT_EQ(source_words(Source::steam, true), "your Steam library on the SD card");
  EXPECT_TRUE(found({}).empty());
}

TEST_F(GameInstalls, ManifestsCannotLeadElsewhere) {
  // Archives lie exactly where the bad names would lead: "" and "." to common itself, ".." to
  // steamapps, and "a/b" two levels down. An empty result therefore proves that the names were
  // refused.
  install("steam/steamapps/common");
  install("steam/steamapps");
  install("steam/steamapps/common/a/b");
  int app = 1;
  for (const char* folder : {"", ".", "..", "a/b", "a\\\\b", "c:"}) {
    write("steam/steamapps/appmanifest_" + std::to_string(app) + ".acf", manifest(app, folder));
    ++app;
  }
  SearchRoots roots;
  roots.steam_roots = {home / "steam"};
  EXPECT_EQ(found(roots), Found{});
}

TEST_F(GameInstalls, PrefixesAreSearchedSoFar) {
  // Four levels below drive_c is still searched; the fifth, in the next prefix, is not.
  install("prefixes/a/drive_c/1/2/3/4");
  install("prefixes/b/drive_c/1/2/3/4/5");
  // Windows and users are skipped in any case of letters, but just directly below drive_c:
  // old/windows is found.
  install("prefixes/c/drive_c/Windows/game");
  install("prefixes/c/drive_c/USERS/game");
  install("prefixes/c/drive_c/old/windows");
  install("prefixes/d/drive_c/game");
  install("prefixes/d/drive_c/game/copy");  // below one that is taken
  fs::create_directories(home / "prefixes/e/drive_c/brunma1.hpi");
  install("elsewhere/drive_c/game");
  // Prefix f is a link and g holds a link to the same drive_c, so both lead to one game, reported
  // once under its real path.
  fs::create_directory_symlink(home / "elsewhere", home / "prefixes/f");
  fs::create_directories(home / "prefixes/g");
  fs::create_directory_symlink(home / "elsewhere/drive_c", home / "prefixes/g/drive_c");
  SearchRoots roots;
  roots.prefix_roots = {home / "prefixes"};
  EXPECT_EQ(found(roots), (Found{"Lutris:prefixes/a/drive_c/1/2/3/4", "Lutris:prefixes/c/drive_c/old/windows",
                                 "Lutris:prefixes/d/drive_c/game", "Lutris:elsewhere/drive_c/game"}));
}

TEST_F(GameInstalls, ThirtyTwoAreEnough) {
  for (int i = 0; i < 40; ++i) install("prefixes/p/drive_c/" + std::to_string(i));
  SearchRoots roots;
  roots.prefix_roots = {home / "prefixes"};
  EXPECT_EQ(found(roots).size(), 32u);
}

TEST_F(GameInstalls, TheArchiveIsAFile) {
  install("game", "Brunma1.Hpi");
  // A folder with the archive's name does not count.
  fs::create_directories(home / "folder/brunma1.hpi");
  EXPECT_TRUE(holds_game_archive(home / "game"));
  EXPECT_FALSE(holds_game_archive(home / "folder"));
  EXPECT_FALSE(holds_game_archive(home / "missing"));
}
