// Archive scan: takes an archive that nobody vouches for into an inventory, with the archives in it. Nothing is
// unpacked.
#pragma once

#include "content/byte-sources.h"

namespace kry::content {

// One inspection, and how much of its limits it has used.
struct Scanner {
  const Options& options;
  Inventory inventory{};
  u64 expanded_bytes = 0;
  u64 file_count = 0;

  void charge(u64 bytes);  // for a file or an entry
  // `file` says where it lies and what its target is.
  void scan_archive(File file, Source source);
};

}  // namespace kry::content
