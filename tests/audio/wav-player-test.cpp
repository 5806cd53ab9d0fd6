/*
 * Plays small generated WAV files through the real player and software mixer and checks the mixed
 * samples. The fixture writes files into a temporary folder, the store reads them from there, and
 * the player sends them to TestOutput, which has made itself the program's output. Time passes
 * only when a test calls listen, so a voice ends after an exact number of frames. Voice limits,
 * the cache and error texts are checked through the player's return values and the output's
 * counters.
 */
#include "audio/wav-player.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <numeric>

#include "assets/store/asset-store.h"
#include "audio/routing-probe.h"
#include "audio/test-output.h"
#include "audio/wave-file.h"
#include "support/places.h"

using namespace zq;
using namespace zq::audio;
using game_audio::SdlWavPlayer;

namespace {

// Members are destroyed in reverse order: the player goes first, while the store and the output it
// plays on still exist.
struct WavPlayer : testing::Test {
  test::TemporaryFolder folder;
  test::TestOutput output;
  AssetStore store{folder.path(), 1000};
  SdlWavPlayer player{store};
  std::string error;

  // The store is already built when this runs; that works because it does not look into the folder
  // before the first sound is wanted.
  WavPlayer() { std::filesystem::create_directory(folder / "sounds"); }

  // The store looks into the folder once: add all sounds before the first is played.
  std::string add(const std::string& name, const std::vector<u8>& bytes) {
    test::write_file(folder / ("sounds/" + name), bytes);
    return "sounds/" + name;
  }
  // A sound of `frames` equal samples.
  std::string add(const std::string& name, i16 level, std::size_t frames) {
    // The file is mono at 44,100 Hz, so an unplaced sound is heard at the same level left and
    // right.
    return add(name, test::wave_file(std::vector<i16>(frames, level)));
  }
  // Moves the output on by ten frames but compares only the first, so repeated calls use up the
  // sound.
  void expect_heard(i16 left, i16 right) {
    const auto samples = output.listen(10);
    EXPECT_EQ(samples[0], left);
    EXPECT_EQ(samples[1], right);
  }
};

}  // namespace

TEST_F(WavPlayer, PlaysAtItsOwnLoudness) {
  player.set_volume(65'535, 64);
  const auto click = add("click.wav", 1000, 100);
  ASSERT_TRUE(player.play_resource(click, error)) << error;
  expect_heard(1000, 1000);
  EXPECT_TRUE(player.playing());
  player.set_volume(65'535, 32);
  expect_heard(500, 500);
  // 10 + 10 + 100 frames are more than the sound's 100. It has ended, but its voice is counted
  // until collect_finished.
  output.listen(100);
  EXPECT_FALSE(player.playing());
  EXPECT_EQ(player.effect_voices(), 1u);
  player.collect_finished();
  EXPECT_EQ(player.effect_voices(), 0u);
}

TEST_F(WavPlayer, PlacedSoundsAreHeardOnTheirSide) {
  player.set_volume(65'535, 64);
  const auto shot = add("shot.wav", 1000, 100);
  // The distance is 500, twice the 250 of full loudness, so the gain is 0.5. The direction 300/500
  // = 0.6 leaves 0.4 of that on the left: 200 against 500.
  const VoicePosition right{300, 0, 400};
  ASSERT_TRUE(player.play_placed(shot, -585, voice_spatial(true, 250, 1e9f, &right), error));
  expect_heard(200, 500);
  // Without this the first shot would still be in the mix.
  player.stop_all();
  // 2000 below the -585 of the first shot is a tenth of the loudness, as for hundredths of a
  // decibel: 1000 becomes 100.
  ASSERT_TRUE(player.play_placed(shot, -2585, {}, error));
  expect_heard(100, 100);
}

TEST_F(WavPlayer, SoundsAreReadOnceAndStreamsUsedAgain) {
  const auto click = add("Click.wav", 1000, 50);
  ASSERT_TRUE(player.play_resource(click, error));
  // With the file gone, further plays can succeed only from memory, and under a name spelt in
  // another case.
  std::filesystem::remove(folder / click);
  for (int i = 0; i < 10; ++i) {
    // 100 frames outlast the sound's 50, so its stream is free again before the next play.
    output.listen(100);
    EXPECT_TRUE(player.play_resource("sounds/CLICK.wav", error)) << error;
  }
  EXPECT_EQ(output.opened, 1);
}

TEST_F(WavPlayer, ASoundOverlapsItselfFourTimes) {
  player.set_volume(65'535, 64);
  const auto hum = add("hum.wav", 100, 10'000);
  for (int i = 1; i <= 6; ++i) {
    ASSERT_TRUE(player.play_resource(hum, error));
    // The fifth and sixth starts succeed but replace earlier ones, so the level stays at 400.
    const auto heard = static_cast<i16>(100 * std::min(i, 4));
    expect_heard(heard, heard);
  }
  EXPECT_EQ(output.opened, 4);
}

TEST_F(WavPlayer, ANinthEffectEndsTheOldest) {
  player.set_volume(65'535, 64);
  std::vector<std::string> sounds;
  // The levels are 2, 4, 8 up to 512. As powers of two, their sum tells which voice is missing:
  // 1022 less the first 2 is 1020.
  for (int i = 0; i < 9; ++i) sounds.push_back(add(std::to_string(i) + ".wav", static_cast<i16>(2 << i), 10'000));
  for (const auto& sound : sounds) ASSERT_TRUE(player.play_resource(sound, error)) << error;
  EXPECT_EQ(player.effect_voices(), 8u);
  expect_heard(1020, 1020);  // all but the first
}

TEST_F(WavPlayer, RapidFireLeavesOtherSoundsAlone) {
  player.set_volume(65'535, 64);
  const auto explosion = add("explosion.wav", 1000, 10'000), shot = add("shot.wav", 10, 10'000);
  ASSERT_TRUE(player.play_resource(explosion, error)) << error;
  for (int i = 0; i < 12; ++i) ASSERT_TRUE(player.play_resource(shot, error)) << error;
  // The limit of four for one sound acts before the limit of eight voices, so twelve shots never
  // push out the explosion: 1000 + 4 * 10 = 1040.
  EXPECT_EQ(player.effect_voices(), 5u) << "a shot is heard four times at once";
  expect_heard(1040, 1040);
}

TEST_F(WavPlayer, TheLoopHasNoSeam) {
  player.set_volume(65'535, 64);
  std::vector<i16> ramp(1000);
  std::iota(ramp.begin(), ramp.end(), i16{0});
  for (i16& sample : ramp) sample = static_cast<i16>(sample * 2);
  ASSERT_TRUE(player.start_loop_resource(add("loop.wav", test::wave_file(ramp)), error));
  // 2500 frames cross the loop point twice; frame 1000 has to be ramp[0] again, right after 1998.
  const auto heard = output.listen(2500);
  for (std::size_t i = 0; i < 2500; ++i) ASSERT_EQ(heard[2 * i], ramp[i % 1000]) << i;
}

TEST_F(WavPlayer, ANarrationWaitsItsTime) {
  player.set_volume(65'535, 64);
  const auto voice = add("voice.wav", test::wave_file(std::vector<i16>(1000, 1000), 1, 22'050));
  ASSERT_TRUE(player.play_stream(voice, 500, error));
  // 500 ms are 22,050 output frames. The voice's 1000 samples at half the output rate last 2000
  // frames, so it is half played here and over after 2000 more.
  const auto heard = output.listen(22'050 + 1000);
  EXPECT_EQ(heard[2 * 22'040], 0);
  EXPECT_NEAR(heard[2 * 22'100], 1000, 2);
  EXPECT_TRUE(player.stream_busy());
  output.listen(2000);
  EXPECT_FALSE(player.stream_busy());
  player.collect_finished();
  EXPECT_EQ(output.mixer.stream_count(), 0u);
}

TEST_F(WavPlayer, SaysWhyThereIsNoSound) {
  const std::size_t most = 8'388'608 / 2;
  // Two bytes a sample make this 8,388,606 bytes, which still plays; one sample more is refused.
  add("most.wav", 1, most - 1);
  add("fine.wav", 1, 10);
  const struct {
    std::string resource;
    const char* error;
  } cases[] = {
      {"sounds/none.wav", "asset not found: sounds/none.wav"},
      {add("text.wav", test::bytes_of_samples<char>({'t', 'e', 'x', 't'})), nullptr},
      {add("long.wav", 1, most), "the sound is too long to play: it converts to more than 8388608 bytes"},
      {add("slow.wav", test::wave_file({1, 2, 3}, 1, 500)), "unsupported WAV channels or rate"},
  };
  for (const auto& c : cases) {
    error.clear();
    EXPECT_FALSE(player.play_resource(c.resource, error)) << c.resource;
    // A null expectation accepts any text, as long as it is not empty.
    EXPECT_EQ(error, c.error ? c.error : error);
    EXPECT_NE(error, "");
    EXPECT_FALSE(player.start_loop_resource(c.resource, error));
  }
  EXPECT_TRUE(player.play_resource("sounds/most.wav", error)) << error;
  EXPECT_FALSE(player.play({}, error));
  EXPECT_EQ(error, "sound selection is not playable");
  // From here start, keep_device and open_stream all fail, and the player passes on the output's
  // own text.
  output.broken = true;
  EXPECT_FALSE(player.play_resource("sounds/fine.wav", error));
  EXPECT_EQ(error, "no device");
}

TEST_F(WavPlayer, TheCacheForgetsWhatWasPlayedLongestAgo) {
  // 1,398,101 samples of two bytes: three such sounds fill the 8,388,608 bytes of the cache to
  // within 2, so a fourth needs room.
  const std::size_t third = 8'388'608 / 2 / 3;
  for (const char* name : {"a.wav", "b.wav", "c.wav", "d.wav"}) add(name, 1, third);
  for (const char* sound : {"sounds/a.wav", "sounds/b.wav", "sounds/c.wav"}) {
    ASSERT_TRUE(player.play_resource(sound, error)) << error;
    player.stop_all();
  }
  // Playing "a" again makes "b" the one unused for longest.
  ASSERT_TRUE(player.play_resource("sounds/a.wav", error));
  ASSERT_TRUE(player.play_resource("sounds/d.wav", error));  // "b" has to go
  std::filesystem::remove_all(folder / "sounds");
  EXPECT_TRUE(player.play_resource("sounds/a.wav", error));
  EXPECT_TRUE(player.play_resource("sounds/c.wav", error));
  EXPECT_TRUE(player.play_resource("sounds/d.wav", error));
  EXPECT_FALSE(player.play_resource("sounds/b.wav", error));
}

TEST_F(WavPlayer, TellsTheProbe) {
  routing_probe::enable();
  routing_probe::begin_phase("sounds");
  const auto click = add("click.wav", 1000, 100);
  player.play_resource(click, error);
  player.start_loop_resource(click, error);
  player.play_stream(click, 0, error);
  routing_probe::end_phase();
  const auto phase = routing_probe::current();
  // Stops the test if a start is missing, since the loop below indexes three entries.
  ASSERT_EQ(phase.starts.size(), 3u);
  const char* routes[] = {"wav-effect", "wav-loop", "wav-stream"};
  for (std::size_t i = 0; i < 3; ++i) {
    EXPECT_EQ(phase.starts[i].route, routes[i]);
    EXPECT_EQ(phase.starts[i].resource, click);
    EXPECT_EQ(phase.starts[i].decoded_frames, 100u);
  }
}
