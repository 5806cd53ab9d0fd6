// Titles: large letters on pictures and in movies.
#pragma once

#include <string>

#include "game-files.h"
#include "paint/letters.h"

namespace fixture {

void centred_caption(const Game& game, Canvas& canvas, const Pen& pen, const std::string& text, int middle, int top);
void add_title(const Game& game, Canvas& canvas, int middle, int top, const std::string& text);
// In the typeface and size of the screens of high resolution. `top` is that of the capital letters.
void add_heading(Canvas& canvas, int left, int top, const std::string& text);
void centred_heading(Canvas& canvas, int middle, int top, const std::string& text, int size);

// The name of the game, alone on a clear canvas of 640 x 480.
Canvas name_sign(const Game& game);

}  // namespace fixture
