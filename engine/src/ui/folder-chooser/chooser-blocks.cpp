/*
 * Lays out the parts of the folder chooser from top to bottom as items to draw. Each method starts
 * at the block's current height and moves it down, so calls must come in the order in which the
 * parts are to appear. Controls also get a hit box and, while enabled, a place among the targets.
 * The numbers of controls and targets belong to the writer, not to a block, and have to agree with
 * those in the state.
 */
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
    add(subtitle, {metrics.body_size, false, colour::muted}, 4, ItemRole::text);
  }
  // The height already includes the gap behind the last line, which is taken back so that only the
  // section gap remains.
  block.height += pixels(metrics.section_gap) - gap;
}

void BlockWriter::add_banner(Block& block, std::string_view words, Glyph glyph, Colour accent) {
  const i32 pad = pixels(metrics.banner_pad_x), icon = pixels(metrics.banner_icon_size);
  const i32 before_text = pad + icon + pixels(metrics.icon_gap);
  std::vector<Item> lines;
  // Laid out from height 0 into a list of its own, as the box needs the text's height but has to
  // stand before the text in the items.
  const i32 text_height = add_text(text, lines, {left + before_text, 0}, width - before_text - pad, words,
                                   {metrics.banner_text_size, false, colour::light}, 8);
  // With an icon of 24, text of 40 and padding of 8 the banner is 56 high; the icon then starts 16
  // down and the text 8.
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
    // Pressed controls are numbered with the disabled ones, focused ones without. If the second of
    // three controls is disabled, the third is number 2 for pressing but 1 for focus.
    item.pressed = state.pressed == control_count;
    item.focused = state.focus_shown && state.focus == static_cast<i32>(targets.size());
    targets.push_back(target);
  }
  ++control_count;
  // Disabled controls keep a hit box too, marked as such. The rectangle must be read before the
  // item is moved away below.
  block.hit_boxes.push_back({item.rect, target, enabled});
  block.items.push_back(std::move(item));
}

void BlockWriter::add_buttons(Block& block, std::span<const Button> left_ones, std::span<const Button> right_ones) {
  const auto widths = [&](std::span<const Button> buttons) {
    std::vector<i32> list;
    for (const Button& button : buttons) {
      game_files::ButtonSizes sizes = metrics.button;
      // Only primary buttons keep the least width; others may be as narrow as their words need.
      if (button.face.role != ItemRole::primary_button) sizes.least_width = 0;
      list.push_back(std::min(button_width(text, button.face, sizes), width));
    }
    return list;
  };
  std::vector<Rect> places;
  const i32 height = game_files::place_buttons(widths(left_ones), widths(right_ones),
                                               {left, block.height, width, pixels(control_height)},
                                               pixels(metrics.button_gap), places);
  // The places are used up in the order in which the widths were given, left ones first, so both
  // loops must keep that order.
  auto place = places.begin();
  for (const auto& buttons : {left_ones, right_ones}) {
    for (const Button& button : buttons) {
      add_control(block, game_files::button_item(text, *place++, button.face, metrics.button.text), button.target,
                  button.face.enabled);
    }
  }
  block.height += height;
}

void BlockWriter::add_row(Block& block, const Row& row, const Rect& inner) {
  const i32 icon = pixels(metrics.row_icon_size), gap = pixels(metrics.icon_gap);
  const i32 icon_left = inner.x + pixels(metrics.row_pad_x), text_left = icon_left + icon + gap;
  const i32 end = inner.x + inner.width - pixels(metrics.row_pad_x);
  const TextStyle detail{metrics.row_detail_size, false, colour::green};
  const i32 tag_room = (end - text_left) / 3;
  const i32 tag_width = std::min(text.width(row.tag, text.font_size(detail.size), false), tag_room);
  // The tag gets at most a third of the room. Of 300 pixels, a tag of 60 and a gap of 8 leave 232
  // for the words; without a tag all 300 are theirs.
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
  // The caller passes a height of 0, since the real one is known only after the words are laid
  // out.
  background.rect = {inner.x, inner.y, inner.width, height};
  background.colour = colour::row;
  add_control(block, std::move(background), row.target, row.enabled);
  add_icon(block.items, {icon_left, inner.y + (height - icon) / 2, icon, icon}, row.glyph, row.glyph_colour);
  // The words were placed from 0 and are now shifted to the middle of the row.
  move_down(words, inner.y + (height - words_height) / 2);
  std::move(words.begin(), words.end(), std::back_inserter(block.items));
  add_line(text, block.items, {end, inner.y + height / 2}, tag_room, row.tag, detail, Anchor::right);
  // Set, not added to, because `inner.y` already is the block's height from before the row.
  block.height = inner.y + height;
}

void BlockWriter::add_rows(Block& block, std::span<const Row> rows) {
  if (rows.empty()) return;
  const i32 border = std::max(pixels(1), 1), top = block.height;
  // An index and not a reference, as the items may move in memory while rows are added.
  const std::size_t panel = block.items.size();
  add_box(block.items, ItemRole::panel, {left, top, width, 0}, colour::line);
  block.height += border;
  const i32 inner_left = left + border, inner_width = width - 2 * border;
  for (const Row& row : rows) {
    // Compares addresses to recognise the first row, so dividers stand only between rows.
    if (&row != rows.data()) {
      add_box(block.items, ItemRole::divider, {inner_left, block.height, inner_width, border}, colour::line);
      block.height += border;
    }
    add_row(block, row, {inner_left, block.height, inner_width, 0});
  }
  block.height += border;
  // Completes the panel's height of 0: two rows of 40 with a border of 1 make 83, the divider
  // included.
  block.items[panel].rect.height = block.height - top;
}

}  // namespace zq::ui::folder_chooser
