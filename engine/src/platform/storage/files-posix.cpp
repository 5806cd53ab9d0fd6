// The half of "files" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstring>

#include "platform/storage/files.h"

namespace zq::platform {

constexpr std::size_t longest_mode = 15;

std::FILE* open_file(const std::filesystem::path& path, const char* mode) {
  if (std::strlen(mode) > longest_mode || !*mode) return nullptr;
  // "e": programs that we start do not inherit the file.
  const std::string own_mode = std::string(1, mode[0]) + 'e' + (mode + 1);
  std::FILE* file = std::fopen(path.c_str(), own_mode.c_str());
  if (!file) return nullptr;
  struct stat status;
  if (fstat(fileno(file), &status) == 0 && S_ISDIR(status.st_mode)) {  // opens here, but no read would work
    std::fclose(file);
    return nullptr;
  }
  return file;
}

bool flush_file(std::FILE* file) { return std::fflush(file) == 0 && fsync(fileno(file)) == 0; }

std::error_code rename_exclusively(const std::filesystem::path& from, const std::filesystem::path& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return {};
  if (errno != EINVAL && errno != ENOSYS) return {errno, std::generic_category()};
  // Some file systems don't know that request. Nothing else makes sure of it for folders too.
  struct stat there;
  if (lstat(to.c_str(), &there) == 0) return std::make_error_code(std::errc::file_exists);
  if (std::rename(from.c_str(), to.c_str()) == 0) return {};
  return {errno, std::generic_category()};
}

// What it answers changes nothing: the files are there.
static void flush_with(int (*flush)(int), const std::filesystem::path& folder) {
  const int handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (handle < 0) return;
  flush(handle);
  close(handle);
}

void flush_to_storage(const std::filesystem::path& folder) { flush_with(syncfs, folder); }
void flush_names(const std::filesystem::path& folder) { flush_with(fsync, folder); }

bool long_paths_turned_off() { return false; }
std::size_t longest_path() { return PATH_MAX - 1; }

}  // namespace zq::platform
#endif
