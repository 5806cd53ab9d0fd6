/*
 * Drives a whole music host with WAVE files on disk, preferences in memory and an output that the
 * test listens to. Each track has a constant level of its own, so a single sample tells which one
 * plays and how loud. A test changes `choices` or the match, passes them on with `step`, and then
 * looks at `heard`. Building another host on the same fixture stands for a restart, because
 * `stored` and the folder remain.
 */
#include "audio/music/music-host.h"

#include <gtest/gtest.h>

#include <fstream>
#include <map>

#include "audio/test-output.h"
#include "audio/wave-file.h"
#include "platform/processes/threads.h"
#include "support/places.h"

using namespace zq;
using namespace zq::audio;

namespace {

// A game folder with music of the levels 200, 300, 400 and 500, and a player's preferences.
struct MusicHostTest : testing::Test {
  test::TemporaryFolder folder;
  test::TestOutput output;
  std::map<std::string, std::string> stored;
  int flushes = 0;
  // At volume 64 the levels come out unchanged; 32 halves them.
  MusicChoices choices{.volume = 64};

  MusicHostTest() {
    std::filesystem::create_directories(folder / "Music");
    for (int track = 2; track <= 5; ++track) {
      const std::vector<i16> samples(200'000, static_cast<i16>(track * 100));
      test::write_file(folder / ("Music/" + std::to_string(track) + ".wav"), test::wave_file(samples, 2));
    }
  }
  // "track kind" pairs.
  void replace_kinds(const std::string& text) { std::ofstream{folder / "Music/replacement-kinds.txt"} << text; }
  // The root named here was never created, so the music has to come from the game folder. The
  // preferences refer to the fixture, which must outlive the host. Throws if the replacement file
  // makes no sense.
  std::unique_ptr<MusicHost> start(MusicFiles files = MusicFiles::disc) {
    MusicPreferences preferences;
    preferences.read = [this](const char* name) -> std::optional<std::string> {
      const auto found = stored.find(name);
      return found == stored.end() ? std::nullopt : std::optional{found->second};
    };
    preferences.write = [this](const char* name, const std::string& text) { stored[name] = text; };
    preferences.flush = [this] { ++flushes; };
    auto host = std::make_unique<MusicHost>(
        MusicHost::Sources{.roots = {folder / "none"}, .game_folder = folder.path(), .files = files}, choices,
        std::move(preferences));
    host->read_replacement_kinds();
    return host;
  }
  int heard() { return output.listen(1).back(); }
};

}  // namespace

TEST_F(MusicHostTest, PlaysThroughAMatch) {
  replace_kinds("2 0 3 1 4 0 5 1");
  const auto host = start();
  host->main_menu();
  EXPECT_EQ(heard(), 0);
  host->begin_match(1);
  // Tracks 2 and 4 have the calm kind 0, and chance decides between them.
  EXPECT_TRUE(heard() == 200 || heard() == 400);
  MatchMusic match{.local_player = 1, .units = 40, .tick = 0};
  // Ten hits in each of twelve periods of 31 ticks, 120 hits in 372 ticks, are enough to turn calm
  // into battle.
  for (int period = 0; period < 12; ++period) {
    for (int hits = 0; hits < 10; ++hits) music_note_hit(host->session, 1, 2);
    match.tick += 31;
    host->step(choices, false, &match);
  }
  EXPECT_EQ(cd_music_kind(host->mixer), battle_music);
  match.paused = true;
  host->step(choices, false, &match);
  EXPECT_EQ(heard(), 0);
  match.paused = false;
  host->step(choices, false, &match);
  EXPECT_NE(heard(), 0);

  host->park_while_inactive(false);
  EXPECT_EQ(output.starts, 0) << "another program may play now";
  host->park_while_inactive(true);
  EXPECT_EQ(cd_music_kind(host->mixer), battle_music);
  // After the return the kind must be right, but either battle track will do.
  EXPECT_TRUE(heard() == 300 || heard() == 500);

  match.paused = true;
  host->step(choices, false, &match);
  // Leaving and coming back must not count as the end of the pause: the match is still paused in
  // the step that follows.
  host->park_while_inactive(false);
  host->park_while_inactive(true);
  host->step(choices, false, &match);
  EXPECT_EQ(heard(), 0) << "the match is still paused";
  host->main_menu();
  EXPECT_EQ(heard(), 0);
  EXPECT_GT(flushes, 0);
}

// A match between machines runs on behind another window.
TEST_F(MusicHostTest, ComesBackAsTheMatchWantsItByThen) {
  replace_kinds("2 0 3 1 4 0 5 1");
  const auto host = start();
  host->main_menu();
  host->park_while_inactive(false);
  // The match begins while the host is parked, so the music can only start with the return.
  host->begin_match(0);
  host->park_while_inactive(true);
  EXPECT_TRUE(heard() == 200 || heard() == 400) << "the match has begun meanwhile";

  host->park_while_inactive(false);
  MatchMusic match{.units = 40};
  for (int period = 0; period < 12; ++period) {
    for (int hits = 0; hits < 10; ++hits) music_note_hit(host->session, 0, 1);
    match.tick += 31;
    host->step(choices, false, &match);
  }
  host->park_while_inactive(true);
  EXPECT_TRUE(heard() == 300 || heard() == 500) << "there is a battle now";

  choices.play_mode = 3;
  host->step(choices, false, &match);
  // Numbers on the playlist are one lower than those of the files: 4 is 5.wav, with level 500.
  cd_select_playlist_track(host->mixer, 4);
  host->park_while_inactive(false);
  host->park_while_inactive(true);
  EXPECT_EQ(heard(), 500) << "the track that is to be repeated";
}

TEST_F(MusicHostTest, RemembersTheKindsOfADisc) {
  replace_kinds("2 1");
  auto host = start();
  EXPECT_EQ(cd_track_type(host->mixer, 1), 1);
  host->session.panel_track = 1;
  // Gives the track on the panel, 2.wav, the kind 2 in place of the 1 from the file.
  EXPECT_TRUE(music_panel_clicked(*host, "TRACKTYPE", 2, 0));
  EXPECT_EQ(stored["CDLISTS"].size(), 5440u);
  // The new host is built before the old one is destroyed, so the choice must have been stored
  // with the click and not at the end.
  host = start();
  EXPECT_EQ(cd_track_type(host->mixer, 1), 2) << "the player's choice wins over the file";
  // One wrong character in the stored text is enough to make the kind from the file count again.
  stored["CDLISTS"][7] = 'x';
  host = start();
  EXPECT_EQ(cd_track_type(host->mixer, 1), 1);
}

TEST_F(MusicHostTest, NonsenseInTheReplacementFileIsTold) {
  // In turn: a track below 2, one above 5, a kind above 3, a missing kind, a word for a number,
  // and something left over at the end.
  for (const char* text : {"1 0", "6 0", "2 4", "2", "two 1", "2 1 x"}) {
    replace_kinds(text);
    EXPECT_THROW(start(), std::runtime_error) << text;
  }
  replace_kinds("");
  EXPECT_NO_THROW(start());
}

TEST_F(MusicHostTest, ChoicesAreHeardAtOnce) {
  const auto host = start();
  choices.play_mode = 3;
  host->step(choices, false, nullptr);
  cd_select_playlist_track(host->mixer, 4);
  host->begin_match(0);
  EXPECT_EQ(heard(), 500);
  choices.volume = 32;
  host->step(choices, false, nullptr);
  // Half the volume makes 250 of 500; the margin of 1 allows for rounding.
  EXPECT_NEAR(heard(), 250, 1);
  choices.cd_options = 0;
  host->step(choices, false, nullptr);
  EXPECT_EQ(heard(), 0);
  choices.cd_options = 1;
  host->step(choices, false, nullptr);
  EXPECT_NEAR(heard(), 250, 1);
}

TEST_F(MusicHostTest, SettingsCanBeTakenBack) {
  const auto host = start();
  const i32 before = cd_track_type(host->mixer, 2);
  const int flushed = flushes;
  // Refusing comes first, so `before` still holds when the second round makes the same change and
  // keeps it.
  for (const bool accepted : {false, true}) {
    host->begin_settings();
    cd_set_track_type(host->mixer, 2, 3);
    // Switching to another window and back while the dialog is open may neither drop nor keep the
    // change.
    for (const bool active : {false, true}) host->park_while_inactive(active);
    EXPECT_EQ(cd_track_type(host->mixer, 2), 3);
    host->finish_settings(accepted);
    EXPECT_EQ(cd_track_type(host->mixer, 2), accepted ? 3 : before);
    // A fresh host shows what was really stored, not just what the open one has in memory.
    EXPECT_EQ(cd_track_type(start()->mixer, 2), accepted ? 3 : before);
  }
  // One flush for each end of the dialog; the hosts started in between add none.
  EXPECT_EQ(flushes, flushed + 2);
}

TEST_F(MusicHostTest, TheSettingsDialogHasItsRows) {
  const auto host = start();
  host->begin_settings();
  MusicRows rows{.enabled = true, .mode = 4};
  fill_settings_music(*host, rows);
  EXPECT_EQ(rows.track, 1);
  // The rows before and after are compared. When the track changes, the kind in the rows still
  // belongs to the old track and must not be given to the new one.
  MusicRows changed = rows;
  changed.track = 3;
  changed.kind = 2;  // of the track before
  apply_settings_music(*host, rows, changed);
  EXPECT_EQ(host->session.panel_track, 3);
  EXPECT_NE(cd_track_type(host->mixer, 3), 2);
  // Now the track is the same on both sides and only the kind differs, so it is set.
  rows = changed;
  rows.kind = 0;
  apply_settings_music(*host, rows, changed);
  EXPECT_EQ(cd_track_type(host->mixer, 3), 2);
  settings_music_action(*host, MusicAction::play);
  EXPECT_EQ(heard(), 400);
  settings_music_action(*host, MusicAction::next);
  EXPECT_EQ(heard(), 500) << "while it plays, steps are heard";
  rows = changed;
  rows.track = 2;
  apply_settings_music(*host, changed, rows);
  EXPECT_EQ(heard(), 300) << "while music plays, the track that is chosen does";
  changed = rows;
  // With music switched off, even an explicit play stays silent.
  rows.enabled = false;
  apply_settings_music(*host, changed, rows);
  settings_music_action(*host, MusicAction::play);
  EXPECT_EQ(heard(), 0);
}

TEST_F(MusicHostTest, ThePanelNeedsADisc) {
  // Numbered music needs 1.mp3, and the folder has only WAVE files, so no disc is found.
  const auto host = start(MusicFiles::numbered);
  EXPECT_EQ(music_panel_view(*host).track, "NO DISC");
  for (const char* control : {"TRACKMODE", "RESTORE", "NOTRAK", "CDPLAY", "CDSTOP", "CDNEXT", "CDPREV"}) {
    // The clicks are taken although there is nothing to play; the volume control below is not one
    // of these controls and is left to others.
    EXPECT_TRUE(music_panel_clicked(*host, control, 1, 0)) << control;
  }
  EXPECT_FALSE(music_panel_clicked(*host, "MUSICVOL", 1, 0));
  EXPECT_EQ(heard(), 0);
}

TEST(MusicTimers, CallBackUntilTheyAreCancelled) {
  u32 milliseconds = 5'000;
  MusicTimers timers{{.user = &milliseconds, .tick = [](void* now) { return *static_cast<u32*>(now); }}};
  const MixerTimers table = timers.table();
  int calls = 0;
  const auto count = [](void* calls) { ++*static_cast<int*>(calls); };
  const i32 timer = table.schedule(table.user, 20, count, &calls);
  // A period of 20 units at 30 a second is about 667 ms. In 2,200 ms that makes three calls; the
  // fourth would be due after 2,667.
  for (; milliseconds < 7'200; ++milliseconds) timers.tick();
  EXPECT_EQ(calls, 3);
  table.cancel(table.user, timer);
  // A long leap of the clock must not bring back the cancelled timer.
  milliseconds = 20'000;
  timers.tick();
  EXPECT_EQ(calls, 3);
  // Ten timers fit at once, which also shows that cancelling freed its place. The eleventh is
  // refused.
  for (int i = 0; i < 10; ++i) EXPECT_NE(table.schedule(table.user, 1, count, &calls), no_timer);
  EXPECT_EQ(table.schedule(table.user, 1, count, &calls), no_timer);
}

TEST_F(MusicHostTest, ADamagedTrackIsNamed) {
  test::write_file(folder / "Music/3.wav", test::riff_file({}));
  const auto host = start();
  testing::internal::CaptureStderr();
  EXPECT_FALSE(music_command_cd_play(host->session, 2));
  // Further steps must not repeat the message: the captured text has to hold it exactly once.
  for (int frame = 0; frame < 3; ++frame) host->step(choices, false, nullptr);
  EXPECT_EQ(testing::internal::GetCapturedStderr(),
            "music: no format chunk: " + (folder / "Music/3.wav").string() + "\n");
  EXPECT_EQ(heard(), 0);
  // The damaged track does not spoil the disc: its neighbour still plays.
  EXPECT_TRUE(music_command_cd_play(host->session, 1));
  EXPECT_EQ(heard(), 200);
}
