// Lets the drawers of bars and boxes paint on column and bars, or on the battlefield.
#pragma once

#include "present/world/overlay-raster.h"

namespace zq::app {

class Runtime;

// Points are those of the picture of column and bars; colours are of the game's palette.
present::world_renderer::OverlayRaster source_overlay_raster(Runtime&);

}  // namespace zq::app
