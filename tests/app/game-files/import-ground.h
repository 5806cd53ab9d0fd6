// A device's folders, a tiny game to bring into them, and the steps of an import without its screen.
#pragma once

#include <gmock/gmock.h>

#include <thread>

#include "app/files/game-files/source/source-scan.h"
#include "app/files/game-files/staging/commit.h"
#include "app/files/game-files/staging/import-run.h"
#include "app/files/game-files/staging/recovery.h"
#include "support/archive-writer.h"
#include "support/folder-tree.h"
#include "support/places.h"

namespace zq::app::game_files {

namespace fs = std::filesystem;
using test::read_tree;
using test::Tree;
using test::write_tree;
using test::operator+;

// All that the game's check asks for. Editions differ.
inline std::string game_archive(const std::string& edition) {
  // The edition goes into the first file alone. That is enough to make the archives of two
  // editions differ, so a comparison of trees shows which game is in a folder.
  const test::NewFile files[] = {{"guis/mainmenu.gui", test::bytes_of(edition)},
                                 {"palettes/palette.pal", test::bytes_of("x")},
                                 {"gamedata/sidedata.tdf", test::bytes_of("x")},
                                 {"gamedata/sound.tdf", test::bytes_of("x")}};
  const std::vector<u8> bytes = test::write_archive(files);
  return {bytes.begin(), bytes.end()};
}

// The id also forms the name, so "winter" is shown to the player as "Mod winter".
inline std::string mod_profile_text(const std::string& id) {
  return "zqmod: 1\nid: " + id + "\nname: Mod " + id +
         "\nversion: \"1\"\ndescription: For tests.\nrequires: {base: bm-3.1c, catalogue: 1}\n"
         "author: {name: unknown}\npackaging: {revision: 1, date: 2026-10-04, packager: Zaqmire}\n";
}

struct ImportGround : testing::Test {
  // Must stay the first member: the paths below are built from it during construction, in the
  // order of declaration.
  test::TemporaryFolder folder;
  const fs::path source = folder / "card/Game";
  const ImportPaths paths = import_paths(folder / "Documents/Brunmark", folder / "data");
  const fs::path old_folder = paths.destination_parent / old_folder_name(1);
  const Tree new_game{{"brunma1.hpi", game_archive("new")}, {"music/01.mp3", "first"}, {"music/02.mp3", "second"}};
  // Has a map that the new game lacks, so a replacement that only merged the folders would be
  // noticed.
  const Tree old_game{{"brunma1.hpi", game_archive("old")}, {"Maps/mine.tnt", "made by the player"}};
  GameFilesHooks hooks;

  static ScanSnapshot end_of(const SourceScan& scan) {
    while (scan.busy()) base::threads::sleep_ms(1);
    // The snapshot is taken only once the worker is idle, so it is the final one.
    return scan.snapshot();
  }
  ScanSnapshot scan(SourceKind kind, const std::vector<fs::path>& chosen, bool move_files = false) const {
    SourceScan worker;
    std::string error;
    // A start that is refused is recorded as a failure but doesn't end the function, which has to
    // return a snapshot.
    EXPECT_TRUE(worker.start(hooks, paths, {kind, {chosen.begin(), chosen.end()}, move_files, {}, true}, error));
    return end_of(worker);
  }
  // Fills the staging folder only; commit_import and recover_import bring the files into the
  // destination.
  RunSnapshot copy(const std::shared_ptr<const ImportPlan>& plan, const Switches& switches = {}) const {
    ImportRun run;
    std::string error;
    // The null check comes first, so neither start nor import_mode_of sees a missing plan. The
    // test then fails here without a crash.
    EXPECT_TRUE(plan && run.start(hooks, paths, plan, switches, {import_mode_of(*plan)}, error)) << error;
    run.join();
    return run.snapshot();
  }
  RunSnapshot copy_game() const { return copy(scan(SourceKind::game_folder, {source}).plan); }
};

}  // namespace zq::app::game_files
