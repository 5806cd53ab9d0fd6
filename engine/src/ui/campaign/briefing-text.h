// Briefing text: lines that fit a region, with coloured words in them, a page at a time.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::ui::campaign {

enum class SpanColour : u8 { body, green, yellow, other };

struct BriefingSpan {
  std::size_t start = 0, length = 0;  // in the line's text
  SpanColour colour = SpanColour::other;
};
struct BriefingLine {
  std::string text;
  std::vector<BriefingSpan> spans;
};

using TextMeasure = std::function<i32(std::string_view text)>;  // pixels

// "&G" begins green words, "&Y" yellow ones and "&" with another letter others; the next "&" ends them.
std::vector<BriefingLine> lay_out_briefing(std::string_view text, i32 width, const TextMeasure& measure);

enum class MoreLabel : u8 { none, more, back_to_start };
const char* more_label_text(MoreLabel label);

// Small fonts shout where large ones needn't: "MISSION 3" becomes "Mission 3". As long as the row itself.
std::string briefing_display_row(std::string_view row);

struct BriefingPager {
  std::vector<BriefingLine> lines;
  std::size_t lines_per_page = 0;
  std::size_t page = 0;

  void fill(std::vector<BriefingLine> text);  // with its first 15 coloured words a page; the others stay plain
  std::span<const BriefingLine> shown() const;
  MoreLabel more() const;
  void next_page();  // after the last one comes the first
};

}  // namespace zq::ui::campaign
