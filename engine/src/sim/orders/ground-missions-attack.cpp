// Ground missions: attacks.
#include "base/unwritten.h"
#include "sim/orders/ground-missions.h"

namespace zq::sim::match_runtime {

// Names the attack mission that was entered to unwritten and forms no StepResult itself. The
// missions take no arguments, so their unit, order and wake are the ones the GroundMissions
// constructor stored.
u32 TickHost::GroundMissions::attack_chase() { unwritten("TickHost::GroundMissions::attack_chase"); }
u32 TickHost::GroundMissions::attack_no_move() { unwritten("TickHost::GroundMissions::attack_no_move"); }
u32 TickHost::GroundMissions::suppress() { unwritten("TickHost::GroundMissions::suppress"); }
u32 TickHost::GroundMissions::attack_kamikaze() { unwritten("TickHost::GroundMissions::attack_kamikaze"); }
u32 TickHost::GroundMissions::attack_unit_type() { unwritten("TickHost::GroundMissions::attack_unit_type"); }
u32 TickHost::GroundMissions::attack_special() { unwritten("TickHost::GroundMissions::attack_special"); }

}  // namespace zq::sim::match_runtime
