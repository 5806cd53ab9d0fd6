/*
 * Checks the arithmetic of frame timing with made-up clock values, so nothing here waits or
 * depends on the machine's speed. The pacer tests pass each wait back in as the next time. Others
 * choose frame rates, place a picture between two ticks, and collect frame times into a history
 * and a table by the second. The order of calls matters in most of them, since the pacer, the
 * presentation, the history and the window keep state from call to call.
 */
#include <gtest/gtest.h>

#include <string>

#include "app/core/clocks/frame-pacer.h"
#include "app/core/clocks/frame-stats.h"
#include "app/core/clocks/tick-presentation.h"
#include "base/game-loop.h"
#include "base/measures.h"

using namespace zq;
using namespace zq::app::frame_pacing;

namespace {

// Times are in nanoseconds.
constexpr u64 ms = 1'000'000;

}  // namespace

TEST(FramePacer, LateFramesStartAtOnceAndCauseNoBurst) {
  FramePacer pacer;
  u64 now = begin_paced_frame(pacer, 1'000 * ms);
  // At 100 frames a second the next one is due 10 ms after the start, and 2 are used up.
  EXPECT_EQ(end_paced_frame(pacer, now + 2 * ms, 100), 8 * ms);
  // Woken a little late: counted from when it was due.
  EXPECT_EQ(begin_paced_frame(pacer, 1'011 * ms), 1'010 * ms);
  // The frame due at 1'020 is already missed, so there is no wait. The next one counts from its
  // real start at 1'035 and not from 1'020, or several would follow without a pause.
  EXPECT_EQ(end_paced_frame(pacer, 1'035 * ms, 100), 0u);
  EXPECT_EQ(begin_paced_frame(pacer, 1'035 * ms), 1'035 * ms);
  EXPECT_EQ(end_paced_frame(pacer, 1'036 * ms, 100), 9 * ms);
  // No limit.
  EXPECT_EQ(end_paced_frame(pacer, 1'036 * ms, 0), 0u);
}

// A 120th of a second is 8'333'333 1/3 ns. Dropping the third each time would lose 4'800 ns over
// these 14'400 frames, so the exact end shows that the remainder is carried along.
TEST(FramePacer, KeepsItsRateOverMinutes) {
  FramePacer pacer;
  const u64 start = 5 * ns_in_second + 77;
  u64 now = start;
  constexpr u32 frames = 120 * 120;  // one more than a million would take too long to be worth it
  for (u32 frame = 0; frame < frames; ++frame) {
    begin_paced_frame(pacer, now);
    now += 1 * ms;
    now += end_paced_frame(pacer, now, 120);
  }
  EXPECT_EQ(now, start + 120 * ns_in_second);
}

TEST(FramePacer, IdleFramesLieInTheMiddleOfClockUnits) {
  // 10 ms into a unit of 33.3: the next frame comes at the middle of the next one.
  FramePacer pacer;
  const u64 now = begin_paced_frame(pacer, 1'010 * ms);
  // The next unit runs from 1'033.3 to 1'066.7 ms, so the wait is 40 ms and not the 33.3 of a
  // plain rate of 30.
  EXPECT_EQ(now + end_paced_frame(pacer, now, 30), 1'050 * ms);
}

TEST(FramePacer, ChoosesRatesByActivityAndDisplay) {
  const FrameActivity idle, active{.view_moved = true};
  // A limit or display of 0 sets no bound. Idle frames come at 30 at most. A display caps the rate
  // at the whole number below its own, so 59.94 and 60 both give 59, but the cap stays between 30
  // and 1000.
  const struct {
    u32 limit;
    bool busy;
    f32 display;
    u32 rate;
  } cases[] = {
      {0, false, 0, 30},     {120, false, 0, 30}, {20, false, 0, 20},    {0, true, 0, 0},
      {120, true, 0, 120},   {0, true, 60, 59},   {30, true, 60, 30},    {0, true, 59.94f, 59},
      {200, true, 144, 143}, {0, true, 24, 30},   {0, true, 5000, 1000},
  };
  for (const auto& c : cases) {
    const u32 rate = capped_frame_rate(paced_frame_rate(c.limit, c.busy ? active : idle), vsync_frame_cap(c.display));
    EXPECT_EQ(rate, c.rate) << c.limit << ' ' << c.display;
  }
  // The allowance is the length of a frame plus 0.5 ms for precise waits or 2 ms for events; a
  // rate of 0 counts as 30.
  EXPECT_EQ(frame_allowance_ns(0, FrameWait::precise), 33'833'333u);
  EXPECT_EQ(frame_allowance_ns(120, FrameWait::events), 10'333'333u);
  // In proportion to a 30th of a second this would be 300, but it comes out as 128.
  EXPECT_EQ(scroll_distance(200, 50 * ms), 128);
  EXPECT_NEAR(scroll_distance(64, 16'666'667), 32, 0.001);
}

TEST(TickPresentation, MovesFromOneTickToTheNext) {
  base::game_loop::Timing timing;
  timing.speed = 10;
  // The clock runs at 30 units a second, so 300 is ten seconds.
  timing.last_clock = 300;  // read at ten seconds
  TickPresentation shown;
  // Holds timing by reference, so the changes of speed and fraction further down take effect.
  const auto at = [&](u64 now, u32 stepped, i32 due) {
    return next_presentation_alpha(shown, timing, {.due_ticks = due, .stepped_ticks = stepped}, now);
  };
  EXPECT_EQ(at(10'000 * ms, 0, 0), 1);  // held until a tick comes
  // At speed 10 a tick lasts one unit of 33.3 ms, of which 10 ms are 0.3.
  EXPECT_NEAR(at(10'010 * ms, 1, 1), 0.3, 0.001);
  EXPECT_NEAR(at(10'020 * ms, 0, 0), 0.6, 0.001);
  EXPECT_NEAR(at(10'015 * ms, 0, 0), 0.6, 0.001) << "never back";
  EXPECT_EQ(at(10'050 * ms, 0, 0), 1);
  EXPECT_EQ(at(10'010 * ms, 2, 2), 1) << "catching up";
  EXPECT_EQ(at(10'011 * ms, 0, 0), 1) << "and held after it";
  EXPECT_NEAR(at(10'010 * ms, 1, 1), 0.3, 0.001);
  timing.speed = 5;
  timing.fraction = 0.5f;
  // A tick now lasts 66.7 ms, so 10 ms are 0.15, on top of the fraction of 0.5.
  EXPECT_NEAR(at(10'010 * ms, 1, 1), 0.65, 0.001) << "half speed";
}

TEST(FrameStats, GradeFramesAndKeepTheLongestOfEachColumn) {
  EXPECT_EQ(time_severity(8'833'333, 8'833'333), TimeSeverity::on_time);
  // Both bounds are inclusive: a frame of exactly one tick is late, and one nanosecond more is
  // over it.
  EXPECT_EQ(time_severity(33'333'333, 8'833'333), TimeSeverity::late);
  EXPECT_EQ(time_severity(33'333'334, 8'833'333), TimeSeverity::over_tick);

  FrameHistory history;
  for (int i = 0; i < 2; ++i) note_frame_history(history, 5 * ms, TimeSeverity::on_time);
  note_frame_history(history, 6 * ms, TimeSeverity::late);  // ends in the second column, too
  EXPECT_EQ(frame_history_column(history, 0).first, 6 * ms);
  EXPECT_EQ(frame_history_column(history, 1).first, 5 * ms);
  EXPECT_EQ(frame_history_column(history, 2).second, TimeSeverity::none);
  // Longer than the whole history, so it fills each of the 240 columns; age 240 lies outside.
  note_frame_history(history, 3 * ns_in_second, TimeSeverity::over_tick);
  for (u64 age = 0; age < 240; ++age) EXPECT_EQ(frame_history_column(history, age).first, 3 * ns_in_second) << age;
  EXPECT_EQ(frame_history_column(history, 240).first, 0u);
}

TEST(FrameStats, AreToldByTheSecond) {
  FrameStatsWindow window;
  const FrameStatsNotes notes{.limit = 120, .rate = 30, .units_drawn = 7};
  const FrameStatsRenderer renderer{"standard", "", "a driver with \xC3\xBC", "card"};
  EXPECT_EQ(frame_stats_table(window, notes, renderer).rows[2].average.view(), "--");
  // The first call only starts the second that later calls measure against.
  EXPECT_FALSE(roll_frame_stats(window, 100));
  for (int i = 0; i < 30; ++i) note_frame_measure(window, FrameMeasure::frame, (i == 3 ? 40 : 10) * ms);
  note_frame_measure(window, FrameMeasure::tick, 1'250'000);
  EXPECT_FALSE(roll_frame_stats(window, 100 + ns_in_second - 1));
  // The rate uses the time that really passed: 30 frames in 1.0004 s are 29.99, shown as 30.
  EXPECT_TRUE(roll_frame_stats(window, 100 + 1'000'400'000));

  const FrameStatsTable table = frame_stats_table(window, notes, renderer);
  EXPECT_EQ(table.rows[2].average.view(), "30");
  EXPECT_EQ(table.rows[2].note.view(), "idle 30");
  EXPECT_EQ(table.rows[3].least.view(), "10.00");
  // 29 frames of 10 ms and one of 40 make 330 / 30 = 11.
  EXPECT_EQ(table.rows[3].average.view(), "11.00");
  EXPECT_EQ(table.rows[3].most.view(), "40.00");
  EXPECT_EQ(table.rows[3].most.severity, TimeSeverity::over_tick);
  EXPECT_EQ(table.rows[4].average.view(), "--");
  EXPECT_EQ(table.rows[5].note.view(), "1/s");
  // The driver's name ends in a two-byte character, and the label stops before it and not between
  // its bytes.
  EXPECT_EQ(table.rows[9].label.view(), "standard: a driver with") << "no half characters";
  EXPECT_EQ(frame_stats_table(window, {.limit = 120, .rate = 120}, {}).rows[2].note.view(), "limit 120");
}
