// Packet frames: the records of one packet interval in one piece, compressed when that is shorter.
#include "netgame/session/packet-frames.h"

#include <zlib.h>

#include "netgame/session/message-bytes.h"

namespace zq::netgame::match {
namespace {

// decode_frame refuses a flags byte above this value, so a frame with another bit set is lost
// whole.
constexpr u8 compressed_flag = 1;
constexpr std::size_t shortest_worth_packing = 32;

// Setting a packer up costs more than packing a frame, so one is kept.
struct Packer {
  z_stream stream{};
  bool usable;
  Packer() {
    constexpr int window_bits = 12, memory_level = 4;  // a frame is never longer than this window
    usable = deflateInit2(&stream, Z_BEST_SPEED, Z_DEFLATED, window_bits, memory_level, Z_DEFAULT_STRATEGY) == Z_OK;
  }
  ~Packer() { deflateEnd(&stream); }
};

// Empty unless it is shorter than `plain`.
std::vector<u8> packed(std::span<const u8> plain) {
  thread_local Packer packer;
  if (plain.size() < shortest_worth_packing || !packer.usable) return {};
  // With one byte less room than `plain` has, deflate can't finish unless the result is shorter:
  // 100 bytes must pack into 99, else the vector is emptied.
  std::vector<u8> out(plain.size() - 1);
  z_stream& stream = packer.stream;
  // Keeps the set-up but clears the finished stream and `total_out`; without it the second frame
  // would fail.
  deflateReset(&stream);
  stream.next_in = const_cast<u8*>(plain.data());
  stream.avail_in = plain.size();
  stream.next_out = out.data();
  stream.avail_out = out.size();
  out.resize(deflate(&stream, Z_FINISH) == Z_STREAM_END ? stream.total_out : 0);
  return out;
}

// `plain` must already have the announced size. Data that unpacks to less or more, or leaves bytes
// over, is refused.
bool unpack(std::span<const u8> bytes, std::vector<u8>& plain) {
  uLongf size = plain.size();
  uLong used = bytes.size();
  return uncompress2(plain.data(), &size, bytes.data(), &used) == Z_OK && size == plain.size() && used == bytes.size();
}

}  // namespace

void append_frame_record(std::vector<u8>& plain, std::span<const u8> record) {
  // Low byte first: 300 is written as 2C 01. An empty record would make decode_frame refuse the
  // whole frame.
  plain.push_back(record.size() & 0xFF);
  plain.push_back(record.size() >> 8);
  plain.insert(plain.end(), record.begin(), record.end());
}

std::vector<u8> encode_frame(std::span<const u8> plain, bool compress) {
  const std::vector<u8> shorter = compress ? packed(plain) : std::vector<u8>{};
  MessageWriter out;
  out.put<u8>(shorter.empty() ? 0 : compressed_flag);
  // The plain size even when the body is packed, since the receiver makes room by it: 1000 bytes
  // packed into 400 leave as 403.
  out.put(static_cast<u16>(plain.size()));
  out.raw(shorter.empty() ? plain : shorter);
  return std::move(out.bytes);
}

bool frame_is_compressed(std::span<const u8> frame) { return !frame.empty() && (frame[0] & compressed_flag); }

std::optional<std::vector<std::vector<u8>>> decode_frame(std::span<const u8> frame, std::size_t max_plain_bytes) {
  MessageReader in{frame};
  const u8 flags = in.get<u8>();
  const std::size_t size = in.get<u16>();
  // Checked before room is made, so a frame can't ask for more than `max_plain_bytes`.
  if (in.failed || flags > compressed_flag || size == 0 || size > max_plain_bytes) return {};

  std::vector<u8> plain;
  if (flags & compressed_flag) {
    plain.resize(size);
    if (!unpack(in.rest, plain)) return {};
    // The reader now looks into `plain`, which therefore has to outlive the loop below.
    in.rest = plain;
  }
  if (in.rest.size() != size) return {};

  std::vector<std::vector<u8>> records;
  while (!in.rest.empty()) {
    const auto record = in.raw(in.get<u16>());
    if (record.empty()) return {};
    records.emplace_back(record.begin(), record.end());
  }
  return records;
}

}  // namespace zq::netgame::match
