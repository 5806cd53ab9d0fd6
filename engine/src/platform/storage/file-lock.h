// File lock: a file that only one program at a time can hold.
#pragma once

#include <filesystem>
#include <memory>
#include <system_error>

namespace zq::platform {

class FileLock {
 public:
  // Makes the file when it is missing; it stays, empty, when the lock goes. Null when somebody else holds it, this
  // process included; then there is no `error`. Also null, with the `error`, when no lock can be had there at all.
  // Programs that we start don't inherit it.
  static std::unique_ptr<FileLock> take(const std::filesystem::path& file, std::error_code& error);
  ~FileLock();
  FileLock(const FileLock&) = delete;
  FileLock& operator=(const FileLock&) = delete;

 private:
  explicit FileLock(int handle) : handle_(handle) {}
  int handle_;
};

}  // namespace zq::platform
