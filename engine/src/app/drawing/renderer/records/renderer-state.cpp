/*
 * Keeps records about render drivers in one file and the step a run has reached in a second, with
 * a lock so that one running copy writes them. The constructor loads what an earlier run left, and
 * resolve_leftovers() judges the old sentinel against the records. Records change in memory, and
 * write() saves them when they differ from saved_, the last known content of the file. While a
 * match runs, only the trial and the sentinel reach the disk. clean_exit() saves, deletes the
 * sentinel and drops the lock, in that order.
 */
#include "app/drawing/renderer/records/renderer-state.h"

#include <exception>
#include <utility>

#include "platform/storage/preferences.h"

namespace zq::app::renderer_state {
namespace {

constexpr const char* sentinel_key = "starting";
constexpr const char* lock_file_name = "renderer-state.lock";

}  // namespace

RendererState::RendererState(std::filesystem::path folder, std::string identity, const RecordRules& rules, Log log)
    : disabled_(false),
      folder_(std::move(folder)),
      identity_(std::move(identity)),
      rules_(rules),
      log_(std::move(log)) {
  if (folder_.empty()) return;
  const bool first = take_files();
  read_records();
  // A second copy keeps the driver records it has read, but its empty folder_ makes on_disk()
  // false, so it can't write over the first copy's files.
  if (!first) {
    records.trial.reset();  // the other one's, which goes on
    folder_.clear();
    return;
  }
  read_sentinel();
  evidence_lost_ = rewrite_due_ && leftover_ != LeftoverSentinel::none;
}

// False while another copy has them. Where no lock can be made the files are used without one.
bool RendererState::take_files() {
  const std::filesystem::path file = folder_ / lock_file_name;
  std::error_code error;
  std::filesystem::create_directories(folder_, error);
  lock_ = platform::FileLock::take(file, error);
  return lock_ || error;
}

void RendererState::read_records() {
  try {
    saved_ = platform::preferences::load(folder_ / records_file_name);
    records = parse_records(saved_, identity_);
  } catch (const std::exception& error) {
    // Makes the next write() replace the file even if the new values equal saved_, for instance
    // when both are empty.
    rewrite_due_ = true;
    log_(std::string{records_file_name} + " cannot be read and is ignored: " + error.what());
  }
}

void RendererState::read_sentinel() {
  std::error_code error;
  const std::filesystem::path path = folder_ / sentinel_file_name;
  // Only a definite absence ends here. If the check itself fails, the sentinel counts as present.
  if (!std::filesystem::exists(path, error) && !error) return;
  // Set before parsing, so a load that throws, a wrong key or a text that parse_sentinel() rejects
  // all end as unreadable.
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

LeftoverOutcome RendererState::resolve_leftovers() {
  if (disabled_) return {};
  // Taken out of leftover_, so a second call hands over none instead of the same evidence again.
  const LeftoverSentinel left = std::exchange(leftover_, LeftoverSentinel::none);
  LeftoverOutcome outcome = note_leftover(records, left, leftover_sentinel_, rules_);
  if (!outcome.crash) return outcome;
  std::string line = "the last run ended without a clean exit";
  if (left == LeftoverSentinel::unreadable) line += std::string{" ("} + sentinel_file_name + " cannot be read)";
  if (left == LeftoverSentinel::read) line += " (" + format_sentinel(leftover_sentinel_) + ")";
  if (outcome.change.recorded) {
    line += "; recorded against " + outcome.driver;
  } else if (!outcome.driver.empty()) {
    line += "; a strike against " + outcome.driver;
  }
  log_(line);
  return outcome;
}

// True also when nothing is written: without files, during a match, or when the file already holds
// these values. Cleared records go in too, so the file keeps them until confirm_clear().
bool RendererState::write() {
  if (!on_disk() || match_running_) return true;
  const Values values = format_records(with_cleared(), identity_);
  return (values == saved_ && !rewrite_due_) || save(values);
}

bool RendererState::save(const Values& values) {
  try {
    std::error_code ignored;  // the writer tells what is wrong
    std::filesystem::create_directories(folder_, ignored);
    // A driver may freeze the whole machine right after this.
    platform::preferences::save(folder_ / records_file_name, values, platform::preferences::SyncFolder::yes);
  } catch (const std::exception& error) {
    if (!std::exchange(write_failure_logged_, true)) {
      log_(std::string{"cannot write "} + records_file_name + ": " + error.what() +
           "; the renderer records are kept in memory for this run");
    }
    return false;
  }
  // Changed only after a successful save, so a failed one is tried again at the next write().
  saved_ = values;
  rewrite_due_ = false;
  return true;
}

void RendererState::set_match_running(bool running) {
  match_running_ = running;
  // At the end of a match this saves what write() held back.
  write();
}

bool RendererState::write_trial(const Trial& trial) {
  if (disabled_) return true;
  if (!valid_driver_name(trial.driver) || rules_.small_memory) return false;
  // During a match the trial is added to what the file already holds, so findings that write() is
  // holding back stay out.
  Records with_trial = match_running_ ? parse_records(saved_, identity_) : with_cleared();
  with_trial.trial = trial;
  // The trial has to be on disk before it is tried, so a failed save refuses it.
  if (on_disk() && !save(format_records(with_trial, identity_))) return false;
  records.trial = trial;
  return trial_written_ = true;
}

void RendererState::erase_trial() {
  if (!std::exchange(trial_written_, false)) return;
  records.trial.reset();
  // Starts from saved_ and not from records, so that only the trial leaves the file, even during a
  // match.
  Values without = saved_;
  if (on_disk() && without.erase("trial")) save(without);
}

void RendererState::set_sentinel(const Sentinel& sentinel) {
  if (!disabled_) sentinel_ = sentinel;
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

// What was cleared lies over what has been found since.
Records RendererState::with_cleared() const {
  Records all = records;
  // Only what an old entry has set is laid over: one with a scale_level but no strike leaves a
  // newer strike alone.
  for (const DriverRecords& old : cleared_) {
    DriverRecords& driver = driver_entry(all, old.name);
    if (old.strike.kind != StrikeKind::none) {
      driver.strike = old.strike;
      driver.struck_this_run = old.struck_this_run;
    }
    for (const auto record :
         {&DriverRecords::failed_driver, &DriverRecords::accelerated_unusable, &DriverRecords::full_unusable})
      if (old.*record) driver.*record = old.*record;
    if (old.scale_level) driver.scale_level = old.scale_level;
  }
  return all;
}

void RendererState::clear() {
  std::erase_if(records.drivers, [](const DriverRecords& driver) { return driver.empty(); });
  // A second clear before confirm_clear() or restore_failures() keeps the first set.
  if (cleared_.empty()) cleared_ = records.drivers;
  records.drivers.clear();
}

void RendererState::confirm_clear() {
  cleared_.clear();
  write();
}

void RendererState::restore_failures() {
  records = with_cleared();
  cleared_.clear();
}

void RendererState::clean_exit() {
  if (disabled_) return;
  restore_failures();
  sentinel_.reset();
  if (std::exchange(trial_written_, false)) records.trial.reset();
  // Lets the write() below through if the run ends during a match.
  match_running_ = false;
  write();
  if (!on_disk()) return;
  std::error_code error;
  // Comes after the save: if the run stops before this, the sentinel is still there for the next
  // start.
  std::filesystem::remove(folder_ / sentinel_file_name, error);
  if (error) log_sentinel_failure(std::string{"cannot delete "} + sentinel_file_name + ": " + error.message());
  lock_.reset();
}

}  // namespace zq::app::renderer_state
