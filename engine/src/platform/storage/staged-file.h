// Staged file: new contents written beside a file, then put in its place in one step.
#pragma once

#include <atomic>
#include <filesystem>
#include <string_view>

#include "base/numbers.h"

namespace zq::platform {

// The calls come in the order below; each answers false when it failed, and then nothing more may follow.
// After a kill or a loss of power at any moment the target holds its old contents or the new ones, complete.
class StagedFile {
 public:
  StagedFile() = default;
  ~StagedFile();  // deletes the temporary file unless `replace` succeeded
  StagedFile(const StagedFile&) = delete;
  StagedFile& operator=(const StagedFile&) = delete;

  // Names the temporary file `beginning`, the process number, "-", the next of `sequence` and `ending`. Steps over
  // names that are taken: a killed process may have left them. The file must lie in the folder of the target.
  bool create(const std::filesystem::path& beginning, std::string_view ending, std::atomic<u64>& sequence);
  bool write(const void* data, std::size_t size);
  bool finish();  // all is on the disk now
  // The target keeps its permissions. `flush_folder` also waits for the new name to be on the disk.
  bool replace(const std::filesystem::path& target, bool flush_folder);

  const std::filesystem::path& path() const { return path_; }

 private:
  enum class Created : u8 { yes, name_taken, failed };
  Created create_new();  // the file `path_`

#ifdef _WIN32
  void* handle_ = nullptr;
#else
  int handle_ = -1;
#endif
  std::filesystem::path path_;
  bool armed_ = false;  // the temporary file exists and must go
};

}  // namespace zq::platform
