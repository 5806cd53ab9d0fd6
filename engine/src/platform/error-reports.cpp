/*
 * Gets messages out by three separate ways: a replaceable sink that falls back to standard error,
 * a log file that is opened and closed for each text, and formatted output under a lock. The sink
 * is atomic, so it can be changed while other threads report.
 */
#include "platform/error-reports.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <string_view>

#include "base/threads.h"
#include "platform/storage/files.h"

namespace zq::platform {
namespace {

std::atomic<void (*)(const char*)> error_sink{nullptr};
base::threads::Mutex log_lock;

}  // namespace

// Not called by the engine.
void set_error_sink(void (*sink)(const char* text)) { error_sink.exchange(sink); }

// Not called by the engine.
void show_error_message(const char* text) {
  // Loaded once, so a sink taken away after the test cannot turn the call into one through null.
  if (auto* sink = error_sink.load()) {
    sink(text);
  } else {
    std::fprintf(stderr, "Error: %s\n", text ? text : "");
  }
}

// "/Apps/Game.app/Contents/Resources/" gives "/Apps/". A folder of another shape comes back
// unchanged, and null as an empty text.
std::string error_log_directory(const char* base) {
  constexpr std::string_view resources = "/Contents/Resources/";
  const std::string_view whole = base ? base : "";
  if (!whole.ends_with(resources)) return std::string(whole);
  const std::string_view bundle = whole.substr(0, whole.size() - resources.size());
  const auto slash = bundle.rfind('/');
  if (!bundle.ends_with(".app") || slash == bundle.npos) return std::string(whole);
  return std::string(bundle.substr(0, slash + 1));
}

bool append_error_log(const char* folder, const char* text) {
  const std::string path = std::string(folder ? folder : "") + error_log_file_name;
  std::FILE* file = open_file(path.c_str(), "ab");
  if (!file) return false;
  const std::string_view all = text ? text : "";
  const bool written = std::fwrite(all.data(), 1, all.size(), file) == all.size();
  // The close comes first so that it happens even after a short write. It can fail by itself, when
  // buffered text reaches the disk.
  return std::fclose(file) == 0 && written;
}

int log_message(const char* format, ...) {
  std::va_list arguments;
  va_start(arguments, format);
  log_lock.lock();
  const int count = std::vfprintf(stderr, format, arguments);
  log_lock.unlock();
  va_end(arguments);
  return count;
}

}  // namespace zq::platform
