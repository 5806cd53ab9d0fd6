// Zip: small ZIP archives in memory, read and written.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::zip {

enum class ZipStatus : u8 {
  ok,
  archive_too_large,
  no_end_record,
  past_the_end,
  several_disks,
  too_many_entries,
  bad_central_record,
  bad_local_header,
  name_too_long,
  unsafe_name,
  duplicate_name,
  encrypted,
  unknown_method,
  needs_zip64,
  entry_too_large,
  bad_deflate,
  wrong_size,
  wrong_crc,
  read_failed,  // from here on only from archives that are not in memory
  write_failed,
  directory_too_large,
  bad_zip64,
  overlapping,
  not_utf8,
};
const char* zip_status_message(ZipStatus status);

struct ZipError {
  ZipStatus status = ZipStatus::ok;
  u64 offset = 0;    // in the archive; 0 where no place applies
  std::string name;  // of the entry, if it is one's fault
};

struct Entry {
  std::string name;  // as recorded
  u16 method = 0;    // 0 stored, 8 deflated
  u32 crc32 = 0;
  u32 compressed_size = 0;
  u32 uncompressed_size = 0;
  u32 local_header_offset = 0;
  bool is_directory = false;
};

struct CentralDirectory {
  std::vector<Entry> entries;
};

struct NewEntry {
  std::string_view name;  // with "/"; one at its end makes it a folder
  std::span<const u8> data;
};

constexpr u64 most_entries = 256;
constexpr u64 longest_name = 512;
constexpr u64 largest_archive = 1 << 30;
constexpr u64 largest_entry = 1 << 30;

// False with the reason in `error`, and what was to be filled left empty.
bool read_directory(std::span<const u8> archive, CentralDirectory& directory, ZipError& error);
bool read_entry(std::span<const u8> archive, const Entry& entry, std::vector<u8>& bytes, ZipError& error);
bool write_archive(std::span<const NewEntry> entries, std::vector<u8>& archive, ZipError& error);

const Entry* find_entry(const CentralDirectory& directory, std::string_view name);  // null when there is none

// A relative path that stays below its folder and can be a file on any system.
bool name_is_safe(std::string_view name);

u32 crc32_of(std::span<const u8> bytes);

}  // namespace zq::formats::zip
