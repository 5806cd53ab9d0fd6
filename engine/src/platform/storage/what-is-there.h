// What is there: questions about a path that never throw. What can't be looked at isn't there.
#pragma once

#include <filesystem>

namespace zq::platform {

inline bool is_folder(const std::filesystem::path& path) {  // or a link to one
  std::error_code error;
  return std::filesystem::is_directory(path, error);
}
inline bool is_file(const std::filesystem::path& path) {  // or a link to one
  std::error_code error;
  return std::filesystem::is_regular_file(path, error);
}
inline bool is_there(const std::filesystem::path& path) {  // also as a link that leads nowhere
  std::error_code error;
  return std::filesystem::exists(std::filesystem::symlink_status(path, error));
}

}  // namespace zq::platform
