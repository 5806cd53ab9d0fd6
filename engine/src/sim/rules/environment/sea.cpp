// Sea: how deep a unit stands in the water, told to its script.
#include "data/legacy-defs.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::sim::world_environment {

namespace {

// Sorts a unit into a depth class from its height, its model and the sea level, and reports a
// change through the host. The class is kept in the unit, which also serves as the answer when no
// rule fits.
enum Depth : i32 { not_placed = 0, afloat = 1, at_waterline = 2, submerged = 3, dry = 4 };

constexpr i32 shallow = 4;  // world units

// At sea level 50, a unit at height 40 with a model 20 high and a waterline of 8 becomes
// at_waterline under the revised rules, as 48 <= 50, but keeps its old class otherwise, as 48 is
// not exactly 50.
i32 depth_of(const Unit& unit, const UnitDef& def, i32 sea_level, bool revised) {
  if ((unit.state_flags & unit_state::layer_mask) % 3 == 0) return not_placed;
  const i32 height = static_cast<i16>(unit.y >> 16);
  const i32 waterline = height + def.waterline;
  if (height > sea_level) return dry;
  if (height + (def.model_height >> 16) < sea_level) return submerged;
  if (!revised && waterline == sea_level) return at_waterline;
  if (height >= sea_level - shallow) return afloat;
  if (revised && waterline <= sea_level) return at_waterline;
  return unit.sea_occupy;
}

}  // namespace

i32 sea_occupy(const Unit& unit) { return unit.sea_occupy; }

void update_sea_occupy(Unit& unit, const UnitDef& def, u8 sea_level, const SeaOccupyHost& host) {
  const i32 depth = depth_of(unit, def, sea_level, host.water_state_rules);
  if (depth == unit.sea_occupy) return;
  // The host is told before the store, so during the call the unit still holds the old class.
  if (host.notify) host.notify(host.user_data, unit, depth);
  unit.sea_occupy = depth;
}

}  // namespace zq::sim::world_environment
