/*
 * Plays a recording or a stage tick by tick through one set of hooks, so that callers step both
 * alike. A recording's hooks come from an extension, while a stage uses the running match itself
 * through MatchReplay. A caller opens one, enters director mode with a view set, and then steps;
 * closing ends the replay, the mode and the match, in that order.
 */
#include "app/outside/director/replays.h"

#include "app/core/options/options.h"
#include "app/core/runtime/run-modes.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-entry.h"
#include "app/outside/director/mode.h"
#include "app/outside/director/reports.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

// A tick that throws is counted and reported, and the replay goes on. The answer is false only
// when no match is left.
bool step_match(void* user) {
  MatchReplay& replay = *static_cast<MatchReplay*>(user);
  try {
    step_match_simulation(replay.runtime);
  } catch (const std::exception& error) {
    ++replay.errors;
    replay.last_error = error.what();
    report_match_tick_error(replay.runtime, error.what());
  }
  return replay.runtime.match != nullptr;
}

void tell_match_status(void* user, RecordingStatus& status) {
  const MatchReplay& replay = *static_cast<MatchReplay*>(user);
  // last_error points into the replay's own string, so it holds only until a later failure changes
  // that string.
  status = {.tick = match_tick(replay.runtime),
            .clean = replay.errors == 0,
            .paced = true,
            .errors = replay.errors,
            .last_error = replay.last_error.empty() ? nullptr : replay.last_error.c_str()};
}

}  // namespace

// The hooks keep the replay's address, so the replay has to outlive them. Closing does nothing
// here, because OpenReplay::close leaves the match itself.
ReplayHooks match_replay_hooks(MatchReplay& replay) {
  return {&replay, step_match, tell_match_status, [](void*) {}};
}

u32 match_tick(const Runtime& runtime) { return runtime.match ? static_cast<u32>(runtime.match->world.game_tick) : 0; }

RecordingStatus replay_status(Runtime& runtime, const ReplayHooks& hooks) {
  RecordingStatus status;
  const auto report = [&](const char* hook, const char* message) {
    // Drops whatever a failing hook had filled in already.
    status = {};
    report_hook_error(runtime, hook, message);
  };
  call_hook_or_report(hooks, &ReplayHooks::status, report, status);
  return status;
}

ReplayStep step_replay(Runtime& runtime, const ReplayHooks& hooks) {
  constexpr u32 most_stalls = 30;
  const u32 before = match_tick(runtime);
  // Makes up to 31 attempts, the first and 30 more, binding the view before each. A match still on
  // tick 100 after all of them is taken as stuck.
  for (u32 stalls = 0; stalls <= most_stalls; ++stalls) {
    bind_director_view(runtime);
    if (!call_hook_or_report(hooks, &ReplayHooks::step, hook_error_report(runtime))) return ReplayStep::replay_ended;
    // Has to come before the tick is compared: without a match match_tick answers 0, which would
    // pass for a move.
    if (!runtime.match) return ReplayStep::match_ended;
    if (match_tick(runtime) == before) continue;
    observe_unit_playout(runtime.match.get(), unit_playout(runtime));
    return ReplayStep::moved;
  }
  throw std::runtime_error("the replay stopped moving on tick " + std::to_string(before));
}

void watch_whole_map(Runtime& runtime, u32 width, u32 height) {
  enter_director_mode(runtime, {width, height});
  set_director_view(runtime, whole_map_view(match_bounds(runtime), {width, height}));
}

void OpenReplay::open_recording(const std::string& name, std::span<const u8> bytes) {
  // Cleared so that the test for null hooks below judges only what this opening has set.
  hooks = {};
  info = {};
  const RecordingInput input{name.c_str(), bytes.data(), bytes.size(), true};
  open_ = call_hook_or_raise(runtime_.extension, &Extension::open_recording, runtime_, input, hooks, info);
  if (!open_) throw std::runtime_error("no extension of this build replays " + name);
  if (!hooks.step || !hooks.status || !hooks.close)
    throw std::logic_error("the extension that replays " + name + " left a replay hook null");
}

void OpenReplay::open_stage(const std::string& path) {
  runtime_.options.stage = path;
  run_modes().prepare_headless_match(runtime_);
  hooks = match_replay_hooks(stage_);
  open_ = true;
}

void OpenReplay::close() {
  // open_ is cleared before the call, so a second close does not run the hook again. Director mode
  // ends before the match does, while the match can still take its sound hooks back.
  if (std::exchange(open_, false)) call_hook_or_report(hooks, &ReplayHooks::close, hook_error_report(runtime_));
  leave_director_mode(runtime_);
  if (runtime_.match) leave_match(runtime_);
}

void OpenReplay::tear_down() noexcept {
  if (teardown_failed) return;
  // Assumes failure until close returns, so either catch leaves it set. The test above then keeps
  // the destructor from trying again.
  teardown_failed = true;
  try {
    close();
    teardown_failed = false;
  } catch (const std::exception& error) {
    director_error(std::string{"teardown: "} + error.what());
  } catch (...) {
    director_error("teardown: an error of unknown type");
  }
}

}  // namespace zq::app
