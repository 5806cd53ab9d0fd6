// Ground missions: repairs.
#include "base/unwritten.h"
#include "sim/orders/ground-missions.h"

namespace zq::sim::match_runtime {

// Gives the name of the called repair member to unwritten, and neither queues an order nor changes
// a unit's health.
bool TickHost::GroundMissions::queue_repair(UnitView&) { unwritten("TickHost::GroundMissions::queue_repair"); }
u8 TickHost::GroundMissions::repair_command_kind(UnitView&) {
  unwritten("TickHost::GroundMissions::repair_command_kind");
}
// The vector holds pointers and does not own the units, so an entry is good only while its unit
// lives. An empty vector can express that there are no candidates.
auto TickHost::GroundMissions::repair_candidates(i32) -> std::vector<UnitView*> {
  unwritten("TickHost::GroundMissions::repair_candidates");
}
u32 TickHost::GroundMissions::repair_unit() { unwritten("TickHost::GroundMissions::repair_unit"); }
u32 TickHost::GroundMissions::repair_unit_no_move() { unwritten("TickHost::GroundMissions::repair_unit_no_move"); }
u32 TickHost::GroundMissions::self_repair() { unwritten("TickHost::GroundMissions::self_repair"); }

}  // namespace zq::sim::match_runtime
