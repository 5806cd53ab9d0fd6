// Packet frames: the records of one packet interval in one piece, compressed when that is shorter.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::netgame::match {

// A frame is a flags byte, the plain size, and the records, each with its length before it.
inline constexpr std::size_t record_length_bytes = 2;
inline constexpr std::size_t max_stream_frame_bytes = 4096;    // plain
inline constexpr std::size_t max_datagram_frame_bytes = 1100;  // plain; a relay would send larger ones reliably
inline constexpr std::size_t max_record_bytes = max_stream_frame_bytes - record_length_bytes;
inline constexpr std::size_t max_datagram_record_bytes = max_datagram_frame_bytes - record_length_bytes;

void append_frame_record(std::vector<u8>& plain, std::span<const u8> record);
std::vector<u8> encode_frame(std::span<const u8> plain, bool compress);
bool frame_is_compressed(std::span<const u8> frame);
// The records, none of them empty; nothing when any part of the frame is wrong.
std::optional<std::vector<std::vector<u8>>> decode_frame(std::span<const u8> frame, std::size_t max_plain_bytes);

}  // namespace zq::netgame::match
