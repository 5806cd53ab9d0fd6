/*
 * Runs the software mixer by hand: the tests put samples into streams, ask for a block and compare
 * it to the sample. No device or thread takes part, so refills happen inside the call that mixes.
 * The streams cover sums, pauses, gains, formats, refills and a stream closed in the middle of a
 * block. One test sets the mixer's cost against plain multiplications, and the last checks the
 * conversion of whole sounds, which works without a mixer.
 */
#include "audio/output/software-mixer.h"

#include <gmock/gmock.h>

#include <ctime>
#include <limits>

#include "audio/output/sample-conversion.h"
#include "support/sanitizers.h"

namespace zq::audio {
namespace {

using testing::Each;
using testing::ElementsAre;

constexpr StreamFormat mono{SampleFormat::signed16, 1, 44'100}, stereo{SampleFormat::signed16, 2, 44'100};

class Mixer : public testing::Test {
 protected:
  SoftwareMixer mixer{MixerLock{}};
  std::string error;

  // Streams begin paused, so this resumes them. A refused format gives null and leaves its reason
  // in the error.
  std::unique_ptr<OutputStream> open(const StreamFormat& format, RefillFunction refill = nullptr,
                                     void* context = nullptr) {
    auto stream = mixer.open_stream(format, refill, context, error);
    if (stream) stream->resume();
    return stream;
  }
  template <class T>
  static void put(OutputStream& stream, const std::vector<T>& samples) {
    // The size is given in bytes, not in samples.
    EXPECT_TRUE(stream.put(samples.data(), static_cast<i32>(samples.size() * sizeof(T))));
  }
  std::vector<i16> mix(u32 frames) {
    std::vector<i16> block(frames * 2);
    mixer.mix(block.data(), frames);
    return block;
  }
};

TEST_F(Mixer, AddsStreamsUpAndKeepsThemWithinRange) {
  EXPECT_THAT(mix(2), ElementsAre(0, 0, 0, 0));
  const auto first = open(stereo), second = open(mono);
  put<i16>(*first, {1, -2, 30'000, -30'000});
  put<i16>(*second, {100, 10'000});
  // The mono stream goes to both sides: 1 + 100 and -2 + 100. Then 30,000 + 10,000 is held at
  // 32,767, while -30,000 + 10,000 fits. The third frame has no input and is silent.
  EXPECT_THAT(mix(3), ElementsAre(101, 98, 32'767, -20'000, 0, 0));
}

TEST_F(Mixer, IsSilentWhilePaused) {
  const auto stream = mixer.open_stream(mono, nullptr, nullptr, error);
  // A paused stream takes samples but does not use them up, so each resume goes on with the next
  // one.
  put<i16>(*stream, {1, 2, 3});
  EXPECT_THAT(mix(1), Each(0));
  stream->resume();
  EXPECT_THAT(mix(1), ElementsAre(1, 1));
  stream->pause();
  EXPECT_THAT(mix(1), Each(0));
  stream->resume();
  EXPECT_THAT(mix(1), ElementsAre(2, 2));
}

TEST_F(Mixer, AppliesGains) {
  // Gain and side gain are multiplied, and their product is held at 16. With 20 and 1 that gives
  // 16,000; with 20 and 0.5 the product is 10 and stays, where limiting the gain alone would give
  // 8,000. A negative gain or one that is no number is silence.
  const struct {
    float gain, left, right;
    i16 expected_left, expected_right;
  } cases[] = {{1, 1, 0, 1'000, 0},       {0.5f, 1, 0.5f, 500, 250},
               {2, 0.25f, 3, 500, 6'000}, {20, 1, 0.5f, 16'000, 10'000},
               {-1, 1, 1, 0, 0},          {std::numeric_limits<float>::quiet_NaN(), 1, 1, 0, 0}};
  for (const auto& c : cases) {
    const auto stream = open(mono);
    stream->set_gain(c.gain);
    stream->set_side_gains(c.left, c.right);
    put<i16>(*stream, {1'000});
    EXPECT_THAT(mix(1), ElementsAre(c.expected_left, c.expected_right)) << c.gain;
  }
}

TEST_F(Mixer, ReadsAllFormats) {
  // The stream closes when the call returns, so the next format is heard alone.
  const auto first_frame = [&](const StreamFormat& format, const auto& samples) {
    const auto stream = open(format);
    put(*stream, samples);
    return mix(1);
  };
  using enum SampleFormat;
  // Unsigned bytes have their middle at 128, so 129 is one step up, or 256. Of 32-bit samples the
  // upper half counts. A float of 0.5 is 16,384, and -2 is held at the lowest level.
  EXPECT_THAT(first_frame({unsigned8, 1, 44'100}, std::vector<u8>{129}), Each(256));
  EXPECT_THAT(first_frame({signed32, 2, 44'100}, std::vector<i32>{5 << 16, -(7 << 16)}), ElementsAre(5, -7));
  EXPECT_THAT(first_frame({float32, 2, 44'100}, std::vector<float>{0.5f, -2}), ElementsAre(16'384, -32'768));
  EXPECT_THAT(first_frame({signed16, 3, 44'100}, std::vector<i16>{1, 2, 3}), ElementsAre(1, 2)) << "two channels only";
}

TEST_F(Mixer, RefusesWhatItCannotPlay) {
  EXPECT_FALSE(open({SampleFormat::signed16, 9, 44'100}));
  EXPECT_EQ(error, "unsupported channel count 9");
  EXPECT_FALSE(open({SampleFormat::signed16, 1, 999}));
  EXPECT_EQ(error, "unsupported sample rate 999");
  // Refused streams leave nothing behind in the mixer.
  EXPECT_EQ(mixer.stream_count(), 0);
  EXPECT_FALSE(open(mono)->put(nullptr, -1));
}

// What a refill puts and what it was asked for. Only the first request is kept, since later ones
// in a block can be for less.
struct Source {
  int calls = 0;
  i32 asked = 0;
  std::size_t frames;  // that each call puts
};

TEST_F(Mixer, AsksForMoreAtMostFourTimesABlock) {
  const RefillFunction refill = [](void* context, OutputStream* stream, i32 bytes) {
    Source& source = *static_cast<Source*>(context);
    if (!source.calls++) source.asked = bytes;
    put<i16>(*stream, std::vector<i16>(source.frames, 9));
  };
  Source enough{.frames = 100}, little{.frames = 10}, nothing{.frames = 0}, other_rate{.frames = 100};
  // A block of 100 mono frames needs 200 bytes. The first source gives them in one call. The
  // second gives 10 frames a call and is left after four, with 40 frames. The third puts nothing,
  // which ends the asking at once.
  const auto a = open(mono, refill, &enough), b = open(mono, refill, &little), c = open(mono, refill, &nothing);
  const auto d = open({SampleFormat::signed16, 2, 22'050}, refill, &other_rate);
  mix(100);
  EXPECT_EQ(std::tie(enough.calls, enough.asked), std::tuple(1, 200));
  EXPECT_EQ(little.calls, 4);
  EXPECT_EQ(nothing.calls, 1);
  // 100 frames at half the rate need 50, and 12 more fill the resampler; a stereo frame has 4
  // bytes.
  EXPECT_EQ(other_rate.asked, (50 + 12) * 4) << "the resampler holds some back";
}

TEST_F(Mixer, LeavesOutAStreamThatAnotherOneCloses) {
  std::unique_ptr<OutputStream> victim;
  // This stream is opened first, and its refill destroys the other one while the block is being
  // mixed. The mixer must not touch the victim after that, and none of its samples may be heard.
  const auto killer = open(
      mono, [](void* context, OutputStream*, i32) { static_cast<std::unique_ptr<OutputStream>*>(context)->reset(); },
      &victim);
  victim = open(mono);
  put<i16>(*victim, {5, 5});
  EXPECT_THAT(mix(2), Each(0));
  EXPECT_EQ(mixer.stream_count(), 1);
}

TEST_F(Mixer, TellsWhatIsLeftToHear) {
  const auto stream = open({SampleFormat::signed16, 1, 22'050});
  put<i16>(*stream, std::vector<i16>(100, 1'000));
  // Queued bytes are input not yet converted; available bytes are converted and wait to be mixed.
  // Mixing takes the whole input in, but the resampler keeps its last frames until the flush.
  EXPECT_EQ(stream->queued_bytes(), 200);
  EXPECT_EQ(stream->available_bytes(), 0);
  mix(100);
  EXPECT_EQ(stream->queued_bytes(), 0);
  const i32 held = stream->available_bytes();
  stream->flush();
  EXPECT_GT(stream->available_bytes(), held) << "what the resampler owes";
  const std::vector<i16> rest = mix(200);
  EXPECT_EQ(stream->available_bytes(), 0);
  // 100 input frames make 200. Half were mixed before, so frames 0 to 99 of the rest still sound
  // and frame 99, at index 198, is the last.
  EXPECT_THAT(std::vector(rest.begin() + 200, rest.end()), Each(0)) << "200 frames in all";
  EXPECT_NE(rest[198], 0);

  put<i16>(*stream, {1});
  stream->clear();
  EXPECT_EQ(stream->queued_bytes(), 0);
}

// Effects and music reach the mixer at its own rate. The time is that of this thread alone, at its best, and beside it
// stands what as many multiplications in a row take on this machine.
TEST_F(Mixer, AVoiceCostsLessThanFourMultiplicationsASample) {
#ifndef __OPTIMIZE__
  GTEST_SKIP() << "only an optimised build is timed";
#endif
  if (zq::test::with_sanitizers()) GTEST_SKIP() << "sanitizers take their time";
  constexpr u32 block = 1'024, blocks = 43;  // a second
  // At this level 64 voices add up to 16,384, which stays within range, so the sum below shows
  // that each voice was mixed.
  const std::vector<i16> sound(block * blocks * 2, 256);
  std::vector<std::unique_ptr<OutputStream>> voices;
  for (int i = 0; i < 64; ++i) voices.push_back(open(stereo));
  const auto thread_seconds = [] {
    timespec now{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_nsec) * 1e-9;
  };
  double mixing = 1000, multiplying = 1000;
  // The best time of up to 20 rounds counts, so a disturbed round does no harm, and the loop ends
  // as soon as the limit is met. Each round puts in as much as it mixes.
  for (int round = 0; round == 0 || (round < 20 && mixing >= 4 * multiplying); ++round) {
    for (const auto& voice : voices) put(*voice, sound);
    const double begin = thread_seconds();
    for (u32 i = 0; i < blocks; ++i) ASSERT_EQ(mix(block).back(), 64 * 256);
    const double mixed = thread_seconds();
    u32 product = 1;
    // Each product needs the one before it, so the processor cannot work on several at once. There
    // is one for each sample of each voice, 5,636,096 in all.
    for (std::size_t i = 0; i < sound.size() * voices.size(); ++i) product = product * 1'664'525 + 1'013'904'223;
    volatile u32 kept [[maybe_unused]] = product;  // or the compiler would leave it out
    mixing = std::min(mixing, mixed - begin);
    multiplying = std::min(multiplying, thread_seconds() - mixed);
  }
  EXPECT_LT(mixing, 4 * multiplying);
}

TEST(SampleConversion, ConvertsWholeSoundsAtHalfTheirLoudness) {
  std::vector<i16> out;
  const i16 samples[] = {32'767, -32'768, 3, -3};
  const std::span bytes{reinterpret_cast<const u8*>(samples), sizeof samples};
  EXPECT_EQ(convert_for_mixer(stereo, bytes, out), 2);
  // Halves are rounded up: 16,383.5 to 16,384, 1.5 to 2 and -1.5 to -1.
  EXPECT_THAT(out, ElementsAre(16'384, -16'384, 2, -1));
  const StreamFormat slow{SampleFormat::signed16, 1, 22'050};
  // 500 frames become 1,000 of 2 bytes; the size given has room for one frame more. The call below
  // gets an odd byte, which is left out. What it returns is the number of channels, and 0 means
  // refused.
  EXPECT_EQ(converted_bytes(slow, 1'000), 2'002);
  EXPECT_EQ(convert_for_mixer(slow, std::vector<u8>(1'001), out), 1);
  EXPECT_EQ(out.size(), 1'000);
  for (const StreamFormat& refused : {StreamFormat{SampleFormat::signed16, 0, 44'100},
                                      {SampleFormat::signed16, 9, 44'100},
                                      {SampleFormat::signed16, 1, 768'001}}) {
    EXPECT_EQ(converted_bytes(refused, 1'000), 0);
    EXPECT_EQ(convert_for_mixer(refused, bytes, out), 0);
  }
}

}  // namespace
}  // namespace zq::audio
