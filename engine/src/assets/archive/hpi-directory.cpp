/*
 * Flattens the folder tree in an archive's directory block into one vector of nodes, root first.
 * Each folder takes two passes: load gives its entries a contiguous run of slots and fills them
 * through load_entry and load_name, then descends into those that are folders. The set of visited
 * records and the running totals of text serve the whole walk, so their limits hold for the
 * archive and not for one folder. The first failure ends the walk, and no partial table is
 * returned.
 */
#include "assets/archive/hpi-directory.h"

#include <unordered_set>

#include "assets/archive/hpi-layout.h"
#include "base/little-endian.h"

namespace zq::formats::hpi {
namespace {

using base::bytes::DecodeCode;
using base::bytes::DecodeError;
using Failure = std::optional<DecodeError>;

constexpr u32 most_levels = 128;
constexpr u64 most_nodes = 1'000'000;
constexpr u64 longest_name = 4096;
constexpr u64 longest_path = 4096;
constexpr u64 most_text = 32 << 20;  // of all names, and of all paths

class Loader {
 public:
  explicit Loader(std::span<const u8> block) : block_{block} { nodes.push_back({.name = {}, .flags = 1}); }

  // `path_length` is that of the path to `node`.
  Failure load(u32 record, u32 node, u32 level, u64 path_length) {
    if (level > most_levels) {
      return DecodeError{DecodeCode::over_limit, record, "HPI directory nesting exceeds the safety limit"};
    }
    // Sharing is refused even without a cycle: two entries that name one folder record would
    // repeat its whole subtree, and doing so at each level would double the table each time.
    if (!visited_.insert(record).second) {
      return DecodeError{DecodeCode::cyclic, record, "HPI directory contains a cycle or reused node"};
    }
    if (!block_.has(record, sizeof(DirectoryRecord))) {
      return DecodeError{DecodeCode::out_of_range, record, "HPI directory node lies outside the directory"};
    }
    const auto directory = base::load<DirectoryRecord>(block_.at(record));
    // A negative count makes an empty folder; without the clamp, -1 would become 4,294,967,295
    // entries.
    const u32 count = static_cast<u32>(std::max(directory.count, 0));
    if (nodes.size() + count > most_nodes) {
      return DecodeError{DecodeCode::over_limit, record, "HPI archive contains too many entries"};
    }
    if (!block_.has(directory.entries, sizeof(EntryRecord) * u64{count})) {
      return DecodeError{DecodeCode::out_of_range, u64{record} + 4,
                         "HPI directory entry list lies outside the directory"};
    }

    const u32 first = static_cast<u32>(nodes.size());
    nodes[node].first_child = first;
    nodes[node].child_count = count;
    // This may move the whole table, which is why `node` is a number: a reference into `nodes`
    // would not outlive the call.
    nodes.resize(first + count);
    // One more for the "/": below a folder "ab" the prefix is 3, so a file "cde" there has a path
    // of 6. The root's children have no prefix.
    const u64 prefix = path_length ? path_length + 1 : 0;
    for (u32 i = 0; i < count; ++i) {
      if (auto failure = load_entry(directory.entries + sizeof(EntryRecord) * i, nodes[first + i], prefix)) {
        return failure;
      }
    }
    for (u32 child = first; child < first + count; ++child) {
      if (!nodes[child].directory()) continue;
      const u64 length = prefix + nodes[child].name.size();
      if (auto failure = load(nodes[child].data_offset, child, level + 1, length)) return failure;
    }
    return {};
  }

  std::vector<ArchiveNode> nodes;

 private:
  Failure load_entry(u64 position, ArchiveNode& node, u64 prefix) {
    const auto entry = base::load<EntryRecord>(block_.at(position));
    if (auto failure = load_name(entry.name, node, prefix)) return failure;
    node.flags = entry.flags;
    if (node.directory()) {
      node.data_offset = entry.record;
      return {};
    }
    if (!block_.has(entry.record, sizeof(FileRecord))) {
      return DecodeError{DecodeCode::out_of_range, position + 4, "HPI file record lies outside the directory"};
    }
    const auto file = base::load<FileRecord>(block_.at(entry.record));
    node.data_offset = file.data;
    node.size = file.size;
    node.compression = file.compression;
    return {};
  }

  Failure load_name(u32 offset, ArchiveNode& node, u64 prefix) {
    const auto over_limit = [&](const char* message) { return DecodeError{DecodeCode::over_limit, offset, message}; };
    if (offset >= block_.bytes.size()) {
      return DecodeError{DecodeCode::out_of_range, offset, "HPI entry name lies outside the directory"};
    }
    const auto name = block_.text(offset, longest_name);
    if (!name) {
      // With 4097 bytes still there the name is too long; with fewer, the block ends before the
      // name does.
      if (block_.has(offset, longest_name + 1)) return over_limit("HPI entry name exceeds the 4 KiB safety limit");
      return DecodeError{DecodeCode::malformed, offset, "unterminated HPI entry name"};
    }
    names_ += name->size();
    if (names_ > most_text) return over_limit("decoded HPI entry names exceed the 32 MiB safety limit");
    const u64 path = prefix + name->size();
    if (path > longest_path) return over_limit("assembled HPI path exceeds the 4 KiB safety limit");
    // Counts the folder's part again for each entry: below a path of 4,000 bytes, some 8,400 short
    // names reach the limit while `names_` stays small.
    paths_ += path;
    if (paths_ > most_text) return over_limit("materialized HPI paths exceed the 32 MiB safety limit");
    node.name = *name;
    return {};
  }

  base::FileView block_;
  std::unordered_set<u32> visited_;
  u64 names_ = 0;
  u64 paths_ = 0;
};

}  // namespace

base::bytes::Decoded<std::vector<ArchiveNode>> load_directory(std::span<const u8> block, u32 root) {
  Loader loader{block};
  if (const auto failure = loader.load(root, 0, 0, 0)) return *failure;
  return std::move(loader.nodes);
}

}  // namespace zq::formats::hpi
