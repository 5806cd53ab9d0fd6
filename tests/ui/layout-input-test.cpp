/*
 * Checks how a list of gadgets answers to input: which one the pointer hits, where the focus goes
 * by keys, and which stage a button has after release. Gadgets are known by their index in the
 * layout, and index 0 is the panel around the others. Being inactive, greyed out or of a kind that
 * can't be pressed takes a gadget out of the running.
 */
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
  // Tests read these fields with std::get, which throws unless the variant holds them.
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
  // Gadget 1 covers columns 10 to 29 and gadget 2 columns 20 to 39, so column 25 lies in both and
  // the later one wins. Once that is inactive, the one beneath is hit.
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
  // Gadget 4 must be passed over in every direction. Going down therefore runs by columns, 1, 3, 2
  // and round again, where 3 counts as below 1 though it stands 5 to the right. A start outside
  // the layout, such as 7, stays as it is.
  std::get<ButtonFields>(layout[4].fields).grayedout = true;
  expect_steps(layout, {{0, FocusDirection::next, 1},
                        {1, FocusDirection::next, 2},
                        {2, FocusDirection::next, 3},
                        {3, FocusDirection::next, 1},
                        {1, FocusDirection::down, 3},
                        {3, FocusDirection::down, 2},
                        {2, FocusDirection::down, 1},
                        {1, FocusDirection::previous, 3},
                        {2, FocusDirection::up, 3},
                        {7, FocusDirection::next, 7}});
}

TEST(LayoutInput, ButtonsStepThroughTheirStages) {
  Gadget button = gadget(1, 0, 0);
  // A button without stages set stays at 0. With three it goes 0, 1, 2 and back to 0, but one of a
  // group doesn't step by itself.
  EXPECT_EQ(released_button_stage(button, 0), 0);
  std::get<ButtonFields>(button.fields).stages = 3;
  EXPECT_EQ(released_button_stage(button, 1), 2);
  EXPECT_EQ(released_button_stage(button, 2), 0);
  button.common.attribs = 0x10;
  EXPECT_EQ(released_button_stage(button, 1), 1) << "one of a group";
}
