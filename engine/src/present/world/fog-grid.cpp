/*
 * Turns the sight cells of one player into a grid of tiles and paints fog from it. build_fog_grid
 * sets a bit for each fogged corner of a tile, then copies bits outwards along the map's border.
 * draw_fog_grid clips the view and hands each row of tiles to the job pool as a band, where
 * TileRow greys or dithers what is unseen before it paints what is unmapped. The palette functions
 * at the end stand apart and make tables of greys.
 */
#include "present/world/fog-grid.h"

#include <algorithm>
#include <cstring>

#include "base/measures.h"
#include "platform/processes/job-pool.h"
#include "present/colour-tables.h"
#include "present/world/viewport.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::present::world_renderer {
namespace {

constexpr u32 whole_cell = 65'536;
constexpr std::size_t shape_count = 112, grey_shapes = 56, shapes_per_variant = 14;

enum Corner : u8 { upper_left = 1, upper_right = 2, lower_left = 4, lower_right = 8, all_corners = 15 };

struct FogAxis {
  i32 first, offset;
};
// Finds the cell whose middle lies at or before the origin, and how far before. With tiles of 32,
// origin 40 has a rest of 8 and gives cell 0 at -24, which is map pixel 16. Origin 60 has a rest
// of 28 and gives cell 1 at -12, which is map pixel 48.
FogAxis begin_axis(i32 origin) {
  const i32 cell = origin / tile_side, rest = origin - tile_side * cell;
  return rest < tile_side / 2 ? FogAxis{cell - 1, -tile_side / 2 - rest} : FogAxis{cell, tile_side / 2 - rest};
}

// Corners outside the map look like their neighbours inside, so that its border shows no seam.
struct EdgeCopies {
  FogGrid& grid;

  // Adds bits and never clears them. Tiles outside the grid are ignored, so callers may pass a
  // border that is not in view.
  void copy(i32 column, i32 row, Corner from, Corner to) {
    if (column < 0 || column >= grid.columns || row < 0 || row >= grid.rows) return;
    FogTile& tile = grid.tiles[static_cast<std::size_t>(row * grid.columns + column)];
    for (u8* mask : {&tile.unmapped, &tile.unseen})
      if (*mask & from) *mask |= to;
  }
  void across_rows(i32 row, bool upwards) {
    for (i32 column = 0; column < grid.columns; ++column) {
      copy(column, row, upwards ? lower_left : upper_left, upwards ? upper_left : lower_left);
      copy(column, row, upwards ? lower_right : upper_right, upwards ? upper_right : lower_right);
    }
  }
  void across_columns(i32 column, bool to_the_left) {
    for (i32 row = 0; row < grid.rows; ++row) {
      copy(column, row, to_the_left ? upper_right : upper_left, to_the_left ? upper_left : upper_right);
      copy(column, row, to_the_left ? lower_right : lower_left, to_the_left ? lower_left : lower_right);
    }
  }
};

bool has_shapes(const FogTileSet& tiles) { return tiles.shapes.size() == shape_count; }
// The phase grows by one when the view moves on by a tile, while the column of the same ground
// falls by one, so the sum and the variant stay. Masking with 3 gives 0 to 3 for negative sums
// too.
std::size_t first_shape(const FogGrid& grid, i32 column, i32 row) {
  return static_cast<std::size_t>((row + column + grid.phase) & 3) * shapes_per_variant;
}

struct Range {
  i32 first = 0, end = 0;
  bool empty() const { return first >= end; }
};

// Draws one row of tiles. Everything is counted from the view's corner, in surface pixels or in map pixels.
struct TileRow {
  Surface& surface;
  const FogView& view;
  const FogGrid& grid;
  const FogTileSet& tiles;
  const FogShading& shading;
  u64 scale;
  Range columns, rows;  // of the surface that may be drawn

  // Rounds up, and the end of one map pixel is the start of the next, so there are neither gaps
  // nor overlaps. At a scale of 1.5, pixels 0, 1 and 2 start at 0, 2 and 3. Map pixels left of or
  // above the view all start at 0 and so cover nothing.
  i32 start(i32 map_pixel) const {
    return static_cast<i32>((static_cast<u64>(std::max(map_pixel, 0)) * scale + whole_cell - 1) >> 16);
  }
  Range covered(i32 first, i32 end, const Range& clip) const {
    return {std::max(start(first), clip.first), std::min(start(end), clip.end)};
  }
  // Does no clipping: x and y must come from ranges cut to the surface.
  u8* pixel(i32 x, i32 y) const {
    return &surface
                .pixels[(static_cast<std::size_t>(view.y + y) * surface.width + static_cast<std::size_t>(view.x + x)) *
                        3];
  }

  static void put(u8* pixel, Rgb colour) { std::memcpy(pixel, &colour, 3); }
  void fill(const Range& across, const Range& down, Rgb colour) const {
    // A negative width would turn into a huge byte count below. An empty range of rows needs no
    // such test, as the loop then does not run.
    if (across.empty()) return;
    const std::size_t bytes = static_cast<std::size_t>(across.end - across.first) * 3;
    const bool plain = colour.red == colour.green && colour.green == colour.blue;
    for (i32 y = down.first; y < down.end; ++y) {
      u8* row = pixel(across.first, y);
      // With three equal components all bytes are the same, so the whole row can be set at once.
      if (plain)
        std::memset(row, colour.red, bytes);
      else
        for (std::size_t at = 0; at < bytes; at += 3) put(row + at, colour);
    }
  }
  void grey(const Range& across, const Range& down) const {
    for (i32 y = down.first; y < down.end; ++y) {
      u8* at = pixel(across.first, y);
      for (i32 x = across.first; x < across.end; ++x, at += 3) grey_pixel(at);
    }
  }

  // Calls draw(column, row, surface columns, surface rows) for each map pixel of the tile that shows. `shape`, when
  // given, picks among them.
  template <class Draw>
  void each_map_pixel(i32 map_x, i32 map_y, const FogTileArt* shape, Draw&& draw) const {
    // The surface columns are the same for all rows of the tile, so they are worked out once.
    std::array<Range, tile_side> across;
    const i32 first_column = std::max(-map_x, 0), first_row = std::max(-map_y, 0);
    for (i32 column = first_column; column < tile_side; ++column)
      across[static_cast<std::size_t>(column)] = covered(map_x + column, map_x + column + 1, columns);
    for (i32 row = first_row; row < tile_side; ++row) {
      const Range down = covered(map_y + row, map_y + row + 1, rows);
      if (down.empty()) continue;
      const u8* mask = shape ? &shape->mask[static_cast<std::size_t>(row * tile_side)] : nullptr;
      for (i32 column = first_column; column < tile_side; ++column) {
        const Range& right = across[static_cast<std::size_t>(column)];
        if ((!mask || mask[column]) && !right.empty()) draw(column, row, right, down);
      }
    }
  }

  // The same at the map's own size, where each of them is one pixel: draw(pixel, column, row).
  template <class Draw>
  void each_pixel(i32 map_x, i32 map_y, const FogTileArt* shape, Draw&& draw) const {
    // Holds only at a scale of 1, where a distance on the surface is also one on the map and can
    // index the shape directly.
    const Range across = covered(map_x, map_x + tile_side, columns), down = covered(map_y, map_y + tile_side, rows);
    for (i32 y = down.first; y < down.end; ++y) {
      const i32 row = y - map_y;
      const u8* mask = shape ? &shape->mask[static_cast<std::size_t>(row * tile_side)] : nullptr;
      u8* at = pixel(across.first, y);
      for (i32 x = across.first; x < across.end; ++x, at += 3)
        if (!mask || mask[x - map_x]) draw(at, x - map_x, row);
    }
  }
  void grey_pixel(u8* at) const { put(at, shading.grey[static_cast<std::size_t>((at[0] + at[1] + at[2]) / 3)]); }

  void shade(i32 map_x, i32 map_y, const FogTileArt* shape) const {
    if (shading.dithered && scale == whole_cell) {
      // The chequered pattern hangs on map coordinates, not on the surface, so it stays with the
      // ground as the view scrolls.
      const i32 phase = view.map_x + map_x + view.map_y + map_y;
      each_pixel(map_x, map_y, shape, [&](u8* at, i32 column, i32 row) {
        if (((phase + column + row) & 1) == 0) put(at, shading.dither_rgb);
      });
    } else if (shading.dithered) {
      // At other scales each map pixel becomes a block of one colour, so the pattern grows and
      // shrinks with the map.
      each_map_pixel(map_x, map_y, shape, [&](i32 column, i32 row, const Range& across, const Range& down) {
        if (((view.map_x + map_x + column + view.map_y + map_y + row) & 1) == 0) fill(across, down, shading.dither_rgb);
      });
    } else if (!shape) {
      // A whole tile needs no mask, so its surface pixels are greyed directly at any scale.
      grey(covered(map_x, map_x + tile_side, columns), covered(map_y, map_y + tile_side, rows));
    } else if (scale == whole_cell) {
      each_pixel(map_x, map_y, shape, [&](u8* at, i32, i32) { grey_pixel(at); });
    } else {
      each_map_pixel(map_x, map_y, shape,
                     [&](i32, i32, const Range& across, const Range& down) { grey(across, down); });
    }
  }

  void draw_black_shape(i32 map_x, i32 map_y, const FogTileArt& shape) const {
    const auto colour = [&](i32 column, i32 row) {
      return shading.palette_rgb[shape.colours[static_cast<std::size_t>(row * tile_side + column)]];
    };
    if (scale == whole_cell)
      each_pixel(map_x, map_y, &shape, [&](u8* at, i32 column, i32 row) { put(at, colour(column, row)); });
    else
      each_map_pixel(map_x, map_y, &shape, [&](i32 column, i32 row, const Range& across, const Range& down) {
        fill(across, down, colour(column, row));
      });
  }

  // Writes only the surface rows that belong to this row of tiles.
  void draw(i32 row) const {
    const i32 map_y = grid.offset_y + tile_side * row;
    const Range down = covered(map_y, map_y + tile_side, rows);
    if (down.empty()) return;
    for (i32 column = 0; column < grid.columns; ++column) {
      const FogTile& tile = grid.tiles[static_cast<std::size_t>(row * grid.columns + column)];
      if (!tile.unmapped && !tile.unseen) continue;
      const i32 map_x = grid.offset_x + tile_side * column;
      const Range across = covered(map_x, map_x + tile_side, columns);
      if (across.empty()) continue;
      // Nothing else of such a tile could show, so the shading is skipped.
      if (tile.unmapped == all_corners) {
        fill(across, down, shading.unmapped_rgb);
        continue;
      }
      const bool shaped = has_shapes(tiles);
      // Masks 1 to 14 sit at places 0 to 13 of a variant. With variant 2, which starts at 28, mask
      // 5 is black shape 28 + 4 = 32 and grey shape 56 + 28 + 4 = 88. Masks 0 and 15 must not get
      // here, for they have no shape.
      const std::size_t variant = first_shape(grid, column, row);
      if (tile.unseen == all_corners)
        shade(map_x, map_y, nullptr);
      else if (tile.unseen && shaped)
        shade(map_x, map_y, &tiles.shapes[grey_shapes + variant + tile.unseen - 1]);
      // Comes after the shading, so that black covers the grey where both touch a tile.
      if (tile.unmapped && shaped) {
        draw_black_shape(map_x, map_y, tiles.shapes[variant + tile.unmapped - 1]);
      }
    }
  }
};

}  // namespace

i32 fog_map_span(u32 scale, i32 pixels) {
  // Takes the map pixel under the last surface pixel and adds one. At a scale of 2.0, 5 pixels
  // give 4 / 2 + 1 = 3. The product needs 64 bits for wide spans.
  return pixels < 1 ? 0 : static_cast<i32>(i64{pixels - 1} * whole_cell / std::max(scale, 1u) + 1);
}

FogGrid build_fog_grid(const sim::visibility_state::PlayerSightGrid& sight, u8 player, std::span<const u16> coverage,
                       FogOptions options, i32 map_x, i32 map_y, i32 span_width, i32 span_height) {
  constexpr i32 least_span = -62;
  if (span_width < least_span || span_height < least_span) return {};
  FogGrid grid;
  // One tile more than the view can need, as the first may begin up to 31 pixels before it. A span
  // of 640 gives 20 + 2 = 22 columns, and the last begins at 641 or later. Its right corners are
  // not filled from the cells beyond, which does not show.
  grid.columns = (span_width + tile_side - 1) / tile_side + 2;
  grid.rows = (span_height + tile_side - 1) / tile_side + 2;
  const FogAxis x = begin_axis(map_x), y = begin_axis(map_y);
  grid.first_column = x.first;
  grid.offset_x = x.offset;
  grid.first_row = y.first;
  grid.offset_y = y.offset;
  grid.phase = (map_x + 16) / tile_side + (map_y + 16) / tile_side;
  grid.tiles.resize(static_cast<std::size_t>(std::max(grid.columns, 0)) *
                    static_cast<std::size_t>(std::max(grid.rows, 0)));

  const auto mark = [&](i32 column, i32 row, Corner corner, bool unseen, bool unmapped) {
    // Only the lower bounds need a test, since callers pass the loop's own column and row or one
    // less.
    if (column < 0 || row < 0) return;
    FogTile& tile = grid.tiles[static_cast<std::size_t>(row * grid.columns + column)];
    if (unseen) tile.unseen |= corner;
    if (unmapped) tile.unmapped |= corner;
  };
  // Keeps to the cells that exist both in the grid and on the map; corners outside the map are
  // left to the edge copies.
  const i32 first_row = std::max(0, -grid.first_row), end_row = std::min(grid.rows, sight.height - grid.first_row);
  const i32 first_column = std::max(0, -grid.first_column);
  const i32 end_column = std::min(grid.columns, sight.width - grid.first_column);
  for (i32 row = first_row; row < end_row; ++row) {
    for (i32 column = first_column; column < end_column; ++column) {
      const std::size_t cell = static_cast<std::size_t>(grid.first_row + row) * static_cast<std::size_t>(sight.width) +
                               static_cast<std::size_t>(grid.first_column + column);
      // A cell beyond the end of either array counts as fogged. The mapped word holds one bit for
      // each player.
      const bool unseen = options.line_of_sight && (cell >= coverage.size() || !coverage[cell]);
      const bool unmapped = options.mapping && (cell >= sight.mapped.size() || !(sight.mapped[cell] >> player & 1));
      if (!unseen && !unmapped) continue;
      // The middle of a cell is the corner where four tiles meet, so one cell marks a different
      // corner in each of them.
      mark(column, row, upper_left, unseen, unmapped);
      mark(column - 1, row, upper_right, unseen, unmapped);
      mark(column, row - 1, lower_left, unseen, unmapped);
      mark(column - 1, row - 1, lower_right, unseen, unmapped);
    }
  }
  EdgeCopies edges{grid};
  // Rows go before columns, so that the tile at a corner of the map fills up from its one inner
  // cell. At the upper left, mask 8 becomes 10 by the rows and 15 by the columns.
  if (grid.first_row < 0) edges.across_rows(-1 - grid.first_row, true);
  edges.across_rows(sight.height - 1 - grid.first_row, false);
  if (grid.first_column < 0) edges.across_columns(-1 - grid.first_column, true);
  edges.across_columns(sight.width - 1 - grid.first_column, false);
  return grid;
}

void draw_fog_grid(Surface& surface, const FogView& view, const FogGrid& grid, const FogTileSet& tiles,
                   const FogShading& shading, platform::job_pool::Pool* pool) {
  if (grid.tiles.empty() || view.width < 1 || view.height < 1) return;
  // Counts from the view's corner. A view at -10, 100 wide on a surface of 640, may draw 10 up to
  // 100.
  const auto clip = [](i32 start, i32 length, u32 size) {
    return Range{std::max(start, 0) - start, std::min(static_cast<i32>(size), start + length) - start};
  };
  const TileRow row{surface,
                    view,
                    grid,
                    tiles,
                    shading,
                    view.scale ? view.scale : whole_cell,
                    clip(view.x, view.width, surface.width),
                    clip(view.y, view.height, surface.height)};
  if (row.columns.empty() || row.rows.empty()) return;
  // Neighbouring rows of tiles share no surface row, and the grid is only read, so the bands may
  // run at the same time.
  platform::job_pool::run_bands(pool, static_cast<u32>(grid.rows), [&](u32 band) { row.draw(static_cast<i32>(band)); });
}

void build_gray_levels(const Palette& palette, std::array<u8, 256>& levels) {
  std::array<i32, 256> values;
  std::array<u8, 256> order;
  // Fills both arrays, which the 256 searches below then share; they must not run before it.
  sort_palette_by_brightness(palette, values.data(), order.data());
  for (i32 level = 0; level < 256; ++level)
    levels[static_cast<std::size_t>(level)] =
        find_nearest_sorted_color(palette, values.data(), order.data(), level, level, level);
}

std::array<u8, 256> greyed_colours(const Palette& palette) {
  std::array<u8, 256> levels{}, greyed{};
  build_gray_levels(palette, levels);
  // The mean of the three components picks the level: 90, 120 and 30 sum to 240 and take level 80.
  std::ranges::transform(palette, greyed.begin(), [&](const PaletteEntry& entry) {
    return levels[static_cast<std::size_t>(entry.red + entry.green + entry.blue) / 3];
  });
  return greyed;
}

}  // namespace zq::present::world_renderer
