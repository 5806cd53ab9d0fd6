/*
 * Drives the game loop's clock arithmetic and its frame order with made-up times, so nothing waits
 * or draws. The timing tests feed scaled clock values to update_timing and read due_ticks, speed
 * and flags from the Timing it changes. The frame tests run run_frame against a host that records
 * its calls, and compare the record as one string. Timing, LagGuard and ModeState carry over from
 * call to call, so the order of steps within a test matters.
 */
#include "base/game-loop.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>
#include <string>

#include "base/frame-driver.h"

namespace zq::base::game_loop {
namespace {

Timing normal_clock() {
  Timing timing;
  timing.precision = 53;
  reset_mode_timing(timing, true);
  return timing;
}

}  // namespace

TEST(GameLoop, ScaledClocksWrap) {
  EXPECT_EQ(scaled_clock(1000, 30), 30u);
  // 143165577 * 30 is 2^32 + 14; the 14 left over, divided by 1000, gives 0.
  EXPECT_EQ(scaled_clock(143165577, 30), 0u);  // the product has just left 32 bits
  EXPECT_TRUE(scaled_clock_before(5, 6));
  EXPECT_FALSE(scaled_clock_before(6, 5));
  EXPECT_FALSE(scaled_clock_before(5, 5));
  // 2147483 is about half the clock's range, where "before" stops holding.
  EXPECT_FALSE(scaled_clock_before(0, 2147483));
  // 4294967 is the largest scaled value, so it and the 0 after the wrap count as no time apart.
  EXPECT_EQ(scaled_clock_elapsed(0, 4294967), 0u);
}

// 60 frames a second at a speed of 1.3: the ticks come out even, and none gets lost.
TEST(GameLoop, CarriesWhatIsLeftOfATick) {
  for (u32 precision : {53u, 64u}) {
    Timing timing = normal_clock();
    timing.precision = precision;
    // Speeds count in tenths. Ten seconds are 300 clock units, and 300 * 1.3 = 390 ticks, though a
    // frame of 16 ms is less than one unit.
    timing.speed = timing.chosen_speed = 13;
    i32 ticks = 0;
    for (u32 ms = 0; ms <= 10000; ms += 16) {
      ASSERT_EQ(update_timing(timing, scaled_clock(ms, 30)), LoopError::none);
      ASSERT_LE(timing.due_ticks, 3);
      ticks += timing.due_ticks;
    }
    EXPECT_EQ(ticks, 390);
  }
}

TEST(GameLoop, SlowsDownForAMachineThatCannotKeepUp) {
  Timing timing = normal_clock();
  u32 now = 0;
  // The clock runs on through all calls. A failed ASSERT here leaves only the lambda, not the
  // test.
  const auto frames = [&](int count, u32 step) {
    for (; count > 0; --count) ASSERT_EQ(update_timing(timing, now += step), LoopError::none);
  };
  // Steps of 33 units are far too long, so the ticks are capped at 5. Ten such frames are
  // tolerated; the eleventh lowers the speed.
  frames(10, 33);
  EXPECT_EQ(timing.due_ticks, 5);
  EXPECT_EQ(timing.speed, 10);
  frames(1, 33);
  EXPECT_EQ(timing.speed, 9);
  EXPECT_EQ(timing.flags, 0);
  // Recovery is slow too: 100 quick frames are not yet enough, and two more bring the speed back.
  frames(100, 1);
  EXPECT_EQ(timing.speed, 9);
  EXPECT_EQ(timing.flags, Timing::slowed_down);
  frames(2, 1);
  EXPECT_EQ(timing.speed, 10);

  // A pause gives no ticks, and late frames during it do not count against the speed.
  timing.flags = Timing::paused;
  frames(50, 33);
  EXPECT_EQ(timing.due_ticks, 0);
  EXPECT_EQ(timing.speed, 10);
}

TEST(GameLoop, WaitsForTheSlowestPeer) {
  const struct {
    u32 lag;
    u16 flags;
    i32 ticks;  // in 1,000 units of the clock
  } cases[] = {{899, 0, 1000},
               {900, Timing::held_back, 1000},
               {2250, Timing::held_back, 500},
               {3572, Timing::held_back, 10},
               {100000, Timing::held_back, 10}};
  for (const auto& c : cases) {
    Timing timing = normal_clock();
    // High enough that the peer's tick stays positive at a lag of 100,000.
    timing.tick = 200000;
    // Its tick of 0 would be the largest lag, so this entry shows that peers who left are passed
    // over.
    timing.peers[2] = {1, 3, 0, 0};  // has left
    timing.peers[4] = {1, 3, 1, static_cast<i32>(timing.tick - c.lag)};
    timing.peers[7] = timing.peers[4];
    i32 ticks = 0;
    for (u32 now = 1; now <= 1000; ++now) {
      ASSERT_EQ(update_timing(timing, now), LoopError::none);
      // The expected counts fit a rate of 1 - (lag - 900) / 2700, with a floor of 0.01: a lag of
      // 2250 gives 0.5. At 900 the flag is set although no tick is lost yet.
      ticks += timing.due_ticks;
    }
    EXPECT_NEAR(ticks, c.ticks, 1) << c.lag;
    EXPECT_EQ(timing.flags, c.flags) << c.lag;
    // update_timing reports due ticks but does not advance tick, so the lag is unchanged after
    // 1,000 calls.
    EXPECT_EQ(timing.peer_lag, c.lag);
    // Peers 4 and 7 are equally slow; the first one is named.
    EXPECT_EQ(timing.slowest_peer, 256 + 4);
  }
}

TEST(GameLoop, RefusesAClockThatASavedGameSpoilt) {
  const f32 infinity = std::numeric_limits<f32>::infinity();
  const struct {
    f32 fraction;
    u32 precision;
    LoopError error;
  } cases[] = {{infinity, 53, LoopError::fraction_not_finite},
               {std::nanf(""), 53, LoopError::fraction_not_finite},
               {0, 24, LoopError::bad_precision},
               {1e30f, 53, LoopError::steps_out_of_range},
               {-1e30f, 64, LoopError::steps_out_of_range}};
  for (const auto& c : cases) {
    Timing timing = normal_clock();
    timing.fraction = c.fraction;
    timing.precision = c.precision;
    EXPECT_EQ(update_timing(timing, 1), c.error) << loop_error_text(c.error);
  }
  EXPECT_EQ(loop_error_text(static_cast<LoopError>(7)), "unknown loop error");
}

TEST(GameLoop, TellsGapsInTheNetwork) {
  // One guard serves all rows, so they must stay in order. A limit of 0 turns it off. The gap
  // begins at 1001, and 500 later, at 1501, one step is let through before holding resumes.
  LagGuard guard;
  const struct {
    u32 limit, now, silence;
    LagStep step;
  } cases[] = {{0, 100, 9999, LagStep::proceed},     {500, 1000, 499, LagStep::proceed},
               {500, 1001, 500, LagStep::gap_began}, {500, 1500, 999, LagStep::hold},
               {500, 1501, 1000, LagStep::proceed},  {500, 1600, 1100, LagStep::hold},
               {500, 1700, 0, LagStep::gap_ended},   {500, 1701, 0, LagStep::proceed}};
  for (const auto& c : cases) EXPECT_EQ(lag_guard_step(guard, c.limit, c.now, c.silence), c.step) << c.now;
}

namespace {

// Writes down what it is asked, a stage as its number and a section in brackets.
struct Diary : Host {
  std::string text;
  i32 now = 0;

  // Words are parted by single spaces, so the expected strings must match exactly.
  void write(const std::string& word) { text += (text.empty() ? "" : " ") + word; }
  i32 clock_now() override { return now; }
  void run_stage(i32 stage, State&) override { write(std::to_string(stage)); }
  void begin_frame(State&) override { write("begin"); }
  void mark_section(State&, u8 code) override { write("(" + std::to_string(code) + ")"); }
  void apply_notice(State&, u8 value) override { write("notice=" + std::to_string(value)); }
  void set_notice_state(State&, bool on) override { write(on ? "on" : "off"); }
  void finish_ticks(State&, bool) override { write("ticked"); }
  // Notes the call, then accepts, so that the stages of a taken request run.
  bool take_request(State&) override { return write("request"), true; }
  u32 poll_value(State&) override { return 5; }
  void apply_poll(State&, u32 value, bool) override { write("poll=" + std::to_string(value)); }
  void finish_frame(State&, i32, i32) override { write("end"); }
  void capture_frame(State&, std::string_view path, std::string_view prefix) override {
    write(std::string{path} + "/" + std::string{prefix});
  }
};

}  // namespace

TEST(FrameDriver, CallsEverythingInItsOrder) {
  const auto fresh = [] {
    State state;
    state.timing = normal_clock();
    return state;
  };
  {
    State state = fresh();
    state.run_flags = State::full_ticks;
    state.notice_enabled = 1;
    state.notice_value = 9;
    state.request_flags = State::has_request;
    state.frame_flags = State::wants_stage_19;
    state.capture_count = 1;
    state.capture_rate = 10;
    std::strcpy(state.capture_path, "films");
    Diary diary;
    // One clock unit at normal speed makes one tick due.
    diary.now = 1;
    EXPECT_EQ(run_frame(state, diary), LoopError::none);
    EXPECT_EQ(
        diary.text,
        "begin 1 (0) 2 (1) 3 (7) 4 (8) 5 (2) 6 7 8 9 10 (8) 11 (6) 12 (8) notice=9 off (0) 13 13 13 14 ticked (8) "
        "(8) 15 15 15 request (0) 13 13 13 16 17 18 19 end (8) 13 films/FRAM 13");
    EXPECT_EQ(state.timing.tick, 1u);
    // At a capture rate of 10 the next picture is due at tick 3, so the second frame, still at
    // tick 1, takes none.
    EXPECT_EQ(state.next_capture_tick, 3u);
    EXPECT_EQ(state.request_flags, 0);

    diary.text.clear();
    diary.now = 100;
    // Paused, the frame leaves out the tick stages 2 to 12 but still polls. Stage 19 is missing as
    // well, since its request held for one frame.
    state.timing.flags = Timing::paused;
    EXPECT_EQ(run_frame(state, diary), LoopError::none);
    EXPECT_EQ(diary.text, "begin off 1 poll=5 (0) 16 17 18 end (8) 13 13");
  }
  {
    State state = fresh();
    state.frame_flags = State::skip_drawing | State::wants_stage_19;
    state.frame_word = 3;
    state.capture_count = 1;
    // Fills the array without a terminator. The error comes after the frame has run and before
    // capture_frame is called; skip_drawing also keeps stage 19 from running.
    std::memset(state.capture_path, 'x', sizeof state.capture_path);
    Diary diary;
    EXPECT_EQ(run_frame(state, diary), LoopError::capture_path_not_terminated);
    EXPECT_EQ(diary.text, "begin 18 end (8) 13");
    EXPECT_EQ(state.frame_word, 0);
  }
}

TEST(FrameDriver, ChoosesTheModeToApply) {
  struct : ModeHost {
    i32 kind = 0;
    void apply_mode(i32 k, i32) override { kind = k; }
  } host;
  ModeState state;
  const struct {
    i32 mode;
    ModeEnvironment environment;
    i32 kind, target;
  } cases[] = {{7, {1, 1, 1, 0}, 3, 8}, {6, {1, 1, 1, 1}, 2, 7}, {8, {2, 1, 1, 0}, 1, 7}};
  // The state is shared by the rows: modes 6 and 7 set the target to mode + 1, while mode 8 has
  // none and leaves the 7 of the row before.
  for (const auto& c : cases) {
    set_mode(state, c.mode, c.environment, host);
    EXPECT_EQ(host.kind, c.kind);
    EXPECT_EQ(state.target, c.target);
    EXPECT_EQ(state.has_target, c.mode < 8);
  }
}

}  // namespace zq::base::game_loop
