/*
 * Finds a folder's child through keys that carry the hash of the lower-cased name above the node's
 * number. Construction sorts each folder's run by itself, so the runs stay where `first_child`
 * says; find searches one run by hash, then confirms the name itself.
 */
#include "assets/archive/name-index.h"

#include <algorithm>

#include "assets/archive/hpi-archive.h"
#include "base/ascii.h"

namespace zq {
namespace {

u32 hash(std::string_view name) {
  u32 value = 2166136261;
  for (const char c : name) value = (value ^ static_cast<u8>(base::lower(c))) * 16777619;
  return value;
}

}  // namespace

NameIndex::NameIndex(std::span<const ArchiveNode> nodes) : keys_(nodes.size()) {
  for (u64 i = 0; i < nodes.size(); ++i) keys_[i] = u64{hash(nodes[i].name)} << 32 | i;
  for (const ArchiveNode& node : nodes) {
    const auto first = keys_.begin() + node.first_child;
    std::sort(first, first + node.child_count);
  }
}

std::optional<u32> NameIndex::find(std::span<const ArchiveNode> nodes, u32 directory, std::string_view name) const {
  const ArchiveNode& parent = nodes[directory];
  const auto first = keys_.begin() + parent.first_child;
  const u32 wanted = hash(name);
  // Starts past the largest key of this hash and walks back: when children 5 and 9 share it, 9 is
  // compared first.
  auto key = std::upper_bound(first, first + parent.child_count, u64{wanted} << 32 | UINT32_MAX);
  while (key != first && *--key >> 32 == wanted) {
    const u32 child = static_cast<u32>(*key);
    if (base::same_letters(nodes[child].name, name)) return child;
  }
  return {};
}

}  // namespace zq
