// Reads a zip archive that lies in memory.
#include <zlib.h>

#include <algorithm>

#include "assets/zip/inflater.h"
#include "assets/zip/zip-records.h"
#include "assets/zip/zip.h"
#include "base/little-endian.h"

namespace zq::formats::zip {

using namespace detail;

namespace {

bool check_end(const EndRecord& end, u64 position, ZipError& error) {
  if (end.disk == elsewhere_16 || end.directory_disk == elsewhere_16 || end.entries_here == elsewhere_16 ||
      end.entries == elsewhere_16 || end.directory_size == elsewhere_32 || end.directory_offset == elsewhere_32) {
    return fail(error, ZipStatus::needs_zip64, position);
  }
  if (end.disk != 0 || end.directory_disk != 0 || end.entries_here != end.entries) {
    return fail(error, ZipStatus::several_disks, position);
  }
  if (end.entries > most_entries) return fail(error, ZipStatus::too_many_entries, position);
  if (u64{end.directory_offset} + end.directory_size > position) {
    return fail(error, ZipStatus::past_the_end, position);
  }
  return true;
}

bool check_record(const CentralRecord& record, const CentralDirectory& directory, std::string_view name, u64 position,
                  ZipError& error) {
  const auto refuse = [&](ZipStatus status) { return fail(error, status, position, name); };
  if (record.disk == elsewhere_16 || record.compressed_size == elsewhere_32 ||
      record.uncompressed_size == elsewhere_32 || record.local_header_offset == elsewhere_32) {
    return refuse(ZipStatus::needs_zip64);
  }
  if (record.disk != 0) return refuse(ZipStatus::several_disks);
  if (record.flags & encrypted_flags) return refuse(ZipStatus::encrypted);
  if (record.method != method_stored && record.method != method_deflated) return refuse(ZipStatus::unknown_method);
  if (name.size() > longest_name) return refuse(ZipStatus::name_too_long);
  if (!name_is_safe(name)) return refuse(ZipStatus::unsafe_name);
  if (find_entry(directory, name)) return refuse(ZipStatus::duplicate_name);
  return true;
}

bool check_sizes(const Entry& entry, u64 position, ZipError& error) {
  if (entry.uncompressed_size > largest_entry) {
    return fail(error, ZipStatus::entry_too_large, position, entry.name);
  }
  const u64 most = entry.method == method_deflated ? most_inflation * entry.compressed_size : entry.compressed_size;
  const bool exact = entry.method == method_deflated || entry.uncompressed_size == entry.compressed_size;
  if (entry.uncompressed_size > most || !exact || (entry.is_directory && entry.uncompressed_size != 0)) {
    return fail(error, ZipStatus::wrong_size, position, entry.name);
  }
  return true;
}

// The entry's packed bytes, once its local header has said the same as its central record.
bool locate_data(std::span<const u8> archive, const Entry& entry, std::span<const u8>& data, ZipError& error) {
  const base::FileView file{archive};
  const u64 start = entry.local_header_offset;
  const auto refuse = [&](ZipStatus status) { return fail(error, status, start, entry.name); };
  if (!file.has(start, sizeof(LocalHeader))) return refuse(ZipStatus::past_the_end);
  const auto header = base::load<LocalHeader>(file.at(start));
  if (header.signature != LocalHeader::marker) return refuse(ZipStatus::bad_local_header);
  const u64 name_at = start + sizeof(LocalHeader);
  const u64 data_at = name_at + header.name_length + header.extra_length;
  if (data_at > archive.size()) return refuse(ZipStatus::past_the_end);

  const std::string_view name{reinterpret_cast<const char*>(file.at(name_at)), header.name_length};
  if (name != entry.name) return refuse(ZipStatus::bad_local_header);
  if (header.flags & encrypted_flags) return refuse(ZipStatus::encrypted);
  if (header.method != entry.method) return refuse(ZipStatus::bad_local_header);
  if (header.compressed_size == elsewhere_32 || header.uncompressed_size == elsewhere_32) {
    return refuse(ZipStatus::needs_zip64);
  }
  const auto agrees = [&](u32 local, u32 central) {
    return local == central || (local == 0 && (header.flags & sizes_follow_flag));
  };
  if (!agrees(header.crc32, entry.crc32) || !agrees(header.compressed_size, entry.compressed_size) ||
      !agrees(header.uncompressed_size, entry.uncompressed_size)) {
    return refuse(ZipStatus::bad_local_header);
  }
  if (!file.has(data_at, entry.compressed_size)) return refuse(ZipStatus::past_the_end);
  data = archive.subspan(data_at, entry.compressed_size);
  return true;
}

ZipStatus inflate_whole(std::span<const u8> packed, std::span<u8> bytes) {
  Inflater inflater;
  if (!inflater.start()) return ZipStatus::bad_deflate;
  const auto [consumed, produced, finished, failed] = inflater.pass(packed, bytes);
  if (finished) {
    return produced == bytes.size() && consumed == packed.size() ? ZipStatus::ok : ZipStatus::wrong_size;
  }
  return failed || produced < bytes.size() ? ZipStatus::bad_deflate : ZipStatus::wrong_size;
}

bool read_records(std::span<const u8> archive, const EndRecord& found, CentralDirectory& directory, ZipError& error) {
  u64 position = found.directory_offset;
  const u64 end = position + found.directory_size;
  while (directory.entries.size() < found.entries) {
    if (end - position < sizeof(CentralRecord)) return fail(error, ZipStatus::past_the_end, position);
    const auto record = base::load<CentralRecord>(archive.data() + position);
    if (record.signature != CentralRecord::marker) return fail(error, ZipStatus::bad_central_record, position);
    const u64 name_at = position + sizeof record;
    const u64 next = name_at + record.name_length + record.extra_length + record.comment_length;
    if (next > end) return fail(error, ZipStatus::past_the_end, position);

    const std::string_view name{reinterpret_cast<const char*>(archive.data() + name_at), record.name_length};
    if (!check_record(record, directory, name, position, error)) return false;
    const Entry entry{
        .name = std::string{name},
        .method = record.method,
        .crc32 = record.crc32,
        .compressed_size = record.compressed_size,
        .uncompressed_size = record.uncompressed_size,
        .local_header_offset = record.local_header_offset,
        .is_directory = is_folder_name(name),
    };
    std::span<const u8> data;
    if (!check_sizes(entry, position, error) || !locate_data(archive, entry, data, error)) return false;
    directory.entries.push_back(entry);
    position = next;
  }
  return position == end || fail(error, ZipStatus::bad_central_record, position);
}

}  // namespace

bool read_directory(std::span<const u8> archive, CentralDirectory& directory, ZipError& error) {
  directory = {};
  error = {};
  if (archive.size() > largest_archive) return fail(error, ZipStatus::archive_too_large);
  const auto position = find_end_record(archive);
  if (!position) return fail(error, ZipStatus::no_end_record);
  const auto end = base::load<EndRecord>(archive.data() + *position);
  if (!check_end(end, *position, error)) return false;
  CentralDirectory read;
  if (!read_records(archive, end, read, error)) return false;
  directory = std::move(read);
  return true;
}

bool read_entry(std::span<const u8> archive, const Entry& entry, std::vector<u8>& bytes, ZipError& error) {
  bytes.clear();
  error = {};
  const auto refuse = [&](ZipStatus status) { return fail(error, status, entry.local_header_offset, entry.name); };
  if (archive.size() > largest_archive) return fail(error, ZipStatus::archive_too_large);
  if (entry.method != method_stored && entry.method != method_deflated) return refuse(ZipStatus::unknown_method);
  std::span<const u8> data;
  if (!check_sizes(entry, entry.local_header_offset, error) || !locate_data(archive, entry, data, error)) return false;

  std::vector<u8> result;
  if (entry.method == method_stored) {
    result.assign(data.begin(), data.end());
  } else {
    result.resize(entry.uncompressed_size);
    if (const auto status = inflate_whole(data, result); status != ZipStatus::ok) return refuse(status);
  }
  if (crc32_of(result) != entry.crc32) return refuse(ZipStatus::wrong_crc);
  bytes = std::move(result);
  return true;
}

const Entry* find_entry(const CentralDirectory& directory, std::string_view name) {
  const auto found = std::ranges::find(directory.entries, name, &Entry::name);
  return found == directory.entries.end() ? nullptr : &*found;
}

u32 crc32_of(std::span<const u8> bytes) { return static_cast<u32>(crc32_z(0, bytes.data(), bytes.size())); }

}  // namespace zq::formats::zip
