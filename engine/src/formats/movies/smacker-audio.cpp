// The sound tracks of a movie.
#include "formats/movies/smacker-codes.h"
#include "formats/movies/smacker.h"

namespace zq::formats::smacker {
namespace {

// A tree of one value codes any number of samples with no bits, so the file's size bounds nothing.
constexpr u32 most_bytes = 4 << 20;  // 24 seconds of a CD

i16 widened(u8 sample) { return static_cast<i16>((sample - 128) * 256); }

bool decode_raw(Bytes chunk, const AudioFormat& format, std::vector<i16>& out) {
  if (format.bits == 16) {
    out.resize(chunk.size() / 2);
    if (!out.empty()) std::memcpy(out.data(), chunk.data(), out.size() * 2);
  } else {
    out.resize(chunk.size());
    for (std::size_t i = 0; i < chunk.size(); ++i) out[i] = widened(chunk[i]);
  }
  return true;
}

// Each sample is the one before it in its channel plus a difference; the first ones stand as they are.
template <bool wide>
void decode_samples(BitReader& bits, u32 channels, const std::array<CodeTree, 4>& trees, std::span<i16> out) {
  u32 last[2]{};
  for (u32 channel = channels; channel-- > 0;) {
    last[channel] = bits.take(8);
    if (wide) last[channel] = last[channel] << 8 | bits.take(8);
  }
  for (std::size_t i = 0; i < out.size(); ++i) {
    const u32 channel = i & (channels - 1);
    if (i >= channels) {
      if constexpr (wide) {
        const u32 low = trees[channel * 2].next(bits);
        last[channel] += trees[channel * 2 + 1].next(bits) << 8 | low;
      } else {
        last[channel] += trees[channel].next(bits);
      }
    }
    out[i] = wide ? static_cast<i16>(last[channel]) : widened(static_cast<u8>(last[channel]));
  }
}

}  // namespace

AudioFormat audio_format(u32 word) {
  AudioFormat format;
  format.rate = word & 0xFFFFFF;
  format.channels = word >> 28 & 1 ? 2 : 1;
  format.bits = word >> 29 & 1 ? 16 : 8;
  const bool foreign = word >> 26 & 3;  // codecs of later versions
  format.encoding = !format.rate || foreign ? 0 : word >> 31 ? 2 : 1;
  return format;
}

bool decode_audio(Bytes chunk, const AudioFormat& format, std::vector<i16>& out, std::string& error) {
  const auto failed = [&](const char* text) {
    out.clear();
    error = text;
    return false;
  };
  out.clear();
  if (format.encoding != 1 && format.encoding != 2) return failed("Smacker audio track is not playable");
  if (format.encoding == 1) return decode_raw(chunk, format, out);
  if (chunk.size() < 4) return failed("Smacker audio chunk is truncated");
  const u32 bytes = base::load<u32>(chunk.data());
  if (bytes > most_bytes) return failed("Smacker audio chunk is too long");
  BitReader bits{chunk.subspan(4)};
  if (!bits.take(1)) return true;  // silence of no length
  const u32 channels = bits.take(1) + 1, width = bits.take(1) + 1;
  if (channels != format.channels || width * 8 != format.bits)
    return failed("Smacker audio chunk does not match its track");
  std::array<CodeTree, 4> trees;
  for (u32 i = 0; i < channels * width; ++i)
    if (!read_byte_tree(bits, trees[i])) return failed("Smacker audio trees are damaged");
  out.resize(bytes / width);
  (width == 2 ? decode_samples<true> : decode_samples<false>)(bits, channels, trees, out);
  return bits.ran_out() ? failed("Smacker audio chunk is truncated") : true;
}

}  // namespace zq::formats::smacker
