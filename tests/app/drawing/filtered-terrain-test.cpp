/*
 * Compares box_filter_terrain with a mean worked out the slow way, one map pixel at a time. Ground
 * supplies a small map whose palette turns an index into the same amount of red, so checking the
 * red byte is enough. A second test damages the tile map and expects a refusal.
 */
#include "app/drawing/output/filtered-terrain.h"

#include <gtest/gtest.h>

#include "formats/tnt.h"
#include "platform/processes/job-pool.h"

using namespace zq;
using namespace zq::app;

namespace {

// 3 x 2 tiles of noise, and a palette whose red is the index.
struct Ground {
  formats::tnt::Map map;
  std::array<u8, 1024> palette{};

  Ground() {
    map.tiles_across = 3;
    map.tiles_down = 2;
    map.tile_map = {0, 1, 2, 2, 1, 0};
    map.tile_count = 3;
    // The top byte of a product that wraps at 32 bits, so the noise is the same in every run.
    for (u32 i = 0; i < 3 * 1024; ++i) map.tile_pixels.push_back(static_cast<u8>(i * 2654435761u >> 24));
    for (std::size_t i = 0; i < 256; ++i)
      palette[i * 4] = static_cast<u8>(i), palette[i * 4 + 2] = static_cast<u8>(255 - i);
  }
  // Finds the tile first, then the pixel in its 1024 bytes. For x = 40, y = 33 that is tile_map[4]
  // = 1 and byte 1024 + 32 + 8 = 1064.
  u32 red(u32 x, u32 y) const {
    return map.tile_pixels[map.tile_map[y / 32 * 3 + x / 32] * std::size_t{1024} + y % 32 * 32 + x % 32];
  }
};

}  // namespace

TEST(FilteredTerrain, IsTheMeanOfWhatLiesUnderEachPixel) {
  const Ground ground;
  platform::job_pool::Pool pool{3};
  for (const u32 block : {2u, 4u}) {
    const TerrainWindow window{.column = 5,
                               .row = 3,
                               .shown_width = 96,
                               .shown_height = 64,
                               .output_width = 20,
                               .output_height = 10,
                               .scale = 1.0f / static_cast<f32>(block)};
    std::vector<u8> picture;
    ASSERT_TRUE(box_filter_terrain(ground.map, ground.palette, window, picture, &pool));
    for (u32 y = 0; y < 10; ++y) {
      for (u32 x = 0; x < 20; ++x) {
        u32 sum = 0;
        // Goes through the block row by row: the remainder is the column, the quotient the row.
        for (u32 i = 0; i < block * block; ++i) {
          const u32 map_x = 5 + x * block + i % block, map_y = 3 + y * block + i / block;
          if (map_x < 96 && map_y < 64) sum += ground.red(map_x, map_y);
        }
        // Half the divisor is added to round to the nearest: a sum of 10 over four pixels gives 12
        // / 4 = 3.
        ASSERT_EQ(picture[(y * 20 + x) * 3], (sum + block * block / 2) / (block * block)) << x << ' ' << y;
      }
    }
  }
}

TEST(FilteredTerrain, RefusesMapsThatDontFitTogether) {
  const TerrainWindow window{
      .shown_width = 96, .shown_height = 64, .output_width = 40, .output_height = 30, .scale = 0.5f};
  std::vector<u8> picture;
  Ground ground;
  // Tile numbers run from 0 to 2 here, so 3 is one past the last.
  ground.map.tile_map[4] = 3;
  EXPECT_FALSE(box_filter_terrain(ground.map, ground.palette, window, picture, nullptr));
  ground.map.tile_map.pop_back();
  EXPECT_FALSE(box_filter_terrain(ground.map, ground.palette, window, picture, nullptr));
}
