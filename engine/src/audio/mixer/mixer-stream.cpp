// The mixer's streamed sound, and sounds read from files.
#include <algorithm>
#include <cstring>
#include <utility>

#include "audio/mixer/mixer.h"

namespace zq::audio {
namespace {

// Keeps twice a half within 32 bits and the end offset within an i32.
constexpr u64 most_half_bytes = 8'388'608;
constexpr std::size_t longest_file_name = 255;

// 44,100 samples a second in 2 channels of 16 bits make 176,400. Fewer than 8 bits give 0, which
// mixer_start_stream refuses.
u64 bytes_a_second(const PcmFormat& format) { return u64{format.sample_rate} * format.channels * (format.bits / 8); }

void cancel_timer(Mixer& mixer) {
  // Forgets the timer before cancelling it, so a second call does nothing.
  const i32 timer = std::exchange(mixer.stream.timer, no_timer);
  if (timer != no_timer && mixer.timers.cancel) mixer.timers.cancel(mixer.timers.user, timer);
}

// Whether what is heard now is the silence behind the end.
bool heard_to_end(const MixerStreamState& stream, u32 position) {
  if (stream.end < 0) return false;
  const bool ends_in_second = static_cast<u32>(stream.end) >= stream.half;
  const bool plays_second = position >= stream.half;
  const bool writes_second = stream.write_offset != 0;
  // The next half to write is told by write_offset. If the data ended in the second half and that
  // half is due again, the first already holds silence, and the end has been heard once playback
  // is back in the first. An end in the first half mirrors this. With halves of 100 bytes and 150
  // of data, the end is 150 and the stream stops when the position wraps to below 100.
  return writes_second ? ends_in_second && !plays_second : !ends_in_second && plays_second;
}

}  // namespace

void mixer_start_stream(Mixer& mixer, std::vector<u8> bytes, u32 data_offset, const PcmFormat& format, i32 volume) {
  mixer_stop_stream(mixer);
  const SoundSink& sink = mixer.sink;
  const u64 half = bytes_a_second(format);
  if (half == 0 || half > most_half_bytes || !sink.create_buffer) return;
  // Two halves of one second each: one is heard while the other is filled.
  const u32 buffer = sink.create_buffer(sink.user, BufferKind::stream, format, static_cast<u32>(half) * 2);
  if (buffer == 0) return;

  MixerStreamState& stream = mixer.stream;
  stream.buffer = buffer;
  stream.half = static_cast<u32>(half);
  stream.bits = format.bits;
  stream.write_offset = 0;
  stream.end = -1;
  stream.bytes = std::move(bytes);
  // The cursor points into the bytes, so it is made only after they have moved to where they stay.
  stream.cursor = wave_cursor(stream.bytes.data(), static_cast<u32>(stream.bytes.size()));
  wave_seek(stream.cursor, data_offset);
  // Fills the first half only; the second follows at the next update, while the first is heard.
  mixer_fill_stream(mixer);
  const bool plays = sink.set_buffer_volume && sink.set_buffer_volume(sink.user, buffer, volume) && sink.play_buffer &&
                     sink.play_buffer(sink.user, buffer, true);
  if (!plays) mixer_stop_stream(mixer);
}

void mixer_fill_stream(Mixer& mixer) {
  MixerStreamState& stream = mixer.stream;
  if (stream.buffer == 0) return;
  // Silence is 0x80 for 8-bit samples, which are unsigned, and 0 for others. It pads the last data
  // and fills whole halves after the end.
  std::vector<u8> block(stream.half, stream.bits == 8 ? 0x80 : 0);
  if (stream.end < 0) {
    const u32 read = wave_read(stream.cursor, block.data(), stream.half);
    // An offset in the buffer, not in the file: 50 bytes read into a second half that starts at
    // 100 give 150.
    if (read < stream.half) stream.end = static_cast<i32>(read + stream.write_offset);
  }
  const SoundSink& sink = mixer.sink;
  if (sink.write_buffer &&
      sink.write_buffer(sink.user, stream.buffer, stream.write_offset, block.data(), stream.half)) {
    // Switches between 0 and `half`.
    stream.write_offset = stream.half - stream.write_offset;
  } else {
    mixer_stop_stream(mixer);
  }
}

// Has to run at least once in each half, that is each second, or a change of halves goes unseen
// and old sound repeats.
void mixer_update_stream(Mixer& mixer) {
  const SoundSink& sink = mixer.sink;
  const MixerStreamState& stream = mixer.stream;
  u32 position = 0;
  if (sink.buffer_position) sink.buffer_position(sink.user, stream.buffer, &position);
  // Asked before filling, which would move write_offset, on which the answer depends.
  if (heard_to_end(stream, position)) {
    mixer_stop_stream(mixer);
  } else if ((stream.write_offset < stream.half) != (position < stream.half)) {
    mixer_fill_stream(mixer);
  }
}

void mixer_stop_stream(Mixer& mixer) {
  // Done even when nothing plays, so stopping also calls off a scheduled start.
  cancel_timer(mixer);
  MixerStreamState& stream = mixer.stream;
  const u32 buffer = std::exchange(stream.buffer, 0);
  if (buffer == 0) return;
  const SoundSink& sink = mixer.sink;
  if (sink.stop_buffer) sink.stop_buffer(sink.user, buffer);
  if (sink.release_buffer) sink.release_buffer(sink.user, buffer);
  stream.bytes = {};
  stream.cursor = {};
}

// Not called by the engine.
bool mixer_stream_busy(const Mixer& mixer) { return mixer.stream.timer != no_timer || mixer.stream.buffer != 0; }

// Not called by the engine.
bool mixer_schedule_stream(Mixer& mixer, const char* file, i32 volume, u32 delay) {
  MixerStreamState& stream = mixer.stream;
  cancel_timer(mixer);
  // Copied, as the name is needed only when the timer fires. A longer name is cut, and null
  // becomes empty.
  stream.file.assign(file ? file : "", file ? strnlen(file, longest_file_name) : 0);
  stream.volume = volume;
  if (mixer.timers.schedule) {
    // The timer holds the mixer's address, so the mixer must stay where it is until the timer is
    // cancelled.
    stream.timer = mixer.timers.schedule(mixer.timers.user, delay, mixer_on_stream_timer, &mixer);
  }
  return true;
}

void mixer_on_stream_timer(void* argument) {
  Mixer& mixer = *static_cast<Mixer*>(argument);
  // The host calls back until cancelled; this makes it a single start.
  cancel_timer(mixer);
  const std::string file = mixer.stream.file;
  mixer_load_wave(mixer, file.c_str(), WaveLoadMode::stream, mixer.stream.volume, nullptr);
}

u32 mixer_load_wave(Mixer& mixer, const char* file, WaveLoadMode mode, i32 volume, const VoicePosition* position) {
  std::vector<u8> bytes;
  if (!file || !mixer.reader.read || !mixer.reader.read(mixer.reader.user, file, bytes)) return 0;
  // The cursor counts in 32 bits.
  if (bytes.size() > UINT32_MAX) return 0;
  WaveCursor cursor = wave_cursor(bytes.data(), static_cast<u32>(bytes.size()));
  WaveLayout layout;
  if (!describe_wave(cursor, layout)) return 0;
  switch (mode) {
    case WaveLoadMode::sample:
      // Reads from where the cursor stands, so describe_wave has to leave it at the sample data.
      return mixer_create_sample(mixer, cursor, layout.data_size, layout.format);
    case WaveLoadMode::transient:
      return mixer_play_transient(mixer, cursor, layout.data_size, layout.format, volume, position);
    case WaveLoadMode::stream:
      mixer_start_stream(mixer, std::move(bytes), layout.data_offset, layout.format, volume);
      // Not a sample number, unlike the answer for `sample`.
      return 1;
  }
  return 0;
}

}  // namespace zq::audio
