// VTOL goals: an order sends an aircraft to a place in the air.
#include "base/unwritten.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/air.h"

namespace zq::sim::match_runtime {

void TickHost::install_air_goal(Slot&, RuntimeOrder&, const air::AirGoal*) { unwritten("TickHost::install_air_goal"); }
void TickHost::set_aircraft_goal(Slot&, RuntimeOrder&, const FixedVec3*, i32) {
  unwritten("TickHost::set_aircraft_goal");
}

}  // namespace zq::sim::match_runtime
