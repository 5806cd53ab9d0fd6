// Match layers: the steps that all tiers share when they bring a match to the window.
#pragma once

#include <vector>

#include "app/drawing/output/pixels/prescale-target.h"

struct SDL_Renderer;
namespace zq::ui::display_layout {
struct MatchLayout;
}

namespace zq::app {

class Runtime;
struct MatchPictures;

// Keeps the layer at the picture's size, and fills it by way of the display's gamma.
void upload_rgb24_frame(Runtime&, TiledTexture& layer, const present::world_renderer::Surface& picture);
void clear_match_frame(SDL_Renderer*);
SDL_FRect battlefield_place(const MatchPictures&, const ui::display_layout::MatchLayout&);  // on the canvas

// Draws column and bars where a pack of pictures has them. Answers what is to be drawn of the interface's texture.
std::vector<SharpPart> begin_hud_strips(Runtime&);
void draw_hud_strips(Runtime&);  // all of them, unsmoothed

// Nothing while the match has not been drawn: the last frame stays.
void present_match_layers(Runtime&);
// Whatever drew the battlefield: panels, dialogs and pointer come over it, and the frame shows.
void finish_match_layers(Runtime&, bool dialogs, u64 upload_began_ns);

}  // namespace zq::app
