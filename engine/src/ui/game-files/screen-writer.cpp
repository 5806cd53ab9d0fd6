/*
 * Turns words, actions and banner contents into paintable items, stacked downwards in a block.
 * Sizes given in points become pixels here, and the finished height of each piece moves the
 * block's height on, so the next call writes below it. Single buttons are the exception: they go
 * where the caller puts them and leave the height alone. The banner builds on all the others,
 * since its words must be measured before its box and buttons can be placed.
 */
#include "ui/game-files/screen-writer.h"

namespace zq::ui::game_files {
namespace {

ButtonFace face_of(const Action& action) {
  return {action.label, action.role, action.glyph, action.enabled, action.glyph_size};
}

// Guards against a banner that has no meaning in the current step. While managing, a waiting
// replacement counts even with `Banner::none`, because `banner_content` then supplies a text of
// its own.
bool banner_belongs(const Model& model) {
  switch (model.step) {
    case Step::first_run:
      return model.banner == Banner::copy_stopped || model.banner == Banner::cannot_play ||
             model.banner == Banner::nothing_added;
    case Step::copying:
    case Step::checking:
    case Step::ready_to_play:
      return model.banner == Banner::went_on || model.banner == Banner::started_again;
    case Step::manage:
      return model.replacement_waiting || (model.banner != Banner::none && model.banner != Banner::cannot_play &&
                                           model.banner != Banner::went_on && model.banner != Banner::started_again);
    default:
      return false;
  }
}

}  // namespace

// The copy shares model, sizes and text with this writer; only the room differs. A width below
// zero becomes 0, which a narrow window with fixed insets could otherwise cause.
ScreenWriter ScreenWriter::inside(i32 from_left, i32 new_width) const {
  ScreenWriter part = *this;
  part.left += from_left;
  part.width = std::max(new_width, 0);
  return part;
}

// Only primary buttons keep the least width; others shrink to their label.
i32 ScreenWriter::width_of(const Action& action, const ButtonSizes& button) const {
  ButtonSizes own = button;
  if (action.role != ItemRole::primary_button) own.least_width = 0;
  return button_width(text, face_of(action), own);
}

i32 ScreenWriter::width_of(std::string_view words, const TextStyle& style) const {
  return words.empty() ? 0 : text.width(words, text.font_size(style.size), style.bold);
}

// `button_item` leaves the control unset, so it is filled in here. The block's height stays as it
// is, because several buttons may share a line.
void ScreenWriter::add_button(Block& block, const Rect& rect, const Action& action, f32 text_size) const {
  block.items.push_back(button_item(text, rect, face_of(action), text_size));
  block.items.back().control = action.control;
}

void ScreenWriter::add_words(Block& block, std::string_view words, const TextStyle& style, i32 max_lines,
                             ItemRole role) const {
  block.height += add_text(text, block.items, {left, block.height}, width, words, style, max_lines, role);
}

void ScreenWriter::add_title(Block& block, std::string_view title, std::string_view subtitle) const {
  add_words(block, title, {sizes.title, true, colour::light}, 2, ItemRole::title);
  if (!subtitle.empty()) {
    block.height += pixels(sizes.title_gap / 2);
    add_words(block, subtitle, {sizes.subtitle, false, colour::muted}, 2);
  }
  block.height += pixels(sizes.block_gap);
}

// Widths are capped at the room, so no button is wider than its row. `place_buttons` returns the
// places of the left group first, then the right; the loops below must take them in that order.
void ScreenWriter::add_buttons(Block& block, std::span<const Action> left_ones,
                               std::span<const Action> right_ones) const {
  const auto widths = [&](std::span<const Action> actions) {
    std::vector<i32> list;
    for (const Action& action : actions) list.push_back(std::min(width_of(action, sizes.button), width));
    return list;
  };
  std::vector<Rect> places;
  const i32 height =
      place_buttons(widths(left_ones), widths(right_ones), {left, block.height, width, pixels(control_height)},
                    pixels(sizes.button_gap), places);
  auto place = places.begin();
  for (const Action& action : left_ones) add_button(block, *place++, action, sizes.button.text);
  for (const Action& action : right_ones) add_button(block, *place++, action, sizes.button.text);
  block.height += height;
}

void ScreenWriter::add_banner(Block& block, const BannerContent& content) const {
  const i32 pad_x = pixels(sizes.banner_pad_x), pad_y = pixels(sizes.banner_pad_y);
  const i32 icon = pixels(sizes.banner_icon), gap = pixels(sizes.button_gap), button_height = pixels(control_height);
  i32 buttons = 0;  // with a gap before each
  for (const Action& action : content.actions) buttons += gap + width_of(action, sizes.button);
  // Room for words if no button stood beside them. With width 400, gap 8, padding 12 and icon 20
  // it is 348: buttons taking 158 leave 190, at least the 160 of two fifths, and stay beside;
  // buttons taking 208 leave 140 and go below.
  const i32 whole = width - gap - 2 * pad_x - icon;
  const bool buttons_below = buttons > 0 && whole - buttons < width * 2 / 5;

  Block words;
  inside(pad_x + icon + gap, buttons_below ? whole : whole - buttons)
      .add_words(words, content.text, {sizes.banner_text, false, colour::light});
  const i32 top = block.height, inner = std::max(words.height, icon);
  // The box must come before its contents to be painted under them, yet its height is known only
  // at the end. It is remembered by index, as later additions may move the items in memory.
  const std::size_t box = block.items.size();
  add_box(block.items, ItemRole::banner, {left, top, width, 0}, content.colour);
  i32 height = inner + 2 * pad_y, words_top = top + pad_y, icon_top = words_top;
  if (!buttons_below) {
    if (buttons > 0) height = std::max(inner, button_height) + 2 * pad_y;
    words_top = top + (height - words.height) / 2;
    icon_top = top + (height - icon) / 2;
  }
  add_icon(block.items, {left + pad_x, icon_top, icon, icon}, content.glyph, content.colour);
  place_items(words.items, block.items, words_top, {});
  if (buttons_below) {
    block.height = top + gap + pad_y + inner;
    inside(pad_x, width - 2 * pad_x).add_buttons(block, content.actions, {});
    height = block.height - top + pad_y;
  } else {
    // Each button's gap is counted before it, so the last one ends exactly at the right padding.
    i32 x = right() - pad_x - buttons;
    for (const Action& action : content.actions) {
      const i32 own = width_of(action, sizes.button);
      add_button(block, {x + gap, top + (height - button_height) / 2, own, button_height}, action, sizes.button.text);
      x += gap + own;
    }
  }
  block.items[box].rect.height = height;
  block.height = top + height;
}

void ScreenWriter::add_step_banner(Block& block) const {
  if (!banner_belongs(model)) return;
  BannerContent content = banner_content(model);
  if (content.text.empty()) return;
  if (compact && model.step == Step::first_run && model.can_pick_folders) {
    // The step's own option offers that.
    std::erase_if(content.actions, [](const Action& action) { return action.request == Request::pick_folder; });
  }
  add_banner(block, content);
  block.height += pixels(sizes.block_gap);
}

}  // namespace zq::ui::game_files
