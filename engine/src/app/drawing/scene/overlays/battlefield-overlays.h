// Battlefield overlays: what the player plans to do, over the picture of the map.
#pragma once

#include "present/world/viewport.h"

namespace zq::app {

class Runtime;

// Orders, sites of buildings, and the band around units that are about to be selected.
void draw_battlefield_overlays(Runtime&, const present::world_renderer::BattlefieldViewport& view);

}  // namespace zq::app
