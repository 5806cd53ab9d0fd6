// Polygons: filled in one colour, flat on a surface or with their depth in a sprite.
#pragma once

#include "present/surface.h"

namespace zq::present {

struct PolygonVertex {
  i32 x = 0, y = 0;
};
struct DepthVertex {
  i32 x = 0, y = 0, depth = 0;  // more is nearer
};
struct ShadedVertex {
  i32 x = 0, y = 0, depth = 0, shade = 0;  // a row of the display's shade table, 0 to 31
};

// Only polygons whose corners run clockwise on the screen show. Their last row and column belong to the neighbour.
// All answer whether the polygon could show at all.
bool fill_polygon(const Surface* surface, const PolygonVertex* vertices, i32 count, u8 colour);  // null: the display

// Pixels that are nearer than the sprite's second plane holds, or as near, are drawn, and their depth is noted there.
// Without that plane all are drawn. The last row and column of the sprite stay free.
bool fill_depth_polygon(const Sprite& sprite, const DepthVertex* vertices, i32 count, u8 colour);
bool fill_shaded_polygon(const Sprite& sprite, const ShadedVertex* vertices, i32 count, u8 colour);
// The two ends of every row. The corners must lie inside the sprite; what doesn't is left out.
bool outline_depth_polygon(const Sprite& sprite, const DepthVertex* vertices, i32 count, u8 colour);

}  // namespace zq::present
