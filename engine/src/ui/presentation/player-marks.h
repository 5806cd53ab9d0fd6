// Player marks: the colours, emblems and names of sides by which players are told apart on screens of high resolution.
#pragma once

#include <string>
#include <vector>

#include "ui/frontend-renderer/placement-drawing.h"

namespace zq::ui::frontend_renderer {

Colour presentation_player_color(u32 player);
std::string presentation_side_name(std::size_t side);
// A mod may have more than the two sides that the panels know.
void use_side_names(std::vector<std::string> names);
std::string mod_side_name(std::size_t side, const std::string& usual);  // `usual` unless a mod names the side anew
// Chevrons for 0, a diamond for others.
void draw_faction_mark(Surface& surface, const SourceRect& rect, u32 side, const Colour& colour);
// The same in a dark box, with small squares that tell players apart whose colours are alike.
void draw_player_mark(Surface& surface, const SourceRect& rect, u32 number, u32 side);

}  // namespace zq::ui::frontend_renderer
