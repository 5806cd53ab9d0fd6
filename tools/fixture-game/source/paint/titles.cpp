/*
 * Places text around a given middle by measuring it before drawing it, and builds on that a shaded
 * title and the large sign with the game's name.
 */
#include "paint/titles.h"

namespace fixture {

void centred_caption(const Game& game, Canvas& canvas, const Pen& pen, const std::string& text, int middle, int top) {
  const std::string bytes = game_text(text);
  const int left = middle - draw_caption(nullptr, letters_of(game), pen, bytes, 0, 0) / 2;
  draw_caption(&canvas, letters_of(game), pen, bytes, left, top);
}

void add_title(const Game& game, Canvas& canvas, int middle, int top, const std::string& text) {
  const Colour shade = rgb(0x08090C);
  // The dark copy goes first, one pixel right and two down, so that the coloured letters cover all
  // but its edge.
  centred_caption(game, canvas, {20, 3.4f, 3, shade, shade, shade}, text, middle + 1, top + 2);
  centred_caption(game, canvas, {20, 3.4f, 3, rgb(0xFFF3C8), rgb(0xE0902A), rgb(0x2B120C)}, text, middle, top);
}

Canvas name_sign(const Game& game) {
  Canvas out(640, 480);
  centred_caption(game, out, {64, 10, 9, rgb(0xFFFFFF), rgb(0xFFFFFF), rgb(0xFFFFFF)}, "ZAQMIRE", 320, 52);
  return out;
}

}  // namespace fixture
