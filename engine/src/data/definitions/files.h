// Files: how the readers of definitions reach the game's files.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::tdf {
struct Block;
struct OwnedDocument;
struct ParseError;
}  // namespace zq::formats::tdf

namespace zq::data::defs {

// Callbacks over the game's files. Each takes `context` first; none of them throws.
struct Files {
  void* context = nullptr;
  // Hands out a buffer that goes back through `release`.
  bool (*read)(void* context, const char* path, u8** bytes, u32* size, bool* from_archive) = nullptr;
  void (*release)(void* context, u8* bytes) = nullptr;
  bool (*exists)(void* context, const char* path) = nullptr;
  // Names the files of a folder that end in a full stop and `extension`, without the folder.
  void (*list)(void* context, const char* directory, const char* extension, void (*found)(void* user, const char* name),
               void* user) = nullptr;
};

// A file's bytes, given back when it goes out of scope.
class FileBytes {
 public:
  FileBytes(const Files& files, const char* path);
  ~FileBytes();
  FileBytes(const FileBytes&) = delete;
  FileBytes& operator=(const FileBytes&) = delete;
  explicit operator bool() const { return bytes_ != nullptr; }
  std::span<const u8> bytes() const { return {bytes_, size_}; }
  std::string_view text() const { return {reinterpret_cast<const char*>(bytes_), size_}; }

 private:
  const Files& files_;
  u8* bytes_ = nullptr;
  u32 size_ = 0;
};

std::vector<std::string> list_files(const Files& files, std::string_view folder, std::string_view extension);

// Writes "folder-word\name.extension" when there is a word and that file, else "folder\name.extension".
// `extension` stands in place of the name's own. The text is cut to `size`.
void build_variant_path(const Files& files, char* buffer, std::size_t size, std::string_view folder,
                        std::string_view name, std::string_view extension, const char* word);

// Writes `source` with another extension, never past `capacity`.
void format_with_extension(std::string_view source, char* out, std::size_t capacity, std::string_view extension);

// False for a file that is missing or malformed. `error` stays without a status when it is missing.
bool load_tdf_file(const Files& files, const char* path, formats::tdf::OwnedDocument& document,
                   formats::tdf::ParseError* error = nullptr);

// Takes the colours of a picture file: 256 times red, green, blue and one byte more.
struct PaletteImageReader {
  void* context = nullptr;
  bool (*read)(void* context, const char* path, u8* palette) = nullptr;
};
bool load_palette_file(const Files& files, std::string_view name, const PaletteImageReader& pictures, u8* palette);

std::optional<std::vector<u8>> read_named_gaf(const Files& files, std::string_view folder, std::string_view name);

// Does the game's version file name another revision than `expected`, or than this program's own?
bool revision_gpf_mismatch(const Files& files, const char* expected = nullptr);

// Receives the tables of the sight patterns, in the order of the file.
struct GamedataTableSink {
  void* context = nullptr;
  void (*resize)(void* context, i16 count) = nullptr;
  bool (*table)(void* context, i16 index, const formats::tdf::Block* section, i16 lines) = nullptr;
};
bool load_gamedata_tables(const Files& files, const GamedataTableSink& sink);

}  // namespace zq::data::defs
