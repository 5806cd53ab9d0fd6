// Tile grid: how a picture is cut into textures that the renderer can hold.
#pragma once

#include "base/numbers.h"

namespace zq::app::render_policy {

struct TileGrid {
  u32 width = 0, height = 0;  // of the whole picture
  u32 tile_side = 0;          // 0 when one tile holds everything
  u32 columns = 0, rows = 0;  // 0 when the picture can't be cut under the limit

  bool operator==(const TileGrid&) const = default;
};

struct TileArea {
  u32 x = 0, y = 0, width = 0, height = 0;

  bool operator==(const TileArea&) const = default;
};

// Neighbours overlap by two pixels, so that a smoothed seam sees what lies beyond it.
struct Tile {
  TileArea extent;              // what the texture holds of the picture
  TileArea visible;             // what it is drawn for
  TileArea visible_in_texture;  // the same place, seen from the texture
};

// `texture_limit` is the longest side of a texture, 0 for any.
TileGrid plan_tiles(u32 width, u32 height, u32 texture_limit);
Tile tile_at(const TileGrid& grid, u32 column, u32 row);

// Calls visit(index, tile), row by row.
template <class Visit>
void for_each_tile(const TileGrid& grid, Visit&& visit) {
  std::size_t index = 0;
  for (u32 row = 0; row < grid.rows; ++row)
    for (u32 column = 0; column < grid.columns; ++column) visit(index++, tile_at(grid, column, row));
}

}  // namespace zq::app::render_policy
