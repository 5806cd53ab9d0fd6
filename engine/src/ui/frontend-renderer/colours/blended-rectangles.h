// Blended rectangles: a part of a picture that is moved towards one colour, with the outline text on it.
#pragma once

#include "present/world/viewport.h"

namespace zq::ui::frontend_renderer {

// `alpha`: 0 leaves the picture as it is, 256 and more paints the colour.
void blend_rect(present::world_renderer::Surface& surface, i32 x, i32 y, i32 width, i32 height, const u8* colour,
                u32 alpha);

}  // namespace zq::ui::frontend_renderer
