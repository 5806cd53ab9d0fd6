// Writes a zip archive.
#include <algorithm>
#include <unordered_set>

#include "assets/zip/zip-records.h"
#include "assets/zip/zip.h"

namespace zq::formats::zip {

using namespace detail;

namespace {

// Runs before a byte is written, and its limits keep the narrowing casts in write_archive
// lossless: 256 entries and names of 512 bytes fit 16 bits, and sizes and offsets up to 1 << 30
// fit 32 bits.
bool check_entries(std::span<const NewEntry> entries, ZipError& error) {
  if (entries.size() > most_entries) return fail(error, ZipStatus::too_many_entries);
  std::unordered_set<std::string_view> names;
  u64 size = sizeof(EndRecord);
  for (const auto& [name, data] : entries) {
    const auto refuse = [&, name = name](ZipStatus status) { return fail(error, status, 0, name); };
    if (name.size() > longest_name) return refuse(ZipStatus::name_too_long);
    if (!name_is_safe(name)) return refuse(ZipStatus::unsafe_name);
    if (!names.insert(name).second) return refuse(ZipStatus::duplicate_name);
    if (data.size() > largest_entry) return refuse(ZipStatus::entry_too_large);
    if (is_folder_name(name) && !data.empty()) return refuse(ZipStatus::wrong_size);
    // The name counts twice, as it follows both the local header and the central record: a name of
    // 5 bytes with 100 bytes of data adds 110 to the two records.
    size += sizeof(LocalHeader) + sizeof(CentralRecord) + 2 * name.size() + data.size();
    if (size > largest_archive) return refuse(ZipStatus::archive_too_large);
  }
  return true;
}

void append(std::vector<u8>& to, const void* from, u64 size) {
  const auto* bytes = static_cast<const u8*>(from);
  to.insert(to.end(), bytes, bytes + size);
}

// What the local header and the central record both say.
template <class Record>
Record record_of(const NewEntry& entry, u32 crc32) {
  Record record;
  // Where char is signed, bytes from 128 up are negative and would pass for ASCII without the
  // cast.
  const bool ascii = std::ranges::all_of(entry.name, [](char c) { return static_cast<u8>(c) < 128; });
  record.flags = ascii ? 0 : utf8_flag;
  record.crc32 = crc32;
  record.compressed_size = record.uncompressed_size = static_cast<u32>(entry.data.size());
  record.name_length = static_cast<u16>(entry.name.size());
  return record;
}

}  // namespace

// The names and data of the entries must not lie in `archive`, which is cleared first and may move
// as it grows.
bool write_archive(std::span<const NewEntry> entries, std::vector<u8>& archive, ZipError& error) {
  archive.clear();
  error = {};
  if (!check_entries(entries, error)) return false;

  std::vector<u8> directory;
  for (const NewEntry& entry : entries) {
    const u32 crc32 = crc32_of(entry.data);
    auto central = record_of<CentralRecord>(entry, crc32);
    // Taken before the local header is appended, so it is where that header begins: 0 for the
    // first entry.
    central.local_header_offset = static_cast<u32>(archive.size());
    append(directory, &central, sizeof central);
    append(directory, entry.name.data(), entry.name.size());

    const auto local = record_of<LocalHeader>(entry, crc32);
    append(archive, &local, sizeof local);
    append(archive, entry.name.data(), entry.name.size());
    append(archive, entry.data.data(), entry.data.size());
  }
  EndRecord end;
  end.entries_here = end.entries = static_cast<u16>(entries.size());
  end.directory_size = static_cast<u32>(directory.size());
  // Has to be read before the directory is appended, while the archive's size is still the place
  // where the directory begins.
  end.directory_offset = static_cast<u32>(archive.size());
  append(archive, directory.data(), directory.size());
  append(archive, &end, sizeof end);
  return true;
}

}  // namespace zq::formats::zip
