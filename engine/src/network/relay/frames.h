// Relay frames: how messages lie on the relay's stream, and game payloads in its datagrams.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace kry::network {

using zq::u16, zq::u32, zq::u64, zq::u8;

inline constexpr std::size_t frame_header_bytes = 4;  // the length of the text
inline constexpr std::size_t max_frame_text_bytes = 98304;
inline constexpr std::size_t max_buffered_bytes = 4 << 20;  // at each stage of the reliable way

// A datagram is its kind, a participant (u32), the sender's counter (u64) and the payload.
inline constexpr u8 relay_datagram_kind = 1;
inline constexpr std::size_t datagram_participant_offset = 1, relay_datagram_header_bytes = 13;
inline constexpr std::size_t max_unreliable_payload_bytes = 1187, max_reliable_payload_bytes = 65536;

u32 read_be32(const u8* from);
u64 read_be64(const u8* from);
void write_be32(u8* to, u32 value);
void write_be64(u8* to, u64 value);

// Exactly two digits for each of `bytes`, in either case.
bool valid_hex(std::string_view text, std::size_t bytes);

std::vector<u8> stream_frame(std::string_view text);
std::vector<u8> relay_datagram(u32 participant, u64 counter, std::span<const u8> payload);

struct FrameReader {
  std::vector<u8> buffer;
  std::size_t offset = 0;  // of the first unread byte
  bool invalid = false;    // until `reset`

  bool append(std::span<const u8> bytes);
  bool pop(std::string& text);  // false too while the next frame is incomplete
  void reset();
};

}  // namespace kry::network
