// Sprite drawing: plain, see-through, lit, as a shadow, grey or half erased.
#pragma once

#include "present/surface.h"

namespace zq::present {

// All of these clip and keep to the band. Without a surface they draw on the thread's display, without a sprite
// nothing; what needs a colour table that the display lacks draws nothing, either. The sprite's origin lies at (x, y).
void draw_sprite(const Surface* surface, const Sprite* sprite, i32 x, i32 y);
void draw_sprite_blended(const Surface* surface, const Sprite* sprite, i32 x, i32 y);
// `table` has 256 rows, one for each colour of the sprite, and tells what becomes of the colour below it.
void draw_sprite_blended_through(const Surface* surface, const Sprite* sprite, i32 x, i32 y, const u8* table);
void draw_sprite_lit(const Surface* surface, const Sprite* sprite, i32 x, i32 y, i32 level);  // 0 to 31
void draw_sprite_shadow(const Surface* surface, const Sprite* sprite, i32 x, i32 y);  // its colours are 79 to 110
void draw_sprite_opaque(const Surface* surface, const Sprite* sprite, i32 x, i32 y);
// These two leave run-length coded sprites out.
void draw_sprite_gray(const Surface* surface, const Sprite* sprite, i32 x, i32 y);
void erase_sprite_dithered(const Surface* surface, const Sprite* sprite, i32 x, i32 y, i32 phase);

// The area must lie inside the surface.
void capture_under_sprite(const Surface& surface, const Sprite& sprite, i32 x, i32 y);
void clear_unkeyed_pixels(const Sprite& sprite);  // to 0
// Makes the target transparent where the stamp is not.
void stamp_sprite_mask(const Sprite& stamp, const Sprite& target, i32 x, i32 y);

struct DisplayContext;
// Halves a sprite through the alpha table. `source` is at least twice as large.
void blend_downsample_sprite(const DisplayContext* context, const Sprite& source, const Sprite& target);

}  // namespace zq::present
