// WAVE files: whole numbers of 8 to 32 bits, and floating-point samples.
#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

#include "audio/music/files/music-source.h"
#include "base/little-endian.h"

namespace zq::audio {
namespace {

constexpr u16 pcm_tag = 1, float_tag = 3, extensible_tag = 0xfffe;
// An extensible chunk needs 40 bytes because its sub-format fills bytes 24 to 39. The upper limit
// is also the size of the buffer and must stay even, so that an odd size and its padding byte fit.
constexpr u32 least_format_bytes = 16, least_extensible_bytes = 40, most_format_bytes = 104;
constexpr u32 most_chunks = 4'096;  // before the sound; a file of zeros is an endless row of empty ones

// Samples of 8 bits are unsigned around 128: 0 becomes -1, 128 becomes 0 and 255 becomes 0.992.
f32 from_8(const u8* bytes) { return static_cast<f32>(*bytes - 128) * 0x1p-7f; }
f32 from_16(const u8* bytes) { return static_cast<f32>(base::load<i16>(bytes)) * 0x1p-15f; }
f32 from_24(const u8* bytes) {
  // The three bytes go to the top of the word so that their sign bit becomes its sign bit: ff ff
  // ff gives 0xffffff00, which is -256 and comes out as -2^-23.
  const u32 top = u32{bytes[0]} << 8 | u32{bytes[1]} << 16 | u32{bytes[2]} << 24;
  return static_cast<f32>(static_cast<i32>(top)) * 0x1p-31f;
}
f32 from_32(const u8* bytes) { return static_cast<f32>(base::load<i32>(bytes)) * 0x1p-31f; }

struct WaveSource final : MusicSource {
  MusicFile file;
  std::vector<u8> bytes;
  u32 left = 0;  // bytes of sound not read yet
  u32 sample_size = 0;
  bool floats = false;

  u32 read(f32* output, u32 frames) override;
  const char* read_format(u32 size);
  const char* find_data();
};

u32 WaveSource::read(f32* output, u32 frames) {
  const u32 frame = channels * sample_size;
  // Only whole frames are asked for. With 10 bytes left and frames of 4, 8 are read; the next call
  // finds 2, wants nothing and answers 0, the end.
  const u32 wanted = std::min<u32>(frames * frame, left / frame * frame);
  bytes.resize(wanted);
  const auto got = static_cast<u32>(std::fread(bytes.data(), 1, wanted, file.get()));
  // A short read means that the file ends before its data chunk claims to, so nothing more is
  // tried.
  left = got < wanted ? 0 : left - got;
  const u32 samples = got / frame * channels;
  const auto convert = [&](auto from) {
    for (u32 i = 0; i < samples; ++i) output[i] = from(&bytes[std::size_t{i} * sample_size]);
  };
  switch (sample_size) {
    case 1:
      convert(from_8);
      break;
    case 2:
      convert(from_16);
      break;
    case 3:
      convert(from_24);
      break;
    default:
      // Only 4 bytes remain here, as `read_format` accepts no other sizes; they are floats or
      // whole numbers.
      floats ? convert(base::load<f32>) : convert(from_32);
  }
  return got / frame;
}

// These answer what is wrong, or null.
const char* WaveSource::read_format(u32 size) {
  if (size < least_format_bytes || size > most_format_bytes) return "format chunk of unexpected size";
  std::array<u8, most_format_bytes> chunk{};
  // Chunks are padded to an even length, and the padding is not counted in their size.
  const u32 padded = size + size % 2;
  if (std::fread(chunk.data(), 1, padded, file.get()) != padded) return "truncated format chunk";
  u16 tag = base::load<u16>(&chunk[0]);
  if (tag == extensible_tag) {
    if (size < least_extensible_bytes) return "extensible format chunk too short";
    // The true tag is in the first two bytes of the sub-format.
    tag = base::load<u16>(&chunk[24]);
  }
  const u16 bits = base::load<u16>(&chunk[14]);
  const bool whole = tag == pcm_tag && (bits == 8 || bits == 16 || bits == 24 || bits == 32);
  floats = tag == float_tag && bits == 32;
  if (!whole && !floats) return "unsupported WAVE sample format";
  channels = base::load<u16>(&chunk[2]);
  rate = base::load<u32>(&chunk[4]);
  sample_size = bits / 8u;
  return in_range() ? nullptr : "WAVE channels or rate out of range";
}

// Walks the chunks and stops with the file at the first byte of sound, where `read` goes on. A
// `sample_size` above 0 shows that a format chunk has been accepted, which must happen before the
// data chunk, as `read` divides by the frame size.
const char* WaveSource::find_data() {
  std::array<u8, 12> head{};
  const std::size_t read = std::fread(head.data(), 1, head.size(), file.get());
  if (read != head.size() || std::memcmp(&head[0], "RIFF", 4) != 0 || std::memcmp(&head[8], "WAVE", 4) != 0) {
    return "not a RIFF WAVE file";
  }
  std::array<u8, 8> chunk{};
  for (u32 seen = 0; seen < most_chunks && std::fread(chunk.data(), 1, chunk.size(), file.get()) == chunk.size();
       ++seen) {
    const u32 size = base::load<u32>(&chunk[4]);
    if (std::memcmp(&chunk[0], "data", 4) == 0) {
      left = size;
      return sample_size > 0 ? nullptr : "data chunk before the format chunk";
    }
    if (std::memcmp(&chunk[0], "fmt ", 4) == 0) {
      // The limit lets the padded size fit a 32-bit long: 2,147,483,646 still passes. A jump
      // beyond the file's end can succeed; then the next chunk header cannot be read and the loop
      // ends.
      if (const char* reason = read_format(size)) return reason;
    } else if (size > INT32_MAX - 1u || std::fseek(file.get(), static_cast<long>(size + size % 2), SEEK_CUR) != 0) {
      return "truncated chunk";
    }
  }
  return sample_size > 0 ? "no data chunk" : "no format chunk";
}

}  // namespace

std::unique_ptr<MusicSource> open_wave_source(MusicFile file, std::string& reason) {
  auto source = std::make_unique<WaveSource>();
  source->codec = MusicCodec::wave;
  source->file = std::move(file);
  const char* wrong = source->find_data();
  if (!wrong) return source;
  reason = wrong;
  return nullptr;
}

}  // namespace zq::audio
