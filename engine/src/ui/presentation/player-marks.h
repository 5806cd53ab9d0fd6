// Player marks: the colours, emblems and names of sides by which players are told apart on screens of high resolution.
#pragma once

#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::ui::frontend_renderer {

Colour presentation_player_color(u32 player);
const char* presentation_side_name(std::size_t side);
// Chevrons for 0, a diamond for others.
void draw_faction_mark(Surface& surface, const SourceRect& rect, u32 side, const Colour& colour);
// Of the player with this number or colour: one of the two in a dark box, with small squares that tell apart whose
// colours are alike.
void draw_player_mark(Surface& surface, const SourceRect& rect, u32 number);

}  // namespace zq::ui::frontend_renderer
