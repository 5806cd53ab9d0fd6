// HPI archive: one of the game's archives, its tree of files and their bytes.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "assets/archive/archive-source.h"
#include "base/bytes.h"

namespace zq {

struct ArchiveNode {
  std::string name;  // as stored; empty for the root
  u8 flags = 0;
  u8 compression = 0;   // 0: stored as it is
  u32 data_offset = 0;  // a folder's is that of its record
  u32 size = 0;         // once decoded
  u32 first_child = 0;  // a folder's children stand side by side
  u32 child_count = 0;

  bool directory() const { return flags & 1; }
};

struct ArchiveEntry {
  std::string path;  // with "/" between its names
  u32 size = 0;
};

// Several threads may read one archive.
class HpiArchive {
 public:
  static base::bytes::Decoded<HpiArchive> open(std::unique_ptr<ArchiveSource> source);
  static base::bytes::Decoded<HpiArchive> open(std::vector<u8> bytes);
  HpiArchive(HpiArchive&&) noexcept;
  HpiArchive& operator=(HpiArchive&&) noexcept;
  ~HpiArchive();

  std::span<const ArchiveNode> nodes() const;  // the root comes first
  std::vector<ArchiveEntry> entries() const;   // all files, each folder's where the folder stands

  // Names are separated by "/" or "\"; the case of letters does not matter.
  std::optional<u32> lookup(std::string_view path) const;
  // The folder that holds the last name of `path`, whether or not there is such a name in it.
  std::optional<u32> lookup_directory(std::string_view path) const;

  base::bytes::Decoded<std::vector<u8>> read(std::string_view path) const;
  base::bytes::Decoded<std::vector<u8>> read_node(u32 node) const;
  // Answers how many bytes of the file, from `start` on, now stand at the front of `output`.
  base::bytes::Decoded<u32> read_node_range(u32 node, u32 start, std::span<u8> output) const;

 private:
  struct State;
  class ChunkReader;
  explicit HpiArchive(std::unique_ptr<State> state);
  std::unique_ptr<State> state_;
};

// What scrambles an archive with this byte in its header; 0 when nothing does.
constexpr u8 hpi_archive_key(u8 header_key) {
  return header_key ? static_cast<u8>(~(header_key << 2 | header_key >> 6)) : 0;
}

}  // namespace zq
