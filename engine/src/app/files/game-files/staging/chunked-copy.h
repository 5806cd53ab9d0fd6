// Chunked copy: copies one file piece by piece, and gives it its name only when all of it is on the disk.
#pragma once

#include <atomic>
#include <string>

#include "base/numbers.h"

namespace zq::app {

enum class CopyOutcome : u8 {
  copied,
  stopped,
  no_space,
  failed,
  source_gone,
  not_downloaded,
  refused,
  changed  // the source is not the file that was planned
};

struct FileCopy {
  std::string source, target;  // in UTF-8. The target loses its ending ".part" when it is complete
  u64 size = 0;
  bool known = false;                    // size and time are those of the source, or else it has changed
  i64 time = 0;                          // seconds since 1970
  std::atomic<u64>* progress = nullptr;  // grows by the bytes written
  const std::atomic<bool>* stop = nullptr;
  // The usual way, for a device that only has to fetch the source first.
  CopyOutcome (*copy)(const std::string& source, const FileCopy& file, std::string& error) = nullptr;
};

namespace game_files {

// Leaves no target unless it is `copied`.
CopyOutcome chunked_copy(const std::string& source, const FileCopy& file, std::string& error);

}  // namespace game_files
}  // namespace zq::app
