// Overlay canvas: points of the map on a picture of it, and the colours of what is drawn over the map.
#pragma once

#include "app/drawing/scene/world-draw-list.h"

namespace zq::app {

class Runtime;
struct SpritePlacement;

// Height lifts a point by half of it.
present::world_renderer::ScreenPoint project_match_point(const present::world_renderer::BattlefieldViewport& view,
                                                         const FixedVec3& point);
// On the battlefield as the player sees it: by the metal view's camera while that is live.
present::world_renderer::ScreenPoint project_match_point(const Runtime&,
                                                         const present::world_renderer::BattlefieldViewport& view,
                                                         const FixedVec3& point);

RgbColour palette_rgb(Runtime&, u8 index);
// One of the 16 colours of interfaces, which every game's palette has somewhere.
u8 ui_colour_index(Runtime&, u8 colour);
RgbColour ui_colour_rgb(Runtime&, u8 colour);

void draw_match_line(present::world_renderer::Surface& surface, const LineDraw& line);
void draw_match_frame(present::world_renderer::Surface& surface, const Rect32& frame, const RgbColour& colour);
void fill_match_rect(present::world_renderer::Surface& surface, const SquareDraw& rect);
void draw_match_sprite(present::world_renderer::Surface& surface, const SpritePlacement& sprite,
                       const present::world_renderer::PaletteBytes& palette);

}  // namespace zq::app
