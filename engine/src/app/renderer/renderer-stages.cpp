// The steps of a run as the renderer's records know them: each is written down before it is taken.
#include "app/options/program-version.h"
#include "app/renderer/acceleration-facts.h"
#include "app/renderer/renderer-facts.h"
#include "app/renderer/renderer-host.h"
#include "base/float-precision.h"
#include "platform/machine.h"

namespace zq::app {

using namespace renderer_state;

namespace {

// Counted in presented frames: 59 leave a path on trial, the 60th lets it pass.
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

// Reads what the last run left behind, settles it and saves the outcome before this run puts down
// a sentinel of its own. When a driver is named, it returns before the records are opened and life
// is made active.
void RendererHost::open_records(const std::filesystem::path& folder) {
  const char* named = SDL_GetHint(SDL_HINT_RENDER_DRIVER);
  if (named && *named) return;  // whoever names a driver wants that one
  const u64 memory = platform::read_machine_traits().memory;
  // With small_memory set, write_trial refuses each trial, so a step that needs one is not taken.
  const RecordRules rules{.crash_evidence = platform::running_on_linux() || platform::running_on_windows_before_vista(),
                          .small_memory = memory < render_policy::least_memory};
  records = RendererState{folder, program_version, rules, log_graphics};
  records.resolve_leftovers();
  records.write();
  life = {.active = true};
}

// Carries out what sentinel_step decides for an event, in a fixed order: the trial is written
// first, then the sentinel, and an old trial is erased last. False means that the trial could not
// be written, and the caller must then not take the step. A sentinel that cannot be written
// doesn't stop it.
bool RendererHost::step_sentinel(LifeEvent event, AcceleratedPath path, std::string_view creating) {
  const SentinelStep step = sentinel_step(life, event, path);
  // While a renderer is still being created, facts may describe another one, so the caller names
  // the driver.
  const std::string driver{creating.empty() ? std::string_view{facts.renderer} : creating};
  if (step.write_trial && !records.write_trial({*step.write_trial, path, driver})) {
    note_trial_unwritten(life);
    return false;
  }
  if (step.set_sentinel && valid_driver_name(driver)) {
    const bool software = driver == platform::render_probe::software_renderer;
    records.set_sentinel(
        {*step.set_sentinel, path, driver, software ? framebuffer_drivers : std::vector<std::string>{}});
  }
  if (step.erase_trial) records.erase_trial();
  return true;
}

// The trial is on record before the test touches the driver and is ended after it. If the process
// dies in between, the next start finds the trial.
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
  // Frames and time count from here, so that the length of the test doesn't help the start stage
  // to pass.
  begin_stage();
  if (!result.ok) log_graphics("the start-up test failed: " + result.message);
  return result.ok ? FunctionTestState::passed : FunctionTestState::failed;
}

void RendererHost::begin_stage() {
  stage_frames = 0;
  stage_started_ms = SDL_GetTicks();
}

// Puts a path on trial the first time it is used; later calls return true at once. The bit is set
// only after the trial is written, so a refused path is tried again at the next call.
bool RendererHost::begin_path(AcceleratedPath path) {
  // A path with the value 2 gives 1 << 2 = 4. The u8 has room for the values 0 to 7.
  const auto bit = static_cast<u8>(1u << static_cast<u8>(path));
  if (paths_begun & bit) return true;
  if (!step_sentinel(LifeEvent::path_begins, path)) {
    log_graphics(std::string{"the graphics card's "}.append(path_text(path)) +
                 " is not used: its trial cannot be written to renderer-state.conf");
    return false;
  }
  paths_begun |= bit;
  // The start time stays as it was, since a path passes by its frames alone.
  stage_frames = 0;
  return true;
}

bool RendererHost::start_stage_open() const {
  return life.active && (life.stage == SentinelStage::standard || life.stage == SentinelStage::accelerated);
}

// Called after a frame is shown. It moves the current stage on once enough frames have proved it,
// and does nothing when no stage is open.
void RendererHost::note_presented_frame() {
  constexpr u64 ns_in_ms = 1'000'000;
  if (!life.active || !life.stage) return;
  ++stage_frames;
  bool changed = false;
  if (life.stage == SentinelStage::path) {
    if (stage_frames < frames_of_a_path) return;
    step_sentinel(LifeEvent::path_ended, life.path);
    changed = note_path_passed(records.records, facts.renderer, life.path);
  } else if (life.stage == SentinelStage::standard || life.stage == SentinelStage::accelerated) {
    // The clock gives milliseconds and the rule takes nanoseconds: 1500 ms become 1,500,000,000
    // ns.
    if (!start_stage_passed(stage_frames, (SDL_GetTicks() - stage_started_ms) * ns_in_ms)) return;
    // Copied before the step, which may move life on to another stage.
    const Sentinel sentinel{*life.stage, {}, facts.renderer, framebuffer_drivers};
    step_sentinel(LifeEvent::start_passed);
    changed = note_start_passed(records.records, sentinel, function_test_ran, records.rules());
  }
  // Most frames change nothing, and this keeps them from writing the file.
  if (changed) records.write();
}

// Failures of the software renderer are passed over unless it stands in for a capable card. The
// tier inputs are brought up to date even when the records didn't change.
void RendererHost::note_failure(const Strike& strike) {
  const bool software = facts.renderer == platform::render_probe::software_renderer;
  if (records.disabled() || strike.kind == StrikeKind::none || (software && !tier_inputs.force_capable)) return;
  const bool ordinary = platform::render_probe::loses_device_in_ordinary_use(facts.renderer);
  if (note_running_failure(records.records, facts.renderer, strike, ordinary, records.rules()).changed) records.write();
  sync_record_facts();
}

void RendererHost::sync_record_facts() {
  tier_inputs.records_refuse_acceleration = !acceleration_allowed(records.records, facts.renderer);
  tier_inputs.records_refuse_full = !full_allowed(records.records, facts.renderer);
}

// The clean run is noted first, because clean_exit is what saves the records.
void RendererHost::finish_records() {
  if (records.disabled()) return;
  note_clean_run(records.records, facts.renderer, records.rules());
  records.clean_exit();
  life = {};
}

}  // namespace zq::app
