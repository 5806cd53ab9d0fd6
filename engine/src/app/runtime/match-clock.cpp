/*
 * Turns a reading in milliseconds into match ticks. advance_match_clock scales it to thirtieths of
 * a second, lets base::game_loop work out how many ticks are due, and offers each to the extension
 * before stepping the match itself. Failures go to report_match_tick_error. Timing, preferences
 * and world each hold the speed, and start_match_clock, which needs an open match, brings them
 * into line.
 */
#include "app/runtime/match-clock.h"

#include <bit>
#include <chrono>
#include <cstdio>
#include <exception>

#include "app/campaign/mission-services.h"
#include "app/frontend/frontend-session.h"
#include "app/match-setup/seating.h"
#include "app/runtime/runtime.h"
#include "base/float-precision.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using base::game_loop::Timing;

// A thirtieth of a second is 33.3 ms; the fixed clock drops the fraction, so 30 ticks read as 990
// ms.
constexpr u32 ticks_a_second = 30, fixed_tick_milliseconds = 33;

// A hook that answers true has taken the tick over; step_match_simulation, and with it the tick
// count, is then not run from here.
void run_tick(Runtime& runtime) {
  if (call_hook_or_raise(runtime.extension, &Extension::simulation_step, runtime)) return;
  step_match_simulation(runtime);
}

}  // namespace

MatchClock& match_clock(Runtime& runtime) { return runtime.match_clock.make(); }

void start_match_clock(Runtime& runtime, bool network) {
  auto& preferences = frontend_session(runtime).preferences;
  MatchClock& clock = match_clock(runtime);
  clock = {};
  Timing& timing = clock.timing;
  timing.chosen_speed = preferences.game_speed;
  timing.speed = preferences.game_speed_in_use;
  // Runs between reading the speeds and writing them back, so whatever it changes for the mode
  // reaches the preferences and the world.
  base::game_loop::reset_mode_timing(timing, network);
  World& world = runtime.match->world;
  preferences.game_speed = world.speed_setting = timing.chosen_speed;
  preferences.game_speed_in_use = world.game_speed = timing.speed;
  // Starts from the present reading, so the time before the match doesn't count as ticks that are
  // due.
  timing.last_clock = base::game_loop::scaled_clock(clock_milliseconds(runtime), ticks_a_second);
}

u32 clock_milliseconds(const Runtime& runtime) {
  // Time follows from the tick count alone, so a run doesn't depend on how fast the machine is;
  // before a clock exists it is 0.
  if (runtime.options.fixed_clock) {
    const MatchClock* clock = runtime.match_clock.get();
    return clock ? clock->timing.tick * fixed_tick_milliseconds : 0;
  }
  const auto now = std::chrono::steady_clock::now().time_since_epoch();
  return static_cast<u32>(std::chrono::duration_cast<std::chrono::milliseconds>(now).count());
}

bool match_running(const Runtime& runtime) { return runtime.state.screen == Screen::match && runtime.match; }

unsigned current_extension_state(Runtime& runtime) {
  const unsigned state = call_hook_or_raise(runtime.extension, &Extension::state, runtime);
  return state | (local_player_watches(runtime) ? watching_only : 0u);
}

bool match_clock_steps(Runtime& runtime) {
  if (!match_running(runtime) || match_clock(runtime).held) return false;
  // Asked before pause and outcome, so neither stops a network match; `held` above stops even
  // that.
  if (current_extension_state(runtime) & network_match) return true;  // one player alone cannot stop it
  return !(match_clock(runtime).timing.flags & Timing::paused) && !runtime.match->outcome_settings.finished;
}

void advance_match_clock(Runtime& runtime, u32 now) {
  base::float_precision::restore_program_float_control();
  Timing& timing = match_clock(runtime).timing;
  const auto error = base::game_loop::update_timing(timing, base::game_loop::scaled_clock(now, ticks_a_second));
  if (error != base::game_loop::LoopError::none) {
    return report_match_tick_error(runtime, base::game_loop::loop_error_text(error));
  }
  try {
    // A tick that throws ends the loop, and the remaining due ticks are not run in this call.
    for (i32 i = 0; i < timing.due_ticks; ++i) run_tick(runtime);
  } catch (const std::exception& failure) {
    report_match_tick_error(runtime, failure.what());  // the next frame tries again
  }
}

void step_match_simulation(Runtime& runtime) {
  sim::match_runtime::Match& match = *runtime.match;
  // Counted before the match ticks, so a tick that throws has used up its number.
  match.world.game_tick = static_cast<i32>(++match_clock(runtime).timing.tick);
  match.tick();
  raise_match_fault(match);
}

void report_match_tick_error(Runtime& runtime, std::string_view message) {
  RepeatedError& last = runtime.state.simulation_error;
  if (last.text != message) last = {std::string{message}, 0};
  // Only powers of two get through: the 1st, 2nd, 4th and 8th report are printed, the 5th is
  // silent. A different message starts the count again.
  if (!std::has_single_bit(++last.count)) return;
  const std::string again = last.count > 1 ? " (x" + std::to_string(last.count) + ")" : "";
  std::fprintf(stderr, "simulation error: match tick %u: %s%s\n", match_clock(runtime).timing.tick, last.text.c_str(),
               again.c_str());
}

}  // namespace zq::app
