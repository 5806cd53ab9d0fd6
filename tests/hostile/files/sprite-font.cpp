#include "formats/fnt.h"
#include "support/byte-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

// Frames for the characters up to "K", all of the same two rows.
std::vector<u8> sample() {
  constexpr u32 frames = 'K', table = 16 + 40;
  ByteWriter w;
  w.numbers({0x00010100, 1, 0, 16});
  w.numbers<u16>({frames, 0}), w.put(0), w.text("letters", 32);
  for (u32 i = 0; i < frames; ++i) w.numbers({table + frames * 8, 1});
  w.numbers<u16>({3, 2, 0, 2}), w.bytes_of({0, 1, 0, 0});
  w.numbers({0, w.at() + 12, 0});
  w.put<u16>(2), w.bytes_of({3 << 1 | 1, 0});
  w.put<u16>(4), w.bytes_of({2 << 2, 9, 8, 7});
  return w.bytes;
}

const FileFormat format{"SpriteFont", sample,
                        [](std::span<const u8> file) { return problem(formats::fnt::parse_gaf(file)); }};

}  // namespace
}  // namespace zq::test
