#ifndef _WIN32
#include <sys/stat.h>

#include <climits>
#include <cstring>

#include "platform/files.h"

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

bool long_paths_turned_off() { return false; }
std::size_t longest_path() { return PATH_MAX - 1; }

}  // namespace zq::platform
#endif
