// The directory of a zip archive that is too large to hold in memory.
#include <algorithm>
#include <functional>
#include <numeric>

#include "assets/zip/zip-records.h"
#include "assets/zip/zip-stream-names.h"
#include "assets/zip/zip-stream.h"
#include "base/little-endian.h"

namespace zq::formats::zip {

using namespace detail;

namespace {

struct Archive {
  const SourceHooks& source;
  u64 size;
  ZipError& error;

  bool read(u64 offset, std::span<u8> output) const {
    return (source.read && source.read(source.user, offset, output)) || fail(error, ZipStatus::read_failed, offset);
  }
};

// Where the central directory lies, by the ordinary end record or the 64-bit one.
struct End {
  u64 position = 0;  // of the record
  u64 disk = 0, directory_disk = 0;
  u64 entries_here = 0, entries = 0;
  u64 directory_size = 0, directory_offset = 0;
  bool zip64 = false;
};

// The ordinary record must say the same or point to the 64-bit one.
bool agrees(const EndRecord& end, const Zip64EndRecord& wide) {
  const auto same_16 = [](u16 narrow, u64 value) { return narrow == value || narrow == elsewhere_16; };
  const auto same_32 = [](u32 narrow, u64 value) { return narrow == value || narrow == elsewhere_32; };
  return same_16(end.disk, wide.disk) && same_16(end.directory_disk, wide.directory_disk) &&
         same_16(end.entries_here, wide.entries_here) && same_16(end.entries, wide.entries) &&
         same_32(end.directory_size, wide.directory_size) && same_32(end.directory_offset, wide.directory_offset);
}

bool read_wide_end(const Archive& archive, const EndRecord& narrow, const Zip64Locator& locator, u64 locator_at,
                   End& end) {
  const auto refuse = [&](ZipStatus status, u64 offset) { return fail(archive.error, status, offset); };
  if (locator.disk != 0 || locator.disks != 1) return refuse(ZipStatus::several_disks, locator_at);
  const u64 position = locator.end_offset;
  if (position > locator_at || locator_at - position < sizeof(Zip64EndRecord)) {
    return refuse(ZipStatus::bad_zip64, locator_at);
  }
  Zip64EndRecord wide;
  if (!archive.read(position, {reinterpret_cast<u8*>(&wide), sizeof wide})) return false;
  constexpr u64 counted_from = 12;
  const u64 room = locator_at - position - counted_from;
  if (wide.signature != Zip64EndRecord::marker || wide.size_after_this < sizeof wide - counted_from ||
      wide.size_after_this > room || !agrees(narrow, wide)) {
    return refuse(ZipStatus::bad_zip64, position);
  }
  end = {position,     wide.disk,           wide.directory_disk,   wide.entries_here,
         wide.entries, wide.directory_size, wide.directory_offset, true};
  return true;
}

bool find_end(const Archive& archive, End& end) {
  const u64 tail_size = std::min(archive.size, sizeof(EndRecord) + longest_comment + sizeof(Zip64Locator));
  const u64 tail_at = archive.size - tail_size;
  std::vector<u8> tail(tail_size);
  if (!archive.read(tail_at, tail)) return false;
  const auto found = find_end_record(tail);
  if (!found) return fail(archive.error, ZipStatus::no_end_record);

  const auto narrow = base::load<EndRecord>(tail.data() + *found);
  if (*found >= sizeof(Zip64Locator)) {
    const u64 locator_at = *found - sizeof(Zip64Locator);
    const auto locator = base::load<Zip64Locator>(tail.data() + locator_at);
    if (locator.signature == Zip64Locator::marker) {
      return read_wide_end(archive, narrow, locator, tail_at + locator_at, end);
    }
  }
  end = {tail_at + *found, narrow.disk,           narrow.directory_disk,   narrow.entries_here,
         narrow.entries,   narrow.directory_size, narrow.directory_offset, false};
  const bool escaped = narrow.disk == elsewhere_16 || narrow.directory_disk == elsewhere_16 ||
                       narrow.entries_here == elsewhere_16 || narrow.entries == elsewhere_16 ||
                       narrow.directory_size == elsewhere_32 || narrow.directory_offset == elsewhere_32;
  return !escaped || fail(archive.error, ZipStatus::bad_zip64, end.position);
}

bool check_end(const End& end, const StreamLimits& limits, ZipError& error) {
  const auto refuse = [&](ZipStatus status) { return fail(error, status, end.position); };
  if (end.disk != 0 || end.directory_disk != 0 || end.entries_here != end.entries) {
    return refuse(ZipStatus::several_disks);
  }
  if (end.entries > limits.entries) return refuse(ZipStatus::too_many_entries);
  if (end.directory_size > limits.directory_size) return refuse(ZipStatus::directory_too_large);
  if (end.directory_offset > end.position || end.directory_size > end.position - end.directory_offset ||
      end.directory_size / sizeof(CentralRecord) < end.entries) {
    return refuse(ZipStatus::past_the_end);
  }
  return true;
}

// Takes the values that the record has no room for from its extra field.
bool widen(const CentralRecord& record, std::span<const u8> extra, StreamEntry& entry, u32& disk) {
  entry.uncompressed_size = record.uncompressed_size;
  entry.compressed_size = record.compressed_size;
  entry.local_header_offset = record.local_header_offset;
  disk = record.disk;
  const auto field = find_extra(extra, zip64_field);
  std::span<const u8> rest = field ? *field : std::span<const u8>{};
  const auto take = [&](bool escaped, auto& value) {
    if (!escaped) return true;
    if (rest.size() < sizeof value) return false;
    value = base::load<std::remove_reference_t<decltype(value)>>(rest.data());
    rest = rest.subspan(sizeof value);
    return true;
  };
  return take(record.uncompressed_size == elsewhere_32, entry.uncompressed_size) &&
         take(record.compressed_size == elsewhere_32, entry.compressed_size) &&
         take(record.local_header_offset == elsewhere_32, entry.local_header_offset) &&
         take(record.disk == elsewhere_16, disk);
}

bool sizes_are_possible(const StreamEntry& entry) {
  if (entry.is_directory && entry.uncompressed_size != 0) return false;
  if (entry.method == method_stored) return entry.uncompressed_size == entry.compressed_size;
  return entry.compressed_size <= UINT64_MAX / most_inflation &&
         entry.uncompressed_size <= most_inflation * entry.compressed_size;
}

// Programs on Unix record what kind of file it was.
void read_file_type(const CentralRecord& record, StreamEntry& entry) {
  constexpr u8 unix_host = 3, os_x_host = 19;
  if (record.host != unix_host && record.host != os_x_host) return;
  const u32 type = record.external_attributes >> 16 & 0xF000;
  entry.is_symbolic_link = type == 0xA000;
  entry.is_special_file = !entry.is_symbolic_link && type != 0x4000 && (type & 0x7000) != 0;
}

bool read_record(std::span<const u8> directory, u64& at, u64 directory_at, const StreamLimits& limits,
                 StreamEntry& entry, ZipError& error) {
  const u64 offset = directory_at + at;
  if (directory.size() - at < sizeof(CentralRecord)) return fail(error, ZipStatus::past_the_end, offset);
  const auto record = base::load<CentralRecord>(directory.data() + at);
  if (record.signature != CentralRecord::marker) return fail(error, ZipStatus::bad_central_record, offset);
  const u64 name_at = at + sizeof record;
  const u64 extra_at = name_at + record.name_length;
  const u64 next = extra_at + record.extra_length + record.comment_length;
  if (next > directory.size()) return fail(error, ZipStatus::past_the_end, offset);
  const std::string_view stored{reinterpret_cast<const char*>(directory.data() + name_at), record.name_length};
  const auto extra = directory.subspan(extra_at, record.extra_length);

  const auto refuse = [&](ZipStatus status) { return fail(error, status, offset, stored); };
  if (stored.size() > longest_name) return refuse(ZipStatus::name_too_long);
  u32 disk = 0;
  if (!widen(record, extra, entry, disk)) return refuse(ZipStatus::bad_zip64);
  if (disk != 0) return refuse(ZipStatus::several_disks);
  if (record.flags & encrypted_flags) return refuse(ZipStatus::encrypted);
  if (record.method != method_stored && record.method != method_deflated) return refuse(ZipStatus::unknown_method);
  auto name = decode_name(stored, record.flags & utf8_flag, extra, record.host);
  if (!name) return refuse(ZipStatus::not_utf8);

  entry.name = std::move(*name);
  if (entry.name != stored) entry.recorded_name = stored;
  entry.method = record.method;
  entry.crc32 = record.crc32;
  entry.is_directory = is_folder_name(entry.name);
  const auto refuse_decoded = [&](ZipStatus status) { return fail(error, status, offset, entry.name); };
  if (!name_is_safe(entry.name)) return refuse_decoded(ZipStatus::unsafe_name);
  if (entry.uncompressed_size > limits.entry_size) return refuse_decoded(ZipStatus::entry_too_large);
  if (!sizes_are_possible(entry)) return refuse_decoded(ZipStatus::wrong_size);
  read_file_type(record, entry);
  at = next;
  return true;
}

// The numbers of the entries in the order of what `key` gives for each.
template <class Key>
std::vector<u64> sorted_by(const std::vector<StreamEntry>& entries, Key key) {
  std::vector<u64> order(entries.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [&](u64 i) -> decltype(auto) { return std::invoke(key, entries[i]); });
  return order;
}

bool check_names(const std::vector<StreamEntry>& entries, const std::vector<u64>& record_offsets, ZipError& error) {
  const auto order = sorted_by(entries, &StreamEntry::name);
  for (u64 i = 1; i < order.size(); ++i) {
    const std::string& name = entries[order[i]].name;
    if (name == entries[order[i - 1]].name) {
      return fail(error, ZipStatus::duplicate_name, record_offsets[order[i]], name);
    }
  }
  return true;
}

// Each entry must end before the next one begins, the last before the directory.
bool set_data_limits(std::vector<StreamEntry>& entries, u64 directory_at, ZipError& error) {
  const auto order = sorted_by(entries, &StreamEntry::local_header_offset);
  for (u64 i = 0; i < order.size(); ++i) {
    StreamEntry& entry = entries[order[i]];
    const u64 start = entry.local_header_offset;
    entry.data_limit = i + 1 < order.size() ? entries[order[i + 1]].local_header_offset : directory_at;
    const u64 header = sizeof(LocalHeader) + recorded_name_of(entry).size();
    if (entry.data_limit < start || entry.data_limit - start < header ||
        entry.data_limit - start - header < entry.compressed_size) {
      return fail(error, ZipStatus::overlapping, start, entry.name);
    }
  }
  return true;
}

}  // namespace

const std::string& recorded_name_of(const StreamEntry& entry) {
  return entry.recorded_name.empty() ? entry.name : entry.recorded_name;
}

bool read_stream_directory(const SourceHooks& source, u64 archive_size, const StreamLimits& limits,
                           StreamDirectory& directory, ZipError& error) {
  directory = {};
  error = {};
  if (archive_size > limits.archive_size) return fail(error, ZipStatus::archive_too_large);
  if (archive_size < sizeof(EndRecord)) return fail(error, ZipStatus::no_end_record);
  const Archive archive{source, archive_size, error};
  End end;
  if (!find_end(archive, end) || !check_end(end, limits, error)) return false;
  std::vector<u8> records(end.directory_size);
  if (!archive.read(end.directory_offset, records)) return false;

  StreamDirectory read;
  read.zip64 = end.zip64;
  std::vector<u64> record_offsets;
  u64 at = 0;
  while (read.entries.size() < end.entries) {
    record_offsets.push_back(end.directory_offset + at);
    StreamEntry entry;
    if (!read_record(records, at, end.directory_offset, limits, entry, error)) return false;
    read.uncompressed_size += entry.uncompressed_size;
    read.compressed_size += entry.compressed_size;
    read.entries.push_back(std::move(entry));
  }
  if (at != records.size()) return fail(error, ZipStatus::bad_central_record, end.directory_offset + at);
  if (!check_names(read.entries, record_offsets, error)) return false;
  if (!set_data_limits(read.entries, end.directory_offset, error)) return false;
  directory = std::move(read);
  return true;
}

}  // namespace zq::formats::zip
