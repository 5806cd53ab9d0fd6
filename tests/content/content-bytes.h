// Archives, tracks and digests as texts, to lay sources out with.
#pragma once

#include "content/digests.h"
#include "support/archive-writer.h"
#include "support/folder-tree.h"

namespace kry::content {

using zq::test::read_tree;
using zq::test::Tree;
using zq::test::write_tree;
using zq::test::operator+;

inline std::string archive_of(const Tree& files) {
  std::vector<zq::test::NewFile> entries;
  for (const auto& [name, contents] : files)
    entries.push_back({name, zq::test::bytes_of(contents), zq::test::packed_zlib});
  const std::vector<u8> bytes = zq::test::write_archive(entries);
  return {bytes.begin(), bytes.end()};
}

inline std::string sha256_of(const std::string& text) {
  return digest_text(zq::base::sha256::digest_of(zq::test::bytes_of(text)));
}

// Writes the lowest bytes of the value, highest first: 0x0102 in 2 bytes gives 01 02. Higher bytes
// are dropped.
inline std::string big_endian(u64 value, int bytes = 4) {
  std::string text;
  while (bytes-- > 0) text += static_cast<char>(value >> 8 * bytes);
  return text;
}
// The size leaves out the zero byte that pads odd contents to an even length.
inline std::string chunk(const std::string& name, const std::string& contents) {
  return name + big_endian(contents.size()) + contents + std::string(contents.size() % 2, '\0');
}
// The sample rate is an 80-bit float: exponent 0x400E is 16383 + 15, and the mantissa begins with
// 0xAC44, which makes 44100.
inline std::string format_chunk(u64 frames, const std::string& compression = "", u64 channels = 2) {
  return chunk("COMM", big_endian(channels, 2) + big_endian(frames) + big_endian(16, 2) + big_endian(0x400EAC44) +
                           std::string(6, '\0') + compression);
}
// Only writes the offset field; the bytes to be skipped have to stand at the front of samples.
inline std::string sound_chunk(const std::string& samples, u64 skipped = 0) {
  return chunk("SSND", big_endian(skipped) + big_endian(0) + samples);
}
// Two channels of 2 bytes make 4 bytes a frame.
inline std::string aiff_of(const std::string& samples) {
  return chunk("FORM", "AIFF" + format_chunk(samples.size() / 4) + sound_chunk(samples));
}

}  // namespace kry::content
