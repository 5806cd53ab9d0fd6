/*
 * Writes what the asset store reports into up to two text files. The observer carries a pointer to
 * the log and one function for each kind of event; each function turns its event into one line and
 * hands it to `write`. Plain names go to the lookup log, everything else to the resource trace as
 * fields parted by tabs. Both files share one mutex, because events may come from several threads.
 */
#include "app/program/startup/lookup-log.h"

#include <iomanip>
#include <mutex>
#include <stdexcept>

#include "app/core/text/text-paths.h"

namespace zq::app {
namespace {

// An empty path leaves the stream closed, and `write` then skips it. An existing file is emptied.
void open(std::ofstream& stream, const std::filesystem::path& file, const char* what) {
  if (file.empty()) return;
  stream.open(file, std::ios::binary | std::ios::trunc);
  if (!stream) throw std::runtime_error(std::string{"cannot write the "} + what + " " + path_to_utf8(file));
}

LookupLog& log_of(void* context) { return *static_cast<LookupLog*>(context); }

}  // namespace

LookupLog::LookupLog(const std::filesystem::path& lookups, const std::filesystem::path& resources) {
  open(lookups_, lookups, "lookup log");
  open(resources_, resources, "resource trace");
}

// The lock is taken before the stream is examined, since another thread may be writing to it, and
// held to the line's end, so that lines don't mix. After a failed write the stream stays bad and
// later lines are dropped silently.
template <class... Parts>
void LookupLog::write(std::ofstream& stream, const Parts&... parts) {
  const std::lock_guard guard{mutex_};
  if (!stream.is_open() || !stream) return;
  ((stream << parts), ...);
  stream << '\n';
}

// The functions capture nothing and get the log through `context`. That pointer is `this`, so the
// log must stay at its address while the observer is in use.
LookupObserver LookupLog::observer() {
  using Path = std::filesystem::path;
  LookupObserver observer;
  observer.context = this;
  observer.on_lookup = [](void* context, std::string_view name) {
    LookupLog& log = log_of(context);
    log.write(log.lookups_, name);
  };
  observer.on_found = [](void* context, std::string_view name, const Path& source, bool from_archive) {
    LookupLog& log = log_of(context);
    // `std::quoted` puts a backslash before quotes and backslashes, so a reader has to undo that:
    // the path C:\g\a.txt is written as "C:\\g\\a.txt".
    log.write(log.resources_, "read\t", std::quoted(name), '\t', std::quoted(path_to_utf8(source)), '\t',
              from_archive ? "archive" : "loose");
  };
  observer.on_loose_file = [](void* context, std::string_view name, const Path& file) {
    LookupLog& log = log_of(context);
    log.write(log.resources_, "resolve\t", std::quoted(name), '\t', std::quoted(path_to_utf8(file)));
  };
  observer.on_mount = [](void* context, const Path& archive) {
    LookupLog& log = log_of(context);
    log.write(log.resources_, "archive-open\t", std::quoted(path_to_utf8(archive)));
  };
  observer.on_missing = [](void* context, std::string_view name) {
    LookupLog& log = log_of(context);
    log.write(log.resources_, "missing\t", std::quoted(name));
  };
  return observer;
}

}  // namespace zq::app
