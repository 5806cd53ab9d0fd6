/*
 * Runs the mixer on the SDL sound device and listens to what reaches a test output. Samples are
 * copied into numbered places, playing one takes up a voice, and finished voices and streams are
 * given back by mixer_collect_finished, which the caller has to run. Most samples hold a single
 * level throughout, so the level heard is the sum of the voices and tells which of them are
 * playing. The last test leaves out the mixer's functions and calls the SoundSink beneath them.
 */
#include "audio/mixer/mixer.h"

#include <gmock/gmock.h>

#include <map>

#include "audio/sdl-audio-device.h"
#include "audio/test-output.h"
#include "audio/wave-file.h"

using namespace zq;
using namespace zq::audio;

namespace {

constexpr PcmFormat mono{44'100, 16, 1};

// The mixer record on its real device, with files and timers of the test.
struct MixerRecord : testing::Test {
  // Members are destroyed in reverse order, so the output outlives the device and the device
  // outlives the mixer's record.
  test::TestOutput output;
  AudioDeviceOwner device = sdl_audio_device_create();
  std::map<std::string, std::vector<u8>> files;
  // Holds one callback, which a test fires by hand; null means that no timer is waiting.
  void (*timer)(void*) = nullptr;
  void* timer_argument = nullptr;
  Mixer mixer;

  MixerRecord() {
    mixer.sink = sdl_audio_sink(device.get());
    // The functions below capture nothing, as they have to become plain function pointers. They
    // reach the fixture through this pointer.
    mixer.reader.user = mixer.timers.user = this;
    mixer.reader.read = [](void* user, const char* name, std::vector<u8>& bytes) {
      const auto& files = static_cast<MixerRecord*>(user)->files;
      const auto found = files.find(name);
      if (found != files.end()) bytes = found->second;
      return found != files.end();
    };
    mixer.timers.schedule = [](void* user, u32, void (*callback)(void*), void* argument) {
      static_cast<MixerRecord*>(user)->timer = callback;
      static_cast<MixerRecord*>(user)->timer_argument = argument;
      return 7;
    };
    // The number of the timer is ignored, as there is never more than one.
    mixer.timers.cancel = [](void* user, i32) { static_cast<MixerRecord*>(user)->timer = nullptr; };
    mixer_init(mixer);
  }
  void open() { ASSERT_TRUE(mixer_open_device(mixer, mono)); }

  u32 sample(i16 level, std::size_t frames) {
    // The bytes are gone when this function returns, so the mixer must not read from them later.
    const auto bytes = test::bytes_of_samples(std::vector<i16>(frames, level));
    WaveCursor cursor = wave_cursor(bytes.data(), static_cast<u32>(bytes.size()));
    return mixer_create_sample(mixer, cursor, static_cast<u32>(bytes.size()), mono);
  }
  // Listening also moves time on by ten frames, which counts for short samples.
  i16 heard() { return output.listen(10)[0]; }
};

}  // namespace

TEST_F(MixerRecord, PlaysSamples) {
  EXPECT_EQ(sample(100, 10), 0u) << "the device is closed";
  open();
  const u32 number = sample(100, 1000);
  EXPECT_EQ(number, 1u);
  EXPECT_FALSE(mixer_play_sample(mixer, 2, 0, nullptr));
  EXPECT_FALSE(mixer_play_sample(mixer, 0, 0, nullptr));
  for (int i = 1; i <= 5; ++i) {
    EXPECT_TRUE(mixer_play_sample(mixer, number, 0, nullptr));
    // The fifth play succeeds but adds nothing to the level. Fifty frames pass in all, so none of
    // the 1000 frame voices ends during the loop.
    EXPECT_EQ(heard(), 100 * std::min(i, 4)) << "a sample sounds up to four times at once";
  }
  mixer_stop_voices(mixer);
  EXPECT_EQ(heard(), 0);
  EXPECT_TRUE(mixer_play_sample(mixer, number, -2000, nullptr));
  // Volumes are in hundredths of a decibel: -2000 is -20 dB, a tenth of the level. Half the output
  // volume then makes 5 of the 10.
  EXPECT_EQ(heard(), 10);
  mixer_set_wave_out_volume(mixer, 32'768);
  EXPECT_EQ(heard(), 5);
  mixer_restore_volumes(mixer);
  EXPECT_EQ(mixer_wave_out_volume(mixer), 65'535u);
  // Releasing a sample has to end its voices too, as they play from its data.
  mixer_release_sample(mixer, number);
  EXPECT_EQ(heard(), 0);
  EXPECT_EQ(mixer.active_voices, 0);
}

TEST_F(MixerRecord, TheOldestVoiceGivesWay) {
  open();
  const u32 loop = sample(1, 100), hum = sample(1000, 100'000);
  EXPECT_TRUE(mixer_play_looping(mixer, loop, 0));
  EXPECT_FALSE(mixer_play_looping(mixer, hum, 0)) << "one loop at a time";
  std::vector<u32> samples;
  for (int i = 0; i < 8; ++i) {
    // The levels are 4, 8 and so on up to 512. Being powers of two, they give a different sum for
    // each voice that could be missing.
    samples.push_back(sample(static_cast<i16>(4 << i), 100'000));
    EXPECT_TRUE(mixer_play_sample(mixer, samples.back(), 0, nullptr));
  }
  // The loop and eight samples are nine voices for eight places. The sample of level 4 goes, being
  // the oldest after the loop, which is spared although it started first.
  EXPECT_EQ(heard(), 1 + 1020 - 4);
  EXPECT_EQ(mixer.active_voices, 8);
  // A lower limit takes effect at once, and the loop keeps the only place left.
  mixer_set_voice_limit(mixer, 1);
  EXPECT_FALSE(mixer_play_sample(mixer, hum, 0, nullptr)) << "the loop stays";
  EXPECT_EQ(heard(), 1);
  mixer_stop_voices(mixer);
  EXPECT_TRUE(mixer_play_looping(mixer, hum, 0));
}

TEST_F(MixerRecord, OneShotSoundsLeaveNothingBehind) {
  open();
  files["shot.wav"] = test::wave_file(std::vector<i16>(100, 50));
  for (int i = 0; i < 8; ++i) EXPECT_TRUE(mixer_play_wave_file(mixer, "shot.wav", 0, nullptr));
  EXPECT_EQ(heard(), 400);
  // Unlike a sample, a ninth file is refused and takes no older voice's place.
  EXPECT_FALSE(mixer_play_wave_file(mixer, "shot.wav", 0, nullptr)) << "no more than eight";
  // Listening goes well past the 100 frames of the file. Only the call after it frees the voices
  // and their streams.
  output.listen(200);
  output.listen(200);
  mixer_collect_finished(mixer);
  EXPECT_EQ(mixer.active_voices, 0);
  EXPECT_EQ(output.mixer.stream_count(), 0u);
  EXPECT_FALSE(mixer_play_wave_file(mixer, "missing.wav", 0, nullptr));
}

TEST_F(MixerRecord, ThereAreFiveHundredAndTwelveSamples) {
  open();
  for (u32 i = 1; i <= 512; ++i) ASSERT_EQ(sample(1, 1), i);
  EXPECT_EQ(sample(1, 1), 0u);
  // The 513th sample found no free number, so its stream must not stay behind either.
  EXPECT_EQ(output.mixer.stream_count(), 512u) << "the buffer of the last was kept";
  mixer_release_sample(mixer, 5);
  // The number of a released sample is given out again.
  EXPECT_EQ(sample(1, 1), 5u);
}

TEST_F(MixerRecord, StreamsPlayToTheSample) {
  open();
  const u32 rate = 8000;
  std::vector<i16> ramp(rate * 5 / 2);
  // Counts from 1 to 20'000, which still fits 16 bits, so each value tells its own place in the
  // stream.
  for (std::size_t i = 0; i < ramp.size(); ++i) ramp[i] = static_cast<i16>(i + 1);
  files["voice.wav"] = test::wave_file(ramp, 1, rate);
  mixer_schedule_stream(mixer, "voice.wav", 0, 30);
  // The stream is busy from the moment it is scheduled, before any sound is played.
  EXPECT_TRUE(mixer_stream_busy(mixer));
  ASSERT_TRUE(timer);
  timer(timer_argument);
  // The callback has to cancel its own timer, so that it does not fire again.
  EXPECT_FALSE(timer);

  // At the input's rate every frame of the output that lies on one of the input is that frame.
  std::vector<i16> heard;
  // A thousand blocks are ten seconds, so a stream that never ends fails the test and does not
  // hang it.
  for (int i = 0; i < 1000 && mixer_stream_busy(mixer); ++i) {
    const auto block = output.listen(441);
    // The output has two channels side by side, and one of them is enough.
    for (std::size_t frame = 0; frame < block.size(); frame += 2) heard.push_back(block[frame]);
    mixer_collect_finished(mixer);
  }
  EXPECT_FALSE(mixer_stream_busy(mixer)) << "it never ended";
  // 44'100 to 8'000 is 441 to 80, so output frame 441 * i lies on input frame 80 * i. Twenty steps
  // at either end are left out.
  for (std::size_t i = 20; i + 20 < ramp.size() / 80; ++i) ASSERT_NEAR(heard[i * 441], ramp[i * 80], 1) << i;
  // The ramp is loudest at its end, so the last loud frame shows where the stream stopped: after
  // 2.5 seconds, or 110'250 frames.
  const auto last = std::find_if(heard.rbegin(), heard.rend(), [](i16 sample) { return sample > 10'000; });
  EXPECT_NEAR(static_cast<f64>(heard.rend() - last), 2.5 * 44'100, 100);
}

TEST_F(MixerRecord, AMissingDriverIsRemembered) {
  output.broken = true;
  EXPECT_FALSE(mixer_open_device(mixer, mono));
  EXPECT_TRUE(mixer_no_driver(mixer));
  EXPECT_EQ(mixer_music_line_volume(mixer), unknown_volume);
  Mixer deaf;  // no hosts at all
  mixer_init(deaf);
  EXPECT_FALSE(mixer_open_device(deaf, mono));
  EXPECT_EQ(mixer_load_sample(deaf, "x"), 0u);
  EXPECT_EQ(mixer_wave_out_volume(deaf), unknown_volume);
  mixer_collect_finished(deaf);
  mixer_teardown(deaf);
}

TEST_F(MixerRecord, BuffersAreSafeFromStrangeCallers) {
  const SoundSink& sink = mixer.sink;
  void* user = sink.user;
  open();
  const u32 buffer = sink.create_buffer(user, BufferKind::sample, {11'025, 8, 1}, 4);
  EXPECT_EQ(buffer, 1u);
  const u8 bytes[] = {1, 2, 3, 4};
  // Offset and length together may not pass the four bytes: 4 + 0 is allowed, 4 + 1 is not.
  // 0xffffffff + 2 would wrap to 1 in 32 bits and has to be refused all the same.
  EXPECT_TRUE(sink.write_buffer(user, buffer, 4, bytes, 0));
  EXPECT_FALSE(sink.write_buffer(user, buffer, 4, bytes, 1));
  EXPECT_FALSE(sink.write_buffer(user, buffer, 0xffffffff, bytes, 2));
  // A position past the end is accepted but held at the end, which is 4.
  EXPECT_TRUE(sink.set_buffer_position(user, buffer, 100));
  u32 position = 0;
  EXPECT_TRUE(sink.buffer_position(user, buffer, &position));
  EXPECT_EQ(position, 4u);
  sink.release_buffer(user, buffer);
  EXPECT_EQ(sink.duplicate_buffer(user, buffer), 0u);
  EXPECT_FALSE(sink.play_buffer(user, buffer, false));
  // Twelve bits are no format of the device, and the refused buffer uses up no number, as the next
  // one is 2.
  EXPECT_EQ(sink.create_buffer(user, BufferKind::sample, {11'025, 12, 1}, 4), 0u);
  EXPECT_EQ(sink.create_buffer(user, BufferKind::sample, {11'025, 8, 1}, 4), 2u) << "numbers are never used again";
}
