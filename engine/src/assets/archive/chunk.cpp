/*
 * Packs and unpacks single chunks: a header followed by a payload that may be scrambled.
 * write_chunk() scrambles first and then takes the checksum, and unsquash_archive_block() goes the
 * other way, checking the stored bytes before it unscrambles and decodes them. Zlib payloads go
 * through uncompress_legacy(), which can also be used alone.
 */
#include "assets/archive/chunk.h"

#include <zlib.h>

#include <algorithm>

#include "assets/archive/lz77.h"
#include "base/enum-rows.h"
#include "base/little-endian.h"

namespace zq {
namespace {

using formats::hpi::SquashStatus;

constexpr base::EnumRow<SquashStatus, const char*> kSquashNames[] = {
    {SquashStatus::ok, "SQUASHERR_OK"},
    {SquashStatus::bad_header, "SQUASHERR_BADHEADER"},
    {SquashStatus::bad_checksum, "SQUASHERR_BADCHECKSUM"},
    {SquashStatus::bad_unpack_size, "SQUASHERR_BADUNPACKSIZE"},
    {SquashStatus::bad_unpack_type, "SQUASHERR_BADUNPACKTYPE"},
    {SquashStatus::bad_pack_type, "SQUASHERR_BADPACKTYPE"},
    {SquashStatus::bad_params, "SQUASHERR_BADPARAMS"}};
static_assert(base::rows_in_order(kSquashNames));

// How many bytes the payload decoded to, or nothing when it is damaged.
std::optional<u64> decode_payload(u8 method, std::span<const u8> payload, std::span<u8> output, u32 decoded_length) {
  if (method == formats::sqsh::method_zlib) {
    u32 length = decoded_length;
    if (uncompress_legacy(output, length, payload) != Z_OK) return {};
    return length;
  }
  // The decoder gets the whole output and may stop short of or beyond the promised length; the
  // caller compares.
  if (method == formats::sqsh::method_lz77) {
    const auto result = formats::sqsh::decode_lz77_into(payload, output);
    if (result.status == formats::sqsh::Lz77Status::finished) return result.produced;
  }
  return {};
}

}  // namespace

namespace formats::sqsh {

// The key is the byte's position modulo 256. Byte 0x41 at position 3 becomes 0x41 ^ 3 = 0x42, plus
// 3 = 0x45.
void encrypt_chunk(std::span<u8> payload) {
  for (u64 i = 0; i < payload.size(); ++i) {
    const u8 key = static_cast<u8>(i);
    payload[i] = static_cast<u8>((payload[i] ^ key) + key);
  }
}

// The steps of encrypt_chunk() undone in reverse order: 0x45 - 3 = 0x42, ^ 3 = 0x41.
void decrypt_chunk(std::span<u8> payload) {
  for (u64 i = 0; i < payload.size(); ++i) {
    const u8 key = static_cast<u8>(i);
    payload[i] = static_cast<u8>(payload[i] - key) ^ key;
  }
}

u32 chunk_checksum(std::span<const u8> payload) {
  u32 sum = 0;
  for (const u8 byte : payload) sum += byte;
  return sum;
}

std::vector<u8> write_chunk(std::vector<u8> payload, u8 method, bool scrambled, u32 decoded_length) {
  if (scrambled) encrypt_chunk(payload);
  ChunkHeader header;
  header.method = method;
  header.scrambled = scrambled;
  header.stored_length = static_cast<u32>(payload.size());
  header.decoded_length = decoded_length;
  // Taken after scrambling, because the reader sums the bytes before it unscrambles them.
  header.checksum = chunk_checksum(payload);
  std::vector<u8> chunk(sizeof header + payload.size());
  std::memcpy(chunk.data(), &header, sizeof header);
  std::ranges::copy(payload, chunk.begin() + sizeof header);
  return chunk;
}

}  // namespace formats::sqsh

const char* squash_status_name(SquashStatus status) { return base::said_or(kSquashNames, status, nullptr); }

SquashStatus unsquash_archive_block(std::span<u8> output, std::span<u8> chunk) {
  using formats::sqsh::ChunkHeader;
  if (chunk.size() < sizeof(ChunkHeader)) return SquashStatus::bad_header;
  const auto header = base::load<ChunkHeader>(chunk.data());
  if (header.marker != formats::sqsh::chunk_marker) return SquashStatus::bad_header;
  if (header.method > 3) return SquashStatus::bad_unpack_type;
  // The size check above keeps this subtraction from wrapping. Bytes beyond the stored length are
  // ignored.
  if (header.stored_length > chunk.size() - sizeof(ChunkHeader)) return SquashStatus::bad_checksum;

  const auto payload = chunk.subspan(sizeof(ChunkHeader), header.stored_length);
  if (formats::sqsh::chunk_checksum(payload) != header.checksum) return SquashStatus::bad_checksum;
  if (header.scrambled) formats::sqsh::decrypt_chunk(payload);
  if (header.decoded_length > output.size()) return SquashStatus::bad_params;

  const u32 length = header.decoded_length;
  // An empty optional equals no length, so damaged data and a wrong length both end as
  // bad_unpack_size.
  return decode_payload(header.method, payload, output, length) == length ? SquashStatus::ok
                                                                          : SquashStatus::bad_unpack_size;
}

// Output is limited to the smaller of `length` and the span. `length` changes only when the stream
// reached its end; on failure it keeps the caller's value.
i32 uncompress_legacy(std::span<u8> output, u32& length, std::span<const u8> input) {
  z_stream stream{};
  if (const int error = inflateInit(&stream)) return error;
  // zlib's field is not const by default, but inflate does not write to its input.
  stream.next_in = const_cast<u8*>(input.data());
  stream.avail_in = static_cast<uInt>(input.size());
  stream.next_out = output.data();
  stream.avail_out = static_cast<uInt>(std::min<u64>(length, output.size()));
  const int status = inflate(&stream, Z_FINISH);
  if (status == Z_STREAM_END) length = static_cast<u32>(stream.total_out);
  inflateEnd(&stream);
  if (status == Z_STREAM_END) return Z_OK;
  // Z_OK here means that the stream has not ended, which is a failure for a caller that wants all
  // of it.
  return status == Z_OK ? Z_BUF_ERROR : status;
}

}  // namespace zq
