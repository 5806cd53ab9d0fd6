// Building sites: where a building may stand. It faces 0 south, 1 east, 2 north or 3 west.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq {
struct FixedVec3;
struct Unit;
}  // namespace zq
namespace zq::data::unit_definitions {
struct RuntimeDefinitionMetadata;
}
namespace zq::sim::ground_orders {
struct OccupancyRectangle;
}
namespace zq::sim::simulation_state {
struct Order;
}
namespace zq::sim::spatial_state {
struct Plot;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

struct BuildSiteOptions {
  u8 facing = 0;
  u8 yielding_player = 255;         // whose mobile units never block the site
  bool* own_unit_stands = nullptr;  // set when a unit that may be ordered away stands there
};

void keep_unit_rules(Match& match);
u8 build_facing(const Match& match, u16 type, u8 facing);
u8 build_facings(const Match& match, u16 type);  // a bit for each allowed facing
u8 build_facing_of_heading(const Match& match, u16 type, u16 heading);
u8 unit_build_facing(const Match& match, const zq::Unit& unit);
std::span<const u8> build_yard(const Match& match, u16 type, u8 facing);
std::span<const u8> unit_yard(Match& match, const unit_spawn::Slot& slot);
void set_build_facing(Match& match, simulation_state::Order& order, u8 facing);
constexpr u16 site_is_free = 0x100, site_height_mask = 0xFF;
// 0 when nothing can be built there, else `site_is_free` and the height to build at.
u16 building_site(Match& match, u16 type, i32 column, i32 row, u16 ignored_unit, u8 player,
                  const BuildSiteOptions& options);
u8 footprint_height(Match& match, u16 type, i32 column, i32 row, u8 facing);
u16 feature_word_under(const Match& match, const FixedVec3& point, i16* column = nullptr, i16* row = nullptr);
// Whether a unit of such limits can be on the plot, as far as the land itself goes.
bool land_allows(const spatial_state::Plot& plot, const data::unit_definitions::RuntimeDefinitionMetadata& limits,
                 i32 sea_level);
bool site_clear_for(Match& match, u16 type, i32 column, i32 row, u16 ignored_unit, u8 mode, u8 facing);

// Where the player's mobile builders are told to build.
std::vector<ground_orders::OccupancyRectangle> planned_sites(const Match& match, u8 player);

}  // namespace zq::sim::match_runtime
