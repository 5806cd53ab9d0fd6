// From a plan to files in the game folder, and the changes that wait for the next start.
#include "app/files/game-files/staging/chunked-copy.h"
#include "app/files/game-files/staging/staging-folder.h"
#include "import-ground.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::game_files;
using testing::ElementsAre;
using testing::HasSubstr;
using Names = std::vector<std::string>;

namespace {

using GameFilesStaging = ImportGround;

}  // namespace

// The state file has one "name = value" line for each entry and carries an import from one start
// of the program to the next.
TEST_F(GameFilesStaging, TheStateFileHoldsAnyTextAndRefusesWhatItDoesNotKnow) {
  // The location is made to break a careless writer: it has spaces at both ends, a backslash
  // before an n, and a line break followed by "remove = *". Written as it is, that second line
  // would be read back as an order to remove the whole game.
  ImportState state{ImportPhase::committing, ImportMode::mod, SourceKind::archives,
                    " a\\n\nremove = *\r ",  5'000'000'000,   7};
  state.parts[index_of(Part::movies)] = false;
  state.mod_off = {"mods/a", "mods/b"};
  state.remove = {"x = y"};
  state.mod_id = state.move_source = "C:\\new";
  ASSERT_TRUE(write_import_state(paths.state_file, state));
  EXPECT_EQ(read_import_state(paths.state_file), state);
  EXPECT_THAT(read_tree(paths.import_folder)["state"], HasSubstr("files = 7\npart.game-archives = 1\npart.update-31c"));

  std::string error;
  const auto read = [&](const char* text) {
    write_tree(paths.import_folder, {{"state", text}});
    return read_import_state(paths.state_file, &error);
  };
  // The last of two phases wins, and both kinds of line end are accepted. Values that make no
  // sense leave the field at its default. Only one space after the equals sign is dropped, so the
  // location keeps its second space, and its lone backslash at the end stays.
  EXPECT_EQ(read("phase=copying\r\n phase = checked\r\nkind = odd\nbytes = -3\npart.music = no\nlocation =  a\\"),
            (ImportState{.phase = ImportPhase::checked, .location = " a\\"}));
  const std::pair<const char*, const char*> refused[] = {{"", "names no phase"},
                                                         {"phase = done", "a phase it does not know: done"},
                                                         {"phase = checked\nmode = x", "a mode"}};
  // Without a phase and mode that it knows, the program can't tell how far the import came.
  // Recovery then reports an unreadable state.
  for (const auto& [text, reason] : refused) {
    EXPECT_FALSE(read(text));
    EXPECT_THAT(error, HasSubstr(reason));
    EXPECT_EQ(recover_import(hooks, paths, false).kind, RecoveryResult::Kind::unreadable_state);
  }
}

TEST_F(GameFilesStaging, AFileGetsItsNameOnlyWhenItIsComplete) {
  // The odd size can't be divided evenly into chunks of any even size, so the last piece is a
  // short one.
  const std::string contents = std::string(1 << 20, 'a') + "b";
  write_tree(source, {{"f", contents}});
  // This is 1.5 seconds before 1970. It has to be rounded down to -2; cutting off the fraction
  // would give -1, and the source would look changed.
  fs::last_write_time(source / "f", file_time_from_seconds(-2) + std::chrono::milliseconds{500});
  std::atomic<u64> progress = 0;
  std::atomic<bool> stop = false;
  const FileCopy sound{source / "f", folder / "to/f.part", contents.size(), true, -2, &progress, &stop};
  std::string error;
  // Each try starts from the sound copy order and spoils one thing, so the outcome can only come
  // from that. The stop flag is shared through a pointer, which is why it has to be set back by
  // hand.
  const auto outcome = [&](auto change) {
    FileCopy file = sound;
    change(file);
    return chunked_copy(file.source, file, error);
  };
  EXPECT_EQ(outcome([](FileCopy& file) { ++file.size; }), CopyOutcome::changed);
  EXPECT_EQ(outcome([](FileCopy& file) { ++file.time; }), CopyOutcome::changed);
  EXPECT_EQ(outcome([](FileCopy& file) { file.source += "x"; }), CopyOutcome::source_gone);
  EXPECT_EQ(outcome([&](FileCopy&) { stop = true; }), CopyOutcome::stopped);
  stop = false;
  fs::create_directory(folder / "to");
  // On Linux each write to /dev/full fails for lack of space, so the link stands in for a full
  // disk. It must be gone afterwards, as a half-written file would be.
  fs::create_symlink("/dev/full", sound.target);
  EXPECT_EQ(chunked_copy(sound.source, sound, error), CopyOutcome::no_space);
  EXPECT_TRUE(fs::is_empty(folder / "to"));

  ASSERT_EQ(chunked_copy(sound.source, sound, error), CopyOutcome::copied);
  // The finished file has lost its .part ending. A file under its real name is therefore complete.
  EXPECT_TRUE(read_tree(folder / "to") == (Tree{{"f", contents}}));
  // The counter is shared with the failed tries above, so whatever they added must have been taken
  // back.
  EXPECT_EQ(progress, contents.size());
  EXPECT_EQ(seconds_since_1970(fs::last_write_time(folder / "to/f")), -2);
}

TEST_F(GameFilesStaging, AFalseDemoIsRefusedAndNotTakenFromThePlayer) {
  write_tree(source, {{"setup.exe", ""}});
  // The right size gets the file past the scan, and only the copy finds that the contents are no
  // demo. The source must survive that.
  fs::resize_file(source / "setup.exe", demo_1997().installer_size);
  EXPECT_EQ(copy(scan(SourceKind::demo_installer, {source / "setup.exe"}, true).plan).failure, RunFailure::cannot_play);
  EXPECT_TRUE(fs::exists(source / "setup.exe"));
}

TEST_F(GameFilesStaging, ACopyThatFailedGoesOnWhereItWas) {
  write_tree(source, new_game);
  // The last pair is a hook that reports success although it left only the .part file behind. The
  // run has to notice that and not believe it.
  const std::pair<CopyOutcome, RunFailure> failures[] = {
      {CopyOutcome::no_space, RunFailure::disk_full},      {CopyOutcome::refused, RunFailure::access_denied},
      {CopyOutcome::source_gone, RunFailure::source_gone}, {CopyOutcome::not_downloaded, RunFailure::download_failed},
      {CopyOutcome::changed, RunFailure::source_changed},  {CopyOutcome::copied, RunFailure::copy_failed}};
  for (const auto& [outcome, failure] : failures) {
    // The other files are really copied. Only 02.mp3 fails, and leaves two bytes under its .part
    // name, as a broken copy might.
    hooks.copy_file = [outcome](const FileCopy& file, std::string& error) {
      if (!file.source.ends_with("02.mp3")) return file.copy(file.source, file, error);
      std::ofstream{file.target} << "se";
      return outcome;
    };
    const RunSnapshot end = copy_game();
    EXPECT_EQ(end.failure, failure);
    EXPECT_EQ(end.failing_file, "music/02.mp3");
    EXPECT_EQ(end.part_states[index_of(Part::music)], CopyState::copying);
  }
  const RecoveryResult recovery = recover_import(hooks, paths, false);
  EXPECT_EQ(recovery.kind, RecoveryResult::Kind::unfinished_copy);
  EXPECT_EQ(recovery.staged_bytes, recovery.state->bytes - 6);

  hooks.copy_file = nullptr;
  // Three leftovers that must not survive: a file outside the plan, one that differs from a
  // planned name in capitals only, and a half-written copy.
  write_tree(paths.staging_folder, {{"stale/x.hpi", "x"}, {"BRUNMA1.HPI", "x"}, {"music/02.mp3.part", "se"}});
  const RunSnapshot end = copy_game();
  // The two complete files aren't copied again, yet their bytes count as copied, so the progress
  // ends at the total.
  EXPECT_EQ(end.kept_files, 2u);
  EXPECT_EQ(end.copied_bytes, end.total_bytes);
  EXPECT_EQ(read_tree(paths.staging_folder), new_game);
  EXPECT_TRUE(read_import_state(paths.state_file)->replacement_waits());
}

TEST_F(GameFilesStaging, ACopyThatCannotBePlayedNeverReplacesTheGame) {
  write_tree(paths.destination, old_game);
  write_tree(source, {{"brunma1.hpi", "damaged"}});
  EXPECT_EQ(copy_game().failure, RunFailure::cannot_play);
  // The damaged copy never reaches the checked phase, so the next start treats it as unfinished
  // and leaves the game folder alone.
  EXPECT_EQ(recover_import(hooks, paths, false).kind, RecoveryResult::Kind::unfinished_copy);
  EXPECT_EQ(read_tree(paths.destination), old_game);
}

TEST_F(GameFilesStaging, AReplacementKeepsEveryEarlierFolder) {
  write_tree(source, new_game);
  write_tree(paths.destination, old_game);
  // A link that leads nowhere doesn't exist as far as fs::exists is concerned, but its name is
  // taken all the same. The earlier game must therefore go to "(old) 2".
  fs::create_symlink("nowhere", old_folder);
  Names backed_up;
  // Records each call as the path with + or -, and reports success through the comma operator.
  hooks.set_backed_up = [&](const std::string& path, bool on) {
    return backed_up.push_back(path + (on ? "+" : "-")), true;
  };
  copy_game();
  const CommitResult result = commit_import(hooks, paths, ImportMode::replace, true);
  ASSERT_TRUE(result.ok) << result.message;
  EXPECT_EQ(result.earlier_folder.filename(), "Brunmark (old) 2");
  EXPECT_EQ(read_tree(result.earlier_folder), old_game);
  EXPECT_EQ(read_tree(paths.destination), new_game);
  EXPECT_THAT(backed_up, ElementsAre(paths.destination.string() + "+"));
  EXPECT_TRUE(fs::is_empty(paths.import_folder));
  // The copy was used up by the first commit. A second one must say so and not set the new game
  // aside for nothing.
  EXPECT_EQ(commit_import(hooks, paths, ImportMode::replace, true).message, copy_is_gone_text);
}

TEST_F(GameFilesStaging, AReplacementThatFailsPutsTheGameFolderBack) {
  write_tree(paths.destination, old_game);
  // It goes along when the game folder is set aside, so it can't be renamed then.
  write_import_state(paths.state_file, {.phase = ImportPhase::checked, .move_source = paths.destination / "Maps"});
  // A checked state is carried out at the start. When the second step fails, the folder that was
  // set aside gets its name back, and the state stays checked so that it can be tried again.
  EXPECT_FALSE(recover_import(hooks, paths, false).ok);
  EXPECT_EQ(read_tree(paths.destination), old_game);
  EXPECT_FALSE(fs::exists(old_folder));
  EXPECT_EQ(read_import_state(paths.state_file)->phase, ImportPhase::checked);
}

TEST_F(GameFilesStaging, AnAdditionReplacesNothingAndLeavesNoFolderByALink) {
  write_tree(paths.destination, old_game);
  write_tree(folder / "outside", {{"x", "x"}});
  fs::create_directory_symlink(folder / "outside", paths.destination / "linked");
  // Each name tests a rule: an installed file wins even if its capitals differ, maps goes into the
  // existing Maps, nothing is written through a link, and a .part file is never taken over.
  write_tree(
      paths.staging_folder,
      {{"BRUNMA1.hpi", "other"}, {"maps/new.tnt", "new"}, {"linked/y", "y"}, {"half.part", "h"}, {"music/1.mp3", "1"}});
  // Three of these names lead out of the game folder: through a link, by "..", and as an absolute
  // path. The last line of the test shows that the file out there is untouched.
  ASSERT_TRUE(schedule_removal(paths, Names{"Music", "linked/x", "../../outside", (folder / "outside").string()}));
  ASSERT_TRUE(commit_import(hooks, paths, ImportMode::add, false).ok);
  const Tree expected = old_game + Tree{{"Maps/new.tnt", "new"}};
  EXPECT_EQ(read_tree(paths.destination), expected);

  // Another start after the commit must find nothing left to do.
  EXPECT_TRUE(recover_import(hooks, paths, false).ok);
  EXPECT_EQ(read_tree(paths.destination), expected);
  EXPECT_EQ(read_tree(folder / "outside"), (Tree{{"x", "x"}}));
}

TEST_F(GameFilesStaging, RemovalsWaitForTheNextStartAndRideAlongWithACopy) {
  write_tree(paths.destination, new_game + Tree{{"a/b/c", "c"}});
  // The first two differ only in capitals, so they count as one and the first spelling is kept.
  ASSERT_TRUE(schedule_removal(paths, Names{"A/b/c", "a/B/C", "music/01.mp3"}));
  write_tree(source, {{"brunma1.hpi", "damaged"}});
  copy_game();
  // The failed copy rewrites the state file but must carry the waiting removals along.
  EXPECT_THAT(read_import_state(paths.state_file)->remove, ElementsAre("A/b/c", "music/01.mp3"));
  EXPECT_EQ(read_tree(paths.destination).size(), 4u);
  // The removals are done even though the copy is unfinished: 4 files become 2, and the folders
  // that this empties go too. The list is then cleared, so that they aren't done twice.
  EXPECT_EQ(recover_import(hooks, paths, false).kind, RecoveryResult::Kind::unfinished_copy);
  EXPECT_EQ(read_tree(paths.destination).size(), 2u);
  EXPECT_FALSE(fs::exists(paths.destination / "a"));
  EXPECT_TRUE(read_import_state(paths.state_file)->remove.empty());

  // The star stands for the whole game folder and makes "x" needless, so only the star is left
  // below.
  ASSERT_TRUE(schedule_removal(paths, Names{"*", "x"}));
  write_tree(source, new_game);
  copy_game();
  std::string error;
  // A finished replacement is waiting now, so further removals are refused with a reason.
  EXPECT_FALSE(schedule_removal(paths, Names{"y"}, &error));
  EXPECT_EQ(error, replacement_waits_text);
  // Cancelling drops the staged copy but not the removal asked for before it, which becomes an
  // import of its own in remove mode.
  ASSERT_TRUE(cancel_scheduled(paths));
  EXPECT_FALSE(fs::exists(paths.staging_folder));
  EXPECT_EQ(read_import_state(paths.state_file),
            (ImportState{.phase = ImportPhase::checked, .mode = ImportMode::remove, .remove = {"*"}}));
  EXPECT_TRUE(recover_import(hooks, paths, false).ok);
  EXPECT_FALSE(fs::exists(paths.destination) || fs::exists(paths.state_file));
  EXPECT_FALSE(remove_folder_now(source / ""));
}
