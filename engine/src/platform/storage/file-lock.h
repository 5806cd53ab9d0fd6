// File lock: a file that only one program at a time can hold.
#pragma once

#include <filesystem>
#include <memory>

namespace zq::platform {

class FileLock {
 public:
  // Makes the file when it is missing; it stays, empty, when the lock goes. Null when somebody else holds it, this
  // process included, or when it can't be opened. Programs that we start don't inherit it.
  static std::unique_ptr<FileLock> take(const std::filesystem::path& file);
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

 private:
  explicit FileLock(int handle) : handle_(handle) {}
  int handle_;
};

}  // namespace zq::platform
