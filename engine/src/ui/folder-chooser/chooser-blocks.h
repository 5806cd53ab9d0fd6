// Chooser blocks: the titles, banners, buttons and rows that the folder chooser is put together from.
#pragma once

#include <span>

#include "ui/folder-chooser/chooser-model.h"
#include "ui/game-files/sheet-text.h"

namespace zq::ui::folder_chooser {

using game_files::Colour;
using game_files::Glyph;
using game_files::Item;
using game_files::ItemRole;
using game_files::TextStyle;

namespace colour {
inline constexpr Colour frame{0x3A, 0x40, 0x37}, row{0x23, 0x27, 0x21};
inline constexpr Colour light{0xE8, 0xEA, 0xE4}, grey{0x9A, 0xA0, 0x94};
inline constexpr Colour green{0x9C, 0xCC, 0x3C}, amber{0xE8, 0xB4, 0x4C}, red{0xE0, 0x6C, 0x5C};
inline constexpr Colour on_primary{0x10, 0x12, 0x0D}, on_secondary{0xC9, 0xCD, 0xBF};
}  // namespace colour

// Sizes in points.
struct Metrics {
  f32 header_height, header_pad, mark_size, header_text_size, header_gap, version_text_size;
  f32 max_column_width, side_margin, top_gap, bottom_margin;
  f32 title_size, body_size, line_gap, section_gap;
  f32 banner_text_size, banner_pad_x, banner_pad_y, banner_icon_size;
  f32 heading_size, row_pad_x, row_pad_y, row_icon_size, row_title_size, row_detail_size, icon_gap;
  f32 button_text_size, button_pad_x, primary_min_width, button_gap;
};
inline constexpr f32 control_height = 44;

// Laid out from its own top, and moved to its place when all heights are known.
struct Block {
  std::vector<Item> items;
  std::vector<HitBox> hit_boxes;
  i32 height = 0;
};

struct Button {
  std::string_view label;
  Target target;
  bool primary = false;
  Glyph glyph = Glyph::none;
  bool enabled = true;
};

struct RowLine {
  std::string_view text;
  Colour colour;
  i32 max_lines = 0;
};
struct Row {
  Glyph glyph = Glyph::none;
  Colour glyph_colour{};
  std::string title;
  Colour title_colour = colour::light;
  bool title_bold = true;
  std::vector<RowLine> lines{};
  std::string_view tag{};  // at the right end
  Target target{};
  bool enabled = true;
};

// Everything stands between `left` and `left + width`. Each function adds to the block's height.
struct BlockWriter {
  const Metrics& metrics;
  game_files::SheetText text;
  const UiState& state;
  i32 left = 0, width = 0;

  i32 control_count = 0;          // made so far, which numbers their hit boxes
  std::vector<Target> targets{};  // of those that can be used

  i32 pixels(f32 points) const { return text.pixels(points); }

  void add_title(Block& block, std::string_view title, std::span<const std::string_view> subtitles);
  void add_banner(Block& block, std::string_view words, Glyph glyph, Colour accent);
  void add_buttons(Block& block, std::span<const Button> left_ones, std::span<const Button> right_ones);
  void add_rows(Block& block, std::span<const Row> rows);

 private:
  void add_control(Block& block, Item item, const Target& target, bool enabled);
  i32 glyph_room(const Button& button) const;
  i32 button_width(const Button& button) const;
  void add_button(Block& block, const Rect& rect, const Button& button);
  void add_row(Block& block, const Row& row, const Rect& inner);
};

}  // namespace zq::ui::folder_chooser
