/*
 * Makes the radar's picture in steps: radar_picture fits the map's proportions into a square,
 * radar_map_picture paints the terrain at a given size, and draw_radar_knowledge copies that
 * painting and darkens what the player doesn't know or see. The painting depends on the map and
 * palette alone, so it can be kept while the knowledge changes. Surfaces hold three bytes a pixel,
 * row by row.
 */
#include "ui/hud/radar-picture.h"

#include <algorithm>

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::hud {
namespace {

constexpr u32 least_own_picture = 252;  // smaller ones are coarser than the ground itself
constexpr u32 tile_side = 32, tile_bytes = tile_side * tile_side;

// Pixels of the map's picture or of its ground, by a place on a grid of `width` by `height`.
struct MapPixels {
  const formats::tnt::Map& map;
  u32 width, height;
  bool own_picture;

  // `x` and `y` must lie below `width` and `height`; scaling then stays within the source. On a
  // map 16 tiles across and a grid 252 wide, x = 100 gives map pixel 100 * 512 / 252 = 203, which
  // is column 11 of the tile at place 6.
  u8 operator()(u32 x, u32 y) const {
    if (own_picture) {
      const formats::tnt::Minimap& picture = *map.minimap;
      return picture.pixels[std::size_t{y * picture.height / height} * picture.width + x * picture.width / width];
    }
    const u32 map_x = static_cast<u32>(u64{x} * map.tiles_across * tile_side / width);
    const u32 map_y = static_cast<u32>(u64{y} * map.tiles_down * tile_side / height);
    u32 tile = map.tile_map[std::size_t{map_y / tile_side} * map.tiles_across + map_x / tile_side];
    // Tile 0 stands in for a number out of range; has_ground has made sure that it exists.
    if (tile >= map.tile_count) tile = 0;
    return map.tile_pixels[std::size_t{tile} * tile_bytes + map_y % tile_side * tile_side + map_x % tile_side];
  }
};

bool has_ground(const formats::tnt::Map& map) {
  return map.tile_count != 0 && map.tile_map.size() >= std::size_t{map.tiles_across} * map.tiles_down &&
         map.tile_pixels.size() >= std::size_t{map.tile_count} * tile_bytes;
}

}  // namespace

HudRect radar_picture(i32 map_width, i32 map_height, i32 side) {
  if (map_width <= 0 || map_height <= 0) return {0, 0, side, side};
  if (map_width >= map_height) {
    // Multiplied in 64 bits, and at least 1 so that a very flat map doesn't vanish. A map of 200
    // by 100 in a square of 126 gets 63 rows, starting at (126 - 63) / 2 = 31.
    const i32 height = std::max(1, static_cast<i32>(i64{map_height} * side / map_width));
    return {0, (side - height) / 2, side, height};
  }
  const i32 width = std::max(1, static_cast<i32>(i64{map_width} * side / map_height));
  return {(side - width) / 2, 0, width, side};
}

Surface radar_map_picture(const formats::tnt::Map& map, std::span<const u8> palette, i32 width, i32 height) {
  Surface picture;
  picture.width = static_cast<u32>(std::max(width, 0));
  picture.height = static_cast<u32>(std::max(height, 0));
  picture.pixels.assign(std::size_t{picture.width} * picture.height * 3, 0);
  const bool own = map.minimap && map.minimap->width >= least_own_picture && map.minimap->height >= least_own_picture &&
                   map.minimap->pixels.size() >= std::size_t{map.minimap->width} * map.minimap->height;
  // With neither source usable the picture stays black, but has the size asked for.
  if (!own && !has_ground(map)) return picture;

  // The grid is twice as fine as the picture, so that four samples make one pixel.
  const MapPixels pixel{map, picture.width * 2, picture.height * 2, own};
  u8* out = picture.pixels.data();
  for (u32 y = 0; y < picture.height; ++y) {
    for (u32 x = 0; x < picture.width; ++x) {
      const std::array<u8, 4> block{pixel(x * 2, y * 2), pixel(x * 2 + 1, y * 2), pixel(x * 2, y * 2 + 1),
                                    pixel(x * 2 + 1, y * 2 + 1)};
      for (std::size_t channel = 0; channel < 3; ++channel) {
        // Starting at 2 rounds to the nearest: 10, 11, 11, 11 give 45 / 4 = 11 instead of 10.
        // Colours are averaged, not palette numbers, whose neighbours needn't look alike.
        u32 sum = 2;
        for (const u8 index : block) sum += palette[index * std::size_t{4} + channel];
        *out++ = static_cast<u8>(sum / 4);
      }
    }
  }
  return picture;
}

void draw_radar_knowledge(const Surface& map, const RadarKnowledge& knowledge, Surface& shown) {
  // A fresh copy each time; otherwise the halving below would add up from call to call.
  shown = map;
  const std::size_t cells = static_cast<std::size_t>(knowledge.columns) * static_cast<std::size_t>(knowledge.rows);
  // A list too short for the grid counts as absent, so cells are read only from lists that cover
  // them.
  const bool mapping = knowledge.mapped.size() >= cells, sight = knowledge.seen.size() >= cells;
  if (cells == 0 || (!mapping && !sight)) return;
  const u32 columns = static_cast<u32>(knowledge.columns), rows = static_cast<u32>(knowledge.rows);
  u8* pixel = shown.pixels.data();
  for (u32 y = 0; y < shown.height; ++y) {
    const std::size_t row = std::size_t{y * rows / shown.height} * columns;
    for (u32 x = 0; x < shown.width; ++x, pixel += 3) {
      const std::size_t cell = row + x * columns / shown.width;
      // Checked before sight, so an unmapped cell is black even if it is marked as seen.
      if (mapping && !(knowledge.mapped[cell] >> knowledge.player & 1)) {
        std::fill_n(pixel, 3, u8{0});
      } else if (sight && knowledge.seen[cell] == 0) {
        for (int i = 0; i < 3; ++i) pixel[i] = static_cast<u8>(pixel[i] / 2);
      }
    }
  }
}

void draw_radar_ring(Surface& surface, i32 x, i32 y, i32 radius, const u8* colour) {
  // Walks an eighth of the circle and mirrors it; the sign of `rest` tells whether to step
  // inwards. Radius 3 visits (3, 0), (3, 1) and (2, 2). Radius 0 draws the centre, a negative one
  // nothing.
  for (i32 across = radius, down = 0, rest = 1 - radius; across >= down; ++down) {
    for (const auto& [dx, dy] : {std::pair{across, down}, {down, across}}) {
      for (const i32 sx : {-1, 1}) {
        for (const i32 sy : {-1, 1}) frontend_renderer::put_pixel(surface, x + sx * dx, y + sy * dy, colour);
      }
    }
    rest += rest < 0 ? 2 * down + 3 : 2 * (down - --across) + 3;
  }
}

}  // namespace zq::ui::hud
