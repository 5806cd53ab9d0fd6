// Fog grid: what the viewing player has never seen, and what is out of sight now, drawn over the battlefield.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "present/surface.h"

namespace zq::platform::job_pool {
class Pool;
}
namespace zq::sim::visibility_state {
struct PlayerSightGrid;
}

namespace zq::present::world_renderer {

struct Surface;

struct FogOptions {
  bool line_of_sight = false;  // shades ground out of sight
  bool mapping = false;        // blacks out ground never explored
};

// 32 x 32 map pixels between the middles of four sight cells. Each mask has a bit for each corner under the fog:
// 1 upper left, 2 upper right, 4 lower left, 8 lower right.
struct FogTile {
  u8 unmapped = 0, unseen = 0;
};

struct FogGrid {
  i32 columns = 0, rows = 0;
  i32 first_column = 0, first_row = 0;  // the sight cell in whose middle the first tile begins
  i32 offset_x = 0, offset_y = 0;       // of the first tile from the view's map origin
  i32 phase = 0;                        // keeps each tile's shape as the view moves
  std::vector<FogTile> tiles;
};

struct FogView {
  i32 x = 0, y = 0, width = 0, height = 0;  // on the surface
  i32 map_x = 0, map_y = 0;                 // the map pixel in its upper left corner
  u32 scale = 0;                            // 16.16 surface pixels to the map pixel; 0 is 1
};

struct FogTileArt {
  std::array<u8, 1024> colours{}, mask{};
};
// Four variants of 14 black shapes, for the masks 1 to 14, then four of 14 grey ones. With any other number of shapes
// only whole tiles are drawn.
struct FogTileSet {
  std::vector<FogTileArt> shapes;
};

struct FogShading {
  std::array<Rgb, 256> grey{};         // for each brightness
  std::array<Rgb, 256> palette_rgb{};  // of the shapes' colours
  Rgb unmapped_rgb, dither_rgb;
  bool dithered = false;  // every other pixel out of sight, in place of grey
};

i32 fog_map_span(u32 scale, i32 pixels);  // map pixels under so many of the surface
// `coverage`: not 0 where the player sees the cell now. The spans are the view's size in map pixels.
FogGrid build_fog_grid(const sim::visibility_state::PlayerSightGrid& sight, u8 player, std::span<const u16> coverage,
                       FogOptions options, i32 map_x, i32 map_y, i32 span_width, i32 span_height);
void draw_fog_grid(Surface& surface, const FogView& view, const FogGrid& grid, const FogTileSet& tiles,
                   const FogShading& shading, platform::job_pool::Pool* pool);

// The colour of the palette that is nearest to each grey.
void build_gray_levels(const Palette& palette, std::array<u8, 256>& levels);
// For each colour of the palette the one that shows it in grey, as light as it is.
std::array<u8, 256> greyed_colours(const Palette& palette);

}  // namespace zq::present::world_renderer
