// What the checks leave behind: pictures, and how they fail.
#pragma once

#include <filesystem>
#include <sstream>
#include <stdexcept>
#include <string>

namespace zq::app {

inline const std::filesystem::path report_folder = "local/reports";  // below the folder that the program was started in

// Texts and numbers, one after the other.
template <class... Parts>
std::string joined(const Parts&... parts) {
  std::ostringstream text;
  (text << ... << parts);
  return text.str();
}

// `constexpr Requirement require{"hand check: "};` makes a function that throws "hand check: " and what did not hold.
struct Requirement {
  const char* check;
  void operator()(bool holds, const std::string& otherwise) const {
    if (!holds) throw std::runtime_error(check + otherwise);
  }
};

}  // namespace zq::app
