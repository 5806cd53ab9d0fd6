// The half of "file lock" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

#include "platform/storage/file-lock.h"

namespace zq::platform {

std::unique_ptr<FileLock> FileLock::take(const std::filesystem::path& file, std::error_code& error) {
  error.clear();
  const int handle = open(file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
  if (handle < 0) {
    error.assign(errno, std::generic_category());
    return nullptr;
  }
  // The lock belongs to this opening of the file, so a second take() in the same process is
  // refused as well.
  if (flock(handle, LOCK_EX | LOCK_NB) != 0) {
    // Errno is read before close() can change it.
    if (errno != EWOULDBLOCK) error.assign(errno, std::generic_category());
    close(handle);
    return nullptr;
  }
  return std::unique_ptr<FileLock>{new FileLock{handle}};
}

// Closing releases the lock. The file stays, because after a deletion two programs could lock
// different files of one name.
FileLock::~FileLock() { close(handle_); }

}  // namespace zq::platform
#endif
