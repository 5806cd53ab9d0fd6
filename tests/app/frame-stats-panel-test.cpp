// The panel of frame statistics, as it is drawn over a running match.
#include "app/pacing/frame-stats-panel.h"

#include <cmath>

#include "app/output/match-pictures.h"
#include "app/pacing/frame-pacing.h"
#include "app/scene/match-scene.h"
#include "app/scene/overlay-canvas.h"
#include "match-mouse.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::frame_stats_panel;

namespace {

// Nanoseconds in a millisecond, the unit of all times here.
constexpr u64 ms = 1'000'000;

// Shared edges count as inside, since x + width is the first column beyond a rectangle.
bool inside(const Rect& inner, const Rect& outer) {
  return inner.x >= outer.x && inner.y >= outer.y && inner.x + inner.width <= outer.x + outer.width &&
         inner.y + inner.height <= outer.y + outer.height;
}

}  // namespace

TEST(FrameStatsPanel, KeepsToItsQuarterOfTheBattlefield) {
  // Measured with the widest table the statistics can give and six pixels for each character, so
  // the result doesn't depend on a real font.
  const PanelLayout panel = lay_out_panel(
      frame_pacing::frame_stats_widest_table(), [](std::string_view text) { return static_cast<i32>(text.size()) * 6; },
      11);
  EXPECT_GE(panel.width, 252);
  EXPECT_LT(panel.most_right, panel.width);
  const struct {
    i32 width, height, scale;  // 0: any
  } windows[] = {{640, 480, 1},   {800, 600, 0},  {960, 720, 0},   {1024, 768, 0},  {1280, 720, 0}, {1280, 960, 0},
                 {1280, 1024, 0}, {1600, 900, 0}, {1920, 1080, 2}, {2560, 1440, 2}, {3840, 2160, 2}};
  for (const auto& window : windows) {
    const auto layout = ui::display_layout::make_match_layout(window.width, window.height, 2);
    // The layout's scale rounded to a whole number, but at least 1: a scale of 0.4 would round to
    // 0, and the panel would vanish.
    const i32 wanted = std::max(static_cast<i32>(std::lround(layout.scale)), 1);
    const PanelPlacement placed = place_panel(panel, layout, wanted);
    // A panel too large for the quarter is drawn at a smaller scale. At 1 there is nothing
    // smaller, so there it may reach beyond the quarter.
    EXPECT_TRUE(placed.scale == 1 || inside(placed.panel, battlefield_quarter(layout))) << window.width;
    EXPECT_LE(placed.scale, wanted);
    if (window.scale) {
      EXPECT_EQ(placed.scale, window.scale) << window.width;
    }
  }
}

TEST(FrameStatsPanel, TimesHaveAPixelToTheMillisecond) {
  const struct {
    u64 ns;
    i32 bar, line;
  } cases[] = {{300'000, 1, 2}, {12'400'000, 12, 13}, {12'500'000, 13, 14}, {33'333'333, 33, 34}, {95 * ms, 40, 41}};
  // Times round to the nearest millisecond: 12.4 gives 12 pixels and 12.5 gives 13. Even 0.3 ms
  // keeps one pixel so that the bar can be seen, and 95 ms stops at 40. The line lies one pixel
  // above the bar of the same time.
  for (const auto& c : cases) {
    EXPECT_EQ(bar_height(c.ns), c.bar) << c.ns;
    EXPECT_EQ(line_rise(c.ns), c.line) << c.ns;
  }
}

TEST_F(MatchMouse, FrameStatisticsLieOverACornerAndLeaveNoTrace) {
  runtime->layout = ui::display_layout::make_match_layout(1280, 960, 2);
  const auto& picture = match_pictures(*runtime).battlefield;
  render_match_surface(*runtime);
  // A copy, because picture refers to the live pixels that the next rendering overwrites.
  const std::vector<u8> before = picture.pixels;

  frame_pacing::FrameStatsWindow& stats = frame_clock(*runtime).stats;
  frame_pacing::roll_frame_stats(stats, 0);
  // Plays two seconds without waiting. Thirty frames take 29 * 8 + 50 = 282 ms, so the table and
  // the bars get both steady frames and regular slow ones.
  for (u64 now = 0, frame = 0; now < 2'000 * ms; ++frame) {
    const u64 time = frame % 30 == 29 ? 50 * ms : 8 * ms;
    note_frame_measure(stats, frame_pacing::FrameMeasure::frame, time);
    // The clock moves on by the frame's time before the window is rolled, so the frame just noted
    // ends at that moment.
    frame_pacing::roll_frame_stats(stats, now += time);
  }
  show_frame_stats(*runtime, true);
  render_match_surface(*runtime);
  const auto placed = draw_frame_stats(*runtime);
  ASSERT_TRUE(placed);

  // The panel is placed in the window, but the pixels compared are those of the battlefield, which
  // begins right of the side bar and below the top bar.
  const Rect on_picture{placed->panel.x - runtime->layout.side_width, placed->panel.y - runtime->layout.top_bar_height,
                        placed->panel.width, placed->panel.height};
  u32 changed = 0, beyond = 0;
  // Three bytes make a pixel. In a picture 100 wide, byte 903 is pixel 301, at column 1 of row 3.
  for (std::size_t i = 0; i < before.size(); i += 3) {
    if (std::equal(&before[i], &before[i] + 3, &picture.pixels[i])) continue;
    const i32 x = static_cast<i32>(i / 3 % picture.width), y = static_cast<i32>(i / 3 / picture.width);
    ++(inside({x, y, 1, 1}, on_picture) ? changed : beyond);
  }
  EXPECT_GT(changed, 10'000u);
  EXPECT_EQ(beyond, 0u);

  show_frame_stats(*runtime, false);
  render_match_surface(*runtime);
  // Equal to the last byte: once the panel is hidden, the next rendering has to paint over all of
  // it.
  EXPECT_EQ(picture.pixels, before);
}
