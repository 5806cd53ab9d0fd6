/*
 * Checks lists, scroll bars and the link between them, partly through a whole layout and partly on
 * bare lists and bars. Binding pairs a list with the bar of the same group; after that, filling or
 * selecting moves the bar, and pressing, dragging and ticking the bar moves the list. Ticks are
 * passed in by the caller, so the repeat of a held arrow is tested without a clock.
 */
#include <gtest/gtest.h>

#include "ui/frontend-renderer/layout-scrolls.h"
#include "ui/gadgets/layout-input.h"

using namespace zq;
using namespace zq::ui::gui_input;
using ui::gui_layout::Gadget;
using ui::gui_layout::Layout;

namespace {

// `group` is what ties a list to its bar, so both get the same number. Lists have rows of 10
// pixels.
Gadget gadget(u8 kind, i16 x, i16 y, i16 width, i16 height, u8 group) {
  Gadget made;
  made.common.id = kind;
  made.common.xpos = x, made.common.ypos = y, made.common.width = width, made.common.height = height;
  made.common.assoc = group;
  made.common.active = 1;
  if (kind == ui::gui_layout::kinds::list_box) made.fields = ui::gui_layout::ListBoxFields{.itemheight = 10};
  if (kind == ui::gui_layout::kinds::scroll_bar) made.fields = ui::gui_layout::ScrollBarFields{};
  return made;
}

// A list of 100 pixels with lines of 8, and a bar with arrows of 12 x 10 beside it.
struct ListWithBar : testing::Test {
  // The list is at index 1 and the bar at index 2. The calls below take the list's index and
  // report the bar's, with -1 when nothing has moved.
  Layout layout{gadget(0, 0, 0, 640, 480, 0), gadget(ui::gui_layout::kinds::list_box, 10, 10, 80, 104, 3),
                gadget(ui::gui_layout::kinds::scroll_bar, 90, 10, 20, 100, 3)};
  ScrollArtFrames art{{}, std::vector<ScrollFrame>(20, {12, 10})};
  // Has to be declared after `layout` and `art`, since members are initialised in order and
  // binding uses both. Binding also writes to the layout: the bar is given 20 pixels of width and
  // comes out with 12.
  ui::frontend_renderer::LayoutScrolls scrolls = ui::frontend_renderer::bind_layout_scrolls(layout, art, 8, 1);

  const ScrollBar& bar() { return scrolls.bars[0].bar; }
  const ScrollList& list() { return scrolls.lists[0].list; }
};

}  // namespace

TEST_F(ListWithBar, TheBarComesWithRowsThatDontFit) {
  EXPECT_EQ(layout[2].common.width, 12) << "as wide as its pictures";
  EXPECT_FALSE(bar().active);
  // Ten rows of 10 pixels just fill the 100 pixels. With 30 rows the last page starts at row 20.
  fill_layout_list(scrolls, layout, 1, 10);
  EXPECT_FALSE(bar().active);
  fill_layout_list(scrolls, layout, 1, 30);
  EXPECT_TRUE(layout[2].common.active);
  EXPECT_EQ(list().last_top, 20);

  // Row 25 could be shown with other rows on top, but the list goes no further than its last page,
  // so row 20 is on top and the knob is at its end.
  select_layout_list_row(scrolls, layout, 1, 25);
  EXPECT_EQ(list().top, 20);
  EXPECT_EQ(bar().knob_pos, bar().range) << "the last page";
  // The list starts at y 10 and its rows two pixels lower, so y 12 is the first that hits a row.
  EXPECT_EQ(scroll_list_row_at(list(), 8, 12), 20);
  EXPECT_EQ(scroll_list_row_at(list(), 8, 11), std::nullopt);
}

TEST_F(ListWithBar, TheListFollowsTheKnob) {
  fill_layout_list(scrolls, layout, 1, 30);
  const i32 knob_y = bar().track.y + 10;
  EXPECT_TRUE(press_layout_scrolls(scrolls, layout, 95, knob_y, 1).taken);
  // Far beyond the end of the track, so the knob has to be held at its end. The list follows only
  // at the next tick.
  scroll_move(scrolls.hold, 95, knob_y + 1000);
  EXPECT_EQ(tick_layout_scrolls(scrolls, layout, 1), 2);
  EXPECT_EQ(list().top, 20);
  EXPECT_TRUE(release_layout_scrolls(scrolls, layout, 95, knob_y).taken);
  EXPECT_FALSE(release_layout_scrolls(scrolls, layout, 95, knob_y).taken) << "nothing is held";
  EXPECT_FALSE(press_layout_scrolls(scrolls, layout, 20, 20, 2).taken) << "beside the bar";
}

TEST_F(ListWithBar, AHeldArrowWaitsAndThenGoesOn) {
  fill_layout_list(scrolls, layout, 1, 30);
  const i32 below = bar().forward.y + 3;
  EXPECT_EQ(press_layout_scrolls(scrolls, layout, 95, below, 100).changed, 2);
  i32 knob = bar().knob_pos;
  EXPECT_EQ(knob, 1);
  // The press at tick 100 moves one row at once. Then 15 ticks pass without a change, and from
  // tick 116 on the knob moves once in each tick, even when it is asked twice.
  for (u32 tick = 101; tick <= 115; ++tick) EXPECT_EQ(tick_layout_scrolls(scrolls, layout, tick), -1) << tick;
  for (u32 tick = 116; tick <= 118; ++tick) {
    tick_layout_scrolls(scrolls, layout, tick);
    tick_layout_scrolls(scrolls, layout, tick);
    EXPECT_EQ(bar().knob_pos, ++knob) << "once a tick";
  }
}

TEST(ScrollLists, TheArrowKeysReachEveryRowAndShowIt) {
  constexpr i32 line = 9, count = 40;
  // A row height of 0 makes scroll_list_fill choose one from the line height; `shown` divides by
  // the pitch, so it may not stay 0.
  for (const i16 row_height : {0, 10, 24}) {
    for (i16 height = 60; height < 84; ++height) {
      SCOPED_TRACE(std::to_string(height) + " pixels, rows of " + std::to_string(row_height));
      ScrollList list;
      list.height = height, list.pitch = row_height, list.active = true;
      scroll_list_fill(list, count, line);
      // Counts whole rows only: 75 pixels with rows of 10 show 7, and a selected row that is cut
      // off at the bottom does not pass.
      const auto shown = [&] {
        return list.selected >= list.top && list.selected < list.top + height / list.pitch && list.top <= list.last_top;
      };
      for (i32 row = 1; row < count; ++row) {
        ASSERT_TRUE(scroll_list_step(list, nullptr, line, true)) << row;
        ASSERT_TRUE(list.selected == row && shown()) << row;
      }
      EXPECT_FALSE(scroll_list_step(list, nullptr, line, true)) << "the end";
      // The selection is at row 39 now, so the first step back leads to 38.
      for (i32 row = count - 2; row >= 0; --row) {
        ASSERT_TRUE(scroll_list_step(list, nullptr, line, false)) << row;
        ASSERT_TRUE(list.selected == row && shown()) << row;
      }
    }
  }
}

TEST(ScrollBars, ValuesAreRoundedUp) {
  // A range of 51 gives knob places 0 to 50 for values 0 to 100. A value of 1 would be place 0.5,
  // is rounded up to 1 and reads back as 2. Values over the maximum are held at the last place.
  const struct {
    u32 value;
    i16 knob;
    u32 read;
  } cases[] = {{0, 0, 0}, {1, 1, 2}, {100, 50, 100}, {150, 50, 100}};
  for (const auto& c : cases) {
    ScrollBar bar;
    bar.range = 51, bar.maximum = 100;
    scroll_set_value(bar, c.value);
    EXPECT_EQ(bar.knob_pos, c.knob) << c.value;
    EXPECT_EQ(scroll_value(bar), c.read) << c.value;
  }
}
