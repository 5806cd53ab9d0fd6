/*
 * Runs a list box, its scroll bar and its text box as one group and checks that selection, top
 * line and knob agree after keys, clicks and drags. A test fills the list, queues pointer events
 * or calls the list functions itself, and then calls update_panel, which reads the events and the
 * clock through the fixture's hooks. Queued events and the clock carry over from one call to the
 * next, so the number of updates matters.
 */
#include <gtest/gtest.h>

#include "panel-fixture.h"
#include "ui/gadgets/lists/panel-scrolling.h"
#include "ui/gadgets/panel-input.h"

using namespace zq;
using namespace zq::ui::gui_input;
namespace attrib = ui::gui_layout::attrib;
namespace kinds = ui::gui_layout::kinds;
using test::gadget;

namespace {

// A list of 4 rows with its scroll bar and a text box that shows the selected line.
struct PanelList : testing::Test, test::PanelFixture {
  std::string text;

  PanelList() {
    ui::gui_layout::Layout layout{
        gadget(kinds::panel_header, "", 0, 0, 200, 200),
        gadget(kinds::list_box, "LIST", 10, 10, 100, 44, attrib::fills_text_box | attrib::has_headings),
        gadget(kinds::scroll_bar, "BAR", 120, 10, 10, 100), gadget(kinds::text_box, "TEXT", 10, 150, 100)};
    // The common number ties list, bar and text box together; HeldArrowsRepeat puts its arrow into
    // group 1 to join them.
    for (auto& made : layout) made.common.assoc = 1;
    load_panel(panel, layout, "LISTS", 0)->on_activate = [](GadgetPanel& p) { clear_activation(p); };
    panel.captured = -1;
  }
  void fill(i32 lines, const char* heading = nullptr) {
    text.clear();
    // Row 2 becomes the heading if there is one. It has to bring its own line break, or it would
    // run into row 3.
    for (i32 i = 0; i < lines; ++i) text += heading && i == 2 ? heading : "line " + std::to_string(i) + "\n";
    init_text_list(panel, "LIST", text, lines);
  }
  auto& list() { return (*this)["LIST"].list; }
  auto& bar() { return (*this)["BAR"].scroll_bar; }
};

}  // namespace

TEST_F(PanelList, ShowsItsScrollBarWhenItNeedsOne) {
  fill(3);
  EXPECT_FALSE((*this)["BAR"].active);
  EXPECT_EQ(list().last_top, 0);
  fill(10);
  EXPECT_TRUE((*this)["BAR"].active);
  // 10 rows less the 4 that fit.
  EXPECT_EQ(list().last_top, 6);
  EXPECT_EQ(bar().knob_size, 38) << "4 of 10 rows";
  // Knob and range add up to 97 of the bar's 100.
  EXPECT_EQ(bar().range, 59);
}

TEST_F(PanelList, StepsOverHeadings) {
  fill(10, "&GHeading\n");
  // The first step goes from 0 to 1. The second meets the heading in row 2 and stays on 1.
  for (const i32 expected : {1, 1}) {
    list_select_next(panel, 1);
    EXPECT_EQ(list().selected, expected);
  }
  set_list_selection(panel, "LIST", 3);
  // Ten steps from row 3 would lead to 13, but the last row, 9, is the end.
  for (i32 i = 0; i < 10; ++i) list_select_next(panel, 1);
  EXPECT_EQ(list().selected, 9);
  EXPECT_EQ(list().top_line, 6);
  EXPECT_EQ(bar().knob_pos, 59 * 6 / 6);
  EXPECT_EQ(ui::gui_layout::record_string((*this)["TEXT"], ui::gui_layout::text_position), "line 9");
}

TEST_F(PanelList, TakesEveryLineWhereThereAreNoHeadings) {
  (*this)["LIST"].attribs &= ~u32{attrib::has_headings};
  fill(10, "&Gold\n");
  // The click is 23 below the top of the list, which is in the third row.
  pointer = {{20, 33, 1, message::left_press}};
  update_panel(panel);
  EXPECT_EQ(list().selected, 2) << "the name of a saved game";
}

TEST_F(PanelList, ShowsTheLineThatTheKeysChoose) {
  for (const i16 item_height : {0, 20}) {
    for (const i16 height : {40, 44}) {
      (*this)["LIST"].height = height;
      // With 0, fill has to find a height itself, or the division by item_height below would fail.
      // With 20, two rows fit into either height.
      list().item_height = item_height;
      fill(10);
      for (const bool down : {true, false}) {
        for (i32 step = 1; step < 10; ++step) {
          down ? list_select_next(panel, 1) : list_select_previous(panel, 1);
          EXPECT_EQ(list().selected, down ? step : 9 - step) << height << ", " << item_height;
          // The selected row is never above the first visible one, and the list never scrolls past
          // its last page.
          EXPECT_LE(list().top_line, std::min(list().selected, list().last_top)) << height << ", " << item_height;
          EXPECT_LT(list().selected, list().top_line + height / list().item_height) << height << ", " << item_height;
        }
      }
    }
  }
}

TEST_F(PanelList, FollowsThePointer) {
  fill(10);
  pointer = {{20, 33, 1, message::left_press}};
  update_panel(panel);
  EXPECT_EQ(list().selected, 2);
  // Still pressed, but below the list, which ends at 54. No further event comes, so the scrolling
  // of the later updates is driven by the clock alone.
  pointer = {{20, 100, 1, 0}};
  for (clock = 2; clock <= 8; ++clock) update_panel(panel);
  EXPECT_EQ(list().top_line, 4) << "a line every other tick";
  // The last of the 4 visible rows, 4 to 7.
  EXPECT_EQ(list().selected, 7);
}

TEST_F(PanelList, FollowsItsScrollBar) {
  fill(10);
  const auto drag = [&](i32 to) {
    // Press, move and release, with an update for each.
    pointer = {{125, 20, 1, message::left_press}, {125, to, 1, 0}, {125, to, 0, 0}};
    for (i32 i = 0; i < 3; ++i) update_panel(panel);
  };
  drag(200);
  EXPECT_EQ(bar().knob_pos, 58);
  EXPECT_EQ(list().top_line, 6);
  set_list_selection(panel, "LIST", 0);
  EXPECT_EQ(bar().knob_pos, 0);
  // The knob is back at the top and 38 long, so 100 is below it.
  pointer = {{125, 100, 1, message::left_press}, {125, 100, 0, 0}};
  for (i32 i = 0; i < 4; ++i) update_panel(panel);
  EXPECT_EQ(bar().knob_pos, 1) << "beside the knob it steps";
}

TEST_F(PanelList, HeldArrowsRepeat) {
  fill(10);
  const i32 arrow = ui::gui_layout::add_gadget(panel.owner->records, kinds::button);
  auto& button = gadget_at(panel, arrow);
  button.attribs = attrib::forward_arrow | attrib::repeats;
  button.group = 1;
  button.x = 150, button.width = button.height = 10;
  // No release follows, so the arrow stays held for all 20 ticks.
  pointer = {{155, 5, 1, message::left_press}};
  for (clock = 1; clock <= 20; ++clock) update_panel(panel);
  // One step for the press and four repeats.
  EXPECT_EQ(bar().knob_pos, 1 + 4);
}
