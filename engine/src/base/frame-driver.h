// Frame driver: calls an application's stages in their order, for as many ticks as the clock asks.
// For programs that are built of such stages. Not called by the engine: its loop is in app/program, on the same clock.
#pragma once

#include "base/game-loop.h"

namespace zq::base::game_loop {

struct State {
  // Bits of `run_flags`, `frame_flags` and `request_flags`.
  static constexpr u8 full_ticks = 1;
  static constexpr u16 skip_drawing = 1, wants_stage_19 = 16, blocks_stage_19 = 0x865;
  static constexpr u8 has_request = 4;

  Timing timing;
  u8 run_flags = 0;
  u16 frame_flags = 0;
  u8 frame_level = 0;  // above 31 stage 19 is blocked
  u16 frame_word = 0;
  u8 request_flags = 0;
  u8 notice_value = 0;
  u8 notice_enabled = 0;  // 1 when notices are given
  i32 next_poll_clock = 0;
  i32 capture_count = 0;      // frames are captured while it is above 0
  i32 capture_rate = 0;       // captures in 30 ticks
  u32 next_capture_tick = 0;  // the first tick at which a frame is captured again
  char capture_path[256] = {};
};

// What the numbered stages and sections mean is the application's affair.
class Host {
 public:
  virtual ~Host() = default;
  virtual i32 clock_now() = 0;  // a scaled clock
  virtual void run_stage(i32 stage, State& state) = 0;
  virtual void begin_frame(State& state) = 0;
  virtual void mark_section(State& state, u8 code) = 0;
  virtual void apply_notice(State& state, u8 value) = 0;
  virtual void set_notice_state(State& state, bool on) = 0;
  virtual void finish_ticks(State& state, bool done) = 0;
  virtual bool take_request(State& state) = 0;  // true when the request is done with
  virtual u32 poll_value(State& state) = 0;
  virtual void apply_poll(State& state, u32 value, bool forced) = 0;
  virtual void finish_frame(State& state, i32 first, i32 second) = 0;
  virtual void capture_frame(State& state, std::string_view path, std::string_view prefix) = 0;
};

LoopError run_ticks(State& state, Host& host, bool with_extras);
LoopError run_frame(State& state, Host& host);

struct ModeState {
  i32 mode = 0;
  i32 target = 0;
  bool has_target = false;
};
struct ModeEnvironment {
  u8 first = 0, second = 0, third = 0, fourth = 0;
};
class ModeHost {
 public:
  virtual ~ModeHost() = default;
  virtual void apply_mode(i32 kind, i32 zero) = 0;
};
void set_mode(ModeState& state, i32 mode, const ModeEnvironment& environment, ModeHost& host);

}  // namespace zq::base::game_loop
