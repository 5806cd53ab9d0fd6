// Staged file: new contents written beside a file, then put in its place in one step.
#pragma once

#include <cstddef>
#include <filesystem>

namespace zq::platform {

// Deletes the temporary file unless `replace` succeeded. After a kill or a loss of power at any moment
// the target holds its old contents or the new ones, complete.
class StagedFile {
 public:
  enum class Created : unsigned char { yes, name_taken, failed };

  StagedFile() = default;
  ~StagedFile();
  StagedFile(const StagedFile&) = delete;
  StagedFile& operator=(const StagedFile&) = delete;

  // `path` must not exist yet and lies in the folder of the later target.
  Created create(const std::filesystem::path& path);
  bool write(const void* data, std::size_t size);
  bool flush();  // to the disk
  // The target's permissions stay as they were. `flush_folder` waits until the new name is on the disk too.
  bool replace(const std::filesystem::path& target, bool flush_folder);

 private:
#ifdef _WIN32
  void* handle_ = nullptr;
#else
  int handle_ = -1;
#endif
  std::filesystem::path path_;
  bool armed_ = false;  // the temporary file exists and must go
};

unsigned long process_number();

}  // namespace zq::platform
