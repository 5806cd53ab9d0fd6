/*
 * Checks the mapping from the source picture of 640 by 480 to a canvas of any size. The side
 * column, the top bar, the bottom bar and the map between them are each placed and scaled on their
 * own, and placed regions come before them. Rectangles that touch in the source must still touch
 * on the canvas.
 */
#include "ui/display-layout/layout-mapping.h"

#include <gtest/gtest.h>

using namespace zq::ui::display_layout;

TEST(LayoutMapping, PutsTheSourcePictureOnTheCanvas) {
  const MatchLayout doubled = make_match_layout(1280, 960, 2.0);
  EXPECT_EQ(source_to_canvas(doubled, 128, 32), (Point{256, 64}));
  // The bottom bar hangs on the canvas's lower edge. It begins at source row 448, so row 460 is 12
  // rows into it, doubled to 24.
  EXPECT_EQ(source_to_canvas(doubled, 200, 460), (Point{400, 960 - doubled.bottom_bar_height + 24}));

  MatchLayout narrow = doubled;
  narrow.side_scale = 1;
  narrow.side_width = 128;
  EXPECT_EQ(source_to_canvas(narrow, 100, 100), (Point{100, 100}));
  // Beyond the column the old scale of 2 still holds: (200 - 128) * 2 = 144, added to the column's
  // new width.
  EXPECT_EQ(source_to_canvas(narrow, 200, 100), (Point{narrow.side_width + 144, 200}));

  MatchLayout placed = doubled;
  placed.placed = true;
  // The count must be limited to the array's size before the regions are walked, or the loop would
  // read past its end.
  placed.region_count = 60;  // more than there is room for
  placed.regions[0] = {{0, 0, 128, 128}, {10, 20, 64, 64}, -1, RegionKind::radar};
  // The region is shrunk from 128 to 64, so 1 becomes a half: 10.5 and 20.5 round up to 11 and 21.
  EXPECT_EQ(source_to_canvas(placed, 1, 1), (Point{11, 21}));
  EXPECT_EQ(source_to_canvas(placed, 128, 0), (Point{74, 20}));
  EXPECT_EQ(source_to_canvas(placed, 128, 40), (Point{placed.side_width, placed.top_bar_height + 16}));
}

TEST(LayoutMapping, LeavesNoGapBetweenRectangles) {
  for (const int width : {640, 801, 1000, 1366, 1920}) {
    const MatchLayout layout = make_match_layout(width, width * 3 / 4, 2.0);
    for (int x = 0; x < 630; x += 7) {
      const Rect left = source_rect_to_canvas(layout, x, 5, 7, 9);
      const Rect right = source_rect_to_canvas(layout, x + 7, 5, 7, 9);
      // This holds if both edges are mapped and the width is their difference. A width rounded by
      // itself could leave a gap or overlap at scales such as 801 / 640.
      EXPECT_EQ(left.x + left.width, right.x) << width << " " << x;
    }
  }
  MatchLayout layout;
  layout.canvas_width = 1000;
  layout.side_width = 200;
  layout.scale = 1.5;
  // The bar covers whole source columns: 800 / 1.5 is 533.3, taken up to 534, and 534 * 1.5 = 801.
  // At a scale of 2 it comes out even.
  EXPECT_EQ(bar_width(layout), 801);
  layout.scale = 2;
  EXPECT_EQ(bar_width(layout), 800);
}

TEST(MatchLayout, FollowsTheCanvas) {
  const struct {
    int width, height, side, bar, frame_width;
    double scale;
  } cases[] = {{640, 480, 128, 32, 640, 1.0},
               {1280, 960, 256, 64, 1280, 2.0},
               {1920, 1080, 256, 64, 1280, 2.0},
               {800, 600, 160, 40, 800, 1.25},
               {100, 50, 26, 6, 128, 0.2}};
  for (const auto& c : cases) {
    const MatchLayout layout = make_match_layout(c.width, c.height, 2.0);
    EXPECT_EQ(layout.side_width, c.side) << c.width;
    EXPECT_EQ(layout.top_bar_height, c.bar) << c.width;
    EXPECT_EQ(layout.frame_width, c.frame_width) << c.width;
    EXPECT_DOUBLE_EQ(layout.scale, c.scale) << c.width;
  }
}
