/*
 * Damages a map of 2 x 2 cells, laid out by hand, and has each copy parsed.
 */
#include "formats/tnt.h"
#include "support/byte-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

// One tile, one feature and a small picture.
std::vector<u8> sample() {
  ByteWriter w;
  // The offsets must match what is written below: 64 + 2 = 66, 66 + 4 * 4 = 82, 82 + 1024 = 1106
  // and 1106 + 4 + 128 = 1238.
  w.numbers({formats::tnt::plain_version, 2, 2, 64, 66, 82, 1, 1, 1106, 0, 1238, 1, 0, 0, 0, 0});
  w.put<u16>(0);
  for (int cell = 0; cell < 4; ++cell) w.bytes_of({cell, 0xFF, 0xFF, 0});
  w.bytes.resize(1106, 7);
  w.put(0);
  w.text("Tree1", 128);
  w.numbers({1, 1});
  w.bytes_of({5});
  return w.bytes;
}

const FileFormat format{"Map", sample, [](std::span<const u8> file) { return problem(formats::tnt::parse(file)); },
                        256 << 20};

}  // namespace
}  // namespace zq::test
