/*
 * Queues mod files for installation, one at a time, under a lock that lets different threads post
 * and take. A taken file stays current until it is finished or returned, and posting it again
 * meanwhile does nothing. It also keeps the folder for handed-over requests.
 */
#include "app/files/mods/install-queue.h"

#include <algorithm>
#include <deque>

#include "base/threads.h"

namespace zq::app::mod_install {
namespace {

namespace fs = std::filesystem;

struct Kept {
  base::threads::Mutex lock;
  std::deque<fs::path> posted;
  std::optional<fs::path> current;
  std::optional<fs::path> handoff;
};

Kept& kept() {
  static Kept state;
  return state;
}

// One form for all ways to name a file.
fs::path compared(const fs::path& file) {
  // Resolves links and dots, so "mods/../a.zip" and "a.zip" count as one file. If that fails, the
  // path is only cleaned up as text.
  std::error_code error;
  fs::path result = fs::weakly_canonical(file, error);
  if (!error) return result;
  result = fs::absolute(file, error);
  return (error ? file : result).lexically_normal();
}

// The caller must hold the lock, and the file must have gone through compared().
bool waits(const Kept& state, const fs::path& file) {
  return std::find(state.posted.begin(), state.posted.end(), file) != state.posted.end();
}

}  // namespace

void post_mod_file(const fs::path& package) {
  // Done before locking, as it may have to ask the disk.
  fs::path file = compared(package);
  Kept& state = kept();
  const std::lock_guard guard{state.lock};
  if (state.current != file && !waits(state, file)) state.posted.push_back(std::move(file));
}

std::optional<fs::path> take_mod_file() {
  Kept& state = kept();
  const std::lock_guard guard{state.lock};
  if (state.posted.empty()) return {};
  state.current = std::move(state.posted.front());
  state.posted.pop_front();
  return state.current;
}

void return_mod_file(const fs::path& package) {
  fs::path file = compared(package);
  Kept& state = kept();
  const std::lock_guard guard{state.lock};
  state.current.reset();
  // Goes to the front, so it is the next one taken.
  if (!waits(state, file)) state.posted.push_front(std::move(file));
}

void finish_mod_file() {
  Kept& state = kept();
  const std::lock_guard guard{state.lock};
  state.current.reset();
}

// Not called by the engine.
bool mod_files_waiting() {
  Kept& state = kept();
  const std::lock_guard guard{state.lock};
  return !state.posted.empty();
}

void set_handoff_folder(const fs::path& folder) {
  Kept& state = kept();
  const std::lock_guard guard{state.lock};
  state.handoff = folder;
}

std::optional<fs::path> handoff_folder() {
  Kept& state = kept();
  const std::lock_guard guard{state.lock};
  return state.handoff;
}

}  // namespace zq::app::mod_install
