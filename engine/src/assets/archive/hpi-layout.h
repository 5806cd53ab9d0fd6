// HPI layout: how the game's archives lie in their files.
#pragma once

#include <span>
#include <string_view>

#include "base/numbers.h"

namespace zq::formats::hpi {

constexpr u32 marker = 0x49504148;  // "HAPI"
constexpr u32 version = 0x00010000;
constexpr u64 chunk_size = 65536;  // of a packed file, once decoded

struct Header {
  u32 marker = hpi::marker;
  u32 version = hpi::version;
  u32 directory_size = 0;  // from the start of the file
  u32 key = 0;
  u32 root = 0;
};
struct DirectoryRecord {
  i32 count = 0;
  u32 entries = 0;
};
#pragma pack(push, 1)
struct EntryRecord {
  u32 name = 0;
  u32 record = 0;
  u8 flags = 0;
};
struct FileRecord {
  u32 data = 0;
  u32 size = 0;
  u8 compression = 0;
};
#pragma pack(pop)
static_assert(sizeof(Header) == 20 && sizeof(EntryRecord) == 9 && sizeof(FileRecord) == 9);

// An archive's last bytes say whose it is.
constexpr std::string_view own_trailer = "Zaqmire independent content archive.";
constexpr std::string_view makers_trailer = "Copyright";  // a year follows, and whoever made the game
constexpr u64 trailer_size = 36;
static_assert(own_trailer.size() == trailer_size);

// The same again undoes it. `position` is that of the first byte in the archive.
inline void scramble(std::span<u8> bytes, u64 position, u8 archive_key) {
  if (archive_key == 0) return;
  const u8 mask = static_cast<u8>(~archive_key);
  const u8 start = static_cast<u8>(position);
  for (u64 i = 0; i < bytes.size(); ++i) bytes[i] ^= static_cast<u8>(start + i) ^ mask;
}

}  // namespace zq::formats::hpi
