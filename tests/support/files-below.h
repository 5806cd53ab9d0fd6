// Files below: of a folder in which a program may be at work. What it removes meanwhile is no error.
#pragma once

#include <filesystem>
#include <vector>

namespace zq::test {

inline std::vector<std::filesystem::path> files_below(const std::filesystem::path& folder) {
  for (int tries = 0; tries < 1000; ++tries) {
    std::error_code gone;
    std::vector<std::filesystem::path> files;
    std::filesystem::recursive_directory_iterator entry{folder, gone};
    for (; !gone && entry != std::filesystem::recursive_directory_iterator{}; entry.increment(gone)) {
      std::error_code not_any_more;
      if (entry->is_regular_file(not_any_more)) files.push_back(entry->path());
    }
    if (!gone) return files;
  }
  return {};
}

}  // namespace zq::test
