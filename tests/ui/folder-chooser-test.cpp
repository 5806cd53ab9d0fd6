/*
 * Tries out a sheet on which a player finds a game's folder, and the text fitting beneath it. A
 * model says what to show and a state holds focus and scroll; laying out turns both, with the
 * window's size, into boxes, lines and an order of focus. Presses and keys are answered from that
 * layout and change the state, so after a change to model, window or state the sheet must be laid
 * out again before it is asked.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "data/languages.h"
#include "ui/folder-chooser/chooser-layout.h"
#include "ui/game-files/sheet-text.h"

using namespace zq;
namespace game_files = ui::game_files;
using namespace zq::ui::folder_chooser;
using game_files::ItemRole;

namespace {

// A sheet in the hands of a player. Letters are ten pixels wide and lines twenty high, whatever their size.
struct Chooser : testing::Test {
  Model model;
  UiState state;
  game_files::Viewport viewport{1280, 720};
  Layout layout;
  const game_files::TextMeasure measure{
      [](std::string_view text, i32, bool) { return static_cast<i32>(text.size()) * 10; },
      [](i32, bool) { return 20; }};

  // The namespace is spelled out because this method hides the free function of the same name.
  // Focus and scroll are then fitted to the new layout, which may have fewer controls or less to
  // scroll.
  void lay_out() {
    layout = ui::folder_chooser::lay_out(model, state, viewport, measure);
    keep_in_range(layout, state);
  }
  // The reference points into the current layout and must not be used after the next lay_out. A
  // missing control throws, which fails the test, as there is no box to return.
  const HitBox& box(TargetKind kind, u16 index = 0) {
    const auto found = std::ranges::find(layout.hit_boxes, Target{kind, index}, &HitBox::target);
    if (found == layout.hit_boxes.end()) throw std::runtime_error("no such control");
    return *found;
  }
  static Point middle(const HitBox& box) { return {box.rect.x + box.rect.width / 2, box.rect.y + box.rect.height / 2}; }
  std::string texts(ItemRole role) const {
    std::string all;
    for (const auto& item : layout.sheet.items) {
      if (item.role != role) continue;
      for (const std::string& line : item.lines) all += line + "|";
    }
    return all;
  }
  // A key can move focus or scroll, so the sheet is laid out again before the target is returned.
  Target press(Key key) {
    const Target target = press_key(layout, state, key);
    lay_out();
    return target;
  }
  // While nothing has the focus, the index is -1 and at() throws instead of reading past the list.
  Target focused() const { return layout.focus_order.at(static_cast<std::size_t>(state.focus)); }
};

}  // namespace

TEST_F(Chooser, ShowsWhatWasFoundAndWaysToFindMore) {
  model.installs = {{"/games/brunmark", "your Steam library", "Brunmark.", true},
                    {"/media/old", "an SD card", "The folder does not exist.", false}};
  lay_out();
  EXPECT_EQ(layout.sheet.items[0].rect, (Rect{0, 0, 1280, 56}));
  const HitBox& install = box(TargetKind::install);
  // The column starts at (1280 - 820) / 2 = 230, and a border of one pixel gives 231; the width is
  // 820 - 2 = 818. Its right end is 230 + 820 = 1050, where the quit button ends.
  EXPECT_EQ(install.rect.x, 231) << "a column of 820 pixels, and its border";
  EXPECT_EQ(install.rect.width, 818);
  // The source was given as "your Steam library" and gets its capital when shown.
  EXPECT_NE(texts(ItemRole::text).find("Your Steam library|/games/brunmark|Brunmark.|"), std::string::npos);
  EXPECT_FALSE(box(TargetKind::install, 1).enabled);
  // The second install is not enabled and so is missing from the order of focus.
  std::vector<Target> order{{TargetKind::install, 0}, {TargetKind::browse, 0}, {TargetKind::quit, 0}};
  EXPECT_EQ(layout.focus_order, order);
  model.offer_demo = true;
  lay_out();
  order.insert(order.end() - 1, {TargetKind::demo, 0});
  EXPECT_EQ(layout.focus_order, order);
  const HitBox& quit = box(TargetKind::quit);
  EXPECT_EQ(quit.rect.x + quit.rect.width, 1050) << "at the column's right end";
  EXPECT_EQ(layout.sheet.max_scroll, 0);
}

TEST_F(Chooser, IsPressedOnlyWhereItIsLetGo) {
  lay_out();
  // Points are copied out here, so they stay usable whatever happens to the boxes.
  const Point browse = middle(box(TargetKind::browse)), quit = middle(box(TargetKind::quit));
  EXPECT_TRUE(press_down(layout, state, browse));
  // Letting go over another control gives an empty target and leaves the focus unset; a completed
  // press moves the focus to its control.
  EXPECT_FALSE(press_up(layout, state, quit));
  EXPECT_EQ(state.focus, -1);
  press_down(layout, state, quit);
  EXPECT_EQ(press_up(layout, state, quit).kind, TargetKind::quit);
  EXPECT_EQ(focused().kind, TargetKind::quit);

  const Rect& rect = box(TargetKind::quit).rect;
  // The last argument is how far beside a control a press may land: 22 pixels to the left still
  // hits, 23 doesn't.
  EXPECT_EQ(hit_test(layout, {rect.x - 22, rect.y + 22}, 22).kind, TargetKind::quit);
  EXPECT_FALSE(hit_test(layout, {rect.x - 23, rect.y + 22}, 22));
}

TEST_F(Chooser, IsOperatedWithKeys) {
  model.browsing = true;
  model.places = {"HOME", "SD"};
  model.entries = {{"a", false}, {"b", true}};
  lay_out();
  EXPECT_FALSE(press(Key::activate)) << "the first key only shows the focus";
  EXPECT_EQ(focused(), (Target{TargetKind::place, 0}));
  press(Key::right);
  EXPECT_EQ(focused(), (Target{TargetKind::place, 1}));
  press(Key::right);
  EXPECT_EQ(focused(), (Target{TargetKind::place, 1})) << "there is no parent folder, and no other row is entered";
  // Next goes from group to group, here from the places to the first folder, while arrows move
  // within a group. After the back button it starts over at the places.
  press(Key::next);
  press(Key::down);
  EXPECT_EQ(focused(), (Target{TargetKind::entry, 1}));
  EXPECT_EQ(press(Key::activate), (Target{TargetKind::entry, 1}));
  press(Key::next);
  EXPECT_EQ(focused().kind, TargetKind::back) << "this folder can't be played";
  press(Key::next);
  EXPECT_EQ(focused(), (Target{TargetKind::place, 0}));
  // Back answers whatever has the focus, but only while browsing; on the first sheet it gives
  // nothing.
  EXPECT_EQ(press(Key::back).kind, TargetKind::back);
  model.browsing = false;
  lay_out();
  EXPECT_FALSE(press(Key::back));
}

TEST_F(Chooser, ScrollsItsList) {
  model.browsing = true;
  for (int i = 0; i < 40; ++i) model.entries.push_back({"folder", false});
  lay_out();
  const Rect view = layout.sheet.scroll_view;
  EXPECT_EQ(box(TargetKind::entry).clip, view);
  EXPECT_EQ(box(TargetKind::back).clip, Rect{}) << "the buttons below the list stay";
  // The last folder has a box, but its middle lies outside the clip, so it can't be hit until the
  // list is scrolled.
  EXPECT_FALSE(hit_test(layout, middle(box(TargetKind::entry, 39)), 0));
  // Forty pages are more than the list has, so this also shows that scrolling stops at its end.
  for (int i = 0; i < 40; ++i) press(Key::page_down);
  EXPECT_EQ(state.scroll, layout.sheet.max_scroll);
  EXPECT_TRUE(hit_test(layout, middle(box(TargetKind::entry, 39)), 0));
  press(Key::next);  // shows the first folder, which has the focus
  EXPECT_EQ(box(TargetKind::entry).rect.y, view.y);

  viewport = {640, 240};
  lay_out();
  EXPECT_EQ(box(TargetKind::back).clip, layout.sheet.scroll_view) << "in so small a window everything scrolls";
}

TEST_F(Chooser, NamesTheOpenFolder) {
  // Separators at the end are dropped and the last part is the title. A root has no such part and
  // is shown whole.
  const struct {
    const char *folder, *title;
  } cases[] = {{"/media/sd/", "sd|"}, {"/", "/|"}, {"C:\\Games\\Old\\", "Old|"}, {"C:\\", "C:\\|"}};
  model.browsing = true;
  for (const auto& c : cases) {
    model.folder = c.folder;
    lay_out();
    EXPECT_EQ(texts(ItemRole::title), c.title);
  }
}

TEST_F(Chooser, SaysInAnyLanguageWhatAFolderHolds) {
  data::languages::InterfaceText texts_in_german;
  std::string error;
  ASSERT_TRUE(texts_in_german.add("[This folder can be played: ] { de=Dieser Ordner ist spielbar: ; }", error));
  model.browsing = model.folder_playable = true;
  model.folder_verdict = "Brunmark 3.1c.";
  data::languages::set_interface_language(&texts_in_german, *data::languages::find_by_tag("de"));
  lay_out();
  // The lines are already in the layout, so English can return before the check, and before the
  // local catalogue goes away.
  data::languages::set_interface_language(nullptr, data::languages::english());
  EXPECT_NE(texts(ItemRole::text).find("Dieser Ordner ist spielbar: Brunmark 3.1c.|"), std::string::npos);
}

TEST(SheetText, FitsIntoItsRoom) {
  const game_files::TextMeasure measure{[](std::string_view text, i32, bool) { return static_cast<i32>(text.size()); },
                                        {}};
  const game_files::SheetText text{measure, 1, true};
  EXPECT_EQ(text.fit("one two", 1, false, 7), "one two");
  EXPECT_EQ(text.fit("one two", 1, false, 6), "one…");  // the sign itself has three bytes
  // Two bytes don't even hold the sign, so nothing is shown.
  EXPECT_EQ(text.fit("one two", 1, false, 2), "");
  // A byte that isn't UTF-8 becomes the replacement character of three bytes: 1 + 3 + 4 = 8 fits
  // into 9.
  EXPECT_EQ(text.fit("J\xFCrgen", 1, false, 9), "J\uFFFDrgen");
  using Lines = std::vector<std::string>;
  // A max_lines of 0 sets no limit. Runs of blanks shrink to one and empty lines vanish. A path
  // breaks after a slash if one fits, otherwise in mid-word. When lines run out, the last takes
  // the sign: "two…" has 3 + 3 = 6 bytes.
  const struct {
    const char* words;
    i32 width, max_lines;
    Lines lines;
  } cases[] = {
      {"a bb  ccc\n\ndd", 4, 0, {"a bb", "ccc", "dd"}},
      {"/home/player/x", 8, 0, {"/home/", "player/x"}},
      {"homeplayer/x", 8, 0, {"homeplay", "er/x"}},
      {"one two three four", 6, 2, {"one", "two…"}},
      {" ", 6, 2, {}},
      {"/old\xFF\xE4/x", 9, 0, {"/old\uFFFD", "\uFFFD/x"}},  // no font draws the bytes of other encodings
  };
  for (const auto& c : cases) {
    EXPECT_EQ(text.wrap(c.words, 1, false, c.width, c.max_lines), c.lines) << c.words;
  }
  // Built from the measure alone, the text is not broken after slashes, so the same path is cut at
  // eight bytes.
  EXPECT_EQ((game_files::SheetText{measure}.wrap("/home/player/x", 1, false, 8, 0)), (Lines{"/home/pl", "ayer/x"}));
}
