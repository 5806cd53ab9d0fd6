/*
 * Plays the device for a game-files check: platform hooks that answer from the options and from
 * fixed paths, and that record what they were asked. The hooks write into the DeviceLog of the one
 * CheckRun under its lock, because a copy may run on another thread; the judges later read it
 * through device_now(). A picker request is only stored here, and answer_picker() answers it on a
 * later pass of the screen. The options and paths must be in the CheckRun before install_device()
 * runs.
 */
#include "checks/game-files/check-run.h"

#include <cstdio>
#include <utility>

#include "app/core/options/options.h"
#include "app/core/services/platform-hooks.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-files/staging/chunked-copy.h"

namespace zq::app::game_files_check {
namespace {

// Runs the change while the lock is held. The mutex is not recursive, so a change that called
// note() or device_now() itself would deadlock.
template <class Change>
void note(const Change& change) {
  CheckRun& run = check_run();
  const std::lock_guard guard{run.lock};
  change(run.device);
}

// At the stop point, or ahead of the pace.
bool held_back() {
  // The clock starts at the first question and is kept from then on. With a rate of 1000 and 5000
  // bytes copied, the next file waits until 5 seconds have passed since that start; with nothing
  // copied yet, the pace holds nothing back.
  const Options& options = check_run().options;
  note([](DeviceLog& log) { log.throttle_start = log.throttle_start.value_or(Clock::now()); });
  const DeviceLog log = check_run().device_now();
  if (options.game_files_stop_after && log.bytes_copied >= *options.game_files_stop_after) return true;
  const f64 seconds = std::chrono::duration<f64>{Clock::now() - *log.throttle_start}.count();
  return options.game_files_copy_rate &&
         seconds * static_cast<f64>(*options.game_files_copy_rate) < static_cast<f64>(log.bytes_copied);
}

// Holds back whole files, not bytes: with a stop point of 100 and files of 60, the second still
// starts at 60 and the third waits at 120. Past the stop point only the stop flag ends the wait.
CopyOutcome check_copy_file(const FileCopy& file, std::string& error) {
  while (held_back()) {
    if (file.stop && *file.stop) return CopyOutcome::stopped;
    base::threads::sleep_ms(10);
  }
  const CopyOutcome outcome = (file.copy ? file.copy : game_files::chunked_copy)(file.source, file, error);
  // Only a finished copy counts, so a failed or stopped file moves neither the pace nor the stop
  // point.
  if (outcome == CopyOutcome::copied) note([&file](DeviceLog& log) { log.bytes_copied += file.size; });
  return outcome;
}

void check_keep_running(bool on, std::function<void()> expire) {
  note([&](DeviceLog& log) {
    ++(on ? log.keep_running_starts : log.keep_running_ends);
    log.expiry = on ? std::move(expire) : nullptr;
  });
}

bool check_set_backed_up(const std::string& folder, bool backed_up) {
  note([&](DeviceLog& log) { log.backed_up.emplace_back(folder, backed_up); });
  return true;
}

void check_show_picker(PickKind kind, std::function<void(PickerAnswer)> answer) {
  check_run().picker_kind = kind;
  check_run().picker_answer = std::move(answer);
}

std::optional<std::string> check_game_folder() { return path_to_utf8(check_run().game_folder_path); }

// Unlike check_game_folder(), names the folder only once it exists on disk.
std::optional<std::string> check_default_game_folder() {
  return game_files::is_folder(check_run().game_folder_path) ? check_game_folder() : std::nullopt;
}

}  // namespace

CheckRun& check_run() {
  static CheckRun run;
  return run;
}

// Returns a copy, so the caller can read it at leisure while the copy goes on.
DeviceLog CheckRun::device_now() {
  const std::lock_guard guard{lock};
  return device;
}

void install_device() {
  PlatformHooks platform;
  platform.game_folder = check_default_game_folder;
  set_platform_hooks(std::move(platform));

  GameFilesHooks hooks;
  hooks.capabilities = []() -> u8 {
    return capability::pick_folders | capability::pick_archives | capability::copy_by_hand;
  };
  hooks.game_folder = check_game_folder;
  hooks.show_picker = check_show_picker;
  hooks.release_source = [](const std::string&) { note([](DeviceLog& log) { ++log.releases; }); };
  hooks.copy_file = check_copy_file;
  // Without the option the hook stays unset. The number is captured by value and does not shrink
  // as files are copied.
  if (const auto free = check_run().options.game_files_free_bytes) {
    hooks.free_space = [free](const std::string&) { return free; };
  }
  hooks.keep_running = check_keep_running;
  hooks.set_backed_up = check_set_backed_up;
  set_game_files_hooks(std::move(hooks));
}

void answer_picker() {
  CheckRun& run = check_run();
  PickerAnswer answer;
  if (run.picker_kind != PickKind::archives) answer.paths = {path_to_utf8(run.source_folder_path)};
  // Only what lies in the check's own folder may be moved.
  std::error_code error;
  // A source below the current folder gives a way like "source"; one beside it gives "../source",
  // whose leading dot forbids moving. An error leaves the way empty, which forbids it too.
  const std::string way = path_to_utf8(std::filesystem::relative(run.source_folder_path, run.current_folder, error));
  answer.move_files = run.picker_kind == PickKind::demo_installer && !way.empty() && !way.starts_with('.');
  // The stored function is cleared before it is called, so a picker that the answer itself opens
  // is not wiped out. There must be one: calling an empty function throws.
  std::exchange(run.picker_answer, nullptr)(std::move(answer));
}

// Keeps and prints the first failure; later ones are dropped, as they often follow from it.
void fail(const std::string& text) {
  CheckRun& run = check_run();
  if (!run.failure.empty()) return;
  run.failure = text;
  std::fprintf(stderr, "game-files check: %s\n", text.c_str());
}

}  // namespace zq::app::game_files_check
