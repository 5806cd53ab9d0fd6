/*
 * Reads a terrain file and its mission text from the disk and makes a document of them. Both are
 * read whole under a size limit and then handed on as bytes, so data already in memory takes the
 * same path through import_data. Failures at any stage surface as exceptions, before a document is
 * returned.
 */
#include "editor/document/map-import.h"

#include <fstream>
#include <stdexcept>

#include "editor/document/document.h"
#include "formats/ota.h"

namespace kry::editor {
namespace {

namespace fs = std::filesystem;

constexpr std::uintmax_t max_terrain_bytes = 256u << 20, max_text_bytes = 16u << 20;

template <class T>
T value_of(zq::base::bytes::Decoded<T> decoded) {
  // Moves the value out of the result. On failure the reader's message is thrown, or the name of
  // the error code if there is none.
  if (decoded) return std::move(*decoded.value);
  const auto& error = decoded.error;
  throw std::runtime_error(error.message ? error.message : std::string{zq::base::bytes::decode_code_name(error.code)});
}

// Works byte by byte, so a name such as "my map" becomes "my_map". Replacing comes before cutting
// to the permitted length.
std::string cleaned(std::string id) {
  for (char& letter : id) {
    if (identifier_letters.find(letter) == identifier_letters.npos) letter = '_';
  }
  return id.empty() ? "imported" : id.substr(0, max_identifier_bytes);
}

}  // namespace

std::vector<std::uint8_t> read(const fs::path& path, std::uintmax_t limit) {
  std::error_code failure;
  // Judges the link itself, so a symbolic link is refused even if it leads to a regular file. A
  // missing file ends here too.
  if (!fs::is_regular_file(fs::symlink_status(path, failure))) {
    throw std::runtime_error("Expected a regular file: " + path.string());
  }
  const std::uintmax_t size = fs::file_size(path);
  // Checked before the buffer is allocated.
  if (size > limit) throw std::runtime_error("File exceeds the supported size: " + path.string());
  std::vector<std::uint8_t> bytes(size);
  std::ifstream file{path, std::ios::binary};
  // Also fails if the file has become shorter since it was measured.
  if (!file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size))) {
    throw std::runtime_error("Unable to read " + path.string());
  }
  return bytes;
}

std::string read_text(const fs::path& path) {
  const auto bytes = read(path, max_text_bytes);
  return {bytes.begin(), bytes.end()};
}

zq::formats::tnt::Map parse_terrain(std::span<const std::uint8_t> bytes) {
  return value_of(zq::formats::tnt::parse(bytes));
}

Document Document::import_map(const fs::path& tnt, const fs::path& ota) {
  const auto terrain = read(tnt, max_terrain_bytes);
  return import_data(terrain, read_text(ota), tnt.stem().string(),
                     {fs::absolute(tnt).string(), fs::absolute(ota).string()});
}

Document Document::import_data(std::span<const std::uint8_t> tnt, std::string_view ota, std::string id,
                               std::vector<std::string> source_paths) {
  Document document;
  document.map = parse_terrain(tnt);
  // The result is dropped: this call is here to throw on text that the reader refuses. What the
  // document keeps is the section tree parsed next.
  value_of(zq::formats::ota::parse(ota));
  document.mission = Node::parse(ota);
  document.map_id = cleaned(std::move(id));
  for (std::string& source : source_paths) document.add_source(std::move(source));
  return document;
}

}  // namespace kry::editor
