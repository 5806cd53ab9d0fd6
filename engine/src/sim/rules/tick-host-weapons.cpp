// Weapons of the tick host: one tick of a unit's three weapons, and how they are stopped.
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

u16 TickHost::tick_weapon_aim(zq::Unit& unit) { return unit.work_flags; }

}  // namespace zq::sim::match_runtime
