// Failure rules: when a render driver has failed often enough to be passed over, and when it is forgiven.
#pragma once

#include "app/drawing/renderer/records/renderer-records.h"

namespace zq::app::renderer_state {

struct RecordRules {
  bool crash_evidence = false;  // one stop during a trial is enough
  bool small_memory = false;    // failures may then come from that
};

struct Change {
  bool changed = false;
  bool recorded = false;  // something lasting, which the player is to be told about

  Change operator|(const Change& other) const { return {changed || other.changed, recorded || other.recorded}; }
};

const DriverRecords* find_driver(const Records& records, std::string_view name);
DriverRecords& driver_entry(Records& records, std::string_view name);
std::vector<std::string> failed_driver_list(const Records& records);
bool acceleration_allowed(const Records& records, std::string_view driver);
bool full_allowed(const Records& records, std::string_view driver);

// What an earlier run left behind when it ended without a word.
enum class LeftoverSentinel : u8 { none, unreadable, read };
struct LeftoverOutcome {
  Change change{};
  std::string driver{};  // that is held to account
  bool crash = false;
};
LeftoverOutcome note_leftover(Records& records, LeftoverSentinel state, const Sentinel& sentinel,
                              const RecordRules& rules);

Change note_running_failure(Records& records, std::string_view driver, const Strike& strike,
                            bool loses_device_in_ordinary_use, const RecordRules& rules);
// All answer whether the records changed.
bool note_start_passed(Records& records, const Sentinel& sentinel, bool function_test_ran, const RecordRules& rules);
bool note_path_passed(Records& records, std::string_view driver, AcceleratedPath path);
bool note_clean_run(Records& records, std::string_view driver, const RecordRules& rules);
bool note_adapter(Records& records, std::string_view name);  // another card makes a new start

// What a run has shown of its driver at the display's own pixel density.
struct DensityRunEnd {
  bool sound = false;    // it ended cleanly, and the card drew at that density all the while
  bool refuted = false;  // it failed there, or fell back
};
std::optional<std::string> native_density_driver(const Records& records, std::string_view identity);
// Both answer whether the records changed, which they never do where memory is small.
bool note_density_run_end(Records& records, std::string_view driver, std::string_view identity, DensityRunEnd run,
                          const RecordRules& rules);
bool forget_native_density(Records& records, const RecordRules& rules);

bool start_stage_passed(u32 frames, u64 nanoseconds);

// The stages of a run, and what each step writes down before it is taken.
enum class LifeEvent : u8 {
  creating,
  renderer_made,
  test_begins,
  test_ended,
  first_accelerated_frame,
  start_passed,
  path_begins,
  path_ended
};
struct SentinelLife {
  bool active = false;
  std::optional<SentinelStage> stage{}, saved_stage{};
  AcceleratedPath path{};
  bool trial_pending = false;
};
struct SentinelStep {
  std::optional<SentinelStage> write_trial{};
  std::optional<SentinelStage> set_sentinel{};
  bool erase_trial = false;
};
SentinelStep sentinel_step(SentinelLife& life, LifeEvent event, AcceleratedPath path);
void note_trial_unwritten(SentinelLife& life);

}  // namespace zq::app::renderer_state
