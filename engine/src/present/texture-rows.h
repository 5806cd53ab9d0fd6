// Texture rows: pixels read along a line through a picture. Not called by the engine.
#pragma once

#include "present/surface.h"

namespace zq::present {

// Textures 128, 64, 32 and 16 pixels wide. Places and steps have 16 fraction bits. `u` must stay within the width and
// `v` within the rows: only so much is checked that nothing behind 65,536 bytes is read through `v`.
void sample_texture_row_w128(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv);
void sample_texture_row_w64(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv);
void sample_texture_row_w32(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv);
void sample_texture_row_w16(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv);

// `count` pixels, evenly spread from the first end on.
void sample_surface_line(u8* out, const Surface& surface, i32 x0, i32 y0, i32 x1, i32 y1, u32 count);

}  // namespace zq::present
