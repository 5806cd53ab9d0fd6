/*
 * Turns the raw text of a briefing into lines with coloured spans and serves them by the page.
 * lay_out_briefing cuts the text at its end mark, splits it into paragraphs, breaks these to the
 * width and strips the colour marks, carrying an open colour from line to line. The lines then go
 * to BriefingPager::fill, which needs lines_per_page set beforehand because it limits the spans of
 * each page. briefing_display_row stands apart and only changes the capitals of certain headings.
 */
#include "ui/campaign/briefing-text.h"

#include <algorithm>
#include <utility>

#include "present/text/game-text.h"

namespace zq::ui::campaign {
namespace {

SpanColour colour_of(char letter) {
  return letter == 'G' ? SpanColour::green : letter == 'Y' ? SpanColour::yellow : SpanColour::other;
}

// The text up to its end mark, which is a byte 0 or 255.
std::string_view whole_text(std::string_view text) {
  return text.substr(0, text.find_first_of(std::string_view{"\0\xff", 2}));
}

// A line without its marks. A colour that is still open goes on in the next one.
BriefingLine read_marks(std::string_view paragraph, SpanColour& open) {
  BriefingLine line;
  // "Hold &Gthe line& now" becomes "Hold the line now" with a green span at 5 of length 8. The
  // length stays 0 until end_span fills it in, and a span that got no text is removed.
  const auto begin_span = [&] { line.spans.push_back({line.text.size(), 0, open}); };
  const auto end_span = [&] {
    line.spans.back().length = line.text.size() - line.spans.back().start;
    if (!line.spans.back().length) line.spans.pop_back();
  };
  if (open != SpanColour::body) begin_span();
  for (std::size_t i = 0; i < paragraph.size(); ++i) {
    if (paragraph[i] != '&') {
      line.text += paragraph[i];
    } else if (open != SpanColour::body) {
      end_span();
      open = SpanColour::body;
    } else if (++i < paragraph.size()) {
      open = colour_of(paragraph[i]);
      begin_span();
    }
  }
  if (open != SpanColour::body) end_span();
  return line;
}

// The place of the space or hyphen that gives way to a line end; none when all fits. The marks of colours are measured
// along, and a word that is wider than the region stays whole.
std::size_t line_break(std::string_view text, i32 width, const TextMeasure& measure) {
  for (std::size_t end = 1; end <= text.size(); ++end) {
    if (end < text.size() && text[end] != ' ' && text[end] != '-') continue;
    const std::size_t gap = text.find_last_of(" -", end - 1);
    // Reaching the width already counts as too wide. At 10 pixels a letter and a width of 90,
    // "Hold the line" passes at "Hold the" with 80, fails at 130 and breaks at gap 8.
    if (gap != text.npos && measure(text.substr(0, end)) >= width) return gap;
  }
  return text.npos;
}

}  // namespace

std::vector<BriefingLine> lay_out_briefing(std::string_view text, i32 width, const TextMeasure& measure) {
  std::vector<BriefingLine> lines;
  SpanColour open = SpanColour::body;
  text = whole_text(text);
  for (bool more = !text.empty(); more;) {
    std::string_view paragraph = text.substr(0, text.find('\n'));
    // A paragraph shorter than the rest means that a line end follows, so a text that ends in one
    // yields an empty last line.
    more = paragraph.size() < text.size();
    text.remove_prefix(paragraph.size() + more);
    if (paragraph.ends_with('\r')) paragraph.remove_suffix(1);
    for (std::size_t gap; (gap = line_break(paragraph, width, measure)) != text.npos;
         paragraph.remove_prefix(gap + 1)) {
      lines.push_back(read_marks(paragraph.substr(0, gap), open));
    }
    lines.push_back(read_marks(paragraph, open));
  }
  return lines;
}

const char* more_label_text(MoreLabel label) {
  return label == MoreLabel::more ? "MORE..." : label == MoreLabel::back_to_start ? "BACK TO START" : "";
}

std::string briefing_display_row(std::string_view row) {
  constexpr std::string_view before{" \t*"}, behind{" \t*\r\n"}, mission{"MISSION "};
  std::string shown{row};
  const std::size_t start = row.find_first_not_of(before), end = row.find_last_not_of(behind);
  if (start == row.npos || end == row.npos || end < start) return shown;
  std::string_view part = row.substr(start, end + 1 - start);
  const bool numbered = part.starts_with(mission) && part.size() > mission.size() && part[mission.size()] >= '0' &&
                        part[mission.size()] <= '9';
  // Only the word "MISSION" is replaced here; the number and whatever follows it stay as they are.
  if (numbered) part = part.substr(0, mission.size() - 1);
  if (!numbered && part != "PRIORITY CRITICAL" && part != "INFO FEED") return shown;
  return shown.replace(start, part.size(), present::sentence_case_caption(part));
}

void BriefingPager::fill(std::vector<BriefingLine> text) {
  constexpr std::size_t most_spans = 15;
  lines = std::move(text);
  std::size_t left = 0;
  for (std::size_t i = 0; i < lines.size(); ++i) {
    // The allowance starts anew on each page. If its first two lines have 10 and 8 spans, they
    // keep 10 and 5, and later lines keep none. With lines_per_page at 0 it stays 0 and all spans
    // go.
    if (lines_per_page && i % lines_per_page == 0) left = most_spans;
    auto& spans = lines[i].spans;
    spans.resize(std::min(spans.size(), left));
    left -= spans.size();
  }
}

std::span<const BriefingLine> BriefingPager::shown() const {
  // Clamping gives an empty span for a page past the end.
  const std::size_t first = std::min(page * lines_per_page, lines.size());
  return std::span{lines}.subspan(first, std::min(lines_per_page, lines.size() - first));
}

MoreLabel BriefingPager::more() const {
  // With 25 lines at 10 a page, pages 0 and 1 offer more and page 2 leads back to the start. A
  // page size of 0 would offer more forever, hence the second test.
  if ((page + 1) * lines_per_page < lines.size()) return lines_per_page ? MoreLabel::more : MoreLabel::none;
  return page ? MoreLabel::back_to_start : MoreLabel::none;
}

void BriefingPager::next_page() { page = more() == MoreLabel::more ? page + 1 : 0; }

}  // namespace zq::ui::campaign
