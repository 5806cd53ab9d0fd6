// Order overlays: where the player's units are told to go and what they do there, shown while Shift is held.
#pragma once

#include <string>
#include <vector>

#include "present/world/viewport.h"

namespace zq::app {

class Runtime;

// What was drawn.
struct OrderOverlayPass {
  u32 lines = 0;
  u32 markers = 0;  // pictures of pointers, on targets and on the way there
  std::vector<std::string> labels;
};
OrderOverlayPass draw_order_overlays(Runtime&, present::world_renderer::Surface& surface,
                                     const present::world_renderer::BattlefieldViewport& view);

}  // namespace zq::app
