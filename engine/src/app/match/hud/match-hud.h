// Match HUD: the picture of the side column and the bars, drawn anew each frame.
#pragma once

namespace zq::app {

class Runtime;

void enter_match_hud(Runtime&);  // with the side's look and its orders page
void draw_match_hud(Runtime&);

// The gadget of the column under the pointer, which `hud_page` keeps.
void hover_match_hud(Runtime&, float x, float y);

}  // namespace zq::app
