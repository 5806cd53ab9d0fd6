/*
 * Checks how scrolling at the window's edge starts, speeds up and ends when frames stop coming,
 * with one intent carried from call to call, and which pointer positions count as an edge.
 */
#include "ui/hud/edge-scrolling.h"

#include <gtest/gtest.h>

using namespace zq::ui::hud;

namespace {

constexpr zq::u64 ms = 1'000'000;

// The way covered while the pointer rests at an edge, in frames of 20 ms.
double rest(EdgeScrollIntent& intent, EdgeScroll direction, zq::u64 from, zq::u64 to, double speed) {
  double way = 0;
  for (zq::u64 now = from; now <= to; now += 20 * ms)
    way += edge_scroll_motion(intent, direction, now, speed, true).distance;
  return way;
}

}  // namespace

TEST(EdgeScrolling, StartsSlowlyAndReachesFullSpeed) {
  EdgeScrollIntent intent;
  EXPECT_EQ(rest(intent, {1, 0}, 1000 * ms, 1180 * ms, 100), 0);
  // The first 200 ms gave nothing; the 0.8 s after them give 64.
  EXPECT_NEAR(rest(intent, {1, 0}, 1200 * ms, 2000 * ms, 100), 64, 0.001);
  EXPECT_EQ(edge_scroll_motion(intent, {1, 0}, 2300 * ms, 100, true).distance, 0) << "a gap ends it";
  EXPECT_FALSE(intent.active);
  // The intent ended above, so an earlier time may start it afresh. A diagonal covers the same 64
  // along its own line, hence the factor of one over the root of two.
  EXPECT_NEAR(rest(intent, {1, -1}, 1000 * ms, 2000 * ms, 100), 64 * 0.70710678, 0.001);
  EXPECT_EQ(edge_scroll_motion(intent, {1, -1}, 2020 * ms, 0, true).distance, 0);
}

TEST(EdgeScrolling, KnowsTheEdges) {
  EXPECT_EQ(edge_scroll(0, 50, 100, 100, 10), (EdgeScroll{-1, 0}));
  EXPECT_EQ(edge_scroll(90, 99, 100, 100, 10), (EdgeScroll{1, 1}));
  // With a margin of 10, columns 0 to 9 and 90 to 99 scroll; 100 is already outside the window.
  EXPECT_EQ(edge_scroll(100, 50, 100, 100, 10), (EdgeScroll{}));
  EXPECT_EQ(edge_scroll(10, 89, 100, 100, 10), (EdgeScroll{}));
}
