// Chooser blocks: the titles, banners, buttons and rows that the folder chooser is put together from.
#pragma once

#include <span>

#include "ui/folder-chooser/chooser-model.h"
#include "ui/game-files/sheet-parts.h"

namespace zq::ui::folder_chooser {

using game_files::Colour;
namespace colour = game_files::colour;
using game_files::Glyph;
using game_files::Item;
using game_files::ItemRole;
using game_files::TextStyle;

// Sizes in points.
struct Metrics {
  game_files::HeaderSizes header;
  f32 max_column_width, side_margin, top_gap, bottom_margin;
  f32 title_size, body_size, line_gap, section_gap;
  f32 banner_text_size, banner_pad_x, banner_pad_y, banner_icon_size;
  f32 heading_size, row_pad_x, row_pad_y, row_icon_size, row_title_size, row_detail_size, icon_gap;
  game_files::ButtonSizes button;  // the least width is that of a primary one
  f32 button_gap;
};
using game_files::control_height;

// Laid out from its own top, and moved to its place when all heights are known.
struct Block {
  std::vector<Item> items;
  std::vector<HitBox> hit_boxes;
  i32 height = 0;
};

struct Button {
  game_files::ButtonFace face;
  Target target;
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
  void add_row(Block& block, const Row& row, const Rect& inner);
};

}  // namespace zq::ui::folder_chooser
