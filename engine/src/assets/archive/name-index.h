// Name index: finds a folder's child by its name without a look at all the others.
#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq {

struct ArchiveNode;

class NameIndex {
 public:
  NameIndex() = default;
  explicit NameIndex(std::span<const ArchiveNode> nodes);

  // Of several children with the name, in whatever case, the last.
  std::optional<u32> find(std::span<const ArchiveNode> nodes, u32 directory, std::string_view name) const;

 private:
  // For each node the hash of its name, then its own number; those of one folder are sorted. Names that
  // share a hash cost a comparison each, so an archive made to have many of them is no slower than a list.
  std::vector<u64> keys_;
};

}  // namespace zq
