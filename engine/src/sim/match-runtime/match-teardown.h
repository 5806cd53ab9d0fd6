// Teardown: what remains of a dead unit, and who must know.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/combat/death.h"

namespace zq::sim::simulation_state {
// The declarations below use these types only by reference or pointer, so their headers are not
// needed here.
struct Unit;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

void teardown_dead_unit(Match& match, unit_spawn::Slot& slot);
void teardown_dead_unit(Match& match, unit_spawn::Slot& slot, const KillOutcome& outcome,
                        bool settled_elsewhere = false);
void spawn_corpse(Match& match, unit_spawn::Slot& slot, u8 level, bool smoke);
// An order has a single next_observer, so it can stand in the list of one target at a time. Call
// unlink_target_observer before giving it a new one.
void link_target_observer(Match& match, RuntimeOrder& order, simulation_state::Unit* target);
void unlink_target_observer(Match& match, RuntimeOrder& order);
void wake_target_observers(Match& match, simulation_state::Unit& unit, u32 bits);

}  // namespace zq::sim::match_runtime
