/*
 * Turns plain bytes into a single chunk with a header, and turns such a chunk back. Packing works
 * out a bound for the method, compresses within it and leaves the header and the scrambling to the
 * chunk writer; unpacking goes through the archives' own unpacker.
 */
#include "data/squash.h"

#include <zlib.h>

#include "assets/archive/lz77.h"
#include "base/little-endian.h"

namespace zq::data::persist {
namespace {

namespace sqsh = formats::sqsh;

constexpr u64 spare_bytes = 119;

std::vector<u8> deflate_bytes(std::span<const u8> bytes, u64 limit) {
  std::vector<u8> packed(limit);
  // zlib takes the room from `length` and writes the packed size back, hence the resize. Too
  // little room gives an empty result, which squash_pack reports as bad_pack_type.
  uLongf length = static_cast<uLongf>(limit);
  if (compress(packed.data(), &length, bytes.data(), static_cast<uLong>(bytes.size())) != Z_OK) return {};
  packed.resize(length);
  return packed;
}

}  // namespace

// 1000 bytes give 1319 for LZ77 and 1219 for zlib. The spare bytes keep a usable method's bound
// above 0, so squash_pack can read 0 as a refusal.
u64 squash_bound(u64 length, u8 method) {
  if (method == sqsh::method_lz77) return length * 120 / 100 + spare_bytes;
  if (method == sqsh::method_zlib) return length * 110 / 100 + spare_bytes;
  return 0;
}

SquashStatus squash_pack(std::vector<u8>& block, std::span<const u8> bytes, u8 method, bool scramble) {
  block.clear();
  if (bytes.empty() || bytes.size() > UINT32_MAX) return SquashStatus::bad_params;
  const u64 bound = squash_bound(bytes.size(), method);
  if (!bound) return method > 3 ? SquashStatus::bad_unpack_type : SquashStatus::bad_pack_type;
  // The bound covers the whole block, so the header's share comes off before compressing.
  const u64 limit = bound - sizeof(sqsh::ChunkHeader);
  std::vector<u8> packed;
  if (method == sqsh::method_zlib) {
    packed = deflate_bytes(bytes, limit);
  } else if (auto encoded = sqsh::encode_lz77(bytes, limit)) {
    packed = std::move(*encoded.value);
  }
  if (packed.empty()) return SquashStatus::bad_pack_type;

  block = sqsh::write_chunk(std::move(packed), method, scramble, static_cast<u32>(bytes.size()));
  return SquashStatus::ok;
}

SquashStatus squash_unpack(std::span<u8> output, std::span<const u8> block) {
  std::vector<u8> copy(block.begin(), block.end());
  const SquashStatus status = unsquash_archive_block(output, copy);
  return status == SquashStatus::bad_params ? SquashStatus::bad_unpack_size : status;
}

u32 squash_unpacked_size(std::span<const u8> block) {
  if (block.size() < sizeof(sqsh::ChunkHeader)) return 0;
  const auto header = base::load<sqsh::ChunkHeader>(block.data());
  return header.marker == sqsh::chunk_marker ? header.decoded_length : 0;
}

const char* squash_status_name(SquashStatus status) { return zq::squash_status_name(status); }

}  // namespace zq::data::persist
