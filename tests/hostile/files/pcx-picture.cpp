#include "formats/pictures/pcx.h"
#include "support/byte-writer.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

// 20 x 10 pixels, each row one run and some single ones, and a palette.
std::vector<u8> sample() {
  ByteWriter w;
  w.bytes_of({10, 5, 1, 8});
  w.numbers<u16>({0, 0, 19, 9, 0, 0});
  w.bytes.resize(65);
  w.bytes_of({1});
  w.put<u16>(20);
  w.bytes.resize(128);
  for (int row = 0; row < 10; ++row) w.bytes_of({0xC0 + 17, row, 1, 2, 3});
  w.bytes_of({12});
  w.bytes.resize(w.bytes.size() + 768, 100);
  return w.bytes;
}

const FileFormat format{"PcxPicture", sample, [](std::span<const u8> file) { return problem(decode_pcx(file)); },
                        512 << 20};

}  // namespace
}  // namespace zq::test
