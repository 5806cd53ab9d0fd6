// Ground missions: building.
#include "base/unwritten.h"
#include "sim/orders/ground-missions.h"

namespace zq::sim::match_runtime {

// Sends the name of the called building member to unwritten, without measuring a distance or
// advancing any work. No body has a return statement, so each relies on unwritten not coming back
// to its caller.
bool TickHost::GroundMissions::within_build_distance(const zq::Unit&) {
  unwritten("TickHost::GroundMissions::within_build_distance");
}
u32 TickHost::GroundMissions::building_build() { unwritten("TickHost::GroundMissions::building_build"); }
u32 TickHost::GroundMissions::mobile_build() { unwritten("TickHost::GroundMissions::mobile_build"); }
u32 TickHost::GroundMissions::help_build() { unwritten("TickHost::GroundMissions::help_build"); }
u32 TickHost::GroundMissions::get_built() { unwritten("TickHost::GroundMissions::get_built"); }
u32 TickHost::GroundMissions::build_weapon() { unwritten("TickHost::GroundMissions::build_weapon"); }

}  // namespace zq::sim::match_runtime
