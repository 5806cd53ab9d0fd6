/*
 * Keeps the renderer's history in a records file, and in a sentinel file the step that a run is
 * in. The constructor reads both, and resolve_leftovers turns a sentinel or trial from the last
 * run into a change of the records. Trials and sentinels are written ahead of the steps they
 * describe, and clean_exit removes them, so one that is still there at the next start tells of a
 * run cut short. While a match runs, changes to the records wait in memory.
 */
#include "app/renderer/renderer-state.h"

#include <exception>
#include <utility>

#include "platform/preferences.h"

namespace zq::app::renderer_state {
namespace {

constexpr const char* sentinel_key = "starting";

}  // namespace

RendererState::RendererState(std::filesystem::path folder, std::string identity, const RecordRules& rules, Log log)
    : disabled_(false),
      folder_(std::move(folder)),
      identity_(std::move(identity)),
      rules_(rules),
      log_(std::move(log)) {
  if (folder_.empty()) return;
  read_records();
  read_sentinel();
}

void RendererState::read_records() {
  try {
    saved_ = platform::preferences::load(folder_ / records_file_name);
    records = parse_records(saved_, identity_);
  } catch (const std::exception& error) {
    // Makes the next write replace the file even if the new values equal those that were loaded
    // before parsing failed.
    rewrite_due_ = true;
    log_(std::string{records_file_name} + " cannot be read and is ignored: " + error.what());
  }
}

// Returns early only when the file is surely absent. Otherwise it counts as unreadable until its
// single entry has been parsed, so a damaged or half-written file still tells of a crash.
void RendererState::read_sentinel() {
  std::error_code error;
  const std::filesystem::path path = folder_ / sentinel_file_name;
  if (!std::filesystem::exists(path, error) && !error) return;
  leftover_ = LeftoverSentinel::unreadable;
  try {
    const Values values = platform::preferences::load(path);
    if (values.size() != 1 || values.begin()->first != sentinel_key) return;
    if (const auto sentinel = parse_sentinel(values.begin()->second)) {
      leftover_sentinel_ = *sentinel;
      leftover_ = LeftoverSentinel::read;
    }
  } catch (const std::exception&) {
    return;  // that it is there is evidence enough
  }
}

// The leftover is exchanged for none, so a second call doesn't count the same sentinel twice.
LeftoverOutcome RendererState::resolve_leftovers() {
  if (disabled_) return {};
  LeftoverOutcome outcome =
      note_leftover(records, std::exchange(leftover_, LeftoverSentinel::none), leftover_sentinel_, rules_);
  if (!outcome.crash) return outcome;
  std::string line = "the last run ended without a clean exit";
  if (!leftover_sentinel_.driver.empty()) line += " (" + format_sentinel(leftover_sentinel_) + ")";
  if (outcome.change.recorded) {
    line += "; recorded against " + outcome.driver;
  } else if (!outcome.driver.empty()) {
    line += "; a strike against " + outcome.driver;
  }
  log_(line);
  return outcome;
}

// True also when nothing needs saving or a match puts it off; false only when saving failed.
bool RendererState::write() {
  if (!on_disk() || match_running_) return true;
  const Values values = format_records(records, identity_);
  return (values == saved_ && !rewrite_due_) || save(values);
}

bool RendererState::save(const Values& values) {
  try {
    std::error_code ignored;  // the writer tells what is wrong
    std::filesystem::create_directories(folder_, ignored);
    platform::preferences::save(folder_ / records_file_name, values);
  } catch (const std::exception& error) {
    if (!std::exchange(write_failure_logged_, true)) {
      log_(std::string{"cannot write "} + records_file_name + ": " + error.what() +
           "; the renderer records are kept in memory for this run");
    }
    return false;
  }
  // Set only after a successful save, so that after a failure the values still differ and the next
  // write tries again.
  saved_ = values;
  rewrite_due_ = false;
  return true;
}

// The flag changes before the write: true makes the write do nothing, and false lets out what was
// held back during the match.
void RendererState::set_match_running(bool running) {
  match_running_ = running;
  write();
}

// False forbids the step. With the records disabled there is nothing to keep, and the step may go
// ahead.
bool RendererState::write_trial(const Trial& trial) {
  if (disabled_) return true;
  if (!valid_driver_name(trial.driver) || rules_.small_memory) return false;
  // During a match the trial is added to what is already on disk, so that it is saved at once
  // while the other changes go on waiting.
  Records with_trial = match_running_ ? parse_records(saved_, identity_) : records;
  with_trial.trial = trial;
  if (on_disk() && !save(format_records(with_trial, identity_))) return false;
  records.trial = trial;
  return trial_written_ = true;
}

void RendererState::erase_trial() {
  if (!std::exchange(trial_written_, false)) return;
  records.trial.reset();
  // Starts from the saved values, not from the records, so that changes held back by a match don't
  // slip out.
  Values without = saved_;
  if (on_disk() && without.erase("trial")) save(without);
}

// Failures are only logged, and the caller isn't told.
void RendererState::set_sentinel(const Sentinel& sentinel) {
  if (!on_disk()) return;
  try {
    const std::filesystem::path path = folder_ / sentinel_file_name;
    const Values values{{sentinel_key, format_sentinel(sentinel)}};
    std::error_code error;
    if (std::filesystem::exists(path, error)) {
      platform::preferences::overwrite(path, values);
    } else {
      std::filesystem::create_directories(folder_, error);
      platform::preferences::save(path, values);
    }
  } catch (const std::exception& error) {
    log_sentinel_failure(std::string{"cannot write "} + sentinel_file_name + ": " + error.what());
  }
}

void RendererState::log_sentinel_failure(const std::string& text) {
  if (!std::exchange(sentinel_failure_logged_, true)) log_(text);
}

void RendererState::clean_exit() {
  if (disabled_) return;
  if (std::exchange(trial_written_, false)) records.trial.reset();
  // Cleared before the write, which would otherwise skip changes held back by a match.
  match_running_ = false;
  write();
  if (!on_disk()) return;
  std::error_code error;
  // A file that isn't there gives no error here.
  std::filesystem::remove(folder_ / sentinel_file_name, error);
  if (error) log_sentinel_failure(std::string{"cannot delete "} + sentinel_file_name + ": " + error.message());
}

}  // namespace zq::app::renderer_state
