/*
 * Decides what a render driver's failures do to its records. A first failure mostly leaves just a
 * strike; the same strike met again in a later run becomes a record that rules out the driver or
 * part of its use, while note_start_passed, note_path_passed and note_clean_run take strikes back.
 * sentinel_step follows how far a start or a path has come and tells the caller which marks to
 * write or erase; note_leftover judges marks that an earlier run left. The results tell whether
 * the records were altered, and saving them is up to the caller.
 */
#include "app/drawing/renderer/records/failure-rules.h"

#include <algorithm>
#include <utility>

namespace zq::app::renderer_state {
namespace {

constexpr std::string_view software = "software";

// Setting the same strike again reports no change but still marks it as struck in this run. An
// empty strike clears both.
Change set_strike(DriverRecords& driver, const Strike& strike) {
  driver.struck_this_run = strike.kind != StrikeKind::none;
  const bool same = same_strike(driver.strike, strike);
  if (!same) driver.strike = strike;
  return {.changed = !same};
}

// The same failure again leaves the record as it is, its second field included. Another failure
// replaces it and puts that field back to false.
Change record(FailureRecord& kept, RecordedFailure failure) {
  if (kept.failure == failure) return {};
  kept = {failure, false};
  return {true, true};
}

// A native_density entry that rests on this driver goes too. Its removal counts as a change even
// if the failure was already on record.
Change record_accelerated_unusable(Records& records, DriverRecords& driver, RecordedFailure failure) {
  const bool dense = records.native_density && records.native_density->driver == driver.name;
  if (dense) records.native_density.reset();
  return Change{.changed = dense} | record(driver.accelerated_unusable, failure);
}

// Software never gets this record, so it stays available as the last resort.
Change record_failed_driver(DriverRecords& driver, RecordedFailure failure) {
  return driver.name == software ? Change{} : record(driver.failed_driver, failure);
}

// What a program that stopped at such a strike has against the driver.
Change record_stop(Records& records, DriverRecords& driver, const Strike& strike) {
  Change change;
  // Stopping at create or standard speaks against the whole driver, on the full path against that
  // path only, and otherwise against acceleration. The strike is then cleared, as the record takes
  // its place.
  if (strike.kind == StrikeKind::create || strike.kind == StrikeKind::standard) {
    change = record_failed_driver(driver, RecordedFailure::stopped);
  } else if (strike.kind == StrikeKind::path && strike.path == AcceleratedPath::full) {
    change = record(driver.full_unusable, RecordedFailure::stopped);
  } else {
    change = record_accelerated_unusable(records, driver, RecordedFailure::stopped);
  }
  return change | set_strike(driver, {});
}

Change strike_or_record(Records& records, std::string_view name, const Strike& strike, bool at_once) {
  DriverRecords& driver = driver_entry(records, name);
  // A strike from this same run does not count as a repetition, so it takes two runs to make a
  // record unless at_once is set.
  const bool again = same_strike(driver.strike, strike) && !driver.struck_this_run;
  return at_once || again ? record_stop(records, driver, strike) : set_strike(driver, strike);
}

// The one driver behind the software renderer's pictures, else the driver itself.
std::string_view accountable(const Sentinel& sentinel) {
  if (sentinel.driver != software) return sentinel.driver;
  // With several helpers, or none, no single one can be blamed, and the name is empty.
  return sentinel.via.size() == 1 ? std::string_view{sentinel.via.front()} : std::string_view{};
}

// Looks the driver up without adding an entry, and clears its strike only if passed accepts the
// kind. Records that were already made stay. The context pointer stands in for captures, which a
// plain function pointer cannot have.
bool clear_strike(Records& records, std::string_view name, bool (*passed)(const Strike&, const void*),
                  const void* context) {
  const DriverRecords* driver = find_driver(records, name);
  if (!driver || driver->strike.kind == StrikeKind::none || !passed(driver->strike, context)) return false;
  return set_strike(driver_entry(records, name), {}).changed;
}

LeftoverOutcome judge_trial(Records& records, const RecordRules& rules) {
  // Copied because the reset destroys the original. The trial is used up even if its driver name
  // turns out invalid, hence a change in any case.
  const Trial trial = *records.trial;
  records.trial.reset();
  LeftoverOutcome outcome{.change = {.changed = true}, .driver = trial.driver, .crash = true};
  if (!valid_driver_name(trial.driver)) return outcome;
  const Strike strike{trial.stage == SentinelStage::path ? StrikeKind::path : StrikeKind::probe, trial.path};
  // With crash_evidence a single leftover trial makes a record at once; without it the first one
  // is only a strike.
  outcome.change = outcome.change | strike_or_record(records, trial.driver, strike, rules.crash_evidence);
  return outcome;
}

}  // namespace

const DriverRecords* find_driver(const Records& records, std::string_view name) {
  const auto found = std::find_if(records.drivers.begin(), records.drivers.end(),
                                  [&](const DriverRecords& driver) { return driver.name == name; });
  return found == records.drivers.end() ? nullptr : &*found;
}

DriverRecords& driver_entry(Records& records, std::string_view name) {
  // Taking const away is allowed here because records itself is not const.
  if (const DriverRecords* found = find_driver(records, name)) return const_cast<DriverRecords&>(*found);
  records.drivers.push_back({.name = std::string{name}});
  return records.drivers.back();
}

std::vector<std::string> failed_driver_list(const Records& records) {
  std::vector<std::string> names;
  for (const DriverRecords& driver : records.drivers)
    if (driver.failed_driver && driver.name != software) names.push_back(driver.name);
  return names;
}

bool acceleration_allowed(const Records& records, std::string_view name) {
  const DriverRecords* driver = find_driver(records, name);
  // A driver without an entry has nothing against it and is allowed.
  return !driver || !driver->accelerated_unusable;
}

// Looks at full_unusable alone; whether acceleration may be used at all is acceleration_allowed's
// question.
bool full_allowed(const Records& records, std::string_view name) {
  const DriverRecords* driver = find_driver(records, name);
  return !driver || !driver->full_unusable;
}

LeftoverOutcome note_leftover(Records& records, LeftoverSentinel state, const Sentinel& sentinel,
                              const RecordRules& rules) {
  // A trial says more than the sentinel and is judged in its place. With small memory it is left
  // in the records untouched, and the sentinel is looked at instead.
  if (records.trial && !rules.small_memory) return judge_trial(records, rules);
  LeftoverOutcome outcome{.crash = state != LeftoverSentinel::none};
  const bool starting = sentinel.stage == SentinelStage::create || sentinel.stage == SentinelStage::standard;
  const std::string_view driver = accountable(sentinel);
  // Only a readable sentinel from the create or standard stage leads to a strike. Other leftovers
  // are still reported as a crash, but nobody is blamed.
  if (state != LeftoverSentinel::read || !starting || !valid_driver_name(driver)) return outcome;
  const Strike strike{sentinel.stage == SentinelStage::create ? StrikeKind::create : StrikeKind::standard};
  outcome.driver = driver;
  outcome.change = strike_or_record(records, driver, strike, false);
  return outcome;
}

Change note_running_failure(Records& records, std::string_view name, const Strike& strike,
                            bool loses_device_in_ordinary_use, const RecordRules& rules) {
  const bool detailed =
      strike.kind == StrikeKind::present || strike.kind == StrikeKind::call || strike.kind == StrikeKind::card;
  const bool lost = strike.kind == StrikeKind::lost || strike.kind == StrikeKind::resets;
  // With small memory, failed calls and card failures are not held against the driver; failures to
  // present still are.
  const bool memory_to_blame = rules.small_memory && detailed && strike.kind != StrikeKind::present;
  if (loses_device_in_ordinary_use || !valid_driver_name(name) || !(detailed || lost) || memory_to_blame ||
      (detailed && !valid_driver_name(strike.detail))) {
    return {};
  }
  DriverRecords& driver = driver_entry(records, name);
  const bool same = same_strike(driver.strike, strike);
  // The same failure several times in one run counts once.
  if (same && driver.struck_this_run) return {};
  // The default stands for card alone, as the check above has already turned away the kinds not
  // listed here.
  const auto failure = [kind = strike.kind] {
    switch (kind) {
      case StrikeKind::present:
        return RecordedFailure::present;
      case StrikeKind::call:
        return RecordedFailure::call;
      case StrikeKind::lost:
        return RecordedFailure::lost;
      case StrikeKind::resets:
        return RecordedFailure::resets;
      default:
        return RecordedFailure::card;
    }
  }();
  Change change;
  // A lost device rules out acceleration the first time, given enough memory. Ruling out the
  // driver itself still takes the same strike in a later run.
  if (lost && !rules.small_memory) change = record_accelerated_unusable(records, driver, failure);
  const bool driver_itself = lost || strike.kind == StrikeKind::present;
  // A new strike is only noted. Software goes no further than this for lost, resets and present,
  // since it cannot be recorded as failed.
  if (!same || (driver_itself && name == software)) return change | set_strike(driver, strike);
  if (driver_itself) {
    change = change | record_failed_driver(driver, failure);
  } else {
    // A repeated card failure costs the driver only its full path, a repeated call failure its
    // acceleration.
    change = change | (strike.kind == StrikeKind::card ? record(driver.full_unusable, failure)
                                                       : record_accelerated_unusable(records, driver, failure));
  }
  return change | set_strike(driver, {});
}

bool note_start_passed(Records& records, const Sentinel& sentinel, bool function_test_ran, const RecordRules& rules) {
  // A test passed with small memory proves too little to take back a probe strike.
  const bool test_passed = function_test_ran && !rules.small_memory;
  const auto passed = [](const Strike& strike, const void* test) {
    return strike.kind == StrikeKind::create || strike.kind == StrikeKind::standard ||
           (strike.kind == StrikeKind::probe && *static_cast<const bool*>(test));
  };
  const bool changed = clear_strike(records, sentinel.driver, passed, &test_passed);
  const std::string_view helper = accountable(sentinel);
  // The function test ran on software, not on the helper behind it, so the helper keeps a probe
  // strike.
  constexpr bool untested = false;
  // The helper is cleared before changed is looked at; the other way round, a change to the first
  // driver would skip it.
  return (helper != sentinel.driver && clear_strike(records, helper, passed, &untested)) || changed;
}

bool note_path_passed(Records& records, std::string_view driver, AcceleratedPath path) {
  return clear_strike(
      records, driver,
      [](const Strike& strike, const void* wanted) {
        return strike.kind == StrikeKind::path && strike.path == *static_cast<const AcceleratedPath*>(wanted);
      },
      &path);
}

bool note_clean_run(Records& records, std::string_view name, const RecordRules& rules) {
  const DriverRecords* driver = find_driver(records, name);
  // A strike from this run means the run was not clean. Strikes from create, standard, probe and
  // path stay too, as other events settle those.
  if (!driver || driver->struck_this_run) return false;
  return clear_strike(
      records, name,
      [](const Strike& strike, const void* small_memory) {
        const bool by_call = strike.kind == StrikeKind::call || strike.kind == StrikeKind::card;
        return strike.kind == StrikeKind::present || strike.kind == StrikeKind::lost ||
               strike.kind == StrikeKind::resets || (by_call && !*static_cast<const bool*>(small_memory));
      },
      &rules.small_memory);
}

bool note_adapter(Records& records, std::string_view name) {
  const std::string adapter = normalise_adapter(name);
  if (adapter == "unknown" || adapter == records.adapter) return false;
  // Records made with another known adapter say nothing about this one. If none was known before,
  // they are kept and the name is just filled in.
  if (!records.adapter.empty() && records.adapter != "unknown") records.drivers.clear();
  records.adapter = adapter;
  return true;
}

// Not called by the engine.
std::optional<std::string> native_density_driver(const Records& records, std::string_view identity) {
  const auto& density = records.native_density;
  return density && density->identity == identity ? std::optional{density->driver} : std::nullopt;
}

// Not called by the engine.
bool note_density_run_end(Records& records, std::string_view driver, std::string_view identity, DensityRunEnd run,
                          const RecordRules& rules) {
  // A refutation comes first and needs no valid driver or identity, as it only removes what is
  // there.
  if (run.refuted) return forget_native_density(records, rules);
  if (rules.small_memory || !run.sound || !valid_driver_name(driver) || driver == software ||
      !valid_identity(identity)) {
    return false;
  }
  const NativeDensity shown{std::string{driver}, std::string{identity}};
  // The exchange returns the former value, so the result is true only if the entry is new or
  // differs.
  return std::exchange(records.native_density, shown) != shown;
}

bool forget_native_density(Records& records, const RecordRules& rules) {
  return !rules.small_memory && std::exchange(records.native_density, std::nullopt).has_value();
}

// Both limits must be met: 600 frames in one second are too early, and so are 30 frames in three.
bool start_stage_passed(u32 frames, u64 nanoseconds) { return frames >= 60 && nanoseconds >= 2'000'000'000; }

SentinelStep sentinel_step(SentinelLife& life, LifeEvent event, AcceleratedPath path) {
  using Stage = SentinelStage;
  if (!life.active) return {};
  const auto enter = [&life](Stage stage) {
    life.stage = stage;
    return SentinelStep{.set_sentinel = stage};
  };
  // Remembers the stage so that note_trial_unwritten can go back to it. The trial stays pending
  // until settle.
  const auto try_out = [&](Stage stage, Stage trial) {
    life.saved_stage = life.stage;
    life.trial_pending = true;
    SentinelStep step = enter(stage);
    step.write_trial = trial;
    return step;
  };
  const auto settle = [&] {
    SentinelStep step = enter(Stage::running);
    step.erase_trial = std::exchange(life.trial_pending, false);
    return step;
  };
  switch (event) {
    case LifeEvent::creating:
      return enter(Stage::create);
    case LifeEvent::renderer_made:
      return enter(Stage::standard);
    case LifeEvent::test_begins:
      // The sentinel says probe while the trial says accelerated; judge_trial treats a trial of
      // any stage but path as a probe strike.
      return try_out(Stage::probe, Stage::accelerated);
    case LifeEvent::test_ended:
      // The trial is not erased yet: it covers the first accelerated frames too and goes only when
      // the start has passed.
      return life.stage == Stage::probe ? enter(Stage::standard) : SentinelStep{};
    case LifeEvent::first_accelerated_frame:
      return life.stage == Stage::standard ? enter(Stage::accelerated) : SentinelStep{};
    case LifeEvent::start_passed:
      return life.stage == Stage::standard || life.stage == Stage::accelerated ? settle() : SentinelStep{};
    case LifeEvent::path_begins:
      // Paths are tried out only once the start has settled, and one at a time, since a path in
      // progress is not the running stage.
      if (life.stage != Stage::running) return {};
      life.path = path;
      return try_out(Stage::path, Stage::path);
    case LifeEvent::path_ended:
      return life.stage == Stage::path && life.path == path ? settle() : SentinelStep{};
  }
  return {};
}

// Undoes try_out when the trial could not be written. After a failed path_begins the stage is
// running again, so the matching path_ended does nothing.
void note_trial_unwritten(SentinelLife& life) {
  life.stage = life.saved_stage;
  life.trial_pending = false;
}

}  // namespace zq::app::renderer_state
