// Land: the ground of a match, and who stands where.
#pragma once

#include <optional>
#include <vector>

#include "formats/objects3d.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/orders/map/spatial-state.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::formats::tnt {
struct Map;
}

namespace zq::sim::match_runtime {

struct Land {
  Land(Match& match, const formats::tnt::Map* map) : map_listeners(match), terrain(map) {}

  spatial_state::World spatial_world;
  MapListeners map_listeners;
  bool has_collision_terrain = false;
  bool occupants_projected = false;  // since then, only what changes
  std::vector<u8> plot_metal;
  unit_movement::Terrain terrain;
  i32 gravity = 0;  // as the map gives it
  i32 lava_world = 0;
  std::vector<std::optional<formats::objects3d::UnitTypeBounds>> type_bounds;  // one for each type
};

}  // namespace zq::sim::match_runtime
