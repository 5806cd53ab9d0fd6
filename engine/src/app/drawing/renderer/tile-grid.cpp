/*
 * Cuts a picture into a grid of textures no longer than a limit. plan_tiles settles the tile side
 * and the counts, and tile_at then works out one tile from them, each axis by itself. The visible
 * parts meet without gap or overlap, while neighbouring textures share two pixels at the seam.
 */
#include "app/drawing/renderer/tile-grid.h"

#include <algorithm>

namespace zq::app::render_policy {
namespace {

constexpr u32 longest_side = 2048, shared_pixels = 2, shortest_side = shared_pixels + 1;

struct Span {
  u32 extent = 0, extent_length = 0, visible = 0, visible_length = 0;
};

// Rounds (length - 2) / (side - 2) up, since each further tile adds only side - 2 new pixels: with
// a side of 2048, a length of 4094 takes 2 tiles and 4095 takes 3.
u32 tiles_along(u32 length, u32 side) {
  return length > side ? (length + side - 2 * shared_pixels - 1) / (side - shared_pixels) : 1;
}

// With a length of 4094 and a side of 2048, tile 0 shows pixels 0 to 2046 and tile 1 shows 2047 to
// 4093, while both textures hold 2046 and 2047.
Span span_of(u32 length, u32 side, u32 count, u32 index) {
  if (count == 1) return {0, length, 0, length};
  const u32 start = index ? index * (side - shared_pixels) + 1 : 0;
  const u32 end = index + 1 == count ? length : std::min(length, start + side - (index ? 2 : 1));
  const u32 first = index ? start - 1 : 0, last = std::min(length, end + 1);
  return {first, last - first, start, end - start};
}

}  // namespace

TileGrid plan_tiles(u32 width, u32 height, u32 texture_limit) {
  TileGrid grid{.width = width, .height = height};
  if (!width || !height) return grid;
  if (!texture_limit || (width <= texture_limit && height <= texture_limit)) {
    grid.columns = grid.rows = 1;
  } else if (texture_limit >= shortest_side) {
    grid.tile_side = std::min(texture_limit, longest_side);
    grid.columns = tiles_along(width, grid.tile_side);
    grid.rows = tiles_along(height, grid.tile_side);
  }
  return grid;
}

Tile tile_at(const TileGrid& grid, u32 column, u32 row) {
  if (column >= grid.columns || row >= grid.rows) return {};
  const Span x = span_of(grid.width, grid.tile_side, grid.columns, column);
  const Span y = span_of(grid.height, grid.tile_side, grid.rows, row);
  return {.extent = {x.extent, y.extent, x.extent_length, y.extent_length},
          .visible = {x.visible, y.visible, x.visible_length, y.visible_length},
          .visible_in_texture = {x.visible - x.extent, y.visible - y.extent, x.visible_length, y.visible_length}};
}

}  // namespace zq::app::render_policy
