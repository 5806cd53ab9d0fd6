// Screen writer: puts the blocks of the game-files screen together.
#pragma once

#include "ui/game-files/contents.h"
#include "ui/game-files/sheet-parts.h"

namespace zq::ui::game_files {

// Sizes in points.
struct Metrics {
  HeaderSizes header;
  f32 language_text, language_glyph;
  f32 column_width, side_margin, column_top, column_bottom;  // width 0: as wide as there is room
  f32 title, subtitle, intro, title_gap, block_gap;
  f32 banner_text, banner_pad_x, banner_pad_y, banner_icon;
  f32 card_pad, card_gap, card_icon, card_title, card_text, card_height, card_width;
  f32 option_height, option_icon, option_title, option_text, option_gap;
  f32 footer_text, footer_pad;
  ButtonSizes button;  // the least width is that of a primary one
  f32 button_gap;
  f32 part_pad, part_icon, part_name, part_detail, part_hint, part_size, part_size_width, part_height, inline_gap;
  f32 toggle_width, toggle_text;
  ButtonSizes row_button;
  f32 summary, note, bar, status_pad, status;
  f32 sheet_width, sheet_pad, sheet_title, sheet_text, sheet_gap;
  f32 big_icon, problem_title, problem_text;
};

// Laid out from its own top, and moved to its place when all heights are known.
struct Block {
  std::vector<Item> items;
  i32 height = 0;
};

struct Column {
  Block head, body, foot;
  Block footer;  // at the bottom of the window
};

// Everything stands between `left` and `left + width`. Functions that add to a block begin at its height and add
// theirs.
struct ScreenWriter {
  const Model& model;
  const Metrics& sizes;
  SheetText text;
  bool compact = false;
  i32 left = 0, width = 0;

  i32 pixels(f32 points) const { return text.pixels(points); }
  i32 right() const { return left + width; }
  ScreenWriter inside(i32 from_left, i32 new_width) const;  // writes in a part of the room

  i32 width_of(const Action& action, const ButtonSizes& sizes) const;
  i32 width_of(std::string_view words, const TextStyle& style) const;
  void add_button(Block& block, const Rect& rect, const Action& action, f32 text_size) const;

  void add_words(Block& block, std::string_view words, const TextStyle& style, i32 max_lines = 0,
                 ItemRole role = ItemRole::text) const;
  void add_title(Block& block, std::string_view title, std::string_view subtitle) const;
  void add_buttons(Block& block, std::span<const Action> left_ones, std::span<const Action> right_ones) const;
  void add_banner(Block& block, const BannerContent& content) const;
  void add_step_banner(Block& block) const;  // with the gap below it, if the step has one
  void add_rows_panel(Block& block) const;   // the game's parts

  // A card around what `fill` writes into the block.
  template <class Fill>
  void add_card(Block& block, f32 pad, const Fill& fill) const {
    const std::size_t panel = block.items.size();
    const i32 top = block.height, inset = pixels(pad);
    add_box(block.items, ItemRole::panel, {left, top, width, 0}, colour::line);
    block.height += inset;
    fill(inside(inset, width - 2 * inset));
    block.height += inset;
    block.items[panel].rect.height = block.height - top;
  }
};

}  // namespace zq::ui::game_files
