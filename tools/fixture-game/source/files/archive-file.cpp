#include "files/archive-file.h"

#include "support/archive-writer.h"

namespace fixture {
namespace {

// Every kind of entry occurs: short files are stored, texts take the game's own coder, the rest zlib.
std::uint8_t method_for(const std::string& path, const Bytes& file) {
  if (file.size() < 512) return zq::test::stored;
  for (const char* text : {".tdf", ".fbi", ".gui", ".ota"})
    if (path.ends_with(text)) return zq::test::packed_lz77;
  return zq::test::packed_zlib;
}

}  // namespace

Bytes archive_file(const Files& files, std::uint8_t key) {
  std::vector<zq::test::NewFile> entries;
  for (const auto& [path, data] : files)
    entries.push_back({path, data, method_for(path, data), data.size() % 3 == 0});  // equal files stay equal
  return zq::test::write_archive(entries, key);
}

}  // namespace fixture
