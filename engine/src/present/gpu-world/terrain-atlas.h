// Terrain atlas: the tiles of a map in full colours on a few textures, each once and with a border for filtering.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::tnt {
struct Map;
}

namespace zq::present::gpu_world {

struct PageSize {
  u32 width = 0, height = 0;
};
struct AtlasLevel {
  u32 width = 0, height = 0;
  std::size_t offset = 0;  // in the page's pixels
};
struct AtlasPage {
  u32 width = 0, height = 0;
  u32 columns = 0;  // tiles in a row
  u32 first_tile = 0, tile_count = 0;
  std::vector<AtlasLevel> levels;  // down to a single pixel
  std::vector<u8> pixels;          // red, green, blue, alpha
};
struct TerrainAtlas {
  u32 columns = 0, rows = 0;  // of the map that it covers
  u32 page_edge = 0, tiles_per_page = 0;
  std::vector<u16> cells;  // the atlas tile of each
  std::vector<u16> tiles;  // the map's tile that each was made from
  std::vector<AtlasPage> pages;
};

enum class TerrainAtlasError : u8 {
  none,
  no_tiles,
  bad_grid,
  bad_tile_set,
  missing_tile,
  too_many_tiles,
  no_such_level,
  between_texels,
  no_output
};
const char* terrain_atlas_error_text(TerrainAtlasError error);

// `limit`: the largest texture that the card takes.
u32 fit_page_edge(u32 limit);
PageSize plan_page(u32 tile_count, u32 limit);  // the smallest that holds them
PageSize level_size(PageSize page, u32 level);
u32 level_count(PageSize page);
u32 level_gutter(u32 level);  // the border of a tile

// `palette`: 4 bytes a colour. `channels`, 256 bytes or none, is what becomes of each channel.
TerrainAtlasError build_terrain_atlas(const formats::tnt::Map& map, u32 columns, u32 rows,
                                      std::span<const u8, 1024> palette, std::span<const u8> channels, u32 limit,
                                      TerrainAtlas& atlas);

struct AtlasTileRect {
  u32 page = 0, x = 0, y = 0, size = 0;
  bool exists = false;
};
AtlasTileRect tile_rect(const TerrainAtlas& atlas, u32 tile, u32 level);  // levels 0 to 2

// Reads the terrain back. `x` and `y` are pixels of the map, `stride` bytes.
TerrainAtlasError read_terrain_view(const TerrainAtlas& atlas, u32 level, u32 x, u32 y, u32 width, u32 height, u8* out,
                                    std::size_t stride);

struct AtlasFootprint {
  u32 page_count = 0;
  u64 pixel_bytes = 0, index_bytes = 0;
  u64 work_bytes = 0;  // needed for a while to build it
};
AtlasFootprint terrain_atlas_footprint(u32 distinct_tiles, u32 cells, u32 limit);

}  // namespace zq::present::gpu_world
