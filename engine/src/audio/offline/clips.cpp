/*
 * Turns a wave file held in memory into mono 16-bit samples at the mix's rate. `decode_clip` first
 * has `open_source` check the format and the limits, then walks the output and interpolates
 * linearly between two neighbouring source frames. The arithmetic is in integers throughout, so
 * the result does not depend on floating-point rounding. `Source` merely points into the file's
 * bytes, which must stay in place until the decoding ends.
 */
#include "audio/offline/clips.h"

#include "audio/wave-container.h"
#include "base/little-endian.h"

namespace zq::audio::offline_mix {
namespace {

constexpr u64 most_bytes = 16 << 20, most_samples = 16 << 20;
constexpr u32 least_rate = 4'000, most_rate = 96'000;

struct Source {
  const u8* data = nullptr;
  PcmFormat format;
  u64 frames = 0;

  // Eight-bit samples are unsigned with silence at 128, so 0 becomes -32768 and 255 becomes 32512.
  i32 sample(u64 index) const {
    return format.bits == 8 ? (data[index] - 128) * 256 : base::load<i16>(data + index * 2);
  }
  // Past the end is silence, which the interpolation needs because it asks for one frame beyond
  // the last.
  i32 mono(u64 frame) const {
    if (frame >= frames) return 0;
    return format.channels == 1 ? sample(frame) : (sample(frame * 2) + sample(frame * 2 + 1)) >> 1;
  }
  // Rounds up so that the tail is kept: 3 frames at 44100 Hz become 4.
  u64 resampled_length() const { return (frames * sample_rate + format.sample_rate - 1) / format.sample_rate; }
};

// Null when it can be played.
const char* open_source(std::span<const u8> file, Source& source) {
  // Has to come before the cast below, which would cut a larger size down to 32 bits.
  if (file.size() > most_bytes) return "the sound file is larger than the offline mix reads";
  WaveCursor cursor = wave_cursor(file.data(), static_cast<u32>(file.size()));
  WaveLayout layout;
  if (!describe_wave(cursor, layout)) return "the sound file has no usable format or no sample data";
  const PcmFormat format = layout.format;
  if (format.bits != 8 && format.bits != 16) return "the sound file's samples are neither 8 nor 16 bits";
  if (format.channels != 1 && format.channels != 2) return "the sound file is neither mono nor stereo";
  if (format.sample_rate < least_rate || format.sample_rate > most_rate)
    return "the sound file's sample rate is outside 4000 to 96000 Hz";
  if (u64{layout.data_offset} + layout.data_size > file.size()) return "the sound file's sample data runs past its end";
  source = {file.data() + layout.data_offset, format, layout.data_size / (format.bits / 8u * format.channels)};
  if (source.frames == 0) return "the sound file holds no whole sample frame";
  return source.resampled_length() > most_samples ? "the sound file is longer than the offline mix plays" : nullptr;
}

}  // namespace

bool decode_clip(std::span<const u8> file, Clip& clip, std::string& error) {
  clip.samples.clear();
  Source source;
  const char* fault = open_source(file, source);
  error = fault ? fault : "";
  if (fault) return false;

  clip.samples.resize(source.resampled_length());
  for (u64 i = 0; i < clip.samples.size(); ++i) {
    // At 24000 Hz, output sample 3 gives place 72000, so frame 1 and phase 24000: halfway between
    // frames 1 and 2.
    const u64 place = i * source.format.sample_rate, frame = place / sample_rate;
    const i64 phase = static_cast<i64>(place % sample_rate);
    const i64 sum = source.mono(frame) * (sample_rate - phase) + source.mono(frame + 1) * phase;
    // Division cuts towards zero, so a negative sum with a remainder is taken one lower; rounding
    // is then downwards on both sides of zero.
    clip.samples[i] = static_cast<i16>(sum / sample_rate - (sum % sample_rate < 0));
  }
  return true;
}

}  // namespace zq::audio::offline_mix
