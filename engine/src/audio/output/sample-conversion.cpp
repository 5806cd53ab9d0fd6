/*
 * Turns sound of varied formats into 16-bit samples and whole sounds into the mixer's rate.
 * Decoding comes first and keeps at most two channels, so the resampler has less to do; halving
 * and clamping come last, on its wider results. The size estimate follows the same arithmetic, so
 * a caller can know the space needed before converting.
 */
#include "audio/output/sample-conversion.h"

#include <algorithm>
#include <cmath>

#include "audio/output/resampler.h"
#include "base/little-endian.h"

namespace zq::audio {
namespace {

i16 rounded(float sample) {
  const float value = sample * 32'768.0f;
  // NaN would pass both comparisons below, and casting it or a value out of range to an integer is
  // undefined.
  if (std::isnan(value)) return 0;
  if (value <= -32'768.0f) return -32'768;
  if (value >= 32'767.0f) return 32'767;
  return static_cast<i16>(value < 0 ? value - 0.5f : value + 0.5f);
}

template <class Read>
void decode(std::span<const u8> bytes, u32 sample_size, u32 channels, std::vector<i16>& out, const Read& read) {
  // A partial frame at the end is dropped. `channels` must not be 0, since `frame` is a divisor.
  const std::size_t frame = std::size_t{sample_size} * channels, frames = bytes.size() / frame;
  const u32 kept = std::min(channels, 2u);
  out.resize(frames * kept);
  i16* to = out.data();
  // Steps by the whole frame while reading the first two channels: with six channels of 16 bits it
  // reads at bytes 0 and 2, then moves on to 12.
  for (const u8* from = bytes.data(); to != out.data() + out.size(); from += frame)
    for (u32 channel = 0; channel < kept; ++channel) *to++ = read(from + channel * sample_size);
}

}  // namespace

void decode_frames(const StreamFormat& format, std::span<const u8> bytes, std::vector<i16>& out) {
  const auto with = [&](const auto& read) { decode(bytes, sample_bytes(format.format), format.channels, out, read); };
  switch (format.format) {
    case SampleFormat::unsigned8:
      // Moves the midpoint to zero: 0 becomes -32,768, 128 becomes 0 and 255 becomes 32,512.
      return with([](const u8* from) { return static_cast<i16>(*from * 256 - 32'768); });
    case SampleFormat::signed16:
      return with([](const u8* from) { return base::load<i16>(from); });
    case SampleFormat::signed32:
      return with([](const u8* from) { return static_cast<i16>(base::load<i32>(from) >> 16); });
    case SampleFormat::float32:
      return with([](const u8* from) { return rounded(base::load<float>(from)); });
  }
  return with([](const u8*) { return i16{0}; });
}

u64 converted_bytes(const StreamFormat& format, u64 bytes) {
  // Also keeps a format without channels away from the division by its frame size.
  if (!RateConversion::accepts(format.rate, mixer_rate, format.channels)) return 0;
  const u64 frames = bytes / frame_bytes(format), channels = std::min<u32>(format.channels, 2);
  // Rounds up and adds one frame to spare: 200 bytes of 16-bit mono at 22,050 Hz give 201 frames,
  // 402 bytes, where the conversion makes 400.
  return channels * 2 * ((frames * mixer_rate + format.rate - 1) / format.rate + 1);
}

u32 convert_for_mixer(const StreamFormat& format, std::span<const u8> bytes, std::vector<i16>& out) {
  out.clear();
  const u32 channels = std::min<u32>(format.channels, 2);
  PcmResampler resampler;
  // The resampler sees at most two channels, so it can't refuse a ninth itself. No channels and
  // bad rates are refused by `configure`.
  if (format.channels > 8 || !resampler.configure(format.rate, mixer_rate, channels)) return 0;
  std::vector<i16> decoded;
  decode_frames(format, bytes, decoded);
  std::vector<i32> converted;
  converted.reserve(converted_bytes(format, bytes.size()) / 2);
  resampler.process(decoded, converted);
  resampler.finish(converted);
  out.resize(converted.size());
  // Halves with rounding, 5 to 3 and -5 to -2. The filter can overshoot 16 bits: 40,000 becomes
  // 20,000 and survives, and the clamp catches what is still too large.
  std::transform(converted.begin(), converted.end(), out.begin(),
                 [](i32 sample) { return static_cast<i16>(std::clamp((sample + 1) >> 1, -32'768, 32'767)); });
  return channels;
}

}  // namespace zq::audio
