// HUD painting: texts, bars and pictures on column and bars, or over the battlefield.
#pragma once

#include <string_view>

#include "present/world/viewport.h"
#include "ui/frontend-renderer/text/scaled-text.h"
#include "ui/hud/side-layout.h"

namespace zq::ui::display_layout {
struct MatchLayout;
}

namespace zq::app {

class Runtime;

enum class PaintLayer : u8 {
  source,  // the picture of column and bars, in its own pixels
  canvas   // the battlefield's picture, in pixels of the window
};

// Where everything below paints, until it is changed.
void paint_on(Runtime&, PaintLayer layer);
present::world_renderer::Surface& paint_target(Runtime&);

struct CanvasPoint {
  i32 x = 0, y = 0;
};
CanvasPoint canvas_paint(const ui::display_layout::MatchLayout&, i32 x, i32 y);  // of the window, on the target
CanvasPoint hud_canvas(Runtime&, i32 x, i32 y);                                  // of the picture of column and bars
ui::hud::HudRect hud_canvas_rect(Runtime&, const ui::hud::HudRect& rect);        // the same; at least one pixel
i32 hud_text_scale(Runtime&);  // pixels of the target to a pixel of a letter
i32 battlefield_text_scale(
    const ui::display_layout::MatchLayout&);  // the same for the battlefield's picture, whichever the target is

// One of the interface's sixteen colours. Higher numbers, and those of `game_colour`, are of the game's palette.
struct HudColour {
  u8 index = 0;
  bool of_game = false;

  constexpr HudColour(u8 interface_colour) : index(interface_colour) {}
  constexpr HudColour(u8 colour, bool game) : index(colour), of_game(game) {}
};
constexpr HudColour game_colour(u8 index) { return {index, true}; }
Rgb hud_rgb(Runtime&, HudColour colour);

namespace hud_colour {
constexpr u8 dark = 0, good = 10, cost = 12, middling = 14, plain = 15, label = 255;
}

enum class TextEdge : u8 { left, centre, right };

// Points and sizes are those of the picture of column and bars, whichever the target is.
// A clip without a size hides nothing.
void draw_hud_label(Runtime&, i32 x, i32 y, std::string_view text, HudColour colour, TextEdge edge = TextEdge::left,
                    const ui::hud::HudRect& clip = {});
void fill_hud_rect(Runtime&, const ui::hud::HudRect& rect, HudColour colour);

struct HudBar {
  f64 amount = 0, maximum = 0;
  f64 marker = 0, marker_limit = 0;  // it is shown below its limit only
  u8 game_colour = 0;                // of the game's palette
};
void draw_sidedata_bar(Runtime&, const ui::hud::HudRect& rect, const HudBar& bar);

// On the target in its own pixels.
void fill_target_rect(Runtime&, const Rect32& rect, HudColour colour);
void draw_target_text(Runtime&, const ui::frontend_renderer::ScaledText& line, i32 x, i32 y);
// On the battlefield's picture, whichever the target is.
void draw_battlefield_label(Runtime&, i32 x, i32 y, std::string_view text, HudColour colour, i32 scale = 1);

const formats::fnt::Font* match_label_font(Runtime&);  // null: labels aren't painted

}  // namespace zq::app
