// Wave file: small sounds for tests.
#pragma once

#include <filesystem>
#include <vector>

#include "support/byte-writer.h"
#include "support/command.h"

namespace zq::test {

// A negative declared size means the true one is written; another value lets the header disagree
// with the bytes.
struct WaveChunk {
  const char* tag;
  std::vector<u8> bytes;
  i64 declared = -1;  // another size in the header
};

// Joins the chunks in the order given. The pad byte after an odd chunk is not counted in that
// chunk's size.
inline std::vector<u8> riff_file(const std::vector<WaveChunk>& chunks, bool padded = true) {
  ByteWriter file;
  file.text("RIFF", 4);
  file.put<u32>(0);
  file.text("WAVE", 4);
  for (const WaveChunk& chunk : chunks) {
    file.text(chunk.tag, 4);
    file.put(chunk.declared < 0 ? static_cast<u32>(chunk.bytes.size()) : static_cast<u32>(chunk.declared));
    file.append(chunk.bytes);
    if (padded && chunk.bytes.size() % 2) file.put<u8>(0);
  }
  // The size is known only now: the whole file less the tag and the size field, so 48 bytes give
  // 40.
  file.patch<u32>(4, file.at() - 8);
  return file.bytes;
}

inline WaveChunk format_chunk(u16 tag, u16 channels, u32 rate, u16 bits, std::size_t size = 16) {
  ByteWriter chunk;
  chunk.put(tag);
  chunk.put(channels);
  chunk.put(rate);
  chunk.put<u32>(rate * channels * bits / 8);
  chunk.put<u16>(static_cast<u16>(channels * bits / 8));
  chunk.put(bits);
  // A size of 14 cuts off the bits field; a larger one than 16 adds zeros.
  chunk.bytes.resize(size);
  return {"fmt ", chunk.bytes};
}

template <class Sample>
std::vector<u8> bytes_of_samples(const std::vector<Sample>& samples) {
  // Copies the samples as they lie in memory, so a valid WAV needs a little-endian machine.
  const auto* bytes = reinterpret_cast<const u8*>(samples.data());
  return {bytes, bytes + samples.size() * sizeof(Sample)};
}

inline std::vector<u8> wave_file(const std::vector<i16>& samples, u16 channels = 1, u32 rate = 44'100) {
  return riff_file({format_chunk(1, channels, rate, 16), {"data", bytes_of_samples(samples)}});
}

}  // namespace zq::test
