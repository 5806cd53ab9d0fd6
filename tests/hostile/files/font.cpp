/*
 * Damages a font whose 224 letters share one glyph, and has parse_fnt read each copy.
 */
#include "formats/fnt.h"
#include "support/byte-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

// Every letter is the same little box.
std::vector<u8> sample() {
  constexpr int first = 32, height = 4;
  ByteWriter w;
  w.bytes_of({height, 0, 1, first});
  // Each entry is 4 + 224 * 2 = 452, the first byte after the table, where the shared glyph
  // starts.
  for (int code = first; code < 256; ++code) w.put<u16>(4 + (256 - first) * 2);
  w.bytes_of({4, 0xF9, 0x9F});
  return w.bytes;
}

const FileFormat format{"Font", sample,
                        [](std::span<const u8> file) { return problem(formats::fnt::parse_fnt(file)); }};

}  // namespace
}  // namespace zq::test
