// Rectangles: filled, outlined, lighter, darker, grey or half cleared. All their edges belong to them.
#pragma once

#include "present/lines.h"

namespace zq::present {

// Doesn't clip.
void fill_rect(const Surface& surface, const Rect32& rect, u8 colour);
// Without a surface this and the next two draw on the thread's display. True when something was filled.
bool fill_clipped_rect(const Surface* surface, const Rect32& rect, u8 colour);
void draw_rect_outline(const Surface* surface, const Rect32& rect, u8 colour);
void light_rect_edges(const Surface* surface, const Rect32& rect, i32 level);  // the corners twice
void outline_rect(const Surface& surface, const Rect32& rect, u8 colour);      // ignores the clip rectangle
bool clip_rect(const Surface& surface, Rect32& rect);                          // false when nothing is left

void xor_rect(const PitchedBitmap& bitmap, const Rect32& rect, u8 value);  // doesn't clip
void xor_rect_outline(const PitchedBitmap& bitmap, i32 width, i32 height, const Rect32& rect, u8 value);
void remap_rows(u8* pixels, std::size_t pitch, i32 width, i32 height, const u8* table);

// Below 0 darker, down to -32; else lighter, up to 31. Modern text that was laid there changes with it. Clips `rect`
// itself; without one it's the whole display. False without a display or its table.
bool shade_rect_level(const Surface* surface, Rect32* rect, i32 level);
bool gray_rect(const Surface* surface, const Rect32& rect);
void clear_dithered_rect(const Surface* surface, const Rect32& rect, i32 phase);  // where x + y + phase is even

}  // namespace zq::present
