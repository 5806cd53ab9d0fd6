/*
 * Copies pixels along a line through a texture or surface by stepping in 16.16 fixed point and
 * dropping the fraction, without blending.
 */
#include "present/texture-rows.h"

#include <cstdlib>

namespace zq::present {
namespace {

template <u32 Shift>
void sample(u8* __restrict out, const u8* __restrict texture, u32 count, u32 u, u32 v, u32 du, u32 dv) {
  // The mask drops the fraction of `v`, which would otherwise spill into the column. With Shift 7,
  // u = 5.0 and v = 2.0 give 0x50000 + 0x1000000, whose upper half is 261 = 2 * 128 + 5.
  constexpr u32 whole_rows = 0xFFFFFFFFu << (16 + Shift);
  for (u32 i = 0; i < count; ++i, u += du, v += dv) out[i] = texture[(u + ((v << Shift) & whole_rows)) >> 16];
}

}  // namespace

void sample_texture_row_w128(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv) {
  sample<7>(out, texture, count, u, v, du, dv);
}
void sample_texture_row_w64(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv) {
  sample<6>(out, texture, count, u, v, du, dv);
}
void sample_texture_row_w32(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv) {
  sample<5>(out, texture, count, u, v, du, dv);
}
void sample_texture_row_w16(u8* out, const u8* texture, u32 count, u32 u, u32 v, u32 du, u32 dv) {
  sample<4>(out, texture, count, u, v, du, dv);
}

void sample_surface_line(u8* out, const Surface& surface, i32 x0, i32 y0, i32 x1, i32 y1, u32 count) {
  if (!count) return;
  // The span includes both ends, hence the + 1: from 0 to 9 with 5 pixels the step is 2.0 and
  // reads 0, 2, 4, 6, 8. Rounding down keeps the last one from passing the end.
  const auto step = [count](i32 from, i32 to) { return ((u64(std::abs(to - from)) + 1) << 16) / count; };
  const auto at = [](i32 from, i32 to, u64 way) {
    const i32 moved = static_cast<i32>(way >> 16);
    return to < from ? from - moved : from + moved;
  };
  const u64 across = step(x0, x1), down = step(y0, y1);
  for (u32 i = 0; i < count; ++i)
    out[i] = surface.pixels[std::ptrdiff_t{at(y0, y1, i * down)} * surface.pitch + at(x0, x1, i * across)];
}

}  // namespace zq::present
