/*
 * Paints notices and prompts on the brush's surface. Both are laid out afresh on each call with
 * the brush's own fonts, then share one routine for the frame, heading and text, and add their
 * buttons on top. Positions come from the layout, so what it left out for lack of room isn't drawn
 * either.
 */
#include "ui/engine-settings/notices/draw-notices.h"

#include <algorithm>

namespace zq::ui::engine_settings {
namespace {

void draw_box(const TextBrush& brush, const PlacedNotice& placed, std::string_view title, Wording wording,
              const RgbaPicture& icon) {
  const i32 inner = notice_width - 2;
  fill(brush, {0, 0, notice_width, placed.height}, colour::panel);
  // The fills stay one pixel inside the box, which leaves its border to the edge drawn at the end.
  fill(brush, {1, 1, inner, 26}, colour::band);
  fill(brush, {1, 27, inner, 1}, colour::rule);
  if (picture_drawable(icon)) {
    draw_picture(brush.surface, brush.placement, geometry::header_mark, icon);
  } else {
    outline(brush, {15, 7, 13, 13}, colour::accent);
    mark(brush, marks::small_letters, 17, 10, colour::accent);
  }
  draw_boxed_text(brush, title, placed.title_rect, colour::text,
                  {.font = DialogFont::regular, .letter_spacing = 1, .wording = wording});
  for (const NoticeLine& line : placed.lines) {
    // The lines were translated before they were broken, so they must be drawn as they are; other
    // words could overrun the measured width.
    draw_boxed_text(brush, line.text, line.rect, line.note ? colour::lock : colour::text,
                    {.font = line.path ? DialogFont::regular : DialogFont::small, .wording = Wording::as_it_is});
  }
  fill(brush, {1, placed.rule, inner, 1}, colour::rule);
  // With a height of 150 the rule is at 116, and the band takes 32 rows from 117 to 148, leaving
  // the last row for the border.
  fill(brush, {1, placed.rule + 1, inner, placed.height - placed.rule - 2}, colour::band);
}

template <class Box>
ButtonState state_of(const Box& box, i32 button) {
  // A pressed button looks pressed only while the pointer is on it, which matches the release:
  // letting go elsewhere chooses nothing.
  const bool hovered = box.hovered == button;
  return {hovered, hovered && box.pressed == button, box.focused == button};
}

}  // namespace

void draw_notice(const TextBrush& brush, const Notice& notice, const RgbaPicture& icon) {
  const PlacedNotice placed = place_notice(notice, &brush.fonts);
  draw_box(brush, placed, notice.title, Wording::interface, icon);
  draw_button(brush, placed.button_rects[1], notice.action_label, ButtonKind::secondary, state_of(notice, 1));
  draw_button(brush, placed.button_rects[0], "OK", ButtonKind::primary, state_of(notice, 0));
  raise_edge(brush, {0, 0, notice_width, placed.height});
}

void draw_prompt(const TextBrush& brush, const Prompt& prompt, const RgbaPicture& icon) {
  const PlacedNotice placed = place_prompt(prompt, &brush.fonts);
  draw_box(brush, placed, prompt.title, Wording::caption, icon);
  // The rectangle is empty both without progress and when the bar didn't fit.
  if (const SourceRect& bar = placed.progress_rect; !bar.empty()) {
    fill(brush, bar, colour::well);
    outline(brush, bar, colour::edge);
    // Progress above 1000 counts as full. With a bar 376 wide, 500 fills 374 * 500 / 1000 = 187
    // pixels inside the outline.
    const i32 done = (bar.width - 2) * std::min(prompt.progress, whole_progress) / whole_progress;
    fill(brush, {bar.x + 1, bar.y + 1, done, bar.height - 2}, colour::accent);
  }
  // Goes by the placed rectangles, which can be fewer than the prompt's buttons.
  for (std::size_t i = 0; i < placed.button_rects.size(); ++i) {
    const PromptButton& button = prompt.buttons[i];
    draw_button(brush, placed.button_rects[i], button.label,
                button.primary ? ButtonKind::primary : ButtonKind::secondary, state_of(prompt, static_cast<i32>(i)),
                Wording::caption);
  }
  raise_edge(brush, {0, 0, notice_width, placed.height});
}

}  // namespace zq::ui::engine_settings
