/*
 * Drives a gadget panel as a player would and checks its focus, activation, records and texts. The
 * tests open a layout through the fixture, put input into pointer, keys, clock, shift or alt, and
 * have it taken in by update_panel or dispatch_key. An activated gadget closes the panel unless
 * its handler clears the activation, so tests that go on with one panel install stay first.
 * Gadgets are addressed by their place in the layout: in question, Ok is 1, Cancel 2 and the text
 * box 3.
 */
#include "ui/gadgets/gadget-panel.h"

#include <gtest/gtest.h>

#include "panel-fixture.h"
#include "ui/gadgets/gadget-state.h"
#include "ui/gadgets/panel-focus.h"
#include "ui/gadgets/panel-input.h"
#include "ui/gadgets/texts/panel-text.h"
#include "ui/gadgets/texts/quick-keys.h"

using namespace zq;
using namespace zq::ui::gui_input;
namespace attrib = ui::gui_layout::attrib;
namespace kinds = ui::gui_layout::kinds;
using test::gadget;
using ui::gui_layout::Layout;

namespace {

struct GadgetPanels : testing::Test, test::PanelFixture {
  const Layout question{gadget(kinds::panel_header, "", 0, 0, 200, 100), gadget(kinds::button, "Ok", 10, 50),
                        gadget(kinds::button, "Cancel", 60, 50), gadget(kinds::text_box, "NAME", 10, 10, 100)};

  GadgetOwner& open(const Layout& layout) { return *load_panel(panel, layout, "TEST", 0); }
  i32 focus_after(i32 key) {
    dispatch_key(panel, key);
    return panel.owner->focus;
  }
  void click(i32 x, i32 y) {
    pointer = {{x, y, 1, message::left_press}, {x, y, 0, 0}};
    update_panel(panel);
    // The first update may already have closed the panel and left no owner.
    if (panel.owner) update_panel(panel);
  }
  // Keeps the layout open, whatever was activated.
  static void stay(GadgetPanel& panel) {
    // Has to be read before the activation is cleared. The value outlives the test, so whoever
    // expects -1 sets it first.
    last_activated = panel.activated;
    clear_activation(panel);
  }
  static inline i32 last_activated = -1;
};

constexpr i32 tab = 9, enter = 13, escape = 27;

}  // namespace

TEST_F(GadgetPanels, LayoutsLieOnEachOther) {
  EXPECT_EQ(load_panel(panel, {}, "EMPTY", 0), nullptr);
  open(question);
  panel.owner->redraw = false;
  open({gadget(kinds::panel_header, "", 0, 0), gadget(kinds::text_box, "ONLY", 5, 5, 100)});
  EXPECT_EQ(panel.captured, 1) << "one can type at once";
  EXPECT_TRUE(top_panel_named(panel, "test"));
  close_top_panel(panel);
  EXPECT_TRUE(panel.owner->redraw);
  EXPECT_EQ(find_gadget(panel.owner->records, "Cancel"), 2);
  panel.hooks.draw_panel = [](void*, GadgetPanel&, u32 flags) { return !(flags & panel_flag::opening); };
  EXPECT_EQ(load_panel(panel, question, "TOO LARGE", 0), nullptr);
  // Takes away the question panel. Had the refused one stayed on top, it would go instead, and the
  // next check would still find the question.
  close_top_panel(panel);
  EXPECT_FALSE(top_panel_named(panel, "test"));
}

TEST_F(GadgetPanels, LayoutsMergeIntoTheirPlace) {
  open({gadget(kinds::panel_header, "", 0, 0), gadget(kinds::button, "PANEL", 10, 20, 200, 100)});
  const Layout more{gadget(kinds::panel_header, "", 0, 0, 100, 50), gadget(kinds::button, "NEW", 1, 2)};
  EXPECT_NE(load_panel(panel, more, "MORE", panel_flag::merged), nullptr);
  // The new header is centred in the gadget PANEL: 10 + (200 - 100) / 2 + 1 is 61, and 20 + (100 -
  // 50) / 2 + 2 is 47.
  EXPECT_EQ(+(*this)["NEW"].x, 61);
  EXPECT_EQ(+(*this)["NEW"].y, 47);
  EXPECT_FALSE((*this)["PANEL"].active);
  panel.owner->records[0].header.last_index = 199;
  EXPECT_EQ(load_panel(panel, more, "MORE", panel_flag::merged), nullptr) << "it is full";
}

TEST_F(GadgetPanels, RootsArePlaced) {
  // Centring 400 by 100 on 800 by 480 gives (800 - 400) / 2 = 200 and (480 - 100) / 2 = 190.
  // Beside a column of 128 it uses what is left: 128 + (672 - 400) / 2 = 264. A place of -1 is
  // centred too, and so is one from which the panel would run off the screen, as 500 + 400 does.
  const struct {
    PanelPlace place;
    u32 flags;
    i32 x, y;
  } cases[] = {{{10, 20}, 0, 10, 20},
               {{10, 20}, panel_flag::centred, 200, 190},
               {{10, 20}, panel_flag::beside_column, 264, 190},
               {{-1, -1}, 0, 200, 190},
               {{500, 450}, 0, 200, 190}};
  for (const auto& c : cases) {
    const PanelPlace placed = place_root(c.place, 400, 100, c.flags | panel_flag::opening, 800, 480, 128);
    EXPECT_EQ(placed.x, c.x) << &c - cases;
    EXPECT_EQ(placed.y, c.y) << &c - cases;
  }
}

TEST_F(GadgetPanels, KeysWalkAndPress) {
  open(question).on_activate = stay;
  set_focus(panel, 1);
  EXPECT_EQ(focus_after(tab), 2);
  shift = true;
  EXPECT_EQ(focus_after(tab), 1);
  EXPECT_EQ(focus_after(tab), 3) << "back round to the last, where one types";
  EXPECT_EQ(dispatch_key(panel, enter), enter) << "which ends the typing";
  EXPECT_EQ(dispatch_key(panel, static_cast<i32>(ControlKey::left)), static_cast<i32>(ControlKey::left));

  set_focus(panel, 2);
  // Focus is on Cancel, yet enter presses Ok and falls to Cancel only when Ok is grayed. The index
  // stays in panel.activated after dispatch_key, because the handler that clears it runs in
  // update_panel.
  const struct {
    i32 key;
    bool grayed;
    i32 activated;
  } cases[] = {{enter, false, 1}, {enter, true, 2}, {escape, false, 2}, {' ', false, 2}};
  for (const auto& c : cases) {
    clear_activation(panel);
    set_grayed(panel, 1, c.grayed);
    EXPECT_EQ(dispatch_key(panel, c.key), 0);
    EXPECT_EQ(panel.activated, c.activated) << &c - cases;
  }
}

TEST_F(GadgetPanels, AClickClosesUnlessItsHandlerMinds) {
  open(question).on_activate = stay;
  click(15, 55);
  EXPECT_EQ(last_activated, 1);
  ASSERT_NE(panel.owner, nullptr);
  pointer = {{15, 55, 1, message::left_press}, {65, 55, 0, 0}};
  last_activated = -1;
  update_panel(panel), update_panel(panel);
  EXPECT_EQ(last_activated, -1) << "let go over another button";
  panel.owner->on_activate = nullptr;
  click(65, 55);
  EXPECT_EQ(panel.owner, nullptr);
  EXPECT_FALSE(update_panel(panel));
}

TEST_F(GadgetPanels, ButtonsBehaveAsTheirAttributesSay) {
  // What two clicks on the first of two buttons make of both, the second being pressed before.
  const struct {
    u32 attribs;
    u8 stages;
    // One entry for each click. A radio button stays at 1, a toggle goes to 1 and back to 0, and a
    // button of three stages moves to stage 1 and then 2 while its status stays 0.
    std::array<i32, 2> status, other, stage;
  } cases[] = {{0, 0, {0, 0}, {0, 0}, {0, 0}},
               {0, 3, {0, 0}, {0, 0}, {1, 2}},
               {attrib::radio, 0, {1, 1}, {0, 0}, {0, 0}},
               {attrib::toggle, 0, {1, 0}, {0, 0}, {0, 0}},
               {attrib::release_toggle, 0, {1, 0}, {0, 0}, {0, 0}}};
  for (const auto& c : cases) {
    Layout layout{gadget(kinds::panel_header, "", 0, 0, 200, 100),
                  gadget(kinds::button, "A", 10, 10, 20, 10, c.attribs),
                  gadget(kinds::button, "B", 50, 10, 20, 10, c.attribs)};
    layout[1].common.assoc = layout[2].common.assoc = 1;
    std::get<ui::gui_layout::ButtonFields>(layout[1].fields).stages = c.stages;
    // B starts pressed in the same group, so the zeros in other show that A released it, even
    // where A itself does not stay down.
    std::get<ui::gui_layout::ButtonFields>(layout[2].fields).status = 1;
    open(layout).on_activate = stay;
    for (std::size_t i = 0; i < 2; ++i) {
      click(15, 15);
      EXPECT_EQ(gadget_status(panel, 1), c.status[i]) << &c - cases << i;
      EXPECT_EQ(gadget_status(panel, 2), c.other[i]) << &c - cases << i;
      EXPECT_EQ(button_stage(panel, 1), c.stage[i]) << &c - cases << i;
    }
  }
}

TEST_F(GadgetPanels, QuickKeysPressUnlessOneTypes) {
  open(question).on_activate = stay;
  for (const bool typing : {false, true}) {
    for (const bool with_alt : {false, true}) {
      set_quick_key_by_name(panel, "Cancel", 'c');
      typing ? set_focus(panel, 3) : set_focus(panel, 1);
      alt = with_alt;
      last_activated = -1;
      keys = {'C'};
      update_panel(panel);
      EXPECT_EQ(last_activated == 2, !typing || with_alt) << typing << with_alt;
      keys.clear();
    }
  }
}

TEST_F(GadgetPanels, OneTypesWhatFits) {
  Layout layout = question;
  std::get<ui::gui_layout::TextBoxFields>(layout[3].fields).maxchars = 8;
  layout[3].common.attribs = attrib::plain_letters;
  open(layout).on_activate = stay;
  // Each case goes on from the text and caret the one before left. The exclamation mark is
  // dropped; 240 goes to the start; 8 removes the x before the caret and 239 the a after it; 241
  // goes to the end, where i and j no longer fit into 8 letters; 244 twice steps back before g, so
  // that 8 removes f.
  const struct {
    std::deque<i32> keys;
    const char* text;
  } cases[] = {{{'a', '!', 'b', ' ', 'c'}, "ab c"},
               {{240, 'x'}, "xab c"},
               {{8, 239}, "b c"},
               {{241, 'd', 'e', 'f', 'g', 'h', 'i', 'j'}, "b cdefgh"},
               {{244, 244, 8}, "b cdegh"}};
  set_focus(panel, 3);
  for (const auto& c : cases) {
    keys = c.keys;
    update_panel(panel);
    EXPECT_EQ(gadget_text((*this)["NAME"]), c.text);
  }
  // While one types, escape empties the text and activates the box itself, not Cancel.
  keys = {escape};
  update_panel(panel);
  EXPECT_EQ(last_activated, 3);
  EXPECT_EQ(gadget_text((*this)["NAME"]), "");
}

TEST_F(GadgetPanels, ProgressGoesOnWithTheClock) {
  open({gadget(kinds::panel_header, "", 0, 0), gadget(kinds::progress_bar, "BAR", 0, 0)});
  auto& bar = (*this)["BAR"].progress;
  // The fraction is dropped at each step: 4.5 gives 4, then 4 + 4.5 gives 8 and not 9, and the
  // next 12.5 is held at 10, where the bar stops running.
  bar.maximum = 10, bar.step = 4.5F, bar.interval = 3, bar.running = 1;
  std::vector<i32> values;
  for (clock = 1; clock <= 14; ++clock) {
    update_panel(panel);
    if (clock % 4 == 1) values.push_back(+bar.value);
  }
  EXPECT_EQ(values, (std::vector<i32>{4, 8, 10, 10}));
  EXPECT_EQ(+bar.running, 0);
}

TEST_F(GadgetPanels, LabelsStandForTheirGadget) {
  Layout layout = question;
  layout.push_back(gadget(kinds::label, "LABEL", 100, 80));
  // A click on the label, which is gadget 4, counts as one on the gadget of this name, and does
  // nothing while that is grayed.
  std::get<ui::gui_layout::LabelFields>(layout[4].fields).link = "Ok";
  open(layout).on_activate = stay;
  click(105, 85);
  EXPECT_EQ(last_activated, 1);
  set_grayed(panel, 1, true);
  last_activated = -1;
  click(105, 85);
  EXPECT_EQ(last_activated, -1);
}

TEST_F(GadgetPanels, TextsFindTheirQuickKey) {
  // The first letter not yet taken wins and keeps its case, while taken letters count in either
  // case: S and a are gone for Save Game, which leaves v. Spaces do not serve, and 0 means that
  // nothing is left.
  const struct {
    const char* caption;
    const char* taken;
    char key;
  } cases[] = {{"Load", "", 'L'}, {"Launch", "L", 'a'}, {"Save Game", "sa", 'v'}, {"   ", "", 0}, {"aA", "a", 0}};
  for (const auto& c : cases) EXPECT_EQ(free_quick_key(c.caption, c.taken), c.key) << c.caption;

  Layout layout = question;
  std::get<ui::gui_layout::ButtonFields>(layout[2].fields).stages = 3;
  open(layout);
  set_gadget_text_by_name(panel, "Ok", "Load", 0);
  EXPECT_EQ((*this)["Ok"].button.quick_key, 'L');
  // Answers only to texts that begin with T. The whole caption begins with O, so Zwei can come
  // only from looking up the stage by itself.
  panel.hooks.translate = [](void*, const char* text) { return *text == 'T' ? "Zwei" : nullptr; };
  set_gadget_text_by_name(panel, "Cancel", "One|Two|Three", 0);
  (*this)["Cancel"].button.stage = 1;
  EXPECT_EQ(staged_text((*this)["Cancel"]), "Zwei");
  EXPECT_EQ((*this)["Cancel"].button.quick_key, 0);
  set_gadget_text_by_name(panel, "Ok", "abcdefgh", 0);
  fit_text_to_width(panel, 1);
  EXPECT_EQ(gadget_text((*this)["Ok"]), "ab") << "14 pixels";
}

TEST_F(GadgetPanels, TextsAreWrapped) {
  // An inserted break is CR LF, while a line feed in the text stays as it is. A hyphen gives way
  // to the break, and a word wider than the line stays whole.
  const struct {
    const char* text;
    i32 width;
    const char* lines;
  } cases[] = {
      {"the quick brown fox jumps over the lazy dog", 60, "the quick\r\nbrown fox\r\njumps\r\nover the\r\nlazy dog"},
      {"well-known phrase here", 50, "well\r\nknown\r\nphrase here"},
      {"one\ntwo three fourth five", 60, "one\ntwo three\r\nfourth five"},
      {"incomprehensibilities are long", 50, "incomprehensibilities\r\nare long"},
      {"", 50, ""}};
  for (const auto& c : cases) EXPECT_EQ(wrap_text(panel, c.text, c.width, -1), c.lines);
}

TEST_F(GadgetPanels, WordsBlink) {
  static std::string colours;
  alloc_blink_words(panel, 2);
  panel.blink_words[0] = {.word = "Alarm", .colour_a = 'a', .time_a = 1, .colour_b = 'b', .time_b = 2};
  panel.hooks.blink_scale = [](void*) { return 2.0F; };
  panel.hooks.draw_blink_word = [](void*, GadgetPanel&, const BlinkWord&, i32 colour) {
    colours += static_cast<char>(colour);
  };
  // Each colour lasts its time times the scale plus one tick: 2 * 2 + 1 = 5 of b, then 1 * 2 + 1 =
  // 3 of a. The second word is left empty and draws nothing.
  for (clock = 1; clock <= 16; ++clock) update_blink_words(panel);
  EXPECT_EQ(colours, "bbbbbaaabbbbbaaa");
}
