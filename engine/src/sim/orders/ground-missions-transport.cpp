// Ground missions: transport, switches and self-destruction.
#include "base/unwritten.h"
#include "sim/orders/ground-missions.h"

namespace zq::sim::match_runtime {

// Forwards the name of the called transport or switch mission to unwritten, and starts no script,
// moves no cargo and flips no switch itself.
bool TickHost::GroundMissions::can_fly() { unwritten("TickHost::GroundMissions::can_fly"); }
// The array has exactly four values, and a shorter braced list is filled up with zeros: {7}
// arrives as 7, 0, 0, 0.
void TickHost::GroundMissions::start_transport_script(const char*, const std::array<i32, 4>&) {
  unwritten("TickHost::GroundMissions::start_transport_script");
}
u32 TickHost::GroundMissions::activate() { unwritten("TickHost::GroundMissions::activate"); }
u32 TickHost::GroundMissions::deactivate() { unwritten("TickHost::GroundMissions::deactivate"); }
u32 TickHost::GroundMissions::cloak_on() { unwritten("TickHost::GroundMissions::cloak_on"); }
u32 TickHost::GroundMissions::cloak_off() { unwritten("TickHost::GroundMissions::cloak_off"); }
u32 TickHost::GroundMissions::be_carried() { unwritten("TickHost::GroundMissions::be_carried"); }
u32 TickHost::GroundMissions::pickup() { unwritten("TickHost::GroundMissions::pickup"); }
u32 TickHost::GroundMissions::unload() { unwritten("TickHost::GroundMissions::unload"); }
u32 TickHost::GroundMissions::self_destruct() { unwritten("TickHost::GroundMissions::self_destruct"); }
u32 TickHost::GroundMissions::teleport() { unwritten("TickHost::GroundMissions::teleport"); }

}  // namespace zq::sim::match_runtime
