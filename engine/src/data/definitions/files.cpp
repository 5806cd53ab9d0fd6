/*
 * Gives the readers of definitions their access to the game's files through the callbacks in
 * `Files`. FileBytes borrows a buffer for as long as it is in scope, and the loaders for text,
 * palettes and pictures are built on it. Text files pass through load_tdf_file, which parses them
 * and settles who hears of a fault: the caller who asks for the error, or else the warnings. The
 * path builders swap extensions and prefer the folder of a language where it has the file.
 */
#include "data/definitions/files.h"

#include <algorithm>
#include <cstring>

#include "base/ascii.h"
#include "data/data-layout.h"
#include "data/data-warnings.h"
#include "formats/tdf.h"

namespace zq::data::defs {
namespace {

namespace tdf = formats::tdf;

constexpr std::size_t palette_bytes = 1024;
constexpr const char* own_revision = "v3.0";

// A full stop in a folder's name doesn't begin an extension: "a.b\c" stays whole, while "a.b\c.d"
// becomes "a.b\c". Only the backslash counts as a separator here.
std::string_view without_extension(std::string_view name) {
  const std::size_t dot = name.rfind('.');
  const std::size_t folder = name.rfind('\\');
  const bool has_extension = dot != name.npos && (folder == name.npos || dot > folder);
  return has_extension ? name.substr(0, dot) : name;
}

// Keeps one byte for the end of the text and fills the whole rest of the buffer with zeros, so
// nothing of its earlier content stays behind. A capacity of 0 leaves `out` untouched.
void write_cut(std::string_view text, char* out, std::size_t capacity) {
  if (!capacity) return;
  const std::size_t length = std::min(text.size(), capacity - 1);
  std::memcpy(out, text.data(), length);
  std::memset(out + length, 0, capacity - length);
}

std::string with_extension(std::string_view name, std::string_view extension) {
  return std::string(without_extension(name)).append(".").append(extension);
}

}  // namespace

FileBytes::FileBytes(const Files& files, const char* path) : files_(files) {
  bool from_archive = false;
  // A read that fails may still have written to `bytes_`. Setting it to null makes the object test
  // false and keeps the destructor from releasing it.
  if (!files.read || !files.read(files.context, path, &bytes_, &size_, &from_archive)) bytes_ = nullptr;
}

FileBytes::~FileBytes() {
  if (bytes_ && files_.release) files_.release(files_.context, bytes_);
}

std::vector<std::string> list_files(const Files& files, std::string_view folder, std::string_view extension) {
  std::vector<std::string> names;
  if (files.list) {
    // The callback is a plain function pointer, so the lambda can't capture; the vector travels
    // through `user` instead.
    files.list(
        files.context, std::string(folder).c_str(), std::string(extension).c_str(),
        [](void* user, const char* name) { static_cast<std::vector<std::string>*>(user)->emplace_back(name); }, &names);
  }
  return names;
}

void build_variant_path(const Files& files, char* buffer, std::size_t size, std::string_view folder,
                        std::string_view name, std::string_view extension, const char* word) {
  const std::string file = "\\" + with_extension(name, extension);
  if (word && *word) {
    // Folder "gamedata", word "french" and name "sidedata.x" with extension "TDF" give
    // "gamedata-french\sidedata.TDF". Without an `exists` callback the plain folder is used.
    const std::string variant = std::string(folder) + "-" + word + file;
    if (files.exists && files.exists(files.context, variant.c_str())) return write_cut(variant, buffer, size);
  }
  write_cut(std::string(folder) + file, buffer, size);
}

void format_with_extension(std::string_view source, char* out, std::size_t capacity, std::string_view extension) {
  write_cut(with_extension(source, extension), out, capacity);
}

bool load_tdf_file(const Files& files, const char* path, tdf::OwnedDocument& document, tdf::ParseError* error) {
  if (error) *error = {};
  const FileBytes file{files, path};
  if (!file) return false;
  tdf::ParseError own;
  // `error` was cleared before the read, so a status in it can only come from the parser. Without
  // one, the fault goes to `own` and is reported as a warning below.
  if (document.parse(file.text(), error ? error : &own)) {
    warn_of_swallowed_keys(path, document.root);
    return true;
  }
  if (!error) warn_of_faulty_text(path, file.text(), own);
  return false;
}

bool load_palette_file(const Files& files, std::string_view name, const PaletteImageReader& pictures, u8* palette) {
  const std::string path = "palettes/" + std::string(name);
  // A palette file shorter than 1,024 bytes counts as absent, and the picture of the same name is
  // tried instead. Bytes beyond 1,024 are ignored.
  if (const FileBytes file{files, (path + ".PAL").c_str()}; file && file.bytes().size() >= palette_bytes) {
    std::memcpy(palette, file.bytes().data(), palette_bytes);
    return true;
  }
  return pictures.read && pictures.read(pictures.context, (path + ".PCX").c_str(), palette);
}

// Not called by the engine.
std::optional<std::vector<u8>> read_named_gaf(const Files& files, std::string_view folder, std::string_view name) {
  const FileBytes file{files, (std::string(folder) + "/" + with_extension(name, "GAF")).c_str()};
  if (!file) return std::nullopt;
  // Copied, because the buffer goes back through `release` when the function returns.
  return std::vector<u8>(file.bytes().begin(), file.bytes().end());
}

// One section with the expected revision is enough, whatever the others say. A version file that
// can't be loaded counts as a mismatch.
bool revision_gpf_mismatch(const Files& files, const char* expected) {
  tdf::OwnedDocument version;
  if (!load_tdf_file(files, data_path(DataDirectory::gamedata, "version.tdf").c_str(), version)) return true;
  for (u32 i = 0; i < tdf::child_count(&version.root); ++i) {
    const std::string_view revision = tdf::find_text(tdf::child_at(&version.root, i), "Revision.GPF");
    if (base::same_letters(revision, expected ? expected : own_revision)) return false;
  }
  return true;
}

bool load_gamedata_tables(const Files& files, const GamedataTableSink& sink) {
  tdf::OwnedDocument document;
  if (!load_tdf_file(files, data_path(DataDirectory::gamedata, "los.tdf").c_str(), document)) return false;
  const tdf::Block* info = tdf::find_child(&document.root, "TABLEINFO");
  // A file without this section is still a success, but the sink is not called at all.
  if (!info) return true;

  // Counts are 16 bits wide; what would be below 0 is nothing.
  const auto count = [](const tdf::Block* block, const char* key) {
    // The value is cut to 16 bits before the comparison, so 40000 turns into -25536 and ends as 0.
    return std::max<i16>(static_cast<i16>(tdf::get_int(block, key, 0)), 0);
  };
  const i16 tables = count(info, "numtables");
  if (sink.resize) sink.resize(sink.context, tables);
  for (i16 i = 0; i < tables; ++i) {
    // Sections are numbered from 1 and the sink's indexes from 0, so TABLE1 arrives as index 0. A
    // missing section is passed over and leaves its index without a call; a false answer from the
    // sink ends the load.
    const tdf::Block* section = tdf::find_child(&document.root, ("TABLE" + std::to_string(i + 1)).c_str());
    if (section && sink.table && !sink.table(sink.context, i, section, count(section, "numlines"))) return false;
  }
  return true;
}

}  // namespace zq::data::defs
