#include "app/match/match-clock.h"

#include <cstdio>
#include <exception>
#include <string>

#include "app/core/clocks/frame-clock.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/motion/mirrored-units.h"
#include "app/match/console/match-console.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/setup/seats/seating.h"
#include "app/outside/control/local-control.h"
#include "app/outside/stage/stage-direction.h"
#include "app/screens/campaign/mission-services.h"
#include "base/float-precision.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/match.h"
#include "view/messages.h"

namespace zq::app {
namespace {

// False when the rest of the frame's ticks is to be dropped.
bool run_tick(Runtime& runtime) {
  try {
    if (!call_hook_or_raise(runtime.extension, &Extension::simulation_step, runtime)) run_own_tick(runtime);
    if (!runtime.match) return false;
    if (!runtime.match->fault.set) return true;
    report_match_tick_error(runtime, runtime.match->fault.text);
    runtime.match->fault.clear();
  } catch (const std::exception& error) {
    report_match_tick_error(runtime, error.what());
  }
  return false;
}

bool power_of_two(u32 value) { return (value & (value - 1)) == 0; }

}  // namespace

unsigned current_extension_state(const Runtime& runtime) {
  const unsigned state = call_hook_or_raise(runtime.extension, &Extension::state, runtime);
  return local_player_watches(runtime) ? state | watching_only : state;
}

bool match_clock_steps(Runtime& runtime) {
  if (!runtime.match || runtime.state.screen != Screen::match || match_clock(runtime).held) return false;
  if (current_extension_state(runtime) & network_match) return true;  // others go on playing
  return !match_menu_shown(runtime) && !outcome_title_shown(runtime);
}

void run_own_tick(Runtime& runtime) {
  MatchClock& clock = match_clock(runtime);
  const u64 began = frame_pacing::steady_now_ns();
  ++clock.timing.tick;
  runtime.match->state.world->game_tick = static_cast<i32>(clock.timing.tick);
  apply_local_control_orders(runtime, clock.timing.tick);
  run_due_stage_lines(runtime);
  if (!runtime.match) return;  // one of them has left it
  runtime.match->tick();
  observe_stage_tick(runtime);
  if (runtime.match->fault.set) return;  // a tick that broke off says nothing of how long ticks take
  note_frame_measure(frame_clock(runtime), frame_pacing::FrameMeasure::tick, began);
  frame_clock(runtime).profile.simulation += frame_pacing::steady_now_ns() - began;
}

void advance_match_clock(Runtime& runtime, u32 now_ms) {
  base::float_precision::restore_program_float_control();  // the same on every machine, whatever drivers did
  MatchClock& clock = match_clock(runtime);
  set_pause_flag(clock.timing, clock.paused);
  const auto error =
      base::game_loop::update_timing(clock.timing, base::game_loop::scaled_clock(now_ms, match_clock_scale));
  if (error != base::game_loop::LoopError::none) {
    report_match_tick_error(runtime, base::game_loop::loop_error_text(error));
    return;
  }
  for (i32 tick = 0; tick < clock.timing.due_ticks; ++tick) {
    if (!run_tick(runtime)) break;
    observe_unit_playout(runtime.match.get(), unit_playout(runtime));
  }
  if (clock.timing.due_ticks > 0 && runtime.match) sim::messages::expire_oldest_message(*runtime.view);
}

void report_match_tick_error(Runtime& runtime, std::string_view message) {
  if (runtime.match && runtime.match->trace && runtime.match->trace->cut_short()) runtime.state.exit_code = 1;
  RepeatedError& last = runtime.state.simulation_error;
  if (last.count && last.text == message) {
    ++last.count;
  } else {
    last.text = message;
    last.count = 1;
  }
  if (!power_of_two(last.count)) return;
  const std::string repeated = last.count > 1 ? " (x" + std::to_string(last.count) + ")" : "";
  const std::string told =
      "match tick " + std::to_string(match_clock(runtime).timing.tick) + ": " + last.text + repeated;
  std::fprintf(stderr, "simulation error: %s\n", told.c_str());
  console_post_message(runtime, "Simulation error: " + told);
}

void step_match_simulation(Runtime& runtime) {
  runtime.match->world.game_tick = static_cast<i32>(++match_clock(runtime).timing.tick);
  run_due_stage_lines(runtime);
  if (!runtime.match) return;  // one of them has left it
  runtime.match->tick();
  raise_match_fault(*runtime.match);
  observe_stage_tick(runtime);
}

}  // namespace zq::app
