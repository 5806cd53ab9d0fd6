// The half of "staged file" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "platform/storage/files.h"
#include "platform/storage/staged-file.h"

namespace zq::platform {
namespace {

constexpr std::size_t piece_bytes = 1'048'576;

}  // namespace

StagedFile::~StagedFile() {
  if (handle_ >= 0) close(handle_);
  if (armed_) unlink(path_.c_str());
}

StagedFile::Created StagedFile::create_new() {
  handle_ = open(path_.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (handle_ < 0) return errno == EEXIST ? Created::name_taken : Created::failed;
  // Set only once this object has made the file, so that the destructor doesn't delete one that
  // was there before.
  armed_ = true;
  return Created::yes;
}

bool StagedFile::write(const void* data, std::size_t size) {
  const char* next = static_cast<const char*>(data);
  while (size > 0) {
    const ssize_t written = ::write(handle_, next, std::min(size, piece_bytes));
    if (written < 0 && errno == EINTR) continue;
    // A write that takes nothing counts as a failure, else the loop might not end.
    if (written <= 0) return false;
    next += written;
    size -= static_cast<std::size_t>(written);
  }
  return true;
}

bool StagedFile::finish() {
  // The contents must be flushed before `replace`, or the new name could reach the disk ahead of
  // them.
  const bool flushed = fsync(handle_) == 0;
  const bool closed = close(handle_) == 0;
  // The file is closed even after a failed flush. With -1 the destructor doesn't close the number
  // again, which another file may have by then.
  handle_ = -1;
  return flushed && closed;
}

bool StagedFile::replace(const std::filesystem::path& target, bool flush_folder) {
  struct stat old;
  // A link is not followed here and lends no permissions; the rename below replaces the link
  // itself.
  if (lstat(target.c_str(), &old) == 0 && S_ISREG(old.st_mode)) chmod(path_.c_str(), old.st_mode & 07777);
  if (std::rename(path_.c_str(), target.c_str()) != 0) return false;
  armed_ = false;
  if (flush_folder) flush_names(target.has_parent_path() ? target.parent_path() : ".");
  return true;
}

}  // namespace zq::platform
#endif
