/*
 * Plays disc music through a Mixer whose disc drive, timers, volume and random numbers belong to a
 * test host. The cd_ functions change the state in mixer.cd and give orders to the host;
 * finish_track and wait then let a track end or time pass, and the tests look at the track, the
 * volume and the timers left over. Much of it is about the change from one kind of music to
 * another, which fades the old track out, may keep a silence, and only then starts the new one.
 */
#include "audio/music/disc/cd-music.h"

#include <gmock/gmock.h>

#include <cstring>

#include "audio/music-host.h"

using namespace zq;
using namespace zq::audio;

namespace {

struct CdMusic : testing::Test {
  test::MusicHost host;
  // Refers into the host, so it has to be declared after it.
  Mixer& mixer = host.mixer;

  CdMusic() {
    cd_open(mixer);
    mixer_set_music_volume(mixer, 32'768, false);
  }
  // Which tracks are battle music; all others are calm.
  void battle(std::initializer_list<i32> tracks) {
    // The loop goes past the 16 tracks of the disc, so no type from an earlier call remains.
    for (i32 track = 1; track < 100; ++track) cd_set_track_type(mixer, track, calm_music);
    for (const i32 track : tracks) cd_set_track_type(mixer, track, battle_music);
    // Types decide what is played in this mode only.
    cd_set_play_mode(mixer, PlayMode::by_kind);
  }
};

}  // namespace

TEST_F(CdMusic, OpensADisc) {
  EXPECT_EQ(cd_track_count(mixer), 16);
  EXPECT_EQ(cd_disc_id(mixer), 77u);
  EXPECT_EQ(cd_track_type(mixer, 1), 2);
  EXPECT_EQ(cd_track_type(mixer, 100), 0);
  test::MusicHost closed;
  closed.opens = false;
  EXPECT_FALSE(cd_open(closed.mixer));
  // A mixer without any host has to bear the calls below and do nothing.
  Mixer deaf;
  mixer_init(deaf);
  EXPECT_FALSE(cd_open(deaf));
  cd_set_music_kind(deaf, battle_music);
  cd_advance(deaf);
}

// Random numbers are brought into the range of the disc: 18 % 16 + 1 is track 3. In order, track
// 16 is followed by silence and not by track 1. To repeat means the track picked from the
// playlist, so 7 follows although 15 was playing.
TEST_F(CdMusic, PlayModesDecideWhatComesNext) {
  const struct {
    PlayMode mode;
    i32 random;
    std::vector<i32> tracks;  // heard one after the other from track 15 on
  } cases[] = {{PlayMode::in_order, 0, {16, 0}},
               {PlayMode::random, 18, {3, 3}},
               {PlayMode::repeat_one, 0, {7, 7}},
               {PlayMode::stop, 0, {0, 0}}};
  for (const auto& c : cases) {
    cd_set_play_mode(mixer, c.mode);
    cd_select_playlist_track(mixer, 7);
    host.random = c.random;
    EXPECT_TRUE(cd_play_track(mixer, 15));
    for (const i32 track : c.tracks) {
      host.finish_track();
      EXPECT_EQ(host.music_track(), track) << static_cast<u32>(c.mode);
    }
  }
}

TEST_F(CdMusic, TheDeviceGoesOnByItselfOnlyAtTheEndOfTheDisc) {
  for (i32 track = 1; track <= 16; ++track) {
    // The end is the device's number of the track after this one. Track 4 is number 5 on the
    // device and stops at 6. For tracks 15 and 16 it is 0, which lets the device run to the end of
    // the disc. Going on after a pause has to set the same end again.
    const i32 end = track + 1 < 16 ? track + 2 : 0;  // of the device, whose first track is data
    cd_play_track(mixer, track);
    EXPECT_EQ(host.end, end) << track;
    cd_set_paused(mixer, true);
    cd_set_paused(mixer, false);
    EXPECT_EQ(host.end, end) << track;
  }
}

TEST_F(CdMusic, TracksOfTheWantedKindAreChosenByChance) {
  battle({3, 5});
  // Written straight into the state, because cd_set_music_kind would start a change of music at
  // once.
  mixer.cd.music_kind = battle_music;
  // Counted as in the random mode, 18 draws track 3, which is battle music and may play again. The
  // others draw tracks 1, 2 and 4, which are calm, and end up at 5.
  const struct { i32 random, next; } cases[] = {{0, 5}, {1, 5}, {18, 3}, {3, 5}};
  for (const auto& c : cases) {
    cd_play_track(mixer, 3);
    host.random = c.random;
    host.finish_track();
    EXPECT_EQ(host.music_track(), c.next) << c.random;
  }
  cd_advance(mixer);
  EXPECT_EQ(host.music_track(), 5) << "what plays is of that kind already";
  // With no track of the wanted kind the music stops; it does not fall back on another kind.
  battle({});
  host.finish_track();
  EXPECT_EQ(host.music_track(), 0);
}

TEST_F(CdMusic, OtherMusicFadesOutFirst) {
  battle({9});
  cd_play_track(mixer, 2);
  host.volumes.clear();
  cd_set_music_kind(mixer, battle_music);
  host.wait(2);
  // The first step comes after two ticks and takes a ninth of the volume: 32'768 / 9 is 3'640,
  // rounded down.
  EXPECT_EQ(host.line(), 32'768 - 3'640);
  // A new volume during a fade is kept for the next track, since setting it now would make the
  // fading one louder or softer at a stroke.
  mixer_set_music_volume(mixer, 20'000, false);
  EXPECT_EQ(host.line(), 32'768 - 3'640) << "the fade goes on";
  // After 18 ticks the old track is still on; the change comes at 20.
  host.wait(16);
  EXPECT_EQ(host.music_track(), 2);
  host.wait(2);
  EXPECT_EQ(host.music_track(), 9);
  EXPECT_EQ(host.line(), 20'000) << "chosen while the music faded";
  EXPECT_TRUE(host.timers.empty());

  cd_set_music_kind(mixer, calm_music);
  // Going back to calm music takes the fade of 20 ticks and then 120 of silence, which are the
  // four seconds. The old track stays the current one until they are over.
  host.wait(20 + 119);
  EXPECT_EQ(host.music_track(), 9);
  EXPECT_EQ(host.line(), 0) << "it is quiet for four seconds";
  host.wait(1);
  EXPECT_EQ(host.music_track(), 10);
  EXPECT_EQ(host.line(), 20'000);
}

TEST_F(CdMusic, AFadeWaitsForAPausedTrack) {
  // The fade takes 20 ticks and the silence another 120, so 6 falls into the one and 60 into the
  // other.
  for (const u32 wait : {6u, 60u}) {  // in the fade, then in the silence behind it
    battle({9});
    cd_play_track(mixer, 9);
    mixer.cd.music_kind = battle_music;
    cd_set_music_kind(mixer, calm_music);
    host.wait(wait);
    cd_set_paused(mixer, true);
    // Longer than fade and silence together, so a timer that ran on during the pause would have
    // changed the track.
    host.wait(300);
    cd_set_paused(mixer, false);
    host.wait(20 + 120);
    EXPECT_EQ(host.music_track(), 10) << wait;
    EXPECT_EQ(host.line(), 32'768) << wait;
  }
}

TEST_F(CdMusic, AChangeOfMindEndsTheFade) {
  battle({9});
  for (const u32 wait : {6u, 60u}) {
    cd_set_music_kind(mixer, battle_music);
    // Battle music comes in without the silence, so 30 ticks are enough for track 9 to start.
    host.wait(30);
    cd_set_music_kind(mixer, calm_music);
    host.wait(wait);  // in the fade, then in the silence behind it
    // Wanting the old kind again keeps its track, brings back the full volume at once and leaves
    // no timer that could still end it.
    cd_set_music_kind(mixer, battle_music);
    EXPECT_EQ(host.music_track(), 9);
    EXPECT_EQ(host.line(), 32'768);
    EXPECT_TRUE(host.timers.empty());
    mixer_set_music_volume(mixer, 20'000, false);
    EXPECT_EQ(host.line(), 20'000) << "no fade holds the volume any more";
    mixer_set_music_volume(mixer, 32'768, false);
    // Stops the disc and sets the kind by hand, so the second round starts without a fade of its
    // own.
    cd_stop(mixer);
    mixer.cd.music_kind = calm_music;
  }
  mixer_set_music_volume(mixer, 0, false);
  cd_set_music_kind(mixer, battle_music);
  host.wait(2);
  EXPECT_EQ(host.music_track(), 9) << "silent music fades at once";
}

TEST_F(CdMusic, ADiscThatIsOpenedAnewKnowsNoOldFade) {
  for (const u32 wait : {6u, 60u}) {  // in the fade, then in the silence behind it
    battle({9});
    mixer.cd.music_kind = battle_music;
    cd_set_music_kind(mixer, calm_music);
    host.wait(wait);
    cd_close(mixer);
    cd_open(mixer);
    // A timer left from the old disc would change tracks or volume on the new one.
    EXPECT_TRUE(host.timers.empty()) << wait;
  }
}

TEST_F(CdMusic, TheMenuHasNoMusicOfItsKind) {
  battle({9});
  cd_play_track(mixer, 2);
  cd_set_music_kind(mixer, menu_music);
  // The fade ends in silence because no track is of the menu's kind. With nothing left to fade,
  // the next kind starts without a wait.
  host.wait(20);
  EXPECT_EQ(host.music_track(), 0);
  cd_set_music_kind(mixer, calm_music);
  EXPECT_NE(host.music_track(), 0) << "back without a fade";
}

TEST_F(CdMusic, PausesAndSelects) {
  cd_play_track(mixer, 4);
  EXPECT_TRUE(cd_set_paused(mixer, true));
  // While paused this must neither choose a track nor start the disc.
  cd_advance(mixer);
  EXPECT_TRUE(host.paused);
  // The device counts the data track too, so track 4 is its number 5.
  EXPECT_EQ(host.track, 5);
  EXPECT_TRUE(cd_set_paused(mixer, false));
  EXPECT_FALSE(host.paused);
  // A track that the disc does not have changes nothing, and the answer is the one still playing.
  EXPECT_EQ(cd_select_track(mixer, 20), 4);
  EXPECT_EQ(cd_select_track(mixer, 16), 16);
  EXPECT_EQ(host.music_track(), 16);
  cd_set_enabled(mixer, false);
  EXPECT_EQ(host.music_track(), 0);
  // Switched off, the call still reports success but nothing is heard.
  EXPECT_TRUE(cd_play_track(mixer, 3));
  EXPECT_EQ(host.music_track(), 0);
  EXPECT_EQ(cd_select_track(mixer, 32), 0);
}

TEST_F(CdMusic, AFewSongsOfOnesOwnAreForBattlesAndForQuietTimes) {
  // Below eight songs half of them are calm, rounded up: 3 give 2 and 7 give 4. From eight on the
  // usual split holds, with calm music starting at track 8, so 8 songs have one calm track.
  for (const auto& [songs, calm_songs] : {std::pair{1, 1}, {2, 1}, {3, 2}, {7, 4}, {8, 1}}) {
    DiscCache cache;
    // A number of its own for each round, so the first recall meets an unknown disc.
    mixer.cd.disc_id = 1000 + static_cast<u32>(songs);
    mixer.cd.track_count = songs;
    cd_recall_disc(cache, mixer);
    cd_recall_disc(cache, mixer);  // now it is known
    i32 calm = 0;
    for (i32 track = 1; track <= songs; ++track) calm += cd_track_type(mixer, track) == calm_music;
    EXPECT_EQ(calm, calm_songs) << songs;
  }
}

TEST_F(CdMusic, DiscsAreRemembered) {
  DiscCache cache;
  MusicGame game;
  game.cd_options = 1;
  cd_handle_disc_change(mixer, cache, game);
  EXPECT_EQ(cd_track_type(mixer, 7), battle_music);
  EXPECT_EQ(cd_track_type(mixer, 8), calm_music);
  // Differs from the type given to new discs, so it shows later whether the stored value came
  // back.
  cd_set_track_type(mixer, 8, 3);

  std::vector<u8> stored;
  // The settings are a plain vector. Loading fails unless the name is right and the length is
  // exactly the one stored.
  const AudioSettings settings{&stored,
                               [](void* user, const char* name, u8* bytes, u32* length) {
                                 const auto& stored = *static_cast<std::vector<u8>*>(user);
                                 if (std::strcmp(name, "CDLISTS") != 0 || stored.size() != *length) return false;
                                 std::copy(stored.begin(), stored.end(), bytes);
                                 return true;
                               },
                               [](void* user, const char*, const u8* bytes, u32 length) {
                                 static_cast<std::vector<u8>*>(user)->assign(bytes, bytes + length);
                               }};
  cd_save_disc_cache(cache, mixer, settings);
  // Twenty discs of 136 bytes each. The disc's number is at 32 and its track types start at 36, so
  // track 8 is at 36 + 7.
  ASSERT_EQ(stored.size(), 2720u);
  EXPECT_EQ(stored[32], 77);
  EXPECT_EQ(stored[36 + 7], 3);

  cd_load_disc_cache(cache, settings);
  EXPECT_TRUE(cd_has_disc_cache(cache, 77));
  // The number 0 marks a free place and never counts as a known disc.
  EXPECT_FALSE(cd_has_disc_cache(cache, 0));
  // Nineteen more discs fill the cache beside 77. Seeing 77 again makes it the newest, so disc 200
  // pushes out 100 and not 77.
  for (u32 disc = 100; disc < 119; ++disc) {
    mixer.cd.disc_id = disc;
    cd_handle_disc_change(mixer, cache, game);
  }
  mixer.cd.disc_id = 77;
  cd_handle_disc_change(mixer, cache, game);
  EXPECT_EQ(cd_track_type(mixer, 8), 3);
  EXPECT_TRUE(cd_has_disc_cache(cache, 100));
  mixer.cd.disc_id = 200;
  cd_handle_disc_change(mixer, cache, game);
  EXPECT_FALSE(cd_has_disc_cache(cache, 100)) << "the twenty seen last stay";

  // Earlier changes only looked up the types; in a running match a new disc also has to start
  // playing.
  game.in_match = true;
  game.application_mode = match_application_mode;
  game.play_mode = 1;
  cd_handle_disc_change(mixer, cache, game);
  EXPECT_NE(host.music_track(), 0);
}
