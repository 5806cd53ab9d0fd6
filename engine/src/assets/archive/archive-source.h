// Archive source: where an archive's bytes come from: a file, memory, or another container.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq {

// The archive that owns a source calls it from one thread at a time.
class ArchiveSource {
 public:
  virtual ~ArchiveSource() = default;
  virtual u64 size() const = 0;
  // Copies what there is from `offset` on, at most as much as `output` holds; answers how much that was.
  virtual u64 read_at(u64 offset, std::span<u8> output) = 0;
};

class ArchiveBuffer : public ArchiveSource {
 public:
  explicit ArchiveBuffer(std::vector<u8> bytes) : bytes_{std::move(bytes)} {}
  u64 size() const override { return bytes_.size(); }
  u64 read_at(u64 offset, std::span<u8> output) override;

 private:
  std::vector<u8> bytes_;
};

}  // namespace zq
