/*
 * Packs the distinct tiles of a map onto power-of-two textures, each with smaller levels down to
 * one pixel, and reads the picture back from them. build_terrain_atlas checks the map, has
 * number_tiles give each distinct picture a number, then fills page after page through a
 * PageWriter. Consecutive numbers share a page, so tile_rect finds a tile by division alone. The
 * first three levels are reduced within each tile and keep a border; deeper ones average blocks of
 * the page, across tiles. All tiles of a page must be written before write_deeper_levels, which
 * uses up the sums they leave.
 */
#include "present/gpu-world/terrain-atlas.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <string_view>
#include <unordered_map>

#include "base/measures.h"
#include "formats/tnt.h"

namespace zq::present::gpu_world {
namespace {

constexpr u32 tile_bytes = tile_side * tile_side;
constexpr u32 gutter = 4, cell_side = tile_side + 2 * gutter;
// The border shrinks with the level: 4, 2, then 1 texel. At a fourth level gutter >> level would
// be 0, and filtering would mix neighbouring tiles.
constexpr u32 tile_levels = 3;  // that are reduced tile by tile
constexpr u32 least_edge = 64, greatest_edge = 4096;
constexpr u32 most_tiles = 65'536;
constexpr u64 most_cells = 4'194'304;
constexpr u32 block = 4;  // pixels of a tile that the deeper levels begin with

using Colour = std::array<u32, 3>;
using Channels = std::array<u8, 256>;

// Counts whole cells only; the strip left over at the right and bottom holds no tile. With cells
// of 40, an edge of 128 takes 3 * 3 = 9.
u32 page_capacity(u32 edge) { return edge / cell_side * (edge / cell_side); }

// Keeps plain sums instead of means, so that rounding does not pile up from level to level. Blocks
// start at zero, and neither side is ever 0.
struct Sums {  // of colours, over blocks of a page
  u32 width, height;
  std::vector<Colour> blocks;
  Sums(u32 w, u32 h) : width(std::max(w, 1u)), height(std::max(h, 1u)), blocks(std::size_t{width} * height) {}
  Colour& at(u32 x, u32 y) { return blocks[std::size_t{y} * width + x]; }
};

// The channel table is applied after averaging, so means are taken of the palette's own colours.
// Each channel of the colour must be below 256.
void put(u8* out, const Colour& colour, const Channels& channels) {
  for (std::size_t i = 0; i < 3; ++i) out[i] = channels[colour[i]];
  out[3] = 255;
}

// Fills one page that empty_page has laid out. It keeps references, so the page and the channel
// table must outlive it.
struct PageWriter {
  AtlasPage& page;
  const Channels& channels;
  Sums sums{page.width / block, page.height / block};

  u8* texel(const AtlasLevel& level, u32 x, u32 y) {
    return &page.pixels[level.offset + (std::size_t{y} * level.width + x) * 4];
  }

  // The first levels, each with a border that repeats the tile's own edge.
  void write_tile(u32 number, const u8* pixels, const std::array<Colour, 256>& colours) {
    const u32 column = number % page.columns, row = number / page.columns;
    for (u32 level = 0; level < std::min<std::size_t>(tile_levels, page.levels.size()); ++level) {
      const u32 step = 1 << level, size = tile_side >> level, border = gutter >> level, cell = cell_side >> level;
      std::array<Colour, tile_bytes> reduced;
      for (u32 y = 0; y < size; ++y)
        for (u32 x = 0; x < size; ++x) {
          Colour sum{};
          // Here i runs through a square of step by step pixels: i / step is the row in it, i %
          // step the column.
          for (u32 i = 0; i < step * step; ++i) {
            const Colour& colour = colours[pixels[(y * step + i / step) * tile_side + x * step + i % step]];
            for (std::size_t c = 0; c < 3; ++c) sum[c] += colour[c];
          }
          // Divides by the number of pixels and rounds to nearest. At level 1 the values 1, 2, 2,
          // 2 give (7 + 2) >> 2 = 2.
          for (u32& channel : sum) channel = (channel + step * step / 2) >> (2 * level);
          reduced[y * size + x] = sum;
        }
      for (u32 y = 0; y < cell; ++y)
        for (u32 x = 0; x < cell; ++x) {
          // Maps a place in the cell to the nearest texel of the tile. At level 0 the places 0 to
          // 4 all give 0, and the last four repeat the tile's last texel.
          const auto inner = [&](u32 at) { return std::min(std::max(at, border) - border, size - 1); };
          put(texel(page.levels[level], column * cell + x, row * cell + y), reduced[inner(y) * size + inner(x)],
              channels);
        }
    }
    // The deeper levels start from the full-size pixels, border included, so that the border
    // weighs in their means as it does on the page.
    for (u32 y = 0; y < cell_side; ++y)
      for (u32 x = 0; x < cell_side; ++x) {
        const auto inner = [](u32 at) { return std::min(std::max(at, gutter) - gutter, tile_side - 1u); };
        const Colour& colour = colours[pixels[inner(y) * tile_side + inner(x)]];
        Colour& sum = sums.at((column * cell_side + x) / block, (row * cell_side + y) / block);
        for (std::size_t c = 0; c < 3; ++c) sum[c] += colour[c];
      }
  }

  // Each round adds up the sums of the level before. Parts of the page without a tile count as
  // black, since their sums stay zero.
  void write_deeper_levels() {
    for (std::size_t level = tile_levels; level < page.levels.size(); ++level) {
      const AtlasLevel& to = page.levels[level];
      Sums next{to.width, to.height};
      // Usually 2, but 1 once that side is down to a single texel, as when a 128 by 64 page goes
      // from 2 by 1 to 1 by 1.
      const u32 across = sums.width / to.width, down = sums.height / to.height;
      // The page's pixels under one texel, 64 at level 3. Even the single texel of a 4096 by 4096
      // page fits 32 bits: 2^24 * 255 plus half of 2^24 stays below 2^32.
      const u32 all = page.width / to.width * (page.height / to.height);
      for (u32 y = 0; y < to.height; ++y)
        for (u32 x = 0; x < to.width; ++x) {
          Colour& sum = next.at(x, y);
          for (u32 i = 0; i < across * down; ++i)
            for (std::size_t c = 0; c < 3; ++c) sum[c] += sums.at(x * across + i % across, y * down + i / across)[c];
          Colour mean;
          for (std::size_t c = 0; c < 3; ++c) mean[c] = (sum[c] + all / 2) / all;
          put(texel(to, x, y), mean, channels);
        }
      sums = std::move(next);
    }
  }
};

// Lays the levels one behind the other in a single buffer, largest first; each offset is the byte
// where its level starts.
AtlasPage empty_page(u32 first_tile, u32 tile_count, u32 limit) {
  AtlasPage page;
  const PageSize size = plan_page(tile_count, limit);
  page.width = size.width;
  page.height = size.height;
  page.columns = size.width / cell_side;
  page.first_tile = first_tile;
  page.tile_count = tile_count;
  std::size_t offset = 0;
  for (u32 level = 0; level < level_count(size); ++level) {
    const PageSize own = level_size(size, level);
    page.levels.push_back({own.width, own.height, offset});
    offset += std::size_t{own.width} * own.height * 4;
  }
  page.pixels.resize(offset);
  // Makes places without a tile opaque black instead of transparent.
  for (std::size_t alpha = 3; alpha < offset; alpha += 4) page.pixels[alpha] = 255;
  return page;
}

// Finds equal tiles, so that each picture is there once.
TerrainAtlasError number_tiles(const formats::tnt::Map& map, TerrainAtlas& atlas) {
  // Maps a tile of the map to its atlas number, so that a tile's pixels are looked up only at its
  // first use.
  std::vector<u32> known(map.tile_count, UINT32_MAX);
  std::unordered_map<std::string_view, u16> pictures;
  atlas.cells.reserve(std::size_t{atlas.columns} * atlas.rows);
  for (u32 row = 0; row < atlas.rows; ++row) {
    for (u32 column = 0; column < atlas.columns; ++column) {
      // The row stride is the map's full width, though only the first `columns` of each row are
      // covered. Tiles used only outside that part never enter the atlas.
      const u16 tile = map.tile_map[std::size_t{row} * map.tiles_across + column];
      if (tile >= map.tile_count) return TerrainAtlasError::missing_tile;
      if (known[tile] == UINT32_MAX) {
        const auto* pixels = reinterpret_cast<const char*>(&map.tile_pixels[std::size_t{tile} * tile_bytes]);
        // The key is a view of the map's own pixels, so nothing is copied and the whole picture is
        // compared. The number offered is the index that push_back then gives the tile.
        const auto [found, is_new] = pictures.try_emplace({pixels, tile_bytes}, static_cast<u16>(atlas.tiles.size()));
        if (is_new) {
          if (atlas.tiles.size() == most_tiles) return TerrainAtlasError::too_many_tiles;
          atlas.tiles.push_back(tile);
        }
        known[tile] = found->second;
      }
      atlas.cells.push_back(static_cast<u16>(known[tile]));
    }
  }
  return TerrainAtlasError::none;
}

}  // namespace

const char* terrain_atlas_error_text(TerrainAtlasError error) {
  switch (error) {
    case TerrainAtlasError::none:
      return "no error";
    case TerrainAtlasError::no_tiles:
      return "the map has no tiles";
    case TerrainAtlasError::bad_grid:
      return "the tile grid does not match the map's size";
    case TerrainAtlasError::bad_tile_set:
      return "the tile set does not match the tile count";
    case TerrainAtlasError::missing_tile:
      return "a cell names a tile the tile set lacks";
    case TerrainAtlasError::too_many_tiles:
      return "more distinct tiles than the atlas holds";
    case TerrainAtlasError::no_such_level:
      return "the level is past the tile levels";
    case TerrainAtlasError::between_texels:
      return "the camera is not on a whole texel of the level";
    case TerrainAtlasError::no_output:
      return "the output is missing or its rows are too short";
  }
  return "unknown error";
}

// Clamping comes first, so the result lies between 64 and 4096: 0 gives 64, 3000 gives 2048.
u32 fit_page_edge(u32 limit) { return std::bit_floor(std::clamp(limit, least_edge, greatest_edge)); }

// Tries each pair of power-of-two sides up to the edge. More tiles than one page takes are cut to
// its capacity, so the full square is the fallback.
PageSize plan_page(u32 tile_count, u32 limit) {
  const u32 edge = fit_page_edge(limit), tiles = std::clamp(tile_count, 1u, page_capacity(edge));
  PageSize best{edge, edge};
  for (u32 width = least_edge; width <= edge; width *= 2) {
    for (u32 height = least_edge; height <= edge; height *= 2) {
      if (width / cell_side * (height / cell_side) < tiles) continue;
      const u32 area = width * height, best_area = best.width * best.height;
      const u32 longer = std::max(width, height), best_longer = std::max(best.width, best.height);
      // The smaller area wins, then the shorter long side, then the wider page. With cells of 40,
      // two tiles fit 128 by 64 and 64 by 128 alike, and the wide one is taken.
      const bool better = area != best_area       ? area < best_area
                          : longer != best_longer ? longer < best_longer
                                                  : width > best.width;
      if (better) best = {width, height};
    }
  }
  return best;
}

PageSize level_size(PageSize page, u32 level) {
  // Shifting 32 bits by 32 or more is undefined, hence the cap; any side is down to 1 by then.
  level = std::min(level, 31u);
  return {std::max(page.width >> level, 1u), std::max(page.height >> level, 1u)};
}

// The longer side decides: 128 by 64 has 8 levels, from 128 down to 1.
u32 level_count(PageSize page) { return static_cast<u32>(std::bit_width(std::max({page.width, page.height, 1u}))); }
// Not called by the engine.
u32 level_gutter(u32 level) { return level < tile_levels ? gutter >> level : 0; }

// Empties `atlas` at once and fills it only at the end, so after an error it is empty, never half
// built.
TerrainAtlasError build_terrain_atlas(const formats::tnt::Map& map, u32 columns, u32 rows,
                                      std::span<const u8, 1024> palette, std::span<const u8> channels, u32 limit,
                                      TerrainAtlas& atlas) {
  atlas = {};
  if (!map.tiles_across || !map.tiles_down || !columns || !rows) return TerrainAtlasError::no_tiles;
  const u64 cells = u64{map.tiles_across} * map.tiles_down;
  // number_tiles indexes the map without further checks of its size, so these tests must come
  // before it. The product is taken in 64 bits so that it cannot wrap.
  if (cells > most_cells || rows > map.tiles_down || columns > map.tiles_across || map.tile_map.size() != cells)
    return TerrainAtlasError::bad_grid;
  if (map.tile_pixels.size() != u64{map.tile_count} * tile_bytes) return TerrainAtlasError::bad_tile_set;

  TerrainAtlas built;
  built.columns = columns;
  built.rows = rows;
  built.page_edge = fit_page_edge(limit);
  built.tiles_per_page = page_capacity(built.page_edge);
  if (const TerrainAtlasError error = number_tiles(map, built); error != TerrainAtlasError::none) return error;

  std::array<Colour, 256> colours;
  Channels through;
  for (std::size_t i = 0; i < 256; ++i) {
    colours[i] = {palette[4 * i], palette[4 * i + 1], palette[4 * i + 2]};
    // A table of any length but 256 leaves the channels as they are.
    through[i] = channels.size() == 256 ? channels[i] : static_cast<u8>(i);
  }
  const u32 count = static_cast<u32>(built.tiles.size());
  for (u32 first = 0; first < count; first += built.tiles_per_page) {
    // The reference holds for this round only: the next emplace_back may move the pages.
    AtlasPage& page = built.pages.emplace_back(empty_page(first, std::min(built.tiles_per_page, count - first), limit));
    PageWriter writer{page, through};
    for (u32 i = 0; i < page.tile_count; ++i)
      writer.write_tile(i, &map.tile_pixels[std::size_t{built.tiles[first + i]} * tile_bytes], colours);
    writer.write_deeper_levels();
  }
  atlas = std::move(built);
  return TerrainAtlasError::none;
}

// Gives the place of the tile itself, inside its border, in texels of the level. With 32-pixel
// tiles and 3 columns, number 5 at level 1 lies at x = 2 + 20 * 2 = 42, y = 2 + 20 * 1 = 22.
// Levels without borders and unknown tiles give exists = false.
AtlasTileRect tile_rect(const TerrainAtlas& atlas, u32 tile, u32 level) {
  if (level >= tile_levels || tile >= atlas.tiles.size() || !atlas.tiles_per_page) return {};
  const u32 page = tile / atlas.tiles_per_page;
  if (page >= atlas.pages.size()) return {};
  const u32 number = tile - atlas.pages[page].first_tile, columns = atlas.pages[page].columns;
  const u32 border = gutter >> level, cell = cell_side >> level;
  return {page, border + cell * (number % columns), border + cell * (number / columns), u32{tile_side} >> level, true};
}

// Width and height count texels of the level, while x and y are map pixels. It needs an atlas as
// build_terrain_atlas leaves it, where each cell names a tile that exists.
TerrainAtlasError read_terrain_view(const TerrainAtlas& atlas, u32 level, u32 x, u32 y, u32 width, u32 height, u8* out,
                                    std::size_t stride) {
  if (level >= tile_levels) return TerrainAtlasError::no_such_level;
  // One test for both: at level 2, x and y must be multiples of 4.
  if ((x | y) & ((1u << level) - 1)) return TerrainAtlasError::between_texels;
  if (!width || !height) return TerrainAtlasError::none;
  if (!out || stride < std::size_t{width} * 4) return TerrainAtlasError::no_output;
  const u32 size = tile_side >> level;
  for (u32 row = 0; row < height; ++row, out += stride) {
    const u64 at_y = u64{row} + (y >> level);
    u64 at_x = x >> level;
    for (u32 column = 0; column < width;) {
      if (at_y >= u64{atlas.rows} * size || at_x >= u64{atlas.columns} * size) {
        // Past the terrain the rest of the row is opaque black; at_x only grows, so no tile can
        // follow.
        for (; column < width; ++column) std::memcpy(out + std::size_t{column} * 4, "\0\0\0\xFF", 4);
        break;
      }
      const AtlasTileRect tile = tile_rect(atlas, atlas.cells[at_y / size * atlas.columns + at_x / size], level);
      const AtlasPage& page = atlas.pages[tile.page];
      // Copies up to the tile's right edge or the end of the row. With tiles of 16 texels, at_x =
      // 20 gives a run of 12.
      const u32 count = std::min<u32>(size - static_cast<u32>(at_x % size), width - column);
      const std::size_t from = (tile.y + at_y % size) * page.levels[level].width + tile.x + at_x % size;
      std::memcpy(out + std::size_t{column} * 4, &page.pixels[page.levels[level].offset + from * 4],
                  std::size_t{count} * 4);
      column += count;
      at_x += count;
    }
  }
  return TerrainAtlasError::none;
}

// Not called by the engine.
AtlasFootprint terrain_atlas_footprint(u32 distinct_tiles, u32 cells, u32 limit) {
  const u32 tiles = std::min(distinct_tiles, most_tiles), capacity = page_capacity(fit_page_edge(limit));
  AtlasFootprint footprint;
  // Cells and tiles are both lists of 16-bit numbers.
  footprint.index_bytes = (u64{cells} + tiles) * 2;
  for (u32 first = 0; first < tiles; first += capacity, ++footprint.page_count) {
    const PageSize page = plan_page(std::min(capacity, tiles - first), limit);
    for (u32 level = 0; level < level_count(page); ++level) {
      const PageSize size = level_size(page, level);
      footprint.pixel_bytes += u64{size.width} * size.height * 4;
    }
    const auto grid = [&](u32 by) { return u64{std::max(page.width / by, 1u)} * std::max(page.height / by, 1u); };
    // While level 3 is made, the sums over blocks of 4 and of 8 exist together; later pairs are
    // smaller. Pages are built in turn, so the largest one counts.
    footprint.work_bytes = std::max(footprint.work_bytes, sizeof(Colour) * (grid(block) + grid(2 * block)));
  }
  return footprint;
}

}  // namespace zq::present::gpu_world
