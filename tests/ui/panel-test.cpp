/*
 * Checks the frontend's own panel and its picture cache. The panel tests append controls or load a
 * layout, change them by name, and then read the controls directly, as names, quick keys and
 * groups decide which control a call reaches. The cache test replaces loading and releasing with
 * functions that write a log, so that hits, loads and evictions can be told apart by their text.
 */
#include "ui/frontend/panel.h"

#include <gtest/gtest.h>

#include "ui/frontend/resource-cache.h"

using namespace zq;
using namespace zq::ui::frontend;

TEST(Panel, FindsControlsByTheirFirstSixteenLetters) {
  // One gadget more than the panel holds: the last index is 199, and nothing can be appended after
  // that.
  ui::gui_layout::Layout layout(201);
  for (std::size_t i = 0; i < layout.size(); ++i) layout[i].common.name = i < 2 ? "" : "a button of many letters";
  Panel panel;
  panel_load_layout(panel, layout);
  EXPECT_EQ(panel.last, 199);
  EXPECT_EQ(panel_append(panel, ControlType::label, "one more"), nullptr);
  EXPECT_EQ(panel_find(panel, "a button of many other letters"), 2);
  panel.selected = 2;
  // A search cuts the wanted name to 16 letters, but this comparison takes it whole, so the longer
  // name doesn't match the stored one.
  EXPECT_FALSE(panel_selected_is(panel, "a button of many other letters"));
  EXPECT_TRUE(panel_selected_is(panel, "a button of many"));
}

TEST(Panel, TextsFindAFreeQuickKey) {
  Panel panel;
  panel_append(panel, ControlType::button, "first")->quick_key = 'l';
  Control& button = *panel_append(panel, ControlType::button, "second");
  // Leading spaces are passed over, and "l" belongs to the first button, so the next letter is
  // taken.
  EXPECT_EQ(panel_set_text(panel, "second", "  Load"), 'o');
  EXPECT_EQ(button.quick_key, 'o');
  EXPECT_EQ(panel.dirty, 1);
  button.attribs = attrib::fixed_quick_key;
  // With a fixed key no new one is chosen: the call returns 0 and "o" stays.
  EXPECT_EQ(panel_set_text(panel, "second", "Save"), 0);
  EXPECT_EQ(button.quick_key, 'o');
  panel_set_text(panel, "second", std::string(600, 'x'));
  EXPECT_EQ(control_text(button), std::string(127, 'x'));
}

TEST(Panel, ScrollBarsTakeTheirArrowsAlong) {
  Panel panel;
  Control& bar = *panel_append(panel, ControlType::scroll_bar, "bar");
  Control& arrow = *panel_append(panel, ControlType::button, "arrow");
  Control& other = *panel_append(panel, ControlType::button, "other");
  bar.group = arrow.group = other.group = 3;
  // This bit is all that sets the arrow apart from the other button of the group, which doesn't
  // turn gray with the bar.
  arrow.attribs = 0x8;
  panel_set_disabled(panel, "bar", true);
  EXPECT_EQ(arrow.grayed, 1);
  EXPECT_EQ(other.grayed, 0);
  panel_set_active(panel, "bar", true);
  EXPECT_EQ(other.active, 1);

  // 11 steps are the positions 0 to 10. Of 20, the value 7 lies at 3.5, is rounded to 4 and reads
  // back as 8. Too large a value ends at the last position; a single step or a maximum of 0 gives
  // 0.
  const struct {
    i16 steps;
    i32 maximum, value;
    i16 position;
    i32 read;
  } cases[] = {{65, 64, 10, 10, 10}, {11, 20, 7, 4, 8}, {11, 20, 99, 10, 20}, {1, 20, 7, 0, 0}, {11, 0, 7, 0, 0}};
  for (const auto& c : cases) {
    SliderState slider{.steps = c.steps, .maximum = c.maximum};
    slider_set_value(slider, c.value);
    EXPECT_EQ(slider.position, c.position) << &c - cases;
    EXPECT_EQ(slider_value(slider), c.read) << &c - cases;
  }
}

TEST(ResourceCache, KeepsTheLastTenPictures) {
  struct Files {
    std::string log;
    u32 last = 0;
  } files;
  ResourceHost host;
  host.user = &files;
  host.load = [](void* user, const char* path, PaletteBytes&) {
    auto& f = *static_cast<Files*>(user);
    // Handles count up from 1 with each load that succeeds, so "-2" in the log is the picture p2.
    f.log += std::string{" "} + path;
    return std::string_view{path}.find("gone") == std::string_view::npos ? ++f.last : 0u;
  };
  host.release = [](void* user, u32 handle) { static_cast<Files*>(user)->log += " -" + std::to_string(handle); };
  ResourceCache cache;
  CurrentBackground current;
  const auto show = [&](const std::string& name) {
    files.log.clear();
    return load_resource_palette(cache, current, host, name.c_str(), {});
  };
  for (int i = 1; i <= 10; ++i) EXPECT_TRUE(show("p" + std::to_string(i)));
  // A hit loads nothing but makes p1 the newest, which leaves p2 as the oldest.
  EXPECT_TRUE(show("p1"));
  EXPECT_EQ(files.log, "");
  EXPECT_EQ(current.name, "p1");
  EXPECT_TRUE(show("p11"));
  EXPECT_EQ(files.log, " bitmaps/p11.PCX -2") << "the longest unused goes";
  EXPECT_FALSE(show("gone"));
  EXPECT_FALSE(show("gone"));
  // The first failure released 3 and this one 4; neither changes the current background.
  EXPECT_EQ(files.log, " bitmaps/gone.PCX -4") << "looked for again";
  EXPECT_EQ(current.name, "p11");
}
