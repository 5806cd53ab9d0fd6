// Chunk: a piece of packed data that says how it was packed. Archives and saved games are made of them.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq {

namespace formats::hpi {

enum class SquashStatus : u8 {
  ok,
  bad_header,
  bad_checksum,
  bad_unpack_size,
  bad_unpack_type,
  bad_pack_type,
  bad_params,
};

}  // namespace formats::hpi

namespace formats::sqsh {

constexpr u32 chunk_marker = 0x48535153;  // "SQSH"
constexpr u8 chunk_version = 2;
constexpr u8 method_lz77 = 1;
constexpr u8 method_zlib = 2;

#pragma pack(push, 1)
struct ChunkHeader {
  u32 marker = chunk_marker;
  u8 version = chunk_version;
  u8 method = 0;
  u8 scrambled = 0;
  u32 stored_length = 0;
  u32 decoded_length = 0;
  u32 checksum = 0;  // of the payload as stored
};
#pragma pack(pop)
static_assert(sizeof(ChunkHeader) == 19);

void encrypt_chunk(std::span<u8> payload);
void decrypt_chunk(std::span<u8> payload);
u32 chunk_checksum(std::span<const u8> payload);

// A whole chunk from bytes that are packed already.
std::vector<u8> write_chunk(std::vector<u8> payload, u8 method, bool scrambled, u32 decoded_length);

}  // namespace formats::sqsh

// Null for a status that does not exist.
const char* squash_status_name(formats::hpi::SquashStatus status);

// Decodes one whole chunk into the front of `output`. A scrambled payload is unscrambled where it lies.
formats::hpi::SquashStatus unsquash_archive_block(std::span<u8> output, std::span<u8> chunk);

// Inflates one complete zlib stream and answers with zlib's own status. `length` is the most it may produce,
// afterwards what it has produced.
i32 uncompress_legacy(std::span<u8> output, u32& length, std::span<const u8> input);

}  // namespace zq
