// Accelerated match: the graphics card scales column and bars, and magnifies a battlefield that is zoomed in.
#pragma once

#include "app/drawing/output/pixels/prescale-target.h"

namespace zq::ui::display_layout {
struct MatchLayout;
}

namespace zq::app {

class Runtime;
struct SdlObjects;

// All of these throw AccelerationError.
void ensure_accelerated_match_textures(Runtime&);
void present_accelerated_match_layers(Runtime&, bool dialogs);
void draw_accelerated_hud_strips(Runtime&);  // from the interface's texture, which is filled before

// How the interface and the magnified scene of the last drawing are scaled.
f64 hud_display_scale(const ui::display_layout::MatchLayout&, const SdlObjects&);
CardScale hud_card_scale(Runtime&);
CardScale world_card_scale(Runtime&);

}  // namespace zq::app
