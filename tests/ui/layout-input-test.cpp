#include "ui/gadgets/layout-input.h"

#include <gtest/gtest.h>

using namespace zq;
using namespace zq::ui::gui_input;
using ui::gui_layout::ButtonFields;
using ui::gui_layout::Gadget;
using ui::gui_layout::Layout;

namespace {

Gadget gadget(u8 kind, i16 x, i16 y, i16 width = 20, i16 height = 10) {
  Gadget made;
  made.common.id = kind;
  made.common.xpos = x, made.common.ypos = y, made.common.width = width, made.common.height = height;
  made.common.active = 1;
  if (kind == ui::gui_layout::kinds::button) made.fields = ButtonFields{};
  return made;
}

struct Step {
  i32 start;
  FocusDirection direction;
  i32 next;
};

void expect_steps(const Layout& layout, std::initializer_list<Step> steps) {
  for (const Step& step : steps) {
    EXPECT_EQ(nearest_focus(layout, step.start, step.direction), step.next) << "step " << &step - steps.begin();
  }
}

}  // namespace

TEST(LayoutInput, ThePointerHitsWhatLiesOnTop) {
  Layout layout{gadget(0, 0, 0, 640, 480), gadget(1, 10, 10), gadget(1, 20, 10), gadget(7, 100, 100)};
  EXPECT_EQ(hit_test(layout, -1, 25, 15), 2u);
  EXPECT_EQ(hit_test(layout, -1, 29, 19), 2u);
  EXPECT_EQ(hit_test(layout, -1, 29, 20), std::nullopt) << "below the last row";
  EXPECT_EQ(hit_test(layout, -1, 105, 105), std::nullopt) << "not a kind that can be pressed";
  layout[2].common.active = 0;
  EXPECT_EQ(hit_test(layout, -1, 25, 15), 1u);
}

TEST(LayoutInput, KeysGoRoundTheGadgets) {
  // 1 2
  // 3 4   where 3 stands a little to the right, and 4 can't be pressed
  Layout layout{gadget(0, 0, 0, 640, 480), gadget(1, 100, 50), gadget(1, 200, 50), gadget(1, 105, 90),
                gadget(1, 200, 90)};
  std::get<ButtonFields>(layout[4].fields).grayedout = true;
  expect_steps(layout, {{0, FocusDirection::next, 1},
                        {1, FocusDirection::next, 2},
                        {2, FocusDirection::next, 3},
                        {3, FocusDirection::next, 1},
                        {1, FocusDirection::down, 3},
                        {3, FocusDirection::down, 1},
                        {1, FocusDirection::previous, 3},
                        {2, FocusDirection::up, 3},
                        {7, FocusDirection::next, 7}});
}

TEST(LayoutInput, UpAndDownStayInTheirColumn) {
  // 1 2
  // 3 4
  //     5
  const Layout layout{gadget(0, 0, 0, 640, 480),   gadget(1, 24, 340, 284, 44),  gadget(1, 332, 340, 284, 44),
                      gadget(1, 24, 398, 284, 44), gadget(1, 332, 398, 284, 44), gadget(1, 500, 456, 80, 16)};
  const struct { i32 start, up, down; } cases[] = {{1, 3, 3}, {2, 5, 4}, {3, 1, 5}, {4, 2, 5}, {5, 4, 2}};
  for (const auto& c : cases) {
    EXPECT_EQ(nearest_focus(layout, c.start, FocusDirection::up), c.up) << c.start;
    EXPECT_EQ(nearest_focus(layout, c.start, FocusDirection::down), c.down) << c.start;
  }
}

TEST(LayoutInput, UpAndDownPassWhatStandsBesideThem) {
  // 1 2 |4|   two tall pictures with their buttons, and a list that begins a little lower and ends above 5
  // 3   |4|
  //      5
  const Layout layout{gadget(0, 0, 0, 640, 480),    gadget(1, 36, 80, 120, 118),  gadget(1, 164, 80, 120, 118),
                      gadget(1, 164, 206, 120, 22), gadget(2, 304, 96, 280, 300), gadget(1, 484, 420, 120, 27)};
  using enum FocusDirection;
  expect_steps(layout, {{2, down, 3}, {3, up, 2}, {4, down, 5}, {5, up, 4}, {4, up, 4}, {5, down, 4}});
}

TEST(LayoutInput, UpFromAWideLineStaysAboveIt) {
  // 1
  //       3   two sliders, nearer than 1
  //       4
  // 22222
  const Layout layout{gadget(0, 0, 0, 640, 480), gadget(1, 16, 205, 120, 17), gadget(3, 16, 346, 380, 16),
                      gadget(4, 428, 287, 144, 12), gadget(4, 428, 316, 144, 12)};
  EXPECT_EQ(nearest_focus(layout, 2, FocusDirection::up), 1);
  EXPECT_EQ(nearest_focus(layout, 1, FocusDirection::down), 2);
}

TEST(LayoutInput, KeysReachAllOfTheSkirmishsSetup) {
  // 1 2   3
  //       4    where 3 and 4 stand a little higher than the players' rows
  // 5
  //    6
  // 7     8
  const Layout layout{gadget(0, 0, 0, 640, 480),    gadget(1, 45, 94, 112, 20),   gadget(1, 337, 94, 45, 20),
                      gadget(1, 450, 90, 120, 20),  gadget(1, 450, 130, 120, 20), gadget(1, 45, 243, 112, 20),
                      gadget(1, 200, 372, 120, 20), gadget(1, 44, 430, 120, 20),  gadget(1, 500, 430, 96, 20)};
  using enum FocusDirection;
  expect_steps(layout, {{1, right, 2},
                        {2, right, 3},
                        {3, right, 1},
                        {3, left, 2},
                        {2, left, 1},
                        {4, left, 2},
                        {5, down, 6},
                        {6, down, 7},
                        {7, right, 8},
                        {8, right, 7},
                        {3, down, 4},
                        {1, left, 3}});
}

TEST(LayoutInput, ASingleColumnHasNoLeftAndRight) {
  // 1
  // 2
  // 3 4
  const Layout layout{gadget(0, 0, 0, 640, 480), gadget(1, 24, 100, 284, 44), gadget(1, 24, 160, 284, 44),
                      gadget(1, 24, 220, 120, 44), gadget(1, 160, 220, 148, 44)};
  using enum FocusDirection;
  expect_steps(layout, {{1, left, 1}, {1, right, 1}, {2, left, 2}, {2, right, 2}, {3, right, 4}, {4, right, 3}});
}

TEST(LayoutInput, ButtonsStepThroughTheirStages) {
  Gadget button = gadget(1, 0, 0);
  EXPECT_EQ(released_button_stage(button, 0), 0);
  std::get<ButtonFields>(button.fields).stages = 3;
  EXPECT_EQ(released_button_stage(button, 1), 2);
  EXPECT_EQ(released_button_stage(button, 2), 0);
  button.common.attribs = 0x10;
  EXPECT_EQ(released_button_stage(button, 1), 1) << "one of a group";
}
