// Terrain: a land given by its heights and grounds, painted as the battlefield shows it and cut into shared tiles.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "files/bytes.h"
#include "paint/canvas.h"

namespace fixture {

inline constexpr int cell_pixels = 16, tile_pixels = 32;

// How much of each ground lies at a place. They need not add up to 1.
struct Grounds {
  float grass = 0, meadow = 0, earth = 0, rock = 0, sand = 0, ash = 0, red = 0, dust = 0, plate = 0;
};

struct Land {
  int width = 0, height = 0;  // cells, both even
  int sea_level = 0;
  std::vector<std::uint8_t> heights;  // one a cell
  std::function<Grounds(float x, float z)>
      grounds;        // at a place in pixels; steep and wet places get their own by themselves
  bool lava = false;  // what lies below the sea level is molten
  float beaches = 1;  // how much sand lies along the water

  float height_at(float x, float z) const;  // between the cells
  float steepness_at(float x, float z) const;
};

struct PaintedLand {
  std::vector<std::uint16_t> tile_map;
  Bytes tiles;    // 1,024 bytes each
  Bytes minimap;  // minimap_side squared
};
inline constexpr int minimap_side = 128;

PaintedLand paint_land(const Land& land);

struct PlacedFeature {
  int column = 0, row = 0;  // of its first cell
  int kind = 0;             // place in the map's list of features
};

// `metal`: the newer form of the file, with an amount for each cell; empty for the older form without.
Bytes terrain_file(const Land& land, const PaintedLand& painted, const std::vector<std::string>& features,
                   const std::vector<PlacedFeature>& placed, const Bytes& metal);

}  // namespace fixture
