// Relay frames: how messages lie on the relay's stream, and game payloads in its datagrams.
#include "network/relay/frames.h"

#include <algorithm>

namespace kry::network {
namespace {

// Packs texts into frames with a four-byte big-endian length, packs game payloads into relay
// datagrams, and cuts a byte stream back into texts. FrameReader takes bytes by append and gives
// whole texts by pop, while offset marks what has been read. A length of zero or above the limit
// makes the reader invalid, and it then refuses everything until reset.
bool valid_length(u32 length) { return length > 0 && length <= max_frame_text_bytes; }

}  // namespace

// The bytes are widened before the shift, since a first byte of 0x80 or more would not fit a
// signed int. 00 00 01 02 reads as 258.
u32 read_be32(const u8* from) { return u32{from[0]} << 24 | u32{from[1]} << 16 | u32{from[2]} << 8 | from[3]; }
// Not called by the engine.
u64 read_be64(const u8* from) { return u64{read_be32(from)} << 32 | read_be32(from + 4); }

void write_be32(u8* to, u32 value) {
  for (int i = 0; i < 4; ++i) to[i] = static_cast<u8>(value >> (24 - 8 * i));
}

void write_be64(u8* to, u64 value) {
  write_be32(to, static_cast<u32>(value >> 32));
  write_be32(to + 4, static_cast<u32>(value));
}

bool valid_hex(std::string_view text, std::size_t bytes) {
  return text.size() == 2 * bytes && text.find_first_not_of("0123456789abcdefABCDEF") == text.npos;
}

// The length does not count its own four bytes: a text of four letters starts with 00 00 00 04.
std::vector<u8> stream_frame(std::string_view text) {
  std::vector<u8> frame(frame_header_bytes + text.size());
  write_be32(frame.data(), static_cast<u32>(text.size()));
  std::ranges::copy(text, frame.begin() + frame_header_bytes);
  return frame;
}

// The kind is at byte 0, the participant at 1 to 4, the counter at 5 to 12 and the payload from 13
// on.
std::vector<u8> relay_datagram(u32 participant, u64 counter, std::span<const u8> payload) {
  std::vector<u8> datagram(relay_datagram_header_bytes + payload.size());
  datagram[0] = relay_datagram_kind;
  write_be32(&datagram[datagram_participant_offset], participant);
  write_be64(&datagram[datagram_participant_offset + sizeof participant], counter);
  std::ranges::copy(payload, datagram.begin() + relay_datagram_header_bytes);
  return datagram;
}

bool FrameReader::append(std::span<const u8> bytes) {
  // Only unread bytes count against the limit, because those already popped are erased just below.
  invalid = invalid || bytes.size() > max_buffered_bytes - (buffer.size() - offset);
  if (invalid) return false;
  buffer.erase(buffer.begin(), buffer.begin() + offset);
  offset = 0;
  buffer.insert(buffer.end(), bytes.begin(), bytes.end());
  // A bad first length is noticed at once, before its text is waited for. Lengths of later frames
  // are checked in pop.
  invalid = buffer.size() >= frame_header_bytes && !valid_length(read_be32(buffer.data()));
  return !invalid;
}

bool FrameReader::pop(std::string& text) {
  const std::size_t unread = buffer.size() - offset;
  if (invalid || unread < frame_header_bytes) return false;
  const u32 length = read_be32(&buffer[offset]);
  invalid = !valid_length(length);
  // With 10 unread bytes a length of 6 is complete, as 4 + 6 = 10. A shorter rest stays in the
  // buffer for the next append.
  if (invalid || unread < frame_header_bytes + length) return false;
  text.assign(reinterpret_cast<const char*>(&buffer[offset + frame_header_bytes]), length);
  offset += frame_header_bytes + length;
  return true;
}

void FrameReader::reset() { *this = {}; }

}  // namespace kry::network
