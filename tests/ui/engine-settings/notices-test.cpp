/*
 * Places notices and prompts, breaks their text into lines, and works their buttons by pointer,
 * finger and key. The rectangles from placing also give the points to press, so a notice is placed
 * before it is pressed. Input functions answer with a button's index, or -1 when a release chooses
 * nothing.
 */
#include "ui/engine-settings/notices/notices.h"

#include <gmock/gmock.h>

#include "ui/engine-settings/notices/text-breaking.h"

namespace zq::ui::engine_settings {
namespace {

using testing::ElementsAre;

const TextWidth measure = width_in(nullptr, DialogFont::small);

TEST(Notices, GrowWithTheirText) {
  EXPECT_EQ(place_notice({}, nullptr).height, 150);
  Notice notice;
  // The empty paragraph makes no line of its own, so three paragraphs give two lines.
  notice.paragraphs = {{"one", false}, {"", false}, {"/some/folder", true}};
  const PlacedNotice placed = place_notice(notice, nullptr);
  ASSERT_EQ(placed.lines.size(), 2u);
  EXPECT_EQ(placed.lines[0].rect, (SourceRect{12, 38, 376, 12}));
  EXPECT_EQ(placed.lines[1].rect, (SourceRect{12, 62, 376, 16}));

  // Forty lines of 12 would need 480, more than the 440 the notice gets, so it is marked as
  // clipped.
  notice.paragraphs.assign(40, {"line", false});
  EXPECT_EQ(place_notice(notice, nullptr).height, 440);
  EXPECT_TRUE(place_notice(notice, nullptr).clipped);
}

TEST(Notices, BreakWordsAndFoldersWhereTheyCan) {
  EXPECT_THAT(broken_words(" a  bb ccc", 40, measure), ElementsAre("a bb", "ccc"));
  // A word too wide for a line is cut, and the cut falls between characters: each "ä" below has
  // two bytes in UTF-8 and stays whole.
  EXPECT_THAT(broken_words("abcdefgh", 21, measure), ElementsAre("abc", "def", "gh"));
  EXPECT_THAT(broken_words("ääää", 14, measure), ElementsAre("ää", "ää"));
  EXPECT_THAT(broken_path("/ab/cd/file", 50, measure), ElementsAre("/ab/cd/", "file"));
}

TEST(Notices, AButtonIsChosenWhenItIsReleased) {
  Notice notice;
  const PlacedNotice placed = place_notice(notice, nullptr);
  const SourceRect action = placed.button_rects[1];
  notice_pointer_down(notice, placed, action.x, action.y);
  EXPECT_EQ(notice_pointer_up(notice, placed, 0, 0).button, -1);
  notice_pointer_down(notice, placed, action.x, action.y);
  EXPECT_EQ(notice_pointer_up(notice, placed, action.x, action.y).button, 1);
  // The point lies 5 left of the button, within the finger's reach of 6, and letting go there
  // still counts.
  notice_finger_down(notice, placed, action.x - 5, action.y, 6);
  EXPECT_EQ(notice_pointer_up(notice, placed, action.x - 5, action.y).button, 1);
  EXPECT_EQ(notice_key(notice, DialogKey::back).button, 0);
}

TEST(Prompts, ShowThreeAnswersAndKnowAll) {
  Prompt prompt;
  prompt.buttons = {{"No"}, {"Always"}, {"Yes", true}, {"Never"}};
  // The fourth answer gets no rectangle, yet back can still return its index, 3.
  prompt.cancel_button = 3;
  const PlacedNotice placed = place_prompt(prompt, nullptr);
  ASSERT_EQ(placed.button_rects.size(), 3u);
  // The last answer ends at 336 + 52 = 388; the one before it ends at 273 + 58 = 331, five short
  // of the next.
  EXPECT_EQ(placed.button_rects[2], (SourceRect{336, 124, 52, 17}));
  EXPECT_EQ(placed.button_rects[1], (SourceRect{273, 124, 58, 17}));
  prompt_key(prompt, DialogKey::left);
  EXPECT_EQ(prompt.focused, 2);
  EXPECT_EQ(prompt_key(prompt, DialogKey::accept).button, 2);
  EXPECT_EQ(prompt_key(prompt, DialogKey::back).button, 3);
}

TEST(Prompts, HaveRoomForAProgressBar) {
  Prompt prompt;
  EXPECT_TRUE(place_prompt(prompt, nullptr).progress_rect.empty());
  prompt.progress = 1500;
  EXPECT_EQ(place_prompt(prompt, nullptr).progress_rect, (SourceRect{12, 44, 376, 8}));
}

}  // namespace
}  // namespace zq::ui::engine_settings
