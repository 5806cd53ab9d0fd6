// Lens sprites: pictures that bend what lies behind them. Not called by the engine.
#pragma once

#include "present/surface.h"

namespace zq::present {

// `pixels` of a lens holds a signed offset of 16 bits for each pixel: how far away the one lies that shows here.
inline constexpr i16 lens_hole = 32'000;  // nothing shows here

// A magnifying disc of a quarter of `diameter`. Empty when a size is out of range.
SpriteBuffer build_lens_frame(i32 diameter, i32 height, i32 strength);

// Takes what lies under the lens, which must be inside the surface, and draws it bent. Without a surface it bends once
// more what it took before and draws on the thread's display. One thread at a time for each lens.
void draw_displacement_sprite(const Surface* surface, Sprite& sprite, i32 x, i32 y);

u16 lens_offset(const Sprite& sprite, std::size_t index);  // as it is stored

}  // namespace zq::present
