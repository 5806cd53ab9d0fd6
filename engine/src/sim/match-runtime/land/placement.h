// Placement: units are put on the map, and a commander where its player wants it.
#pragma once

#include <vector>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct FixedVec3;
struct Unit;
}  // namespace zq
namespace zq::formats::objects3d {
struct UnitTypeBounds;
}
namespace zq::sim::simulation_state {
struct Unit;
}
namespace zq::sim::spatial_state {
struct Unit;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

void stand_at(Match& match, unit_spawn::Slot&, const FixedVec3& point, u8 layer);
void place_unit(Match& match, unit_spawn::Slot&, i32 x, i32 y, i32 z, u8 layer);  // from outside its own movement
const formats::objects3d::UnitTypeBounds* bounds_for(Match& match, const simulation_state::Unit& unit);
// The unit's place among the plots, with what its type and facing make of it now.
spatial_state::Unit& project_spatial(Match& match, unit_spawn::Slot&);
// Before every call that changes who stands where.
spatial_state::Unit& begin_spatial_change(Match& match, unit_spawn::Slot&);
void refresh_restored_footprint(Match& match, zq::Unit& unit);
void begin_commander_placement(Match& match);
bool place_commander(Match& match, i32 x, i32 z);  // whole world units
void finish_commander_placement(Match& match);
void end_local_game(Match& match);
u32 loaded_child_count(Match& match, const zq::Unit& unit);

// One beam from a builder to what it works on; 16.16 world units.
struct NanoLaser {
  FixedVec3 source, box_start, box_extent;
};

std::vector<NanoLaser> nano_lasers(Match& match);

}  // namespace zq::sim::match_runtime
