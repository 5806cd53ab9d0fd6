// Renderer state: the records on disk, and the note that says which step a run is at.
//
// A run that ends without a word leaves that note behind. The next start then knows which driver it stopped at.
#pragma once

#include <filesystem>
#include <functional>

#include "app/drawing/renderer/records/failure-rules.h"
#include "platform/storage/file-lock.h"

namespace zq::app::renderer_state {

using Log = std::function<void(std::string_view line)>;

class RendererState {
 public:
  // Keeps nothing.
  RendererState() = default;
  // Without a folder the records live for this run only. So do those of a copy that starts while another one runs:
  // it knows what was found before, and leaves the files to the first.
  RendererState(std::filesystem::path folder, std::string identity, const RecordRules& rules, Log log);

  bool disabled() const { return disabled_; }
  const RecordRules& rules() const { return rules_; }
  Records records;  // whoever changes them calls `write`

  LeftoverOutcome resolve_leftovers();  // once, before the first driver is tried
  bool write();                         // not while a match runs
  void set_match_running(bool running);

  bool write_trial(const Trial& trial);  // false: it must not be tried
  void erase_trial();
  void set_sentinel(const Sentinel& sentinel);
  const std::optional<Sentinel>& sentinel() const { return sentinel_; }
  void clean_exit();

  // The last run ended without a word, and what it was trying can't be read any more.
  bool evidence_lost() const { return evidence_lost_; }

  // Forgets what is held against the drivers. The file keeps it until that is confirmed.
  void clear();
  void confirm_clear();
  void restore_failures();

 private:
  bool on_disk() const { return !disabled_ && !folder_.empty(); }
  bool take_files();
  void read_records();
  void read_sentinel();
  Records with_cleared() const;
  bool save(const Values& values);
  void log_sentinel_failure(const std::string& text);

  bool disabled_ = true;
  std::filesystem::path folder_;
  std::unique_ptr<platform::FileLock> lock_;  // while this run has the files
  std::string identity_;
  RecordRules rules_;
  Log log_;

  Values saved_;  // what the file holds
  std::vector<DriverRecords> cleared_;
  std::optional<Sentinel> sentinel_;
  bool evidence_lost_ = false;
  bool rewrite_due_ = false;
  bool match_running_ = false;
  bool trial_written_ = false;
  bool write_failure_logged_ = false, sentinel_failure_logged_ = false;

  LeftoverSentinel leftover_ = LeftoverSentinel::none;
  Sentinel leftover_sentinel_;
};

}  // namespace zq::app::renderer_state
