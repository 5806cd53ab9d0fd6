/*
 * Checks the sound outputs from the stream to the device. The SDL and wave-out outputs play
 * through SDL's disk driver, and the tests read its file back and compare it with what they put
 * in. The buffering is tested alone on a device of hooks, where the test decides when a buffer has
 * been played. Hints and the chosen output belong to the whole process, so a test sets its hints
 * before it starts an output.
 */
#include <SDL3/SDL.h>
#include <gmock/gmock.h>

#include <cmath>
#include <cstring>

#include "audio/output/buffered-output.h"
#include "audio/output/output-choice.h"
#include "audio/output/sdl-output.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::audio {
namespace {

constexpr StreamFormat stereo{SampleFormat::signed16, 2, 44'100};

// SDL writes what it would play into a file.
class SdlToDisk : public testing::Test {
 protected:
  test::TemporaryFolder folder;
  std::string error;
  void SetUp() override {
    // The override priority wins over environment variables, so the tests do not depend on the
    // machine's settings.
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_OUTPUT_FILE, (folder / "sound").string().c_str(), SDL_HINT_OVERRIDE);
    SDL_SetHintWithPriority(SDL_HINT_AUDIO_DISK_TIMESCALE, "0.1", SDL_HINT_OVERRIDE);
  }
  void TearDown() override {
    SDL_ResetHint(SDL_HINT_AUDIO_DRIVER);
    SDL_Quit();
  }
  // Reads the file anew at each call. It may be read while the device still writes, so an
  // incomplete sample at its end is left out.
  std::vector<float> played() const {
    const std::vector<u8> file = test::read_file(folder / "sound");
    std::vector<float> samples(file.size() / 4);
    if (!samples.empty()) std::memcpy(samples.data(), file.data(), samples.size() * 4);
    return samples;
  }
};

TEST_F(SdlToDisk, PlaysWhatIsPutIntoItsStreams) {
  const auto output = sdl_sound_output_create();
  ASSERT_TRUE(output->start(error)) << error;
  EXPECT_EQ(output->driver_name(), "disk");
  const auto stream = output->open_stream(stereo, nullptr, nullptr, error);
  ASSERT_TRUE(stream) << error;
  std::vector<i16> samples;
  // The wave lies between 1,000 and 21,000 and so is never 0. The first sample that is not 0
  // therefore marks where the sound begins after the device's silence.
  for (int i = 0; i < 20'000; ++i) samples.push_back(static_cast<i16>(10'000 * std::sin(i * 0.03) + 11'000));
  stream->put(samples.data(), static_cast<i32>(samples.size() * 2));
  // All samples are put and flushed before the stream is resumed, so the device finds the whole
  // sound without a gap.
  stream->flush();
  stream->resume();
  std::vector<float> played;
  auto begin = played.begin();
  // Waits up to a minute. The iterator is found again in each round because the new vector
  // replaces the one it pointed into.
  for (int waits = 0; waits < 12'000 && played.end() - begin < 20'000; ++waits) {
    SDL_Delay(5);
    played = this->played();
    begin = std::find_if(played.begin(), played.end(), [](float sample) { return sample != 0; });
  }
  ASSERT_GE(played.end() - begin, 20'000);
  output->stop();
  EXPECT_TRUE(output->started()) << "the device goes on while a stream is open";
  for (int i = 0; i < 20'000; ++i) ASSERT_NEAR(begin[i] * 32'768, samples[i], 1) << i;
}

TEST_F(SdlToDisk, CountsItsStarts) {
  const auto output = sdl_sound_output_create();
  // Two starts need two stops before the device is given back.
  ASSERT_TRUE(output->start(error) && output->start(error)) << error;
  output->stop();
  EXPECT_TRUE(output->started());
  output->stop();
  EXPECT_FALSE(output->started());
  EXPECT_TRUE(output->open_stream(stereo, nullptr, nullptr, error)) << "opens the device by itself";
}

TEST_F(SdlToDisk, SaysWhyThereIsNoSoundAndLooksAgainOnlyWhenStarted) {
  SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "no such driver", SDL_HINT_OVERRIDE);
  const auto output = sdl_sound_output_create();
  EXPECT_FALSE(output->start(error));
  EXPECT_NE(error, "");
  EXPECT_FALSE(output->started());
  EXPECT_FALSE(output->open_stream(stereo, nullptr, nullptr, error));

  SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
  // It starts empty, so the comparison shows that opening a stream reports the remembered error.
  // The driver would work by now, but only a start tries it.
  std::string again;
  EXPECT_FALSE(output->open_stream(stereo, nullptr, nullptr, again));
  EXPECT_EQ(again, error);
  EXPECT_TRUE(output->start(error) && output->open_stream(stereo, nullptr, nullptr, error)) << error;
}

using WaveOutToDisk = SdlToDisk;

TEST_F(WaveOutToDisk, PlaysEveryFrameOnceAndInOrderAlsoAfterAStop) {
  const auto output = wave_out_sound_output_create();
  ASSERT_TRUE(output);
  const auto stream = output->open_stream(stereo, nullptr, nullptr, error);
  stream->resume();
  std::vector<i16> samples;  // five times round the ring of buffers, and never 0
  // The left side counts up from 1 to 20,500 and the right side mirrors it below 0: the fourth
  // frame is 4, -4. No two frames are alike, so a lost, doubled or swapped one shows.
  for (int i = 0; i < 41'000; ++i) samples.push_back(static_cast<i16>(i % 2 ? -1 - i / 2 : 1 + i / 2));
  // The second round uses the same stream, to show that a stop leaves it fit for another start.
  for (int start = 0; start < 2; ++start) {
    stream->put(samples.data(), static_cast<i32>(samples.size() * 2));
    ASSERT_TRUE(output->start(error)) << error;
    EXPECT_EQ(output->driver_name(), "waveout");
    // This device is ten times as fast as a real one: on a busy machine there are pauses between the buffers.
    std::vector<i16> heard;
    for (int waits = 0; waits < 6'000 && heard.size() < samples.size(); ++waits) {
      SDL_Delay(5);
      heard.clear();
      // Zeros can only be the silence between buffers, so they are skipped and the rest must match
      // without a gap.
      for (const float sample : played()) {
        if (sample != 0) heard.push_back(static_cast<i16>(std::lround(sample * 32'768)));
      }
    }
    output->stop();
    EXPECT_TRUE(heard == samples) << "start " << start << ": " << heard.size() << " samples";
    EXPECT_EQ(output->driver_name(), "");
    EXPECT_FALSE(SDL_WasInit(SDL_INIT_AUDIO)) << "the device is given back";
  }
}

TEST_F(WaveOutToDisk, SaysThatThereIsNoDeviceAndTriesAgain) {
  SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "no such driver", SDL_HINT_OVERRIDE);
  const auto output = wave_out_sound_output_create();
  EXPECT_FALSE(output->start(error));
  // The reason that follows the colon depends on SDL, so only the beginning is compared.
  EXPECT_THAT(error, testing::StartsWith("there is no wave-out device: "));
  EXPECT_EQ(output->last_error(), error);
  EXPECT_FALSE(output->started());
  SDL_SetHintWithPriority(SDL_HINT_AUDIO_DRIVER, "disk", SDL_HINT_OVERRIDE);
  EXPECT_TRUE(output->start(error)) << error;  // and it is destroyed while it plays
}

// A device that keeps all buffers until it is told that they were played.
struct Device {
  // One flag for each buffer. Queueing sets it; a test clears it to say that the buffer was
  // played.
  std::vector<bool> queued;
  std::vector<i16> played;
  bool refuses = false, has_thread = true;
  int pumps = 0;

  // The hooks are plain functions without captures, so they get their device back from the pointer
  // they are handed.
  static Device& of(void* device) { return *static_cast<Device*>(device); }
  platform::sound_device::Hooks hooks() {
    platform::sound_device::Hooks hooks;
    // The hooks keep this address, so the device has to outlive its output and must not be moved.
    // The tests declare it first.
    hooks.device = this;
    hooks.open = [](void* device, u32, u32, u32 buffers, std::string&) {
      of(device).queued.assign(buffers, false);
      return true;
    };
    hooks.buffer_free = [](void* device, u32 buffer) { return !of(device).queued[buffer]; };
    hooks.queue_buffer = [](void* device, u32 buffer, const i16* samples, u32 frames) {
      if (of(device).refuses) return false;
      of(device).queued[buffer] = true;
      of(device).played.insert(of(device).played.end(), samples, samples + frames * 2);
      return true;
    };
    // No thread is started even when success is reported. Buffers are refilled only when the test
    // calls pump, which makes each step repeatable.
    hooks.start_pump = [](void* device, platform::sound_device::Hooks::Pump, void*) { return of(device).has_thread; };
    // An empty list tells a closed device from an open one whose buffers are free.
    hooks.close = [](void* device) { of(device).queued.clear(); };
    hooks.name = "test";
    return hooks;
  }
};

TEST(BufferedOutput, RefillsTheBuffersInTurn) {
  Device device;
  BufferedOutput output{device.hooks()};
  std::string error;
  const auto stream = output.open_stream(stereo, nullptr, nullptr, error);
  // Six blocks of 1,024 stereo frames. The start queues the first four, one in each buffer.
  std::vector<i16> samples(6 * 2'048);
  for (std::size_t i = 0; i < samples.size(); ++i) samples[i] = static_cast<i16>(i);
  stream->put(samples.data(), static_cast<i32>(samples.size() * 2));
  stream->resume();
  EXPECT_EQ(output.driver_name(), "");
  ASSERT_TRUE(output.start(error)) << error;
  EXPECT_EQ(output.driver_name(), "test");
  EXPECT_EQ(output.pump(), 0) << "all are queued";
  device.queued[0] = false;
  // The fifth block is taken from the stream before the device refuses it, and it is not offered
  // again.
  device.refuses = true;
  EXPECT_EQ(output.pump(), 0);
  EXPECT_EQ(output.last_error(), "the sound device refused a buffer");
  device.refuses = false;
  device.queued[1] = false;
  // Buffer 0 gets the sixth block. The stream is empty by then, so buffer 1 gets silence.
  EXPECT_EQ(output.pump(), 2);
  // The refused block is lost; the others follow each other.
  samples.erase(samples.begin() + 4 * 2'048, samples.begin() + 5 * 2'048);
  // Four blocks and the sixth remain; the zeros added here stand for the silent block.
  samples.resize(6 * 2'048);
  EXPECT_TRUE(device.played == samples);
}

TEST(BufferedOutput, CountsItsStartsAndTellsItsFailures) {
  std::string error;
  BufferedOutput none{platform::sound_device::Hooks{}};
  EXPECT_FALSE(none.start(error));
  EXPECT_EQ(error, "no sound device");
  Device device;
  BufferedOutput output{device.hooks()};
  device.has_thread = false;
  EXPECT_FALSE(output.start(error));
  EXPECT_EQ(output.last_error(), "cannot start the sound thread");
  EXPECT_TRUE(device.queued.empty()) << "closed again";
  device.has_thread = true;
  // A stop after the failed start must not be counted. Were the count to fall to -1, two starts
  // and one stop would leave the output stopped.
  output.stop();
  EXPECT_TRUE(output.start(error) && output.start(error));
  output.stop();
  EXPECT_TRUE(output.started());
  output.stop();
  EXPECT_FALSE(output.started());
}

TEST(OutputChoice, FollowsTheVariableAndTheSystem) {
  using enum SoundOutputKind;
  // Only the exact words choose an output. "WaveOut" and "sdl " count as no value, and then the
  // system decides: wave-out before Vista, SDL after it.
  const struct {
    std::optional<std::string_view> value;
    bool before_vista;
    SoundOutputKind kind;
  } cases[] = {{{}, false, sdl},        {{}, true, wave_out},     {"sdl", true, sdl},  {"waveout", false, wave_out},
               {"WaveOut", false, sdl}, {"sdl ", true, wave_out}, {"", true, wave_out}};
  for (const auto& c : cases)
    EXPECT_EQ(choose_sound_output(c.value, c.before_vista), c.kind) << c.value.value_or("none");

  SoundOutput& own = sound_output();
  SilentOutput silent;
  set_sound_output(&silent);
  EXPECT_EQ(&sound_output(), &silent);
  // Null brings back the output the program had before. The silent one is local, so it must be
  // taken out before the test ends.
  set_sound_output(nullptr);
  EXPECT_EQ(&sound_output(), &own);
}

}  // namespace
}  // namespace zq::audio
