/*
 * Breaks text into lines no wider than a given width, as told by the measure passed in. Words and
 * path pieces are gathered greedily: each joins the current line if it fits, otherwise it starts a
 * new one, and a piece too wide for a line is split between characters. Empty text gives no lines.
 */
#include "ui/engine-settings/notices/text-breaking.h"

#include <algorithm>

namespace zq::ui::engine_settings {
namespace {

// In UTF-8 the bytes after a character's first have 10 as their top bits.
bool continues_character(char c) { return (static_cast<u8>(c) & 0xC0) == 0x80; }

// Finishes the lines that the text fills, and answers what is left for the next one.
std::string break_characters(std::string_view text, i32 width, const TextWidth& measure,
                             std::vector<std::string>& lines) {
  std::string part;
  while (!text.empty()) {
    std::size_t length = 1;
    while (length < std::min<std::size_t>(text.size(), 4) && continues_character(text[length])) ++length;
    std::string longer = part + std::string{text.substr(0, length)};
    // A line takes at least one character, even one wider than the line, so no empty lines arise.
    if (!part.empty() && measure(longer) > width) {
      lines.push_back(std::move(part));
      longer = text.substr(0, length);
    }
    part = std::move(longer);
    text.remove_prefix(length);
  }
  return part;
}

struct Breaker {
  i32 width;
  const TextWidth& measure;
  std::vector<std::string> lines{};
  std::string line{};

  void add(std::string_view piece, std::string_view between) {
    std::string longer = line.empty() ? std::string{piece} : line + std::string{between} + std::string{piece};
    if (measure(longer) <= width) {
      line = std::move(longer);
      return;
    }
    if (!line.empty()) lines.push_back(std::move(line));
    // What is left stays open for the next piece. At one unit per byte and a width of 5, "ab
    // cdefgh" finishes "ab" and "cdefg" and goes on with "h".
    line = break_characters(piece, width, measure, lines);
  }
  std::vector<std::string> finish() {
    if (!line.empty()) lines.push_back(std::move(line));
    return std::move(lines);
  }
};

}  // namespace

std::vector<std::string> broken_words(std::string_view text, i32 width, const TextWidth& measure) {
  Breaker breaker{width, measure};
  while (!text.empty()) {
    const std::size_t end = std::min(text.find(' '), text.size());
    // An end of 0 means a leading or repeated space, which is dropped.
    if (end) breaker.add(text.substr(0, end), " ");
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return breaker.finish();
}

std::vector<std::string> broken_path(std::string_view path, i32 width, const TextWidth& measure) {
  Breaker breaker{width, measure};
  while (!path.empty()) {
    const std::size_t stroke = path.find_first_of("/\\");
    // The separator stays at the end of its piece, so the lines joined together give the path back
    // unchanged.
    const std::size_t length = stroke == path.npos ? path.size() : stroke + 1;
    breaker.add(path.substr(0, length), "");
    path.remove_prefix(length);
  }
  return breaker.finish();
}

}  // namespace zq::ui::engine_settings
