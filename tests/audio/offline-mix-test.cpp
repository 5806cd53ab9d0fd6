// The mix of a film: clips, gains and voices, to the sample.
#include <gmock/gmock.h>

#include <cmath>

#include "audio/offline/mix.h"

namespace zq::audio::offline_mix {
namespace {

using testing::ElementsAre;

// Builds a sound file by patching a ready header: the size at 4 is 36 more than the data, since 44
// header bytes less the first 8 come before it. The numbers are written lowest byte first. The
// other header fields stay as they were, so decoding has to go by rate, channels and bits.
std::vector<u8> wave(u32 rate, u8 bits, u8 channels, const std::vector<u8>& data) {
  const WaveHeader header = wave_header(0);
  std::vector<u8> file{header.begin(), header.end()};
  const auto put = [&](std::size_t at, u64 value) {
    for (std::size_t i = 0; i < 4; ++i) file[at + i] = static_cast<u8>(value >> (8 * i));
  };
  put(4, 36 + data.size()), put(24, rate), put(40, data.size());
  file[22] = channels;
  file[34] = bits;
  file.insert(file.end(), data.begin(), data.end());
  return file;
}

// A file's name is the level of its 100 samples, in 256ths.
bool load_steady(void*, const char* name, std::vector<u8>& bytes) {
  // Reading stops at the first character that is no digit: "1-17" is level 1, and a name that
  // begins with a letter is 0, which counts as a missing file.
  const int level = std::atoi(name);
  bytes = wave(48'000, 8, 1, std::vector<u8>(100, static_cast<u8>(128 + level)));
  return level != 0;
}

// Rendering moves the mix on, so a call whose result is dropped skips that many frames.
std::vector<int> left_of(OfflineMix& mix, std::size_t frames) {
  std::vector<i16> samples(frames * 2);
  mix.render(samples);
  std::vector<int> left;
  for (std::size_t i = 0; i < frames; ++i) left.push_back(samples[i * 2] / 256);
  return left;
}

TEST(OfflineMix, ClipsBecomeMonoAtItsRate) {
  // An empty error means that decoding succeeds. In the first case one sample at 22,050 Hz becomes
  // three, as 48,000 / 22,050 is 2.18 and is rounded up; they run in a straight line towards 0 and
  // are rounded down: 0.540625 of -32768 is -17715.2, so -17716. In the second, 32767 and -32768
  // average to -0.5, which becomes -1, and the odd fifth byte is left out.
  const struct {
    std::vector<u8> file;
    std::vector<i16> samples;
    const char* error = "";
  } cases[] = {
      {wave(22'050, 8, 1, {0}), {-32768, -17716, -2663}},
      {wave(48'000, 16, 2, {0xFF, 0x7F, 0x00, 0x80, 9}), {-1}},
      {wave(96'000, 8, 1, {129, 130, 131}), {256, 768}},
      {wave(3'999, 8, 1, {0}), {}, "the sound file's sample rate is outside 4000 to 96000 Hz"},
      {wave(8'000, 24, 1, {0, 0, 0}), {}, "the sound file's samples are neither 8 nor 16 bits"},
      {wave(8'000, 8, 3, {0, 0, 0}), {}, "the sound file is neither mono nor stereo"},
      {wave(8'000, 16, 2, {0, 0}), {}, "the sound file holds no whole sample frame"},
      {wave(4'000, 8, 1, std::vector<u8>(1'400'000)), {}, "the sound file is longer than the offline mix plays"},
  };
  for (const auto& c : cases) {
    // Both start filled, to show that a failure empties the samples and a success empties the
    // error.
    Clip clip{{7}};
    std::string error = "old";
    EXPECT_EQ(decode_clip(c.file, clip, error), !*c.error) << c.error;
    EXPECT_EQ(error, c.error);
    EXPECT_EQ(clip.samples, c.samples) << c.error;
  }
}

TEST(OfflineMix, LevelsAreHundredthsOfADecibel) {
  // Levels above 0 stay at full gain, and results are cut off, not rounded: 32768 / 10 gives 3276.
  // The lowest integer must come out as silence without overflowing.
  EXPECT_EQ(centibel_gain(500), 32768);
  EXPECT_EQ(centibel_gain(-600), 16422);
  EXPECT_EQ(centibel_gain(-2000), 3276);
  EXPECT_EQ(centibel_gain(INT32_MIN), 0);
  for (i32 level = 0; level > -9000; level -= 7)
    ASSERT_NEAR(centibel_gain(level), 32768 * std::pow(10.0, level / 2000.0), 1) << level;
  const VoicePosition to_the_right{400, 0, 0};
  const VoiceGains gains = voice_gains(0, voice_spatial(true, 500, 5000, &to_the_right));
  EXPECT_GT(gains.right, gains.left);
}

TEST(OfflineMix, ASoundBeginsOnItsSampleOrAtOnce) {
  OfflineMix mix{{nullptr, load_steady}, full_gain};
  mix.start({"1", 0, {}, 2});
  EXPECT_THAT(left_of(mix, 4), ElementsAre(0, 0, 1, 1));
  // Its start, sample 0, has passed, so it begins at once on sample 4 and is added to the first: 1
  // + 2. The first sounds on samples 2 to 101 and this one on 4 to 103, which is why the four
  // samples from 101 on read 3, 2, 2, 0.
  mix.start({"2", 0, {}, 0});
  EXPECT_THAT(left_of(mix, 1), ElementsAre(3));
  left_of(mix, 96);
  EXPECT_THAT(left_of(mix, 4), ElementsAre(3, 2, 2, 0));
  EXPECT_EQ(mix.voices_playing(), 0u);
  // Together they reach 201 * 256, far above 32767, so the sum is held at the limit. The buffer
  // has room for one and a half frames: the half frame is set to 0 and the position moves by one
  // only.
  mix.start({"100", 0, {}, 0});
  mix.start({"101", 0, {}, 0});
  i16 odd[3] = {1, 1, 1};
  mix.render(odd);
  EXPECT_THAT(odd, ElementsAre(32767, 32767, 0));
  EXPECT_EQ(mix.position(), 106u);
}

TEST(OfflineMix, EightVoicesSoundAndFourOfOneClip) {
  OfflineMix many{{nullptr, load_steady}, full_gain};
  // The levels 1 to 9 add up to 45. With eight voices at most, the one at level 1 gives way to the
  // ninth.
  for (int level = 1; level <= 9; ++level) many.start({std::to_string(level), 0, {}, 0});
  EXPECT_THAT(left_of(many, 1), ElementsAre(45 - 1));

  OfflineMix same{{nullptr, load_steady}, full_gain / 2};
  for (u64 at = 0; at < 5; ++at) same.start({"2", 0, {}, at});
  EXPECT_THAT(left_of(same, 6), ElementsAre(1, 2, 3, 4, 4, 4));
  // This leads to sample 100. The voices begun at 1, 2, 3 and 4 end one after another from there,
  // hence 4, 3, 2, 1, 0. Had the fifth start been refused, the first value would be 3.
  left_of(same, 94);
  EXPECT_THAT(left_of(same, 5), ElementsAre(4, 3, 2, 1, 0)) << "the fifth start took the place of the first";
}

TEST(OfflineMix, AMissingFileIsToldOnceAndAFullCacheKeepsWhatSounds) {
  OfflineMix mix{{nullptr, load_steady}, full_gain};
  mix.start({"Sounds\\Boom.WAV", 0, {}, 0});
  mix.start({"sounds/boom.wav", 0, {}, 0});
  // Each name is a new file at level 1, so the cache overflows while eight voices sound. Throwing
  // out a clip in use would spoil the sum of 8. The two names before differ only in case and
  // slashes and count as one missing file.
  for (int i = 0; i < 1100; ++i) mix.start({"1-" + std::to_string(i), 0, {}, 0});
  EXPECT_THAT(left_of(mix, 1), ElementsAre(8));
  EXPECT_THAT(mix.errors(), ElementsAre("Sounds/Boom.WAV: no such sound file"));
}

}  // namespace
}  // namespace zq::audio::offline_mix
