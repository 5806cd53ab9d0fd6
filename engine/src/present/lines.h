// Lines: in a colour, through a table of light or turned over, and the rings made of them.
#pragma once

#include "present/surface.h"

namespace zq::present {

// Both ends belong to a line. From either end it covers the same pixels.
void fill_line(const Surface& surface, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour);  // ignores the clip rectangle
// These keep to the clip rectangle, too; without a surface they draw on the thread's display. False without one.
bool draw_clipped_line(const Surface* surface, i32 x0, i32 y0, i32 x1, i32 y1, u8 colour);
bool draw_point(const Surface* surface, i32 x, i32 y, u8 colour);
bool light_clipped_line(const Surface* surface, i32 x0, i32 y0, i32 x1, i32 y1, i32 level);  // through the light table
void remap_line(const Surface& surface, i32 x0, i32 y0, i32 x1, i32 y1, i32 row, const u8* table);  // doesn't clip

struct PitchedBitmap {
  u16 pitch = 0;
  u8* pixels = nullptr;
};
void xor_line(const PitchedBitmap& bitmap, i32 width, i32 height, i32 x0, i32 y0, i32 x1, i32 y1, u8 value);

// Move the ends inside. False when nothing of the line is.
bool clip_line_to_extent(i32 width, i32 height, i32& x0, i32& y0, i32& x1, i32& y1);
bool clip_segment_to_extent(u16 width, u16 height, Rect32& segment);  // from (left, top) to (right, bottom)
// Goes over each end once, so a steep line may still reach out of the surface.
bool clip_line_to_rect(const Surface& surface, i32& x0, i32& y0, i32& x1, i32& y1);

void draw_range_ring(const Surface* surface, i32 cx, i32 cy, i32 radius, u8 colour);
// Every other of `segments` parts is drawn, by the parity of `phase`.
void draw_dashed_range_ring(const Surface* surface, i32 cx, i32 cy, i32 radius, u8 colour, i32 segments, i32 phase);

}  // namespace zq::present
