// Depth sprites: pictures whose second plane tells how near each pixel is.
#pragma once

#include "present/surface.h"

namespace zq::present {

// Draws the nearer pixels of `source`, `bias` nearer than they say. It must not reach out of `target` on the right or
// below; what begins left of it or above isn't drawn.
void composite_depth_sprite(const Sprite& source, const Sprite& target, i32 x, i32 y, i32 bias);
void tint_sprite_below_depth(const Sprite& sprite, u8 level);   // as under water, through the display's blue table
void clear_sprite_below_depth(const Sprite& sprite, u8 level);  // the level itself goes, too

}  // namespace zq::present
