// Sight: stamps, grids and memories.
#include "sim/rules/visibility-state.h"

#include "base/unwritten.h"

namespace zq::sim::visibility_state {

// Answers the calls on sight in different ways. The stamping, moving, clearing, remembering and
// expiring of sight return at once and change nothing, while the pattern, coverage and sharing
// functions hand their names to `unwritten`. Those among the latter that promise a result have no
// return statement, so that call must not come back. `TerrainGrid::at` is the one function here
// that reads its data.
std::vector<AltitudeCell> build_altitude_cells(std::span<const u8>, i32, i32, u8) { unwritten("build_altitude_cells"); }
PatternResult build_altitude_pattern(std::span<const std::string_view>) { unwritten("build_altitude_pattern"); }
// Null is returned without a look at the context, so it tells a caller nothing about the grids
// inside.
const char* sight_context_error(const SightContext&) { return nullptr; }
void stamp_unit_sight(Unit&, const UnitDef&, const Player&, const SightContext&) {}
void move_unit_sight(Unit&, const UnitDef&, const Player&, const SightContext&) {}
void clear_unit_sight(const Unit&, const UnitDef&, const Player&, const SightContext&) {}
void add_area_coverage(const SightStamp&, const SightContext&) { unwritten("add_area_coverage"); }
void remove_area_coverage(const SightStamp&, const SightContext&) { unwritten("remove_area_coverage"); }
void refresh_area_coverage(SightStamp&, const SightContext&) { unwritten("refresh_area_coverage"); }
void update_area_coverage(SightStamp&, const SightContext&) { unwritten("update_area_coverage"); }
void map_area(const SightStamp&, const SightContext&) { unwritten("map_area"); }
SightCell project_sight_cell(const SightStamp&, const SightContext&) { unwritten("project_sight_cell"); }
void share_mapped_cells(PlayerSightGrid&, u8, u8) { unwritten("share_mapped_cells"); }
void remember_sight(EyeballMemory&, const FixedVec3&, i16, u8, u32, u32, const SightContext&) {}
void expire_remembered_sight(EyeballMemory&, u32, bool, const SightContext&) {}
bool remembered_sight_expired(const EyeballSlot&, u32) { unwritten("remembered_sight_expired"); }
i32 compact_remembered_sight(EyeballMemory&, u32) { unwritten("compact_remembered_sight"); }
const u8* TerrainGrid::at(i32 column, i32 row) const {
  const bool inside = column >= 0 && row >= 0 && column < width && row < height;
  // The index past the end stands for a place off the map and yields null, as does a cell list
  // that is too short.
  const std::size_t cell = inside ? static_cast<std::size_t>(row) * width + column : cells.size();
  return cell < cells.size() ? &cells[cell] : nullptr;
}

// Neither the unit nor the host is touched, and the result is 0 for any ground.
i32 initialize_terrain_speed(SpeedUnit&, const TerrainGrid&, SpeedHost*) { return 0; }

}  // namespace zq::sim::visibility_state
