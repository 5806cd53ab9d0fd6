// Zip records: how the parts of a ZIP archive lie in its file, and what both readers ask of them.
#pragma once

#include <optional>
#include <span>
#include <string_view>

#include "assets/zip/zip.h"

namespace zq::formats::zip::detail {

#pragma pack(push, 1)
struct LocalHeader {
  static constexpr u32 marker = 0x04034B50;
  u32 signature = marker;
  u16 version_needed = 20;
  u16 flags = 0;
  u16 method = 0;
  u16 time = 0;
  u16 date = 0x0021;  // 1 January 1980
  u32 crc32 = 0;
  u32 compressed_size = 0;
  u32 uncompressed_size = 0;
  u16 name_length = 0;
  u16 extra_length = 0;
};

struct CentralRecord {
  static constexpr u32 marker = 0x02014B50;
  u32 signature = marker;
  u8 version_made_by = 20;
  u8 host = 0;
  u16 version_needed = 20;
  u16 flags = 0;
  u16 method = 0;
  u16 time = 0;
  u16 date = 0x0021;
  u32 crc32 = 0;
  u32 compressed_size = 0;
  u32 uncompressed_size = 0;
  u16 name_length = 0;
  u16 extra_length = 0;
  u16 comment_length = 0;
  u16 disk = 0;
  u16 internal_attributes = 0;
  u32 external_attributes = 0;
  u32 local_header_offset = 0;
};

struct EndRecord {
  static constexpr u32 marker = 0x06054B50;
  u32 signature = marker;
  u16 disk = 0;
  u16 directory_disk = 0;
  u16 entries_here = 0;
  u16 entries = 0;
  u32 directory_size = 0;
  u32 directory_offset = 0;
  u16 comment_length = 0;
};

struct Zip64Locator {
  static constexpr u32 marker = 0x07064B50;
  u32 signature;
  u32 disk;
  u64 end_offset;
  u32 disks;
};

struct Zip64EndRecord {
  static constexpr u32 marker = 0x06064B50;
  u32 signature;
  u64 size_after_this;
  u16 version_made_by;
  u16 version_needed;
  u32 disk;
  u32 directory_disk;
  u64 entries_here;
  u64 entries;
  u64 directory_size;
  u64 directory_offset;
};
#pragma pack(pop)
static_assert(sizeof(LocalHeader) == 30 && sizeof(CentralRecord) == 46 && sizeof(EndRecord) == 22);
static_assert(sizeof(Zip64Locator) == 20 && sizeof(Zip64EndRecord) == 56);

// A field that holds this has its value in the 64-bit extension.
constexpr u16 elsewhere_16 = 0xFFFF;
constexpr u32 elsewhere_32 = 0xFFFFFFFF;

constexpr u16 encrypted_flags = 1 << 0 | 1 << 6 | 1 << 13;
constexpr u16 sizes_follow_flag = 1 << 3;  // zeros in the local header; the central record has the values
constexpr u16 utf8_flag = 1 << 11;

constexpr u16 method_stored = 0;
constexpr u16 method_deflated = 8;
constexpr u64 most_inflation = 1032;  // deflate can't do better

constexpr u64 longest_comment = 65535;

// Where in `tail`, the end of an archive, its end record begins.
std::optional<u64> find_end_record(std::span<const u8> tail);

// Always false: returns a failure and notes it.
bool fail(ZipError& error, ZipStatus status, u64 offset = 0, std::string_view name = {});

inline bool is_folder_name(std::string_view name) { return name.ends_with('/'); }

}  // namespace zq::formats::zip::detail
