// Accelerated screen: a picture of the front end, enlarged to the window by the graphics card.
#pragma once

#include "app/drawing/output/pixels/tiled-texture.h"

namespace zq::app {

class Runtime;

// Over the whole frame. False when the picture is still to be drawn: the tier is off, or has just failed.
bool draw_accelerated_screen(Runtime&, const TiledTexture& picture);

}  // namespace zq::app
