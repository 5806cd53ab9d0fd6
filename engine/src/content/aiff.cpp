/*
 * Presents an AIFF or AIFC track as a WAVE file without converting it as a whole. On construction,
 * the reader walks the chunks once, refuses what is not plain CD audio, and notes where the
 * samples lie and in which byte order. From that a WAVE header is built in memory. Each later read
 * is served from the header, then from the samples in the source, whose bytes are swapped on the
 * way if they are big-endian.
 */
#include "content/aiff.h"

#include <algorithm>
#include <array>
#include <optional>

namespace kry::content {
namespace {

using namespace std::string_view_literals;

constexpr u32 sample_rate = 44'100, channels = 2, sample_bits = 16, frame_bytes = 4;
constexpr std::string_view extended_sample_rate = "\x40\x0E\xAC\x44\0\0\0\0\0\0"sv;  // as a float of 80 bits
constexpr u32 aifc_version = 0xA280'5140;
// At 4 bytes a frame, the most frames make 536,870,912 bytes, which fits the 32-bit sizes of the
// WAVE header.
constexpr u64 most_frames = u64{1} << 27, most_chunks = 65'536, block_bytes = 65'536;

void require(bool holds, const char* otherwise) {
  if (!holds) throw std::runtime_error(otherwise);
}

void read_exact(zq::ArchiveSource& source, u64 offset, std::span<u8> output) {
  // Subtracting after the first test keeps a huge offset from wrapping round, as offset plus
  // length could.
  require(offset <= source.size() && output.size() <= source.size() - offset, "AIFF data is truncated");
  // A source may hand over less than was asked, so reading goes on until the output is full. A
  // read of nothing would loop for ever and is refused.
  for (u64 done = 0; done < output.size();) {
    const u64 count = source.read_at(offset + done, output.subspan(done));
    require(count != 0 && count <= output.size() - done, "AIFF source returned an incomplete or invalid read");
    done += count;
  }
}

u64 big_endian(std::string_view bytes) {
  u64 value = 0;
  // The cast to u8 keeps a byte from 0x80 up from being extended with its sign and spoiling the
  // higher bits.
  for (const char byte : bytes) value = value << 8 | static_cast<u8>(byte);
  return value;
}

struct Samples {
  u64 offset = 0, bytes = 0;
  bool little_endian = false;
};

class AiffReader {
 public:
  explicit AiffReader(zq::ArchiveSource& source) : source_(source) {}

  Samples read() {
    const std::string form = bytes_at(0, 12);
    aifc_ = form.ends_with("AIFC");
    require(form.starts_with("FORM") && (aifc_ || form.ends_with("AIFF")), "Audio file is not AIFF or AIFC");
    const u64 size = big_endian(form.substr(4, 4));
    // The size leaves out the 8 bytes of the FORM header itself. The 12 bytes already read prove
    // that the subtraction cannot wrap.
    require(size >= 4 && size <= source_.size() - 8, "AIFF FORM size is invalid");
    for (u64 at = 12, chunks = 0; at < size + 8; ++chunks) {
      // A header of 8 bytes at this place must still end within size + 8. The limit on chunks
      // bounds the walk through a file of empty ones.
      require(at <= size && chunks < most_chunks, "AIFF chunk count or header is invalid");
      const std::string header = bytes_at(at, 8);
      // A chunk of odd length is followed by a pad byte that its length does not count: 5 takes up
      // 6.
      const u64 length = big_endian(header.substr(4)), padded = length + length % 2;
      require(padded <= size - at, "AIFF chunk extends beyond FORM");
      if (header.starts_with("COMM")) take_format(at + 8, length);
      if (header.starts_with("SSND")) take_sound(at + 8, length);
      if (header.starts_with("FVER") && aifc_) take_version(at + 8, length);
      at += 8 + padded;
    }
    // COMM and SSND may come in either order, so their sizes are compared only here. An AIFC must
    // have had its version chunk; in a plain AIFF the flag stays false.
    require(format_seen_ && stored_bytes_ && aifc_ == version_seen_ && samples_.bytes <= *stored_bytes_,
            "AIFF is missing required chunks or PCM frames");
    return samples_;
  }

 private:
  std::string bytes_at(u64 offset, std::size_t count) {
    std::string bytes(count, '\0');
    read_exact(source_, offset, {reinterpret_cast<u8*>(bytes.data()), count});
    return bytes;
  }

  void take_format(u64 at, u64 length) {
    // The exchange marks the chunk as seen and refuses a second one in the same step.
    require(!std::exchange(format_seen_, true) && (aifc_ ? length >= 24 : length == 18), "AIFF COMM chunk is invalid");
    const std::string format = bytes_at(at, aifc_ ? 24 : 18);
    require(big_endian(format.substr(0, 2)) == channels && big_endian(format.substr(6, 2)) == sample_bits &&
                format.substr(8, 10) == extended_sample_rate,
            "Lossless CD import requires 44.1 kHz, stereo, 16-bit PCM AIFF");
    const u64 frames = big_endian(format.substr(2, 4));
    require(frames <= most_frames, "CD track exceeds import safety limit");
    samples_.bytes = frames * frame_bytes;
    if (!aifc_) return;
    samples_.little_endian = format.substr(18, 4) == "sowt";
    require(samples_.little_endian || format.substr(18, 4) == "NONE",
            "Compressed AIFC audio is not supported for lossless CD import");
    // The name is a count byte and its text, padded to an even total. A count of 14 gives 15 + 23
    // = 38, and a count of 5 gives 28.
    require(length == (big_endian(format.substr(22, 1)) | 1) + 23, "AIFC compression name is malformed");
  }

  void take_sound(u64 at, u64 length) {
    require(length >= 8 && !stored_bytes_, "AIFF SSND chunk is invalid");
    const u64 skipped = big_endian(bytes_at(at, 4));
    require(skipped <= length - 8, "AIFF sound offset exceeds its chunk");
    samples_.offset = at + 8 + skipped;
    stored_bytes_ = length - 8 - skipped;
  }

  void take_version(u64 at, u64 length) {
    require(length == 4 && !std::exchange(version_seen_, true), "AIFC version chunk is invalid");
    require(big_endian(bytes_at(at, 4)) == aifc_version, "AIFC version is unsupported");
  }

  zq::ArchiveSource& source_;
  Samples samples_;
  bool aifc_ = false, format_seen_ = false, version_seen_ = false;
  std::optional<u64> stored_bytes_;
};

// Builds 44 bytes with the numbers' lowest byte first. The RIFF size leaves out its own first 8
// bytes, hence the 36.
std::string wave_header(u64 sample_bytes) {
  const auto number = [](u64 value, int bytes) {
    std::string text;
    for (int i = 0; i < bytes; ++i) text += static_cast<char>(value >> 8 * i);
    return text;
  };
  constexpr u32 format_bytes = 16, plain_samples = 1;
  return "RIFF" + number(sample_bytes + 36, 4) + "WAVEfmt " + number(format_bytes, 4) + number(plain_samples, 2) +
         number(channels, 2) + number(sample_rate, 4) + number(sample_rate * frame_bytes, 4) + number(frame_bytes, 2) +
         number(sample_bits, 2) + "data" + number(sample_bytes, 4);
}

class PcmAiffSource : public zq::ArchiveSource {
 public:
  explicit PcmAiffSource(Source source)
      : source_(std::move(source)), samples_(AiffReader{*source_}.read()), header_(wave_header(samples_.bytes)) {}

  u64 size() const override { return header_.size() + samples_.bytes; }

  u64 read_at(u64 offset, std::span<u8> output) override {
    const u64 count = offset < size() ? std::min<u64>(output.size(), size() - offset) : 0;
    u64 done = 0;
    for (; done < count && offset + done < header_.size(); ++done)
      output[done] = static_cast<u8>(header_[offset + done]);
    while (done < count) done += read_block(offset + done - header_.size(), output.subspan(done, count - done));
    return count;
  }

 private:
  // A read may begin and end within a sample, whose two bytes change places.
  u64 read_block(u64 at, std::span<u8> output) {
    std::array<u8, block_bytes> block;
    // Reading starts at a sample's first byte and ends after a whole sample. For 4 bytes from 3
    // on, odd is 1 and 6 bytes are read from 2 on.
    const u64 odd = at % 2, count = std::min<u64>(output.size(), block_bytes - odd), whole = (count + odd + 1) / 2 * 2;
    read_exact(*source_, samples_.offset + at - odd, std::span{block}.first(whole));
    const u64 other_byte = samples_.little_endian ? 0 : 1;
    // An exclusive or with 1 picks the other byte of the same sample; with 0 the order stays.
    for (u64 i = 0; i < count; ++i) output[i] = block[(i + odd) ^ other_byte];
    return count;
  }

  // The order of these members matters: the samples are read through source_, and the header is
  // made from samples_.
  Source source_;
  Samples samples_;
  std::string header_;
};

}  // namespace

Source aiff_to_wave(Source source) {
  if (!source) throw std::invalid_argument("AIFF source is missing");
  return std::make_unique<PcmAiffSource>(std::move(source));
}

}  // namespace kry::content
