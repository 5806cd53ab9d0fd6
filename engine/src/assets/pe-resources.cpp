/*
 * Finds one resource in the bytes of a PE executable and answers where its data lies in the file.
 * read_headers checks the headers step by step, keeps the section table and turns the address of
 * the resources into a file offset. ResourceWalk then goes down three levels of directories and
 * maps the data's address through the same sections. Ranges are checked before they are read, and
 * a breach leaves as a Failure, which find_resource turns into an error with its file offset.
 */
#include "assets/pe-resources.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "base/ascii.h"
#include "base/enum-rows.h"
#include "base/little-endian.h"

namespace zq::formats::pe {
namespace {

constexpr u64 dos_header_size = 64;
constexpr u64 pe_offset_at = 60;
constexpr u64 pe_header_size = 24;
constexpr u64 section_header_size = 40;
constexpr u16 most_sections = 96;
constexpr u64 directory_size = 16, entry_size = 8, data_entry_size = 16;
constexpr u32 subdirectory_bit = 0x80000000;  // also of an entry that has a name in place of a number

// A run of addresses and the file offset at which its bytes start; `size` covers only what the
// section table says is in the file.
struct Section {
  u32 address = 0;
  u32 size = 0;
  u32 offset = 0;
};

// Thrown through the parser and caught at its door.
struct Failure {
  Error error;
  u64 offset;
};

[[noreturn]] void fail(Error error, u64 offset) { throw Failure{error, offset}; }

struct Image {
  base::FileView file;
  std::vector<Section> sections;
  u64 resources_at = 0;
  u64 resources_size = 0;

  // Answers only when one section holds the whole range and the file does too; a range that
  // straddles two sections is not found. With a section at 0x4000 whose bytes start at 0x1A00,
  // address 0x4010 gives 0x1A10. The sums are 64 bits wide, so an address near 4 GiB plus its
  // length does not wrap.
  std::optional<u64> file_offset_of(u64 address, u64 length) const {
    for (const Section& section : sections) {
      if (address < section.address || address + length > u64{section.address} + section.size) continue;
      const u64 offset = address - section.address + section.offset;
      if (file.has(offset, length)) return offset;
    }
    return {};
  }
};

// Where the fields of an optional header stand, which has two sizes.
struct OptionalLayout {
  u64 directory_count;
  u64 resource_directory;
};

// The table of data directories follows its 4-byte count, with 8 bytes for each, and the resources
// are number 2 from zero: 92 + 4 + 16 = 112, and 108 + 4 + 16 = 128.
OptionalLayout optional_layout(const base::FileView& file, u64 optional) {
  switch (file.word(optional)) {
    case 0x10B:
      return {92, 112};
    case 0x20B:
      return {108, 128};
    default:
      fail(Error::unknown_optional_header, optional);
  }
}

void read_sections(Image& image, u64 table, u16 count) {
  if (!image.file.has(table, count * section_header_size)) fail(Error::section_table_outside, table);
  for (u64 at = table; at < table + count * section_header_size; at += section_header_size) {
    const u32 virtual_size = image.file.dword(at + 8), raw_size = image.file.dword(at + 16);
    // Memory beyond the raw size has no bytes in the file, and raw bytes beyond the virtual size
    // are padding. Virtual 0x1234 with raw 0x1400 gives 0x1234; virtual 0x3000 with raw 0x1400
    // gives 0x1400. A virtual size of 0 falls back to the raw one.
    const u32 size = virtual_size != 0 && virtual_size <= raw_size ? virtual_size : raw_size;
    image.sections.push_back({image.file.dword(at + 12), size, image.file.dword(at + 20)});
  }
}

Image read_headers(std::span<const u8> bytes) {
  Image image{base::FileView{bytes}, {}};
  const base::FileView& file = image.file;
  if (bytes.size() < dos_header_size) fail(Error::no_dos_header, 0);
  if (file.word(0) != 0x5A4D) fail(Error::no_dos_signature, 0);  // "MZ"
  const u64 header = file.dword(pe_offset_at);
  if (!file.has(header, pe_header_size)) fail(Error::pe_header_outside, pe_offset_at);
  if (file.dword(header) != 0x00004550) fail(Error::no_pe_signature, header);  // "PE"
  const u16 section_count = file.word(header + 6);
  if (section_count > most_sections) fail(Error::too_many_sections, header + 6);

  const u64 optional = header + pe_header_size;
  const u64 optional_size = file.word(header + 20);
  // Two bytes are what optional_layout needs to read the kind; the later fields are checked once
  // the kind has told where they stand.
  if (optional_size < 2 || !file.has(optional, optional_size)) fail(Error::optional_header_outside, optional);
  const auto [count_at, resource_at] = optional_layout(file, optional);
  if (optional_size < count_at + 4) fail(Error::optional_header_outside, optional);
  if (file.dword(optional + count_at) <= 2) fail(Error::no_resources, optional + count_at);
  if (optional_size < resource_at + 8) fail(Error::optional_header_outside, optional);
  // The table starts where the header's declared size ends, not after the fields known here. It
  // must be read before file_offset_of can find anything.
  read_sections(image, optional + optional_size, section_count);

  const u64 entry = optional + resource_at;
  const u32 address = file.dword(entry);
  image.resources_size = file.dword(entry + 4);
  if (address == 0 || image.resources_size == 0) fail(Error::no_resources, entry);
  const auto offset = image.file_offset_of(address, image.resources_size);
  if (!offset) fail(Error::resources_outside, entry);
  if (image.resources_size < directory_size) fail(Error::directory_outside, entry);
  image.resources_at = *offset;
  return image;
}

// Walks from type over id to language. All its offsets count from the start of the resources.
class ResourceWalk {
 public:
  ResourceWalk(const Image& image, const ResourceKey& key)
      : image_{image}, tree_{image.file.bytes.subspan(image.resources_at, image.resources_size)}, key_{key} {}

  Resource find() {
    const u64 ids = subdirectory(named_entry(0));
    const u64 languages = subdirectory(numbered_entry(ids, key_.id, Error::id_missing));
    return data(numbered_entry(languages, key_.language, Error::language_missing));
  }

 private:
  // Turns a position within the resources into one in the file: 0x20 with the resources at 0x1A00
  // is reported as 0x1A20.
  [[noreturn]] void refuse(Error error, u64 at) const { fail(error, image_.resources_at + at); }

  struct Entries {
    u64 first;
    u64 named;  // come before the numbered ones
    u64 numbered;
  };
  Entries entries_of(u64 directory) const {
    if (!tree_.has(directory, directory_size)) refuse(Error::directory_outside, directory);
    const Entries entries{directory + directory_size, tree_.word(directory + 12), tree_.word(directory + 14)};
    if (!tree_.has(entries.first, (entries.named + entries.numbered) * entry_size)) {
      refuse(Error::directory_outside, directory);
    }
    return entries;
  }

  u64 named_entry(u64 directory) const {
    const Entries entries = entries_of(directory);
    for (u64 i = 0; i < entries.named; ++i) {
      const u64 entry = entries.first + i * entry_size;
      if (has_name(entry)) return entry;
    }
    refuse(Error::type_missing, directory);
  }

  bool has_name(u64 entry) const {
    const u64 name = tree_.dword(entry) & ~subdirectory_bit;
    // A name that reaches outside ends the whole search, even if a later entry would match.
    if (!tree_.has(name, 2)) refuse(Error::name_outside, entry);
    const u64 length = tree_.word(name);
    if (!tree_.has(name + 2, length * 2)) refuse(Error::name_outside, name);
    if (length != key_.type.size()) return false;
    for (u64 i = 0; i < length; ++i) {
      const u16 unit = tree_.word(name + 2 + i * 2);
      // The bound comes before the cast because a unit has 16 bits: 0x0141 would otherwise shrink
      // to 0x41 and pass for "A".
      if (unit >= 128 || base::lower(static_cast<char>(unit)) != base::lower(key_.type[i])) return false;
    }
    return true;
  }

  u64 numbered_entry(u64 directory, u32 number, Error missing) const {
    const Entries entries = entries_of(directory);
    for (u64 i = 0; i < entries.numbered; ++i) {
      // With 2 named entries, the first numbered one stands 16 bytes after `entries.first`.
      const u64 entry = entries.first + (entries.named + i) * entry_size;
      if (tree_.dword(entry) == number) return entry;
    }
    refuse(missing, directory);
  }

  u64 subdirectory(u64 entry) {
    const u64 link = entry + 4;
    const u32 target = tree_.dword(link);
    if (!(target & subdirectory_bit)) refuse(Error::data_for_directory, link);
    const u32 directory = target & ~subdirectory_bit;
    // One remembered directory is enough because find descends just twice: the first link can lead
    // back only to the root, the second to the root or to the type's directory. A deeper walk
    // would have to remember more.
    if (directory == 0 || directory == visited_) refuse(Error::cycle, link);  // the root, or the one before
    if (!tree_.has(directory, directory_size)) refuse(Error::directory_outside, link);
    visited_ = directory;
    return directory;
  }

  Resource data(u64 entry) const {
    const u64 link = entry + 4;
    const u32 at = tree_.dword(link);
    if (at & subdirectory_bit) refuse(Error::directory_for_data, link);
    if (!tree_.has(at, data_entry_size)) refuse(Error::data_entry_outside, link);
    const u32 size = tree_.dword(at + 4);
    // Unlike the links above, this is an address in the loaded image and not an offset from the
    // resources, so it goes through the sections again. The data may therefore lie outside the
    // range of the resources.
    const auto offset = image_.file_offset_of(tree_.dword(at), size);
    if (!offset) refuse(Error::data_outside, at);
    return {.offset = *offset, .size = size};
  }

  const Image& image_;
  base::FileView tree_;
  const ResourceKey& key_;
  u32 visited_ = 0;
};

}  // namespace

std::string_view describe(Error error) {
  static constexpr base::EnumRow<Error, std::string_view> texts[] = {
      {Error::none, ""},
      {Error::no_dos_header, "the file is shorter than a DOS header"},
      {Error::no_dos_signature, "the file does not start with the DOS signature"},
      {Error::pe_header_outside, "the PE header lies past the end of the file"},
      {Error::no_pe_signature, "the PE signature is missing"},
      {Error::too_many_sections, "the file declares too many sections"},
      {Error::optional_header_outside, "the optional header lies past the end of the file"},
      {Error::unknown_optional_header, "the optional header is of an unknown kind"},
      {Error::section_table_outside, "the section table lies past the end of the file"},
      {Error::no_resources, "the file holds no resources"},
      {Error::resources_outside, "the resources lie outside the file's sections"},
      {Error::directory_outside, "a resource directory lies past the end of the resources"},
      {Error::name_outside, "a resource name lies past the end of the resources"},
      {Error::cycle, "a resource directory leads back to itself"},
      {Error::type_missing, "the resource type is missing"},
      {Error::id_missing, "the resource id is missing"},
      {Error::language_missing, "the resource language is missing"},
      {Error::data_for_directory, "resource data stands where a directory belongs"},
      {Error::directory_for_data, "a resource directory stands where data belongs"},
      {Error::data_entry_outside, "a resource data entry lies past the end of the resources"},
      {Error::data_outside, "the resource data lies outside the file's sections"}};
  static_assert(base::rows_in_order(texts));
  return base::said_or(texts, error, "an unknown error");
}

Resource find_resource(std::span<const u8> file, const ResourceKey& key) {
  try {
    // The walk keeps references to the image and the key, so both must live until find returns.
    // The result carries an offset and a size, not a pointer into `file`. Only Failure is caught;
    // a failed allocation passes on to the caller.
    const Image image = read_headers(file);
    return ResourceWalk{image, key}.find();
  } catch (const Failure& failure) {
    return {.error = failure.error, .error_offset = failure.offset};
  }
}

}  // namespace zq::formats::pe
