// Letters: the game's own characters as strokes, and the fonts and captions drawn with them.
#pragma once

#include <filesystem>
#include <string_view>
#include <utility>
#include <vector>

#include "files/bytes.h"
#include "files/gaf-file.h"
#include "paint/canvas.h"

namespace fixture {

struct Game;

struct Letter {
  int code = 0;                                               // in the game's code page
  int width = 0;                                              // columns
  std::vector<std::vector<std::pair<float, float>>> strokes;  // column and row, row 2 the line that letters stand on
};
std::vector<Letter> read_letters(const std::filesystem::path& path);
const std::vector<Letter>& letters_of(const Game& game);  // read once

// One bit a pixel, a pixel for each place of the grid: 10 rows.
Bytes pixel_font(const std::vector<Letter>& letters, int blank_rows = 0);  // those lie below the letters

struct Pen {
  int capital = 12;     // height of a capital I in pixels
  float weight = 2;     // width of a stroke
  int spacing = 1;      // pixels after each letter
  Colour top, bottom;   // of the ink
  Colour edge;          // what lies under its soft rim
  bool narrow = false;  // letters are a pixel to the column where they have no strokes side by side
};
// A frame for each of the 256 characters; those without a letter are empty and take no room.
GafSequence outline_font(const std::vector<Letter>& letters, const Pen& pen);

// Draws a caption in code page bytes, its capitals from `top` down. Answers its width, also without a canvas.
int draw_caption(Canvas* canvas, const std::vector<Letter>& letters, const Pen& pen, std::string_view text, int left,
                 int top);

}  // namespace fixture
