// HUD painting: texts and bars on the picture of column and bars, in its own pixels.
#pragma once

#include <string_view>

#include "ui/hud/side-layout.h"

namespace zq::app {

class Runtime;

// Colours are those of the interface's palette.
namespace hud_colour {
constexpr u8 good = 10, cost = 12, middling = 14, plain = 15, label = 255;
}

enum class TextEdge : u8 { left, centre, right };

// The same on the battlefield's picture.
void draw_battlefield_label(Runtime&, i32 x, i32 y, std::string_view text, u8 colour);
void draw_battlefield_text(Runtime&, i32 x, i32 y, std::string_view text, u8 game_colour);
void draw_hud_label(Runtime&, i32 x, i32 y, std::string_view text, u8 colour, TextEdge edge = TextEdge::left);
void fill_hud_rect(Runtime&, const ui::hud::HudRect& rect, u8 colour);

struct HudBar {
  f64 amount = 0, maximum = 0;
  f64 marker = 0;      // shown below the amount only
  u8 game_colour = 0;  // of the game's palette
};
void draw_hud_bar(Runtime&, const ui::hud::HudRect& rect, const HudBar& bar);

}  // namespace zq::app
