// Placed HUD: on a phone the battlefield fills the window, and only pieces of the game's panels lie over it.
#pragma once

#include <optional>

#include "ui/display-layout/match-layout.h"

struct SDL_Window;
namespace zq::present::world_renderer {
struct Surface;
}
namespace zq::ui::touch_hud {
struct BuildRing;
}

namespace zq::app {

class Runtime;
struct TouchState;

// The window's size and its insets are in points.
ui::display_layout::MatchLayout make_window_match_layout(Runtime&, i32 canvas_width, i32 canvas_height,
                                                         i32 window_width, i32 window_height,
                                                         const ui::display_layout::Insets& safe);
ui::display_layout::Insets window_safe_insets(const TouchState*, SDL_Window*);
// Of the battlefield, between the touch controls; none while there are none.
std::optional<ui::display_layout::Rect> area_between_controls(const Runtime&);
bool placed_hud_covers(const Runtime&, f32 x, f32 y);  // a piece of a panel lies there, or a touch control

// Where a panel of that size goes on a phone, when the controls are to stay free.
ui::display_layout::Rect place_between_controls(Runtime&, i32 width, i32 height);
bool ring_or_sheet_open(const Runtime&);

// These do nothing unless the layout is a placed one.
void refresh_placed_hud_regions(Runtime&);
void compose_placed_hud_regions(Runtime&, present::world_renderer::Surface& frame);
void present_placed_hud_regions(Runtime&);

// Of the buttons that the ring's wedges stand for; empty where a wedge has none.
using BuildRingPictures = std::array<ui::display_layout::PlacedRegion, 8>;
BuildRingPictures build_ring_pictures(Runtime&, const ui::touch_hud::BuildRing& ring);
u64 build_ring_picture_signature(Runtime&, const ui::touch_hud::BuildRing& ring);  // changes with their pixels

}  // namespace zq::app
