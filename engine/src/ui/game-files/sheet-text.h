// Sheet text: how wide texts are, and how they fit into the room that a sheet has for them.
#pragma once

#include <algorithm>
#include <span>

#include "ui/game-files/sheet-layout.h"

namespace zq::ui::game_files {

// Measures in pixels, for one size of window.
struct SheetText {
  const TextMeasure& measure;
  f32 scale = 1;              // above 0
  bool breaks_paths = false;  // words wider than a line are broken behind a separator, where they have one

  i32 pixels(f32 points) const;
  i32 font_size(f32 points) const { return std::max(pixels(points), 1); }
  i32 width(std::string_view text, i32 size, bool bold) const;
  i32 line_height(i32 size, bool bold) const;

  // The text, or as much of its beginning as fits with "…" behind it.
  std::string fit(std::string_view text, i32 size, bool bold, i32 width) const;
  // With a limit, the last line says with "…" that something is missing. 0: no limit.
  std::vector<std::string> wrap(std::string_view text, i32 size, bool bold, i32 width, i32 max_lines) const;
};

struct TextStyle {
  f32 size = 0;  // points
  bool bold = false;
  Colour colour{};
};

enum class Anchor : u8 { left, right };

// One line, its middle at `y` and its left or right end at `x`. Answers how wide it is; 0 when nothing fits.
i32 add_line(const SheetText& text, std::vector<Item>& items, Point at, i32 width, std::string_view line,
             const TextStyle& style, Anchor anchor = Anchor::left, ItemRole role = ItemRole::text);
// Below `at`, over the whole width. Answers its height.
i32 add_text(const SheetText& text, std::vector<Item>& items, Point at, i32 width, std::string_view words,
             const TextStyle& style, i32 max_lines = 0, ItemRole role = ItemRole::text);
void add_box(std::vector<Item>& items, ItemRole role, const Rect& rect, Colour colour);
void add_icon(std::vector<Item>& items, const Rect& rect, Glyph glyph, Colour colour, bool framed = false);

void move_down(std::span<Item> items, i32 by);

}  // namespace zq::ui::game_files
