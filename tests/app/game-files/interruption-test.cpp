// The program is killed before each change that an import makes on the disk. Nothing of the player's may be lost, and
// the next start must find a game folder that is whole.
#include "support/programs/interruption.h"

#include "app/files/game-files/staging/staging-folder.h"
#include "import-ground.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::game_files;
using test::Ending;

namespace {

struct GameFilesInterrupted : ImportGround {
  // Runs a whole import in the order the program needs: scan, copy into staging, commit, and only
  // then finish_moves. A moved file must leave its source after the commit, or a kill in between
  // could lose it.
  bool bring_in(SourceKind kind, const fs::path& from, bool move_files = false) const {
    const auto plan = scan(kind, {from}, move_files).plan;
    if (!plan || copy(plan).failure != RunFailure::none) return false;
    if (!commit_import(hooks, paths, import_mode_of(*plan), false).ok) return false;
    finish_moves(paths, *plan);
    return true;
  }

  // `judge` comes after the recovery of the next start.
  void at_every_moment(const std::function<void()>& prepare, const std::function<bool()>& work,
                       const std::function<void()>& judge) {
    // Begins as killed so that the first round runs. Each round repeats the work from the start
    // and lets it get one change further, until it ends by itself.
    Ending ending = Ending::killed;
    int change = 0;
    for (; ending == Ending::killed && !HasFailure(); ++change) {
      SCOPED_TRACE("killed before change " + std::to_string(change));
      // Each round starts from the same disk: what the last one left is wiped, the old game is
      // written, and prepare() adds the rest.
      for (const char* name : {"card", "Documents", "data"}) fs::remove_all(folder / name);
      write_tree(paths.destination, old_game);
      prepare();
      ending = test::kill_before_change(change, work);
      // Plays the part of the next start, which has only the disk to go by.
      const RecoveryResult recovery = recover_import(hooks, paths, false);
      EXPECT_EQ(recovery.message + recovery.read_error, "");
      const auto left = read_import_state(paths.state_file);
      EXPECT_TRUE(!left || left->phase == ImportPhase::copying) << "nothing but a copy may stay unfinished";
      judge();
    }
    EXPECT_EQ(ending, Ending::finished);
    // Work with n changes is killed in rounds 0 to n - 1 and finishes in round n, which leaves n +
    // 1 here. The check therefore needs at least five changes, and fails if the work did next to
    // nothing.
    EXPECT_GT(change, 5);
  }

  void expect_replaced() const {
    EXPECT_EQ(read_tree(paths.destination), new_game);
    EXPECT_EQ(read_tree(old_folder), old_game);
  }
};

}  // namespace

TEST_F(GameFilesInterrupted, AReplacementByACopy) {
  at_every_moment([&] { write_tree(source, new_game); }, [&] { return bring_in(SourceKind::game_folder, source); },
                  [&] {
                    EXPECT_EQ(read_tree(source), new_game);
                    // A kill before the commit leaves the old game in place. The same import must
                    // then succeed on a second try, so each round ends with the replacement done.
                    if (read_tree(paths.destination) == old_game) bring_in(SourceKind::game_folder, source);
                    expect_replaced();
                  });
}

TEST_F(GameFilesInterrupted, AReplacementByTheFolderBeside) {
  const fs::path beside = paths.destination_parent / "My game";
  at_every_moment([&] { write_tree(beside, new_game); }, [&] { return bring_in(SourceKind::game_folder, beside); },
                  [&] {
                    // Either the replacement is complete, or the old game still stands. In that
                    // case dropping the import must leave the folder beside it with all its files.
                    if (read_tree(paths.destination) != old_game) return expect_replaced();
                    EXPECT_TRUE(discard_import(paths));
                    EXPECT_EQ(read_tree(beside), new_game);
                  });
}

TEST_F(GameFilesInterrupted, AnAdditionOfFilesThatAreMoved) {
  const Tree added{{"a.ufo", game_archive("a")}, {"Maps/b.tnt", "b"}, {"music/c.mp3", "c"}};
  Tree left_at_source;
  at_every_moment([&] { write_tree(source, added); },
                  [&] { return bring_in(SourceKind::additions_folder, source, true); },
                  [&] {
                    EXPECT_TRUE(discard_import(paths));  // the worst that the player can do now
                    // Declared outside the rounds because the last value is checked after them:
                    // the final round wasn't killed, so its source must be empty.
                    left_at_source = read_tree(source);
                    const Tree game = read_tree(paths.destination);
                    // Moved files exist once, so there are two good outcomes: all of them in the
                    // game, or all still at the source. A mixture would mean a loss.
                    EXPECT_TRUE(game == old_game + added || (game == old_game && left_at_source == added));
                  });
  EXPECT_EQ(left_at_source, Tree{}) << "once it was not killed";
}

TEST_F(GameFilesInterrupted, TheRecoveryItself) {
  const auto prepare = [&] {
    // The same path exists in the old and in the new game, and the removal is meant for the old
    // one. A recovery that ran the removal again after the switch would take the new game's file.
    write_tree(paths.destination, {{"unwanted/x", "x"}});
    write_tree(paths.staging_folder, new_game + Tree{{"unwanted/x", "of the new game"}});
    write_import_state(paths.state_file, {.phase = ImportPhase::checked, .remove = {"unwanted/x"}});
  };
  at_every_moment(
      prepare, [&] { return recover_import(hooks, paths, false).ok; },
      [&] {
        // remove returns true only if the file was there, so this proves that the new game's file
        // survived, and also clears it away for the comparison.
        EXPECT_TRUE(fs::remove(paths.destination / "unwanted/x"));
        expect_replaced();
      });
}

TEST_F(GameFilesInterrupted, CancellingAReplacement) {
  const auto prepare = [&] {
    write_tree(paths.staging_folder, new_game);
    // The checked phase means that the copy is complete and waits for the next start, so a
    // cancellation cut short may still end in the replacement.
    write_import_state(paths.state_file, {ImportPhase::checked});
  };
  at_every_moment(
      prepare, [&] { return cancel_scheduled(paths); },
      [&] {
        if (read_tree(paths.destination) != old_game) expect_replaced();  // never by half of the copy
      });
}
