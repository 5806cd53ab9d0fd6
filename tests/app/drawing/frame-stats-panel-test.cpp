// The panel of frame statistics, as it is drawn over a running match.
#include "app/drawing/pacing/frame-stats-panel.h"

#include "../match-mouse.h"
#include "app/outside/stage/stage-input.h"
#include "checks/console/console-stats-check.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::frame_stats_panel;

// Times round to the nearest millisecond, so 12.4 ms makes a bar of 12 pixels and 12.5 ms one of
// 13. A time of 0.3 ms still gets one pixel, and 95 ms stops at 40. The line rises one pixel
// higher than the bar.
TEST(FrameStatsPanel, TimesHaveAPixelToTheMillisecond) {
  const struct {
    u64 ns;
    i32 bar, line;
  } cases[] = {{300'000, 1, 2}, {12'400'000, 12, 13}, {12'500'000, 13, 14}, {33'333'333, 33, 34}, {95'000'000, 40, 41}};
  for (const auto& c : cases) {
    EXPECT_EQ(bar_height(c.ns), c.bar) << c.ns;
    EXPECT_EQ(line_rise(c.ns), c.line) << c.ns;
  }
}

TEST_F(MatchMouse, FrameStatisticsObeyTheConsoleAndLieOverACorner) {
  runtime->layout = ui::display_layout::make_match_layout(1280, 960, 2);
  check_console_stats(*runtime, [this](const std::string& line) { enter_console_text(*runtime, line); });
}
