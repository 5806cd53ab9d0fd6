/*
 * Draws the settings button and its bare mark from nothing but the arguments, so look and size
 * have to be passed on each call. The button is painted from back to front: fill, bevel, then the
 * picture, with a frame over it while hovered. When the icon can't be drawn, both functions fall
 * back to outlined letters.
 */
#include "ui/engine-settings/drawing/zq-button.h"

namespace zq::ui::engine_settings {
namespace {

void draw_letters(const TextBrush& brush, i32 size, const Colour& ink) {
  constexpr i32 least_for_large = 29;
  const bool large = size >= least_for_large;
  const Mark& letters = large ? marks::large_letters : marks::small_letters;
  // Rounds down: a size of 32 gives a 20 pixel square with margins of 6, a size of 28 gives 17 and
  // 5.
  const i32 square = 20 * size / 32, margin = (size - square) / 2;
  outline(brush, {margin, margin, square, square}, ink);
  mark(brush, letters, margin + (square - letters.width) / 2, margin + (square - (large ? 8 : 6)) / 2, ink);
}

}  // namespace

void draw_zq_button(const TextBrush& brush, i32 size, ButtonLook look, const RgbaPicture& icon) {
  const bool pressed = look == ButtonLook::pressed, hovered = look == ButtonLook::hovered;
  const SourceRect square{0, 0, size, size};
  fill(brush, square, hovered ? colour::hover : pressed ? colour::band : colour::panel);
  // The two edge colours trade places while pressed, so the square looks sunken.
  draw_bevel(brush.surface, brush.placement, square, pressed ? colour::edge_dark : colour::edge_light,
             pressed ? colour::edge_light : colour::edge_dark);
  // Returns before the hover frame, so here hovering shows in the background and the lighter ink.
  if (!picture_drawable(icon))
    return draw_letters(brush, size, look == ButtonLook::rest ? colour::accent : colour::accent_light);
  constexpr i32 rim = 3;
  // Pressing shifts the picture by one pixel but keeps its size: at 32 it is 26 wide and starts at
  // 4 instead of 3.
  const i32 start = pressed ? rim + 1 : rim;
  draw_picture(brush.surface, brush.placement, {start, start, size - 2 * rim, size - 2 * rim}, icon);
  if (hovered) outline(brush, {1, 1, size - 2, size - 2}, colour::accent);
}

// Not called by the engine.
void draw_zq_mark(const TextBrush& brush, i32 size, const RgbaPicture& icon) {
  if (size <= 0) return;
  if (picture_drawable(icon)) {
    draw_picture(brush.surface, brush.placement, {0, 0, size, size}, icon);
  } else {
    draw_letters(brush, size, colour::accent);
  }
}

}  // namespace zq::ui::engine_settings
