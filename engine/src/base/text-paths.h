// Paths as UTF-8 text, whatever the system's own encoding is.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace zq::base {

inline std::filesystem::path path_from_utf8(std::string_view text) {
  return std::filesystem::path{std::u8string{text.begin(), text.end()}};
}

inline std::string path_to_utf8(const std::filesystem::path& path) {
  const std::u8string text = path.u8string();
  return {text.begin(), text.end()};
}

}  // namespace zq::base
