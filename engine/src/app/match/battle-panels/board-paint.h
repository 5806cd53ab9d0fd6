// Board painting: panels that hang from the upper right corner of the battlefield.
#pragma once

#include <string_view>

#include "app/match/hud/hud-paint.h"
#include "formats/pictures/gaf.h"

namespace zq::app {

// Points are those of a screen 640 pixels wide, whose battlefield ends at (640, 32). Nothing is painted beyond that.
CanvasPoint board_canvas(Runtime&, i32 x, i32 y);

// From -32, black, to 31, the brightest.
void shade_board_rect(Runtime&, const Rect32& rect, i32 level);

// A part of a picture, stretched over `rect`.
void draw_board_picture(Runtime&, const formats::gaf::RenderedFrame& picture, Rect32 part, const Rect32& rect);

// The large letters of the menus. What is wider than `width` is cut; a highlight goes up to 30.
void draw_board_text(Runtime&, std::string_view text, i32 x, i32 y, i32 width, u8 highlight = 0);
i32 board_text_width(Runtime&, std::string_view text);

}  // namespace zq::app
