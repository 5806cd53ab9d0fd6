// Megamap: the whole map in place of the battlefield. Some mods have it.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::platform::job_pool {
class Pool;
}

namespace zq::ui::hud {

struct MegamapPoint {
  i32 x = 0, y = 0;
  bool operator==(const MegamapPoint&) const = default;
};

// Where the map lies on the battlefield's picture. All zero for a map or an area without a size.
struct MegamapLayout {
  i32 x = 0, y = 0, width = 0, height = 0;
  i32 map_width = 0, map_height = 0;  // map pixels
  bool operator==(const MegamapLayout&) const = default;
};
MegamapLayout megamap_layout(i32 x, i32 y, i32 width, i32 height, i32 map_width, i32 map_height);
MegamapPoint megamap_point(const MegamapLayout& layout, i32 map_x, i32 map_y);
std::optional<MegamapPoint> megamap_map_point(const MegamapLayout& layout, i32 x, i32 y);  // none beside the map

// Palette indices of the shrunken ground. `pixel` answers for a pixel of the map, on any thread.
struct TerrainSource {
  std::function<u8(i32 x, i32 y)> pixel;
  i32 width = 0, height = 0;
};
std::vector<u8> downscale_terrain(const TerrainSource& source, i32 width, i32 height, std::span<const u8> palette,
                                  bool dither, platform::job_pool::Pool* pool);

u8 feature_blob_color(const FeatureDef& feature);  // of the game's palette

struct MegamapRing {
  i32 radius = 0;  // map pixels
  u8 interface_colour = 0;
};
// Radar, sonar, their jammers, and what interceptors cover; each from its least radius on.
std::vector<MegamapRing> megamap_rings(const World& world, const Unit& unit, const UnitDef& definition,
                                       std::span<const i32, 5> least);

}  // namespace zq::ui::hud
