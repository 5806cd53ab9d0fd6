// The side column: where gadgets of a page lie, and how narrow a long page makes it.
#include "ui/hud/orders/side-pages.h"

#include <gtest/gtest.h>

using namespace zq;
using namespace zq::ui;
using namespace zq::ui::hud;

namespace {

// A height of 0 also takes away the width, which makes a gadget without a size.
gui_layout::Gadget gadget(u8 kind, const char* name, i16 x, i16 y, i16 height, bool active = true) {
  gui_layout::Gadget result;
  result.common.id = kind;
  result.common.name = name;
  result.common.xpos = x;
  result.common.ypos = y;
  result.common.width = height ? 20 : 0;
  result.common.height = height;
  result.common.active = active;
  return result;
}

}  // namespace

TEST(SidePages, GadgetsAreMeasuredFromTheHeader) {
  gui_layout::Layout layout{gadget(0, "PANEL", 5, 5, 9), gadget(7, "HEADER", 2, 128, 300),
                            gadget(1, "ATTACK", 10, 20, 30), gadget(1, "HIDDEN", 10, 400, 30, false),
                            gadget(5, "POINT", 1, 1, 0)};
  place_in_side_panel(layout);
  // The header lies at 128, so 20 becomes 148. The page then ends with the header itself, at 128 +
  // 300 = 428; counting hidden gadgets, it ends at 128 + 400 + 30 = 558.
  EXPECT_EQ(layout[2].common.ypos, 148);
  EXPECT_EQ(layout[4].common.ypos, 1) << "without a size it stays";
  EXPECT_EQ(page_bottom_row(layout, false), 428);
  EXPECT_EQ(page_bottom_row(layout, true), 558);
}

TEST(SidePages, LongPagesMakeTheColumnNarrow) {
  const struct {
    i32 width, height, rows, column;
    f64 scale;
  } cases[] = {
      {1280, 720, 600, 154, 1.2}, {1280, 720, 480, 192, 1.5}, {1920, 1080, 540, 256, 2.0}, {640, 480, 960, 64, 0.5}};
  for (const auto& c : cases) {
    display_layout::MatchLayout layout = display_layout::make_match_layout(c.width, c.height, 2.0);
    // Taken before the column is narrowed, since only the column may change and the bars must keep
    // their height.
    const i32 bars = layout.top_bar_height;
    narrow_side_column(layout, c.rows);
    EXPECT_EQ(layout.side_width, c.column) << c.rows;
    EXPECT_DOUBLE_EQ(layout.side_scale, c.scale) << c.rows;
    EXPECT_EQ(layout.top_bar_height, bars);
  }
}
