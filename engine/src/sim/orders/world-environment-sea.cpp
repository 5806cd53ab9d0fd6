// Sea: how deep a unit stands in the water, told to its script.
#include "base/unwritten.h"
#include "sim/rules/world-environment.h"

namespace zq::sim::world_environment {

i32 sea_occupy(const Unit&) { unwritten("sea_occupy"); }
void update_sea_occupy(Unit&, const UnitDef&, u8, const SeaOccupyHost&) { unwritten("update_sea_occupy"); }

}  // namespace zq::sim::world_environment
