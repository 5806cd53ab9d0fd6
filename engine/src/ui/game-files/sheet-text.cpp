/*
 * Turns strings into measured, positioned items for the sheets. `fit` and `wrap` rest on `width`,
 * which asks the callback in `measure` or, where that is not set, estimates from the font's size.
 * `add_line` and `add_text` take a style in points, let `text_item` turn it into pixels, and
 * append an item only when some text is left to show. Text with malformed bytes is replaced by a
 * readable copy before it is measured or cut, so positions in it fall between whole characters.
 */
#include "ui/game-files/sheet-text.h"

#include <algorithm>
#include <cmath>

#include "base/utf8.h"

namespace zq::ui::game_files {
namespace {

constexpr std::string_view ellipsis = "…";
constexpr f32 estimated_width = 0.55f, estimated_height = 1.25f;  // of the font's size

// Where each character ends. A byte that belongs to none stands for itself.
std::vector<std::size_t> character_ends(std::string_view text) {
  // The ends rise strictly and the last one equals the text's size, so the number of entries is
  // the number of characters and `substr(0, ends[i])` holds the first i + 1 of them.
  std::vector<std::size_t> ends;
  for (std::string_view rest = text; !rest.empty();) {
    if (!base::take_utf8(rest)) rest.remove_prefix(1);
    ends.push_back(text.size() - rest.size());
  }
  return ends;
}

// Names of files may hold bytes that are no characters, and fonts refuse a text with them. Each is shown as a sign.
std::string readable(std::string_view text) {
  std::string sound;
  while (!text.empty()) {
    // The length of the well-formed beginning. Each offending byte gets a sign of its own, and the
    // search goes on right behind it.
    const std::size_t length = base::find_invalid_utf8(text);
    sound += text.substr(0, length);
    text.remove_prefix(length);
    if (text.empty()) break;
    sound += "\uFFFD";
    text.remove_prefix(1);
  }
  return sound;
}

std::string_view without_trailing_spaces(std::string_view text) {
  while (text.ends_with(' ')) text.remove_suffix(1);
  return text;
}

// How much of a word goes on a line of its own.
std::size_t broken_length(const SheetText& text, std::string_view word, i32 size, bool bold, i32 width) {
  // `word` must not be empty, as `front()` is read. The first character is taken without being
  // measured, even if it is wider than the line, so a caller that cuts off the result gets further
  // each time.
  const auto ends = character_ends(word);
  std::size_t longest = ends.front(), separator = 0;
  for (std::size_t i = 1; i < ends.size() && text.width(word.substr(0, ends[i]), size, bold) <= width; ++i) {
    longest = ends[i];
    // With room for seven characters, "maps/desert" breaks after "maps/" if paths are broken, else
    // after "maps/de". A separator that is the word's first character doesn't count, since the
    // loop starts at the second.
    if (word[longest - 1] == '/' || word[longest - 1] == '\\') separator = longest;
  }
  return text.breaks_paths && separator ? separator : longest;
}

// The caller still has to set the rect and the lines.
Item text_item(const SheetText& text, ItemRole role, const TextStyle& style) {
  Item item;
  item.role = role;
  item.text_size = text.font_size(style.size);
  item.bold = style.bold;
  item.colour = style.colour;
  return item;
}

}  // namespace

i32 SheetText::pixels(f32 points) const { return static_cast<i32>(std::lround(points * scale)); }

i32 SheetText::width(std::string_view text, i32 size, bool bold) const {
  // The copy is well-formed, so this calls itself only once.
  if (!base::well_formed_utf8(text)) return width(readable(text), size, bold);
  if (measure.width) return measure.width(text, size, bold);
  // Three characters at size 16 give 26.4, rounded up to 27.
  return static_cast<i32>(
      std::ceil(static_cast<f32>(character_ends(text).size()) * static_cast<f32>(size) * estimated_width));
}

i32 SheetText::line_height(i32 size, bool bold) const {
  if (measure.line_height) return std::max(measure.line_height(size, bold), 1);
  return static_cast<i32>(std::ceil(static_cast<f32>(size) * estimated_height));
}

// Searches by halves for the longest beginning that fits together with the ellipsis. The answer is
// empty when not even the ellipsis fits.
std::string SheetText::fit(std::string_view text, i32 size, bool bold, i32 room) const {
  if (!base::well_formed_utf8(text)) return fit(readable(text), size, bold, room);
  if (width(text, size, bold) <= room) return std::string{text};
  if (width(ellipsis, size, bold) > room) return {};
  const auto ends = character_ends(text);
  std::string fitting{ellipsis};
  std::size_t low = 0, high = ends.size();
  while (low < high) {
    // `low` characters are known to fit and more than `high` are known not to. Rounding up keeps
    // `middle` above `low`: that makes the loop end, and `middle - 1` is never below zero.
    const std::size_t middle = (low + high + 1) / 2;
    std::string candidate{without_trailing_spaces(text.substr(0, ends[middle - 1]))};
    candidate += ellipsis;
    if (width(candidate, size, bold) <= room) {
      low = middle;
      fitting = std::move(candidate);
    } else {
      high = middle - 1;
    }
  }
  return fitting;
}

// Fills lines greedily, word by word. Runs of spaces shrink to one, and empty paragraphs leave no
// line.
std::vector<std::string> SheetText::wrap(std::string_view text, i32 size, bool bold, i32 room, i32 max_lines) const {
  if (!base::well_formed_utf8(text)) return wrap(readable(text), size, bold, room, max_lines);
  std::vector<std::string> lines;
  std::string line;
  const auto end_line = [&] {
    if (!line.empty()) lines.push_back(std::move(line));
    // A string that was moved from has no certain content, so it is emptied before the next word
    // joins it.
    line.clear();
  };
  for (;;) {
    const std::string_view paragraph = text.substr(0, text.find('\n'));
    for (std::string_view words = paragraph; !words.empty();) {
      std::string_view word = words.substr(0, words.find(' '));
      // The last word has no space behind it, hence the smaller of both lengths.
      words.remove_prefix(std::min(word.size() + 1, words.size()));
      if (word.empty()) continue;
      if (std::string joined = line.empty() ? std::string{word} : line + " " + std::string{word};
          width(joined, size, bold) <= room) {
        line = std::move(joined);
        continue;
      }
      end_line();
      // A word wider than a whole line is cut into lines of its own. What remains of it begins the
      // next line, which later words may still join.
      while (width(word, size, bold) > room) {
        const std::size_t length = broken_length(*this, word, size, bold, room);
        lines.emplace_back(word.substr(0, length));
        word.remove_prefix(length);
        if (word.empty()) break;
      }
      line = word;
    }
    end_line();
    // No line break was found, so this was the last paragraph.
    if (paragraph.size() == text.size()) break;
    text.remove_prefix(paragraph.size() + 1);
  }
  const auto limit = static_cast<std::size_t>(max_lines);
  if (max_lines > 0 && lines.size() > limit) {
    std::string rest = lines[limit - 1];
    // The last permitted line gets all the remaining text, so that `fit` can fill it up to the
    // edge. The ellipsis is added beforehand to be there even if all of that fits.
    for (std::size_t i = limit; i < lines.size(); ++i) rest += " " + lines[i];
    lines.resize(limit);
    lines.back() = fit(rest + std::string{ellipsis}, size, bold, room);
  }
  return lines;
}

i32 add_line(const SheetText& text, std::vector<Item>& items, Point at, i32 width, std::string_view line,
             const TextStyle& style, Anchor anchor, ItemRole role) {
  if (width < 1 || line.empty()) return 0;
  Item item = text_item(text, role, style);
  std::string fitted = text.fit(line, item.text_size, item.bold, width);
  if (fitted.empty()) return 0;
  const i32 used = std::min(text.width(fitted, item.text_size, item.bold), width);
  const i32 height = text.line_height(item.text_size, item.bold);
  // `at.y` is the middle of the line. Anchored right at x = 300, a text 80 wide starts at 220.
  item.rect = {anchor == Anchor::right ? at.x - used : at.x, at.y - height / 2, used, height};
  item.lines.push_back(std::move(fitted));
  items.push_back(std::move(item));
  return used;
}

i32 add_text(const SheetText& text, std::vector<Item>& items, Point at, i32 width, std::string_view words,
             const TextStyle& style, i32 max_lines, ItemRole role) {
  if (width <= 0 || words.empty()) return 0;
  Item item = text_item(text, role, style);
  item.lines = text.wrap(words, item.text_size, item.bold, width, max_lines);
  if (item.lines.empty()) return 0;
  const i32 height = text.line_height(item.text_size, item.bold) * static_cast<i32>(item.lines.size());
  // The rect spans the whole width given, however short the lines are.
  item.rect = {at.x, at.y, width, height};
  items.push_back(std::move(item));
  return height;
}

void add_box(std::vector<Item>& items, ItemRole role, const Rect& rect, Colour colour) {
  Item item;
  item.role = role;
  item.rect = rect;
  item.colour = colour;
  items.push_back(std::move(item));
}

void add_icon(std::vector<Item>& items, const Rect& rect, Glyph glyph, Colour colour, bool framed) {
  if (glyph == Glyph::none) return;
  add_box(items, ItemRole::icon, rect, colour);
  // `add_box` has just appended the icon, so it is the last item.
  items.back().glyph = glyph;
  items.back().on = framed;
}

void move_down(std::span<Item> items, i32 by) {
  for (Item& item : items) item.rect.y += by;
}

}  // namespace zq::ui::game_files
