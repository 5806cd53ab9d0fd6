// Build outlines: frames on the ground where buildings are about to be placed, and the way in which they face.
#pragma once

#include "present/world/viewport.h"

namespace zq::app {

class Runtime;

void draw_build_outlines(Runtime&, present::world_renderer::Surface& surface,
                         const present::world_renderer::BattlefieldViewport& view);

i32 build_site_outline_width(f32 zoom);  // pixels

}  // namespace zq::app
