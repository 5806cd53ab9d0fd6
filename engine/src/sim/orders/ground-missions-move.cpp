// Ground missions: moving, patrolling, guarding and waiting.
#include "base/unwritten.h"
#include "sim/orders/ground-missions.h"

namespace zq::sim::match_runtime {

// Passes the name of the called movement or waiting mission to unwritten, and leaves the order
// queue and the unit's goal alone. Most members belong to GroundMissions and would draw on the
// references it holds; the last one belongs to PatrolAdapter, which keeps a set of its own.
void TickHost::GroundMissions::clone_patrol() { unwritten("TickHost::GroundMissions::clone_patrol"); }
// The kind is a u8, the type that create_order and queue_order take, so it can be passed on
// without narrowing.
u8 TickHost::GroundMissions::move_command_kind() { unwritten("TickHost::GroundMissions::move_command_kind"); }
u8 TickHost::GroundMissions::patrol_command_kind() { unwritten("TickHost::GroundMissions::patrol_command_kind"); }
u32 TickHost::GroundMissions::stop() { unwritten("TickHost::GroundMissions::stop"); }
u32 TickHost::GroundMissions::make_selectable() { unwritten("TickHost::GroundMissions::make_selectable"); }
u32 TickHost::GroundMissions::wait_for_attack() { unwritten("TickHost::GroundMissions::wait_for_attack"); }
u32 TickHost::GroundMissions::standing_move_order() { unwritten("TickHost::GroundMissions::standing_move_order"); }
u32 TickHost::GroundMissions::standing_fire_order() { unwritten("TickHost::GroundMissions::standing_fire_order"); }
u32 TickHost::GroundMissions::queued_move() { unwritten("TickHost::GroundMissions::queued_move"); }
u32 TickHost::GroundMissions::patrol() { unwritten("TickHost::GroundMissions::patrol"); }
u32 TickHost::GroundMissions::guard_no_move() { unwritten("TickHost::GroundMissions::guard_no_move"); }
u32 TickHost::GroundMissions::follow() { unwritten("TickHost::GroundMissions::follow"); }
u32 TickHost::GroundMissions::wait() { unwritten("TickHost::GroundMissions::wait"); }
u32 TickHost::GroundMissions::park() { unwritten("TickHost::GroundMissions::park"); }
u32 TickHost::GroundMissions::standby_mine() { unwritten("TickHost::GroundMissions::standby_mine"); }
// PatrolAdapter is not nested in TickHost, so neither this definition nor its string carries that
// prefix. It stores references to the host, slot and order, and must not outlive them.
void PatrolAdapter::clone_patrol() { unwritten("PatrolAdapter::clone_patrol"); }

}  // namespace zq::sim::match_runtime
