/*
 * Reads from an archive held in memory.
 */
#include "assets/archive/archive-source.h"

#include <algorithm>

namespace zq {

u64 ArchiveBuffer::read_at(u64 offset, std::span<u8> output) {
  // Must precede the subtraction, which would wrap past the end.
  if (offset >= bytes_.size()) return 0;
  const u64 count = std::min<u64>(output.size(), bytes_.size() - offset);
  std::copy_n(bytes_.begin() + static_cast<i64>(offset), count, output.begin());
  return count;
}

}  // namespace zq
