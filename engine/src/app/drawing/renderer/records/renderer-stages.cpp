// The steps of a run as the renderer's records know them: each is written down before it is taken.
#include "app/core/options/program-version.h"
#include "app/drawing/renderer/acceleration-facts.h"
#include "app/drawing/renderer/renderer-facts.h"
#include "app/drawing/renderer/renderer-host.h"
#include "base/float-precision.h"
#include "platform/machine.h"

namespace zq::app {

using namespace renderer_state;

namespace {

// Presented frames that must have drawn a path before it counts as passed.
constexpr u32 frames_of_a_path = 60;

std::string_view path_text(AcceleratedPath path) {
  switch (path) {
    case AcceleratedPath::magnify:
      return "magnification";
    case AcceleratedPath::prescale:
      return "prescale target";
    case AcceleratedPath::blend:
      return "two-level reduction";
    case AcceleratedPath::full:
      return "drawing of the battlefield";
  }
  return "";
}

}  // namespace

// Begins a run with everything reset. If a driver is named by the hint, it stops there: `life`
// stays inactive and no leftovers are looked at. An empty hint counts as none.
void RendererHost::open_records(const std::filesystem::path& folder) {
  records = {};
  leftovers = {};
  life = {};
  records_log.clear();
  framebuffer_drivers.clear();
  paths_begun = 0;
  const char* named = SDL_GetHint(SDL_HINT_RENDER_DRIVER);
  if (named && *named) return;  // whoever names a driver wants that one
  const RecordRules rules{
      .crash_evidence = faults.crash_evidence.value_or(platform::running_on_linux() || start_inputs.before_vista),
      .small_memory = machine_memory() < render_policy::least_memory};
  records = RendererState{folder, program_version, rules, [this](std::string_view line) {
                            log_graphics(line);
                            records_log.emplace_back(line);
                          }};
  // What the last run left is settled and written before this run's own stages become active.
  leftovers = records.resolve_leftovers();
  records.write();
  life.active = true;
}

// Empty while there is no renderer, which is why step_sentinel takes the name as `creating` during
// creation.
std::string RendererHost::record_driver() const {
  if (!renderer) return {};
  return faults.record_driver.empty() ? facts.renderer : faults.record_driver;
}

Sentinel RendererHost::sentinel_of(SentinelStage stage, const std::string& driver) const {
  constexpr std::size_t most_helpers = 16;
  Sentinel sentinel{stage, life.path, driver};
  if (driver != platform::render_probe::software_renderer) return sentinel;
  // The limit matches that of parse_sentinel, which refuses a longer list together with its
  // sentinel. Invalid names are passed over for the same reason.
  for (const std::string& helper : framebuffer_drivers)
    if (valid_driver_name(helper) && sentinel.via.size() < most_helpers) sentinel.via.push_back(helper);
  return sentinel;
}

// Moves `life` on and then carries out what the step asks for. False means that the trial could
// not be written, and the caller must then not take the step, as a stop in it would leave no
// trace.
bool RendererHost::step_sentinel(LifeEvent event, AcceleratedPath path, std::string_view creating) {
  const SentinelStep step = sentinel_step(life, event, path);
  const std::string driver = creating.empty() ? record_driver() : std::string{creating};
  if (step.write_trial && !records.write_trial({*step.write_trial, path, driver})) {
    // sentinel_step has already changed `life`, so it has to be told that the trial is not on
    // disk. The sentinel is left as it was.
    note_trial_unwritten(life);
    return false;
  }
  if (step.set_sentinel && valid_driver_name(driver)) records.set_sentinel(sentinel_of(*step.set_sentinel, driver));
  if (step.erase_trial) records.erase_trial();
  return true;
}

render_policy::FunctionTestState RendererHost::test_function() {
  using render_policy::FunctionTestState;
  if (!step_sentinel(LifeEvent::test_begins)) {
    log_graphics(
        "the start-up test is skipped: its trial cannot be written to renderer-state.conf, so the processor draws "
        "everything");
    return FunctionTestState::trial_unwritable;
  }
  const FunctionTestResult result = run_function_test(renderer.get(), faults.function_test);
  base::float_precision::restore_program_float_control();
  start_inputs.pixelart = result.pixelart;
  function_test_ran = true;
  step_sentinel(LifeEvent::test_ended);
  // Counting starts afresh, so the time spent in the test does not help the start stage to pass.
  begin_stage();
  if (!result.ok) log_graphics("the start-up test failed: " + result.message);
  return result.ok ? FunctionTestState::passed : FunctionTestState::failed;
}

u64 RendererHost::stage_now_ns() const { return stage_clock ? stage_clock() : SDL_GetTicksNS(); }

void RendererHost::begin_stage() {
  stage_frames = 0;
  stage_started_ns = stage_now_ns();
}

bool RendererHost::begin_path(AcceleratedPath path) {
  const u8 bit = path_mark(path);
  // Each path is begun once in a run, with one bit for each: `blend` is 1 << 2, so 4. The bit is
  // set after the trial is written, so a failed write is tried again at the next call.
  if (paths_begun & bit) return true;
  if (!step_sentinel(LifeEvent::path_begins, path)) {
    log_graphics(std::string{"the graphics card's "}.append(path_text(path)) +
                 " is not used: its trial cannot be written to renderer-state.conf");
    return false;
  }
  paths_begun |= bit;
  // Frames start from zero only if this path really became the current stage; otherwise the count
  // belongs to another stage.
  if (life.stage == SentinelStage::path && life.path == path) stage_frames = 0;
  return true;
}

void RendererHost::end_path_stage() { step_sentinel(LifeEvent::path_ended, life.path); }

bool RendererHost::start_stage_open() const {
  return life.active && (life.stage == SentinelStage::standard || life.stage == SentinelStage::accelerated);
}

// Called for each presented frame, it counts towards the start stage or the path on trial, and
// writes the records when passing has changed them.
void RendererHost::note_presented_frame(u8 paths_drawn) {
  bool changed = false;
  if (start_stage_open()) {
    if (!start_stage_passed(++stage_frames, stage_now_ns() - stage_started_ns)) return;
    // Taken before the step, which may change the stage that has just been passed.
    const Sentinel passed = sentinel_of(*life.stage, record_driver());
    step_sentinel(LifeEvent::start_passed);
    changed = note_start_passed(records.records, passed, function_test_ran, records.rules());
  } else if (life.stage == SentinelStage::path && (paths_drawn & path_mark(life.path))) {
    // Frames that did not draw this path are not counted. The 60th that did ends the stage.
    if (++stage_frames < frames_of_a_path) return;
    end_path_stage();
    changed = note_path_passed(records.records, record_driver(), life.path);
  }
  if (changed) records.write();
}

void RendererHost::note_running_failure(const Strike& strike) {
  const std::string driver = record_driver();
  const bool software = driver == platform::render_probe::software_renderer;
  // A failure of the software renderer is left out unless `force_capable` is set.
  if (records.disabled() || strike.kind == StrikeKind::none || (software && !tier_inputs.force_capable)) return;
  const bool ordinary = platform::render_probe::loses_device_in_ordinary_use(driver);
  if (renderer_state::note_running_failure(records.records, driver, strike, ordinary, records.rules()).changed)
    records.write();
  // The tier's inputs are copies, so they must be refreshed after each change of the records, here
  // as in clear_records and restore_records.
  sync_record_facts();
}

void RendererHost::sync_record_facts() {
  tier_inputs.records_refuse_acceleration = !acceleration_allowed(records.records, record_driver());
  tier_inputs.records_refuse_full = !full_allowed(records.records, record_driver());
}

RecordFacts RendererHost::record_facts() const {
  RecordFacts found{.skipped_any = !skipped_drivers.empty()};
  for (const std::string& name : skipped_drivers) {
    const DriverRecords* driver = find_driver(records.records, name);
    // A skipped driver without a failure record sets neither flag.
    if (!driver || !driver->failed_driver) continue;
    (driver->failed_driver.failure == RecordedFailure::stopped ? found.skipped_stopped_in_use : found.skipped_failed) =
        true;
  }
  // One skipped driver with a record is enough to clear this, even if others have none.
  found.skipped_unexplained = found.skipped_any && !found.skipped_stopped_in_use && !found.skipped_failed;
  if (const DriverRecords* own = find_driver(records.records, record_driver())) {
    found.driver_stopped_in_use = own->accelerated_unusable.failure == RecordedFailure::stopped;
    // At most one of the two is set: a stop in use is not also reported as a failure.
    found.driver_failed = own->accelerated_unusable && !found.driver_stopped_in_use;
  }
  return found;
}

void RendererHost::clear_records() {
  records.clear();
  tier_inputs.left_over_sentinel = false;
  sync_record_facts();
}

void RendererHost::restore_records() {
  records.restore_failures();
  sync_record_facts();
  records.write();
}

void RendererHost::finish_records() {
  if (records.disabled()) return;
  // The clean run is noted before clean_exit. Resetting `life` afterwards leaves no stage open, so
  // a later frame can pass nothing.
  note_clean_run(records.records, record_driver(), records.rules());
  records.clean_exit();
  life = {};
}

}  // namespace zq::app
