/*
 * Loads layouts into a fixed array of 200 records and checks how names, texts and rectangles are
 * read back and how further gadgets are added. Record 0 is the header, whose last_index says how
 * far the others reach, so tests that need a certain fill level write it themselves. What does not
 * fit is cut or refused.
 */
#include "ui/gadgets/gadget-records.h"

#include <gtest/gtest.h>

#include <memory>

#include "panel-fixture.h"

using namespace zq;
using namespace zq::ui::gui_layout;
using test::gadget;

namespace {

struct GadgetRecords : testing::Test {
  std::unique_ptr<std::array<GadgetRecord, 200>> storage = std::make_unique<std::array<GadgetRecord, 200>>();
  GadgetSpan records{*storage};
};

}  // namespace

TEST_F(GadgetRecords, TakeWhatALayoutSays) {
  Layout layout{gadget(kinds::panel_header, "MENU", 100, 50, 300, 200), gadget(kinds::button, "OK", 10, 20),
                gadget(kinds::text_box, "INPUT", 10, 40)};
  std::get<ButtonFields>(layout[1].fields) = {.quickkey = 'O', .stages = 2, .raw_text = {}, .text = "Off|On"};
  std::get<TextBoxFields>(layout[2].fields) = {.maxchars = 8, .raw_text = {}, .text = std::string(200, 'x')};
  EXPECT_EQ(load_gadget_records(layout, records), 3u);
  EXPECT_EQ(records[0].header.last_index, 2);
  EXPECT_EQ(record_string(records[1], text_position), "Off|On");
  EXPECT_EQ(records[1].button.stages, 2);
  EXPECT_EQ(record_string(records[2], text_position), std::string(128, 'x'));
  EXPECT_EQ(records[2].text_box.max_chars, 8);
  // Right and bottom are inclusive: x starts at 100 + 10 = 110, and the default width of 20 ends
  // at 129.
  EXPECT_EQ(screen_rect(records, 1), (Rect32{110, 70, 129, 79}));
  EXPECT_EQ(panel_relative_rect(records[0]), (Rect32{0, 0, 299, 199}));

  EXPECT_EQ(load_gadget_records(Layout(300), records), 200u);
  EXPECT_EQ(records[0].header.last_index, 199);
  EXPECT_EQ(load_gadget_records({}, records), 0u);
}

TEST_F(GadgetRecords, AreFoundByTheirFirstSixteenLetters) {
  records[0].header.last_index = 2;
  set_gadget_name(records[0], "panel");
  set_gadget_name(records[1], "sixteen letters!");
  set_gadget_name(records[2], "Ok");
  // Names are compared by at most sixteen letters, so the longer search text still matches, but
  // one of fifteen letters does not pass as a prefix. Record 0 is not searched, hence -1 for
  // panel.
  const struct {
    const char* name;
    i32 index;
  } cases[] = {{"sixteen letters!", 1},
               {"sixteen letters! and more", 1},
               {"sixteen letters", -1},
               {"Ok", 2},
               {"OK", -1},
               {"panel", -1}};
  for (const auto& c : cases) EXPECT_EQ(find_gadget(records, c.name), c.index) << c.name;
  EXPECT_EQ(find_gadget_containing(records, "letter"), 1);
  EXPECT_EQ(copy_gadget_name(records, 1)[16], '\0');
  static std::string problem;
  EXPECT_EQ(require_gadget(records, "Cancel", [](const char* text) { problem = text; }), nullptr);
  EXPECT_EQ(problem, "Error in GUI layout");
}

TEST_F(GadgetRecords, TextsStayInTheirRoom) {
  GadgetRecord& record = records[1];
  record.label.quick_key = 'q';
  // The room for text ends before offset 347. set_record_string fills all seven places from 340 on
  // without a terminator, whereas copy_record_cstring keeps the last place for it, which leaves
  // two letters from 344 on.
  set_record_string(record, 340, "a long text", 100);
  EXPECT_EQ(record_string(record, 340), "a long ");
  EXPECT_EQ(record_string(record, 347), "");
  set_record_string(record, 347, "outside", 10);
  copy_record_cstring(record, 344, "longer");
  EXPECT_EQ(record_string(record, 344), "lo");
  EXPECT_EQ(record.label.quick_key, 'q');
}

TEST_F(GadgetRecords, AreAddedUntilThePanelIsFull) {
  records[0].width = 200;
  const i32 label = add_label(records, "TEXT", std::string(300, 'x'), 50, 10, -1, 2);
  // The width of -1 is worked out from the panel: 200 less 50 and 5 gives 145.
  EXPECT_EQ(+records[1].width, 145);
  EXPECT_EQ(record_string(records[1], text_position).size(), 127u);
  const i32 button = add_gadget(records, kinds::button);
  records[2].group = 3;
  records[2].button.art_frame = 4;
  records[2].button.stage = 1;
  EXPECT_TRUE(append_button_copy(records, records[2]));
  EXPECT_EQ(records[3].button.art_frame, 4);
  // The button is found ahead of its copy in record 3. A result of 0 means none, since that is the
  // header.
  EXPECT_EQ(find_group_member(records, button, kinds::button), 2);
  EXPECT_EQ(find_group_member(records, button, kinds::scroll_bar), 0);
  EXPECT_EQ(label, 1);
  records[0].header.last_index = 199;
  EXPECT_EQ(add_gadget(records, kinds::button), -1);
  EXPECT_FALSE(append_progress_copy(records, records[2]));
  EXPECT_FALSE(append_hot_surface_copy(records, records[2]));
}
