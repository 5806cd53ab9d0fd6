/*
 * Measures the two sample rate converters, one for floats and one for 16-bit samples with wider
 * results. Both are used in the same order: configure, process as often as there is input, then
 * finish, which gives the frames still held back. The tests check how close a rising tone comes to
 * its exact form, that block sizes change nothing, and that the number of frames is exact. They
 * also check the ends of the stream and refused settings.
 */
#include "audio/output/resampler.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

namespace zq::audio {
namespace {

// A tone that rises from silence's edge to `top` Hz within a second, at a moment in seconds.
double sweep(double moment, double top) { return 0.5 * std::sin(std::numbers::pi * top * moment * moment); }

TEST(Resampler, KeepsASweepClean) {
  const u32 rates[][2] = {{22'050, 44'100}, {48'000, 44'100}, {11'025, 44'100},
                          {96'000, 44'100}, {44'101, 44'100}, {44'100, 48'000}};
  for (const auto& [from, to] : rates) {
    const double top = 0.32 * std::min(from, to);  // above it the filter begins to close
    std::vector<float> input, output;
    for (u32 i = 0; i < from; ++i) input.push_back(static_cast<float>(sweep(static_cast<double>(i) / from, top)));
    Resampler resampler;
    ASSERT_TRUE(resampler.configure(from, to, 1));
    resampler.process(input, output);
    resampler.finish(output);
    ASSERT_EQ(output.size(), to);
    // Energies of the exact tone and of the output, and how far the two agree. From these the
    // output splits into a scaled tone and the rest. An output at exactly half the level would
    // leave no rest in the first check below, but a quarter of the energy, -6 decibels, in the
    // second, which counts a wrong level as error.
    double signal = 0, heard = 0, alike = 0;
    // The first and last 100 frames are left out of the measurement.
    for (u32 i = 100; i < to - 100; ++i) {
      const double expected = sweep(static_cast<double>(i) / to, top), sample = output[i];
      signal += expected * expected;
      heard += sample * sample;
      alike += expected * sample;
    }
    const auto decibels = [&](double energy) { return 10 * std::log10(energy / signal); };
    // What is not the sweep, at whichever level it came out: images, ripple and noise.
    EXPECT_LT(decibels(heard - alike * alike / signal), -90) << from << " to " << to;
    // Where the rate is doubled, the filter's level is 0.0002 decibels low. Counted as error, that leaves 89.0.
    EXPECT_LT(decibels(heard - 2 * alike + signal), to == 2 * from ? -88.9 : -90) << from << " to " << to;
  }
}

// Sends stereo input through a converter in blocks and returns everything it gives. The block
// counts samples, not frames, so 6 means three frames; the last block may be shorter.
template <class Converter, class In, class Out>
std::vector<Out> convert(u32 from, u32 to, const std::vector<In>& input, std::size_t block) {
  Converter converter;
  EXPECT_TRUE(converter.configure(from, to, 2));
  std::vector<Out> output;
  for (std::size_t i = 0; i < input.size(); i += block)
    converter.process(std::span(input).subspan(i, std::min(block, input.size() - i)), output);
  converter.finish(output);
  return output;
}

TEST(Resampler, GivesTheSameForEverySplitOfTheStream) {
  // The fixed seed gives the same noise in each run, so a failure can be repeated.
  std::mt19937 random{1};
  const u32 rates[][2] = {{22'050, 44'100}, {48'000, 44'100}, {768'000, 44'100}, {1'000, 44'101}};
  for (const auto& [from, to] : rates)
    for (const std::size_t frames : {1, 7, 1'000}) {
      std::vector<i16> input;
      for (std::size_t i = 0; i < frames * 2; ++i) input.push_back(static_cast<i16>(random()));
      const std::vector<float> floats(input.begin(), input.end());
      const auto whole = convert<PcmResampler, i16, i32>(from, to, input, input.size());
      // The number of frames is rounded up. Seven frames from 48,000 to 44,100 Hz make 6.4, so 7
      // come out, which is 14 samples. Even one frame at 768,000 Hz still gives one.
      EXPECT_EQ(whole.size(), (frames * to + from - 1) / from * 2) << from << " " << frames;
      EXPECT_TRUE(whole == (convert<PcmResampler, i16, i32>(from, to, input, 6))) << from << " " << frames;
      const auto music = convert<Resampler, float, float>(from, to, floats, input.size());
      EXPECT_EQ(music.size(), whole.size());
      EXPECT_TRUE(music == (convert<Resampler, float, float>(from, to, floats, 6))) << from << " " << frames;
    }
}

TEST(Resampler, HoldsAConstantToTheEnds) {
  const auto music = convert<Resampler, float, float>(48'000, 44'100, std::vector<float>(400, 0.25f), 400);
  EXPECT_THAT(music, testing::Each(testing::FloatNear(0.25f, 1e-6f)));
  const auto effect = convert<PcmResampler, i16, i32>(22'050, 44'100, std::vector<i16>(400, 32'767), 400);
  // For the 16-bit converter 12 frames at each end are not compared. In between, full scale must
  // stay exact; the results are wider than 16 bits, so an overshoot would show.
  EXPECT_THAT(std::vector(effect.begin() + 24, effect.end() - 24), testing::Each(32'767));
}

TEST(PcmResampler, KeepsTheInputBetweenItsNewFrames) {
  std::vector<i16> input;
  // The squares soon pass the 16-bit range and wrap, which gives the converter sharp jumps to
  // keep.
  for (int i = 0; i < 200; ++i) input.push_back(static_cast<i16>(i * i * 7));
  PcmResampler resampler;
  std::vector<i32> output;
  ASSERT_TRUE(resampler.configure(22'050, 44'100, 1));
  resampler.process(input, output);
  const std::size_t before = output.size();
  // 200 frames at twice the rate make 400. What has not come out yet is owed, and finishing must
  // pay exactly that.
  EXPECT_EQ(resampler.owed_frames(), 400 - before);
  resampler.finish(output);
  EXPECT_EQ(resampler.owed_frames(), 0);
  ASSERT_EQ(output.size(), 400);
  for (std::size_t i = 0; i < input.size(); ++i) EXPECT_EQ(output[i * 2], input[i]) << i;
}

TEST(PcmResampler, RefusesRatesAndChannelsOutOfBounds) {
  PcmResampler resampler;
  std::vector<i32> output;
  // Each case is just out of bounds: rates run from 1,000 to 768,000 and channels from 1 to 8.
  // After a refusal the converter takes input but gives nothing.
  for (const auto& [from, to, channels] :
       {std::tuple{999u, 44'100u, 1u}, {44'100u, 768'001u, 1u}, {44'100u, 44'100u, 9u}, {44'100u, 44'100u, 0u}}) {
    EXPECT_FALSE(resampler.configure(from, to, channels));
    resampler.process(std::vector<i16>(100), output);
    resampler.finish(output);
    EXPECT_TRUE(output.empty());
  }
  ASSERT_TRUE(resampler.configure(44'100, 44'100, 2));
  resampler.process(std::vector<i16>{1, -2, 3}, output);
  resampler.finish(output);
  EXPECT_THAT(output, testing::ElementsAre(1, -2)) << "half a frame is left out";
}

}  // namespace
}  // namespace zq::audio
