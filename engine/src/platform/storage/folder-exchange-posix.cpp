// The half of "folder exchange" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "platform/storage/folder-exchange.h"

namespace zq::platform {
namespace {

void flush_entry(const std::filesystem::path& path) {
  const int entry = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  // Some file systems know no flushing of folders.
  const int error = entry < 0 || (fsync(entry) != 0 && errno != EINVAL) ? errno : 0;
  if (entry >= 0) close(entry);
  if (error) throw std::filesystem::filesystem_error("cannot flush", path, {error, std::generic_category()});
}

}  // namespace

void flush_tree(const std::filesystem::path& folder) {
  for (const auto& entry : std::filesystem::recursive_directory_iterator{folder}) flush_entry(entry.path());
  flush_entry(folder);
}

bool exchange_names(const std::filesystem::path& a, const std::filesystem::path& b) {
  return renameat2(AT_FDCWD, a.c_str(), AT_FDCWD, b.c_str(), RENAME_EXCHANGE) == 0;
}

}  // namespace zq::platform
#endif
