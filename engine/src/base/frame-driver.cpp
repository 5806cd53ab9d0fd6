/*
 * Drives one frame of the game by calling the host's stages in a fixed order. `run_frame` is the
 * way in: it updates the clock, runs the ticks that are due by the full or the plain path, then
 * the stages that follow the ticks, and at last the capture. Both tick paths meet in `run_ticks`.
 * An error returns at once and leaves out the rest of the frame.
 */
#include "base/frame-driver.h"

#include <cstring>

namespace zq::base::game_loop {
namespace {

bool is_paused(const State& state) { return state.timing.flags & Timing::paused; }

void run_stage_thrice(State& state, Host& host, i32 stage) {
  for (int i = 0; i < 3; ++i) host.run_stage(stage, state);
}

void run_tick(State& state, Host& host, bool with_extras) {
  // A stage, and the section that it ends, if any.
  constexpr struct {
    i32 stage;
    i32 section;
  } steps[] = {{2, 1}, {3, 7}, {4, 8}, {5, 2}, {6, -1}, {7, -1}, {8, -1}, {9, -1}, {10, 8}, {11, 6}, {12, 8}};
  // Raised before the stages, so that they see the number of the tick they belong to.
  ++state.timing.tick;
  if (with_extras) {
    host.run_stage(1, state);
    host.mark_section(state, 0);
  }
  for (const auto [stage, section] : steps) {
    host.run_stage(stage, state);
    if (section >= 0) host.mark_section(state, static_cast<u8>(section));
  }
  // Read after the stages, so a notice that one of them enables is applied in the same tick.
  if (with_extras && state.notice_enabled == 1) {
    host.apply_notice(state, state.notice_value);
    host.set_notice_state(state, false);
    host.mark_section(state, 0);
  }
}

void wait_in_pause(State& state, Host& host) {
  if (state.notice_enabled == 1) host.set_notice_state(state, false);
  host.run_stage(1, state);
  const i32 now = host.clock_now();
  if (now > state.next_poll_clock) {
    // After a poll at clock 100 the next one comes at 161 or later, since the comparison is
    // strict.
    state.next_poll_clock = now + 60;
    host.apply_poll(state, host.poll_value(state), false);
  }
  host.mark_section(state, 0);
}

LoopError run_full_ticks(State& state, Host& host) {
  if (const auto error = update_timing(state.timing, static_cast<u32>(host.clock_now())); error != LoopError::none) {
    return error;
  }
  // Even with nothing due, a paused game gets its stage 1 and its polls.
  if (state.timing.due_ticks == 0) {
    if (is_paused(state)) wait_in_pause(state, host);
    return LoopError::none;
  }
  if (const auto error = run_ticks(state, host, true); error != LoopError::none) return error;
  host.mark_section(state, 8);
  run_stage_thrice(state, host, 15);
  if (state.request_flags & State::has_request) {
    // The bit stays set when the host does not take the request, so a later frame offers it again.
    if (host.take_request(state)) state.request_flags &= ~State::has_request;
    host.mark_section(state, 0);
  }
  run_stage_thrice(state, host, 13);
  return LoopError::none;
}

LoopError run_plain_ticks(State& state, Host& host) {
  // Unlike the full path, this returns before the clock is read, so the timing stands still in a
  // pause.
  if (is_paused(state)) return LoopError::none;
  if (const auto error = update_timing(state.timing, static_cast<u32>(host.clock_now())); error != LoopError::none) {
    return error;
  }
  if (state.timing.due_ticks == 0) return LoopError::none;
  if (const auto error = run_ticks(state, host, false); error != LoopError::none) return error;
  host.mark_section(state, 8);
  return LoopError::none;
}

void run_requested_stage(State& state, Host& host) {
  if (!(state.frame_flags & State::wants_stage_19)) return;
  // The wish stays set while it is blocked, and is tried again each frame until stage 19 can run.
  if ((state.frame_flags & State::blocks_stage_19) || state.frame_level > 31) {
    state.frame_word = 0;
    return;
  }
  state.frame_flags &= ~State::wants_stage_19;
  host.run_stage(19, state);
}

LoopError capture(State& state, Host& host) {
  if (state.capture_count <= 0 || state.next_capture_tick > state.timing.tick) return LoopError::none;
  // The path goes to the host as a C string, so its end must lie within the array.
  const void* end = std::memchr(state.capture_path, 0, sizeof state.capture_path);
  if (!end) return LoopError::capture_path_not_terminated;
  host.capture_frame(state, state.capture_path, "FRAM");
  // Guards the division below; the frame has been captured by then.
  if (state.capture_rate == 0) return LoopError::capture_rate_zero;
  // Whole ticks, rounded down: a rate of 10 waits 3 ticks, a rate of 4 waits 7. Above 30 the wait
  // is 0.
  state.next_capture_tick += static_cast<u32>(30 / state.capture_rate);
  // The time that capturing took is not made up for.
  state.timing.last_clock = static_cast<u32>(host.clock_now());
  return LoopError::none;
}

}  // namespace

LoopError run_ticks(State& state, Host& host, bool with_extras) {
  if (state.timing.due_ticks < 0) return LoopError::pending_below_zero;
  for (i32 i = 0; i < state.timing.due_ticks; ++i) run_tick(state, host, with_extras);
  // These stages run once for the whole batch, not once per tick.
  run_stage_thrice(state, host, 13);
  host.run_stage(14, state);
  host.finish_ticks(state, true);
  host.mark_section(state, 8);
  return LoopError::none;
}

LoopError run_frame(State& state, Host& host) {
  host.begin_frame(state);
  LoopError error = LoopError::none;
  // `skip_drawing` holds back the plain ticks but not the full ones.
  if (state.run_flags & State::full_ticks) {
    error = run_full_ticks(state, host);
  } else if (!(state.frame_flags & State::skip_drawing)) {
    error = run_plain_ticks(state, host);
  }
  if (error != LoopError::none) return error;
  if (!(state.frame_flags & State::skip_drawing)) {
    host.run_stage(16, state);
    host.run_stage(17, state);
  }
  host.run_stage(18, state);
  run_requested_stage(state, host);
  host.finish_frame(state, 1, 1);
  host.mark_section(state, 8);
  host.run_stage(13, state);
  error = capture(state, host);
  if (error != LoopError::none) return error;
  host.run_stage(13, state);
  return LoopError::none;
}

void set_mode(ModeState& state, i32 mode, const ModeEnvironment& environment, ModeHost& host) {
  state.mode = mode;
  state.has_target = mode >= 0 && mode <= 7;
  // Modes 0 to 7 become targets 1 to 8. For other modes the old target stays in place, and only
  // `has_target` tells that it does not count.
  if (state.has_target) state.target = mode + 1;
  const auto [first, second, third, fourth] = environment;
  // This combination applies 3 whatever the mode; otherwise mode 6 applies 2 and the others 1.
  if (first == 1 && second && third && !fourth) {
    host.apply_mode(3, 0);
  } else {
    host.apply_mode(mode == 6 ? 2 : 1, 0);
  }
}

}  // namespace zq::base::game_loop
