/*
 * Passes package paths between two processes through small files in a shared folder. The sender
 * writes each path to a temporary file and renames it to a request. The receiver lists the
 * requests, reads and removes each, and answers the packages that still exist. Failures end in a
 * shorter or empty answer, not in an exception.
 */
#include "app/files/mods/hand-over.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <fstream>

#include "app/core/options/names.h"
#include "app/core/text/text-paths.h"
#include "platform/processes/process.h"
#include "platform/storage/files.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t longest_request = 65'536;

// Requests are taken in the order of their names.
std::string next_name(long long microseconds) {
  static std::atomic<u32> sequence;
  char name[64];
  // Padding with zeros makes the order of the text that of the time: without it, 1000 would sort
  // before 999. Packages of one call share the time, so the process number and the sequence keep
  // their names apart.
  std::snprintf(name, sizeof name, "%020lld-%u-%u", microseconds, platform::process_number(), sequence++);
  return name;
}

fs::path place_request(const fs::path& folder, const std::string& name, const fs::path& package) {
  std::error_code error;
  // The receiver may run in another working folder, where a relative path would lead elsewhere.
  const fs::path absolute = fs::absolute(package, error);
  const fs::path written = folder / (name + ".tmp"), request = folder / (name + ".request");
  std::ofstream stream{written, std::ios::binary};
  stream << path_to_utf8(error ? package : absolute);
  stream.close();
  // The receiver looks only for ".request", so it can't see a half-written file. The stream is
  // closed before the check, because a failed write may show only then.
  if (stream && !platform::rename_exclusively(written, request)) return request;
  fs::remove(written, error);
  return {};
}

std::vector<fs::path> list_requests(const fs::path& folder) {
  std::vector<fs::path> requests;
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    if (entry->path().extension() == ".request") requests.push_back(entry->path());
  }
  // A directory is listed in no particular order.
  std::sort(requests.begin(), requests.end());
  return requests;
}

std::string read_request(const fs::path& request) {
  std::string text(longest_request, '\0');
  std::ifstream stream{request, std::ios::binary};
  stream.read(text.data(), static_cast<std::streamsize>(text.size()));
  // Cuts the buffer to what was read: a request of 40 bytes gives 40 characters, one that can't be
  // opened gives none.
  text.resize(static_cast<std::size_t>(stream.gcount()));
  return text;
}

}  // namespace

std::vector<fs::path> hand_files_over(const fs::path& folder, const std::vector<fs::path>& packages) {
  try {
    std::error_code error;
    fs::create_directories(folder, error);
    if (error) return {};
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    const auto microseconds = std::chrono::duration_cast<std::chrono::microseconds>(now).count();
    std::vector<fs::path> requests;
    for (const fs::path& package : packages) {
      requests.push_back(place_request(folder, next_name(microseconds), package));
      if (requests.back().empty()) return {};
    }
    return requests;
  } catch (const std::exception&) {
    return {};
  }
}

std::vector<fs::path> take_handed_files(const fs::path& folder) {
  std::vector<fs::path> packages;
  try {
    for (const fs::path& request : list_requests(folder)) {
      const std::string text = read_request(request);
      std::error_code error;
      // Removed before the package is checked, so that the sender isn't left waiting for a package
      // that is gone.
      fs::remove(request, error);
      fs::path package = path_from_utf8(text);
      if (fs::is_regular_file(package, error)) {
        packages.push_back(std::move(package));
      } else {
        log_line("a handed-over package is gone: " + text);
      }
    }
  } catch (const std::exception& error) {
    // The packages collected before the exception are still answered.
    log_line(std::string{"cannot take the handed-over packages: "} + error.what());
  }
  return packages;
}

}  // namespace zq::app::mod_install
