/*
 * Checks how briefing text becomes coloured lines, how those lines fill pages and which rotating
 * picture a planet gets. lay_out feeds a text through lay_out_briefing with letters of fixed width
 * and writes the lines back as one string, so a table of cases can compare breaks and colours
 * together. The pager tests set up a BriefingPager by hand or through fill, then look at what it
 * shows and at the label that goes with its page.
 */
#include "ui/campaign/briefing-text.h"

#include <gtest/gtest.h>

#include "ui/campaign/planet-art.h"

using namespace zq;
using namespace zq::ui::campaign;

namespace {

// Every letter is 10 pixels wide. A coloured word is written with its colour's number before it.
std::string lay_out(std::string_view text, i32 width) {
  std::string all;
  for (const BriefingLine& line :
       lay_out_briefing(text, width, [](std::string_view t) { return i32(t.size()) * 10; })) {
    std::string shown = line.text;
    // Goes from the last span to the first, and closes a span before opening it: an insertion
    // shifts the letters behind it, so the offsets still to be used stay right.
    for (auto span = line.spans.rbegin(); span != line.spans.rend(); ++span) {
      shown.insert(span->start + span->length, "]");
      shown.insert(span->start, std::to_string(int(span->colour)) + "[");
    }
    all += shown + "|";
  }
  return all;
}

}  // namespace

// A width of 85 holds eight letters. "a red fox" has nine without its colour codes, so it breaks
// before "fox" and the span is split over both lines. A break at a hyphen drops the hyphen.
TEST(Briefing, BreaksItsLinesAndKeepsItsColours) {
  const struct {
    const char* text;
    const char* lines;
  } cases[] = {
      {"one two three", "one two|three|"},
      {"one\r\n\r\ntwo\n\n", "one||two|||"},
      {"indivisible word", "indivisible|word|"},
      {"on half-way", "on half|way|"},
      {"a &Gred fox& ran", "a 1[red]|1[fox] ran|"},
      {"&Yall\nof it& now", "2[all]|2[of it]|now|"},
      {"&Xodd&\xffhidden", "3[odd]|"},
  };
  for (const auto& c : cases) EXPECT_EQ(lay_out(c.text, 85), c.lines) << c.text;
}

// Twenty lines make pages of 14 and 6, and next_page then goes back to the first.
TEST(Briefing, HasPages) {
  BriefingPager pager;
  pager.lines.assign(20, {.text = "a line", .spans = {}});
  pager.lines_per_page = 14;
  const struct {
    std::size_t lines;
    const char* label;
  } pages[] = {{14, "MORE..."}, {6, "BACK TO START"}, {14, "MORE..."}};
  for (const auto& page : pages) {
    EXPECT_EQ(pager.shown().size(), page.lines);
    EXPECT_STREQ(more_label_text(pager.more()), page.label);
    pager.next_page();
  }
  pager.lines.resize(29);
  EXPECT_STREQ(more_label_text(pager.more()), "MORE...") << "a line end after a full page begins another";
  pager = {std::vector<BriefingLine>(14), 14, 0};
  EXPECT_STREQ(more_label_text(pager.more()), "");
  pager.lines_per_page = 0;
  EXPECT_TRUE(pager.shown().empty());
}

// A page has room for 15 coloured words: its five lines keep 4, 4, 4, 3 and 0. The sixth line
// begins the next page and has its four again.
TEST(Briefing, HasOnlySoManyColouredWordsAPage) {
  BriefingPager pager;
  pager.lines_per_page = 5;
  pager.fill(std::vector<BriefingLine>(6, {.text = "a b c d", .spans = {{0, 1}, {2, 1}, {4, 1}, {6, 1}}}));
  std::string coloured;
  for (const BriefingLine& line : pager.lines) coloured += std::to_string(line.spans.size());
  EXPECT_EQ(coloured, "444304");
}

// The name is matched with its case, so "lunar" gets the same picture as other unknown names would
// show here: GreenRotate.
TEST(Briefing, ShowsTheMoonFromTwoSides) {
  EXPECT_STREQ(planet_art("Lunar", 0).rotation, "LunarRotate");
  EXPECT_STREQ(planet_art("Lunar", 1).rotation, "Lunar2Rotate");
  EXPECT_STREQ(planet_art("lunar", 0).rotation, "GreenRotate");
}
