/*
 * Plays short matches through a music session on a test host and checks which kind of music it
 * asks for: calm, battle or menu. The fixture starts the session and begins a match, so a test
 * body opens in the middle of play. Session and tests share one game, so a changed field counts
 * from the next tick on. Time is a tick number that the tests hand in. The panel test leaves the
 * match first and then works the disc by hand.
 */
#include "audio/music/music-session.h"

#include <gtest/gtest.h>

#include "audio/music-host.h"

using namespace zq;
using namespace zq::audio;

namespace {

struct MusicSessionTest : testing::Test {
  test::MusicHost host;
  MusicGame game;
  MusicSession session{.mixer = host.mixer, .game = game};
  u32 tick = 0;

  MusicSessionTest() {
    game.cd_options = 1;
    game.music_volume = 32;
    game.play_mode = 4;
    game.local_player = 2;
    // An army of 31 is the smallest here that can have a battle: with 30 the same hits leave the
    // music calm.
    game.unit_counts[2] = 31;
    EXPECT_TRUE(music_session_start(session));
    music_session_begin_match(session);
  }
  void pass_periods(int count) {
    // The tick is kept between calls, so ten periods and one more end at tick 341.
    for (int i = 0; i < count; ++i) EXPECT_TRUE(music_session_tick(session, tick += 31));
  }
  i32 wanted() const { return cd_music_kind(host.mixer); }
};

}  // namespace

TEST_F(MusicSessionTest, AMatchBeginsCalm) {
  EXPECT_EQ(host.line(), 32'768);
  EXPECT_GE(host.music_track(), 8) << "the first seven tracks are for battles";
  // The refused tick must not restart the period, or 31 would come only one tick after it and be
  // refused too.
  EXPECT_FALSE(music_session_tick(session, 30));
  EXPECT_TRUE(music_session_tick(session, 31));
  music_session_end_match(session);
  EXPECT_EQ(host.music_track(), 0);
  EXPECT_EQ(wanted(), menu_music);
  EXPECT_FALSE(music_session_tick(session, 1000));
}

TEST_F(MusicSessionTest, BattlesChangeTheMood) {
  pass_periods(10);
  game.unit_counts[2] = 30;
  // These hits outlive their period: they do nothing while the army is small, yet start the battle
  // music one period later without a new hit.
  for (int i = 0; i < 60; ++i) music_note_hit(session, 2, 5);
  pass_periods(1);
  EXPECT_EQ(wanted(), calm_music) << "a small army has no battles";
  game.unit_counts[2] = 31;
  pass_periods(1);
  EXPECT_EQ(wanted(), battle_music);
  host.wait(30);
  EXPECT_LE(host.music_track(), 7);
  // The battle music holds for 60 quiet periods, 1860 ticks, and gives way in the 61st.
  pass_periods(60);
  EXPECT_EQ(wanted(), battle_music);
  pass_periods(1);
  EXPECT_EQ(wanted(), calm_music);
}

TEST_F(MusicSessionTest, OnlyTheLocalPlayersFightsCount) {
  pass_periods(10);
  for (int i = 0; i < 100; ++i) {
    music_note_hit(session, 1, 3);
    music_note_kill(session, 1);
  }
  pass_periods(1);
  EXPECT_EQ(wanted(), calm_music);
  for (int i = 0; i < 11; ++i) music_note_kill(session, 2);
  pass_periods(1);
  EXPECT_EQ(wanted(), battle_music);
}

TEST_F(MusicSessionTest, NetworkMatchesWaitUntilTheyArePlayed) {
  game.network_flags = 1;
  EXPECT_FALSE(music_session_tick(session, 100));
  game.network_flags = 3;
  // The same tick is accepted now, so the refused call did not use up the period.
  EXPECT_TRUE(music_session_tick(session, 100));
}

TEST_F(MusicSessionTest, ThePanelStepsThroughTheDisc) {
  music_session_end_match(session);
  // 16 is the last track of the test disc, so a step forward wraps to 1 and a step back returns to
  // 16. Until the panel plays, steps change only the number.
  session.panel_track = 16;
  music_panel_enter(session);
  music_panel_step(session, true);
  EXPECT_EQ(session.panel_track, 1);
  music_panel_step(session, false);
  EXPECT_EQ(session.panel_track, 16);
  music_panel_play(session);
  EXPECT_EQ(host.music_track(), 16);
  music_panel_step(session, false);
  EXPECT_EQ(host.music_track(), 15) << "while it plays, steps are heard";

  music_panel_set_mode(session, 2, 0);  // repeat one
  EXPECT_EQ(session.panel_track, 1) << "the one that the disc repeats";
  // A number past the end of the disc is brought down to its last track.
  music_panel_select_track(session, 99);
  EXPECT_EQ(cd_playlist_track(host.mixer), 16);
  music_panel_set_track_type(session, 2);
  EXPECT_EQ(cd_track_type(host.mixer, 16), 2);
  music_panel_stop(session);
  EXPECT_EQ(host.music_track(), 0);
  music_panel_play(session);
  EXPECT_EQ(host.music_track(), 1);

  music_panel_set_enabled(session, false);
  EXPECT_FALSE(game.cd_music_on());
  game.music_volume = 3;
  // Without this the session would still want menu music, which has no track here, and the restore
  // could not be heard.
  cd_set_music_kind(host.mixer, calm_music);
  music_panel_restore(session);
  EXPECT_TRUE(game.cd_music_on());
  EXPECT_EQ(game.play_mode, 4);
  EXPECT_EQ(host.line(), 32'768);
  EXPECT_GE(host.music_track(), 8);
}

TEST_F(MusicSessionTest, AnEmptyDiscIsHarmless) {
  test::MusicHost empty;
  empty.last_track = 0;
  // This session has its own mixer but shares the fixture's game. With no tracks, a step has
  // nowhere to wrap to and the panel must stay at 0.
  MusicSession silent{.mixer = empty.mixer, .game = game};
  music_session_start(silent);
  music_session_begin_match(silent);
  music_panel_enter(silent);
  music_panel_step(silent, true);
  music_panel_step(silent, false);
  music_panel_select_track(silent, 4);
  music_panel_play(silent);
  music_panel_stop(silent);
  EXPECT_EQ(silent.panel_track, 0);
  EXPECT_EQ(empty.music_track(), 0);
  music_session_shutdown(silent);
}
