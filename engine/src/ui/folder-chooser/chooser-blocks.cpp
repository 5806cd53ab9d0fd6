#include "ui/folder-chooser/chooser-blocks.h"

#include <algorithm>

namespace zq::ui::folder_chooser {

using game_files::Anchor;

void BlockWriter::add_title(Block& block, std::string_view title, std::span<const std::string_view> subtitles) {
  const i32 gap = pixels(metrics.line_gap);
  const auto add = [&](std::string_view words, const TextStyle& style, i32 max_lines, ItemRole role) {
    const i32 height = add_text(text, block.items, {left, block.height}, width, words, style, max_lines, role);
    if (height > 0) block.height += height + gap;
  };
  add(title, {metrics.title_size, true, colour::light}, 2, ItemRole::title);
  for (const std::string_view subtitle : subtitles) {
    add(subtitle, {metrics.body_size, false, colour::grey}, 4, ItemRole::text);
  }
  block.height += pixels(metrics.section_gap) - gap;
}

void BlockWriter::add_banner(Block& block, std::string_view words, Glyph glyph, Colour accent) {
  const i32 pad = pixels(metrics.banner_pad_x), icon = pixels(metrics.banner_icon_size);
  const i32 before_text = pad + icon + pixels(metrics.icon_gap);
  std::vector<Item> lines;
  const i32 text_height = add_text(text, lines, {left + before_text, 0}, width - before_text - pad, words,
                                   {metrics.banner_text_size, false, colour::light}, 8);
  const i32 height = std::max(icon, text_height) + 2 * pixels(metrics.banner_pad_y);
  add_box(block.items, ItemRole::banner, {left, block.height, width, height}, accent);
  add_icon(block.items, {left + pad, block.height + (height - icon) / 2, icon, icon}, glyph, accent);
  move_down(lines, block.height + (height - text_height) / 2);
  std::move(lines.begin(), lines.end(), std::back_inserter(block.items));
  block.height += height + pixels(metrics.section_gap);
}

void BlockWriter::add_control(Block& block, Item item, const Target& target, bool enabled) {
  item.enabled = enabled;
  if (enabled) {
    item.pressed = state.pressed == control_count;
    item.focused = state.focus_shown && state.focus == static_cast<i32>(targets.size());
    targets.push_back(target);
  }
  ++control_count;
  block.hit_boxes.push_back({item.rect, target, enabled});
  block.items.push_back(std::move(item));
}

i32 BlockWriter::glyph_room(const Button& button) const {
  const i32 size = text.font_size(metrics.button_text_size);
  return button.glyph == Glyph::none ? 0 : size + (size + 1) / 2;
}

i32 BlockWriter::button_width(const Button& button) const {
  const i32 size = text.font_size(metrics.button_text_size);
  const i32 needed = glyph_room(button) + text.width(button.label, size, true) + 2 * pixels(metrics.button_pad_x);
  return std::min(std::max(needed, button.primary ? pixels(metrics.primary_min_width) : 0), width);
}

void BlockWriter::add_button(Block& block, const Rect& rect, const Button& button) {
  constexpr f32 label_inset = 4;
  Item item;
  item.role = button.primary ? ItemRole::primary_button : ItemRole::secondary_button;
  item.rect = rect;
  item.text_size = text.font_size(metrics.button_text_size);
  item.bold = true;
  item.colour = button.primary ? colour::on_primary : colour::on_secondary;
  item.glyph = button.glyph;
  const i32 room = rect.width - glyph_room(button) - 2 * pixels(label_inset);
  std::string label = text.fit(button.label, item.text_size, true, room);
  if (!label.empty()) item.lines.push_back(std::move(label));
  add_control(block, std::move(item), button.target, button.enabled);
}

void BlockWriter::add_buttons(Block& block, std::span<const Button> left_ones, std::span<const Button> right_ones) {
  const i32 height = pixels(control_height), gap = pixels(metrics.button_gap);
  i32 right_width = -gap, total = right_ones.empty() || left_ones.empty() ? -gap : gap;
  for (const Button& button : right_ones) right_width += button_width(button) + gap;
  for (const Button& button : left_ones) total += button_width(button) + gap;
  total += std::max(right_width, -gap) + gap;

  const i32 end = left + width;
  i32 x = left, y = block.height;
  const auto place = [&](const Button& button) {
    const i32 own = button_width(button);
    if (x > left && x + own > end) {
      x = left;
      y += height + gap;
    }
    add_button(block, {x, y, own, height}, button);
    x += own + gap;
  };
  for (const Button& button : left_ones) place(button);
  if (total <= width) x = std::max(x, end - right_width);  // all of them have room on one line
  for (const Button& button : right_ones) place(button);
  block.height = y + height;
}

void BlockWriter::add_row(Block& block, const Row& row, const Rect& inner) {
  const i32 icon = pixels(metrics.row_icon_size), gap = pixels(metrics.icon_gap);
  const i32 icon_left = inner.x + pixels(metrics.row_pad_x), text_left = icon_left + icon + gap;
  const i32 end = inner.x + inner.width - pixels(metrics.row_pad_x);
  const TextStyle detail{metrics.row_detail_size, false, colour::green};
  const i32 tag_room = (end - text_left) / 3;
  const i32 tag_width = std::min(text.width(row.tag, text.font_size(detail.size), false), tag_room);
  const i32 text_width = std::max(end - text_left - (row.tag.empty() ? 0 : tag_width + gap), 0);

  std::vector<Item> words;
  const TextStyle title{metrics.row_title_size, row.title_bold, row.title_colour};
  const i32 line = text.line_height(text.font_size(title.size), title.bold);
  i32 words_height = add_line(text, words, {text_left, line / 2}, text_width, row.title, title) > 0 ? line : 0;
  for (const RowLine& part : row.lines) {
    words_height += add_text(text, words, {text_left, words_height}, text_width, part.text,
                             {metrics.row_detail_size, false, part.colour}, part.max_lines);
  }
  const i32 height = std::max(pixels(control_height), words_height + 2 * pixels(metrics.row_pad_y));

  Item background;
  background.role = ItemRole::row;
  background.rect = {inner.x, inner.y, inner.width, height};
  background.colour = colour::row;
  add_control(block, std::move(background), row.target, row.enabled);
  add_icon(block.items, {icon_left, inner.y + (height - icon) / 2, icon, icon}, row.glyph, row.glyph_colour);
  move_down(words, inner.y + (height - words_height) / 2);
  std::move(words.begin(), words.end(), std::back_inserter(block.items));
  add_line(text, block.items, {end, inner.y + height / 2}, tag_room, row.tag, detail, Anchor::right);
  block.height = inner.y + height;
}

void BlockWriter::add_rows(Block& block, std::span<const Row> rows) {
  if (rows.empty()) return;
  const i32 border = std::max(pixels(1), 1), top = block.height;
  const std::size_t panel = block.items.size();
  add_box(block.items, ItemRole::panel, {left, top, width, 0}, colour::frame);
  block.height += border;
  const i32 inner_left = left + border, inner_width = width - 2 * border;
  for (const Row& row : rows) {
    if (&row != rows.data()) {
      add_box(block.items, ItemRole::divider, {inner_left, block.height, inner_width, border}, colour::frame);
      block.height += border;
    }
    add_row(block, row, {inner_left, block.height, inner_width, 0});
  }
  block.height += border;
  block.items[panel].rect.height = block.height - top;
}

}  // namespace zq::ui::folder_chooser
