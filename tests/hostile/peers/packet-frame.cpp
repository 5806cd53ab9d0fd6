/*
 * Encodes the same four records once with and once without compression, and pairs each frame with
 * a reader that answers an empty string when decode_frame accepts it.
 */
#include "netgame/session/packet-frames.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace netgame::match;

template <bool compress>
std::vector<u8> sample() {
  std::vector<u8> plain;
  // Each record is filled with its own size, so 13 gives thirteen bytes of 13.
  for (const u8 size : {1, 65, 13, 40}) append_frame_record(plain, std::vector<u8>(size, size));
  return encode_frame(plain, compress);
}

std::string read(std::span<const u8> frame) { return decode_frame(frame, max_stream_frame_bytes) ? "" : "no frame"; }

const FileFormat stored{"StoredPacketFrame", sample<false>, read, 1 << 20};
const FileFormat compressed{"CompressedPacketFrame", sample<true>, read, 1 << 20};

}  // namespace
}  // namespace zq::test
