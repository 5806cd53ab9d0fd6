#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

void Match::teardown_dead_unit(Slot&) { unwritten("teardown_dead_unit"); }
void Match::teardown_dead_unit(Slot&, const KillOutcome&, bool) { unwritten("teardown_dead_unit"); }
void Match::spawn_corpse(Slot&, u8, bool) { unwritten("spawn_corpse"); }
void Match::record_death_statistics(Slot&, DeathKind, Slot*) { unwritten("record_death_statistics"); }
void Match::link_target_observer(RuntimeOrder&, UnitView*) { unwritten("link_target_observer"); }
void Match::unlink_target_observer(RuntimeOrder&) { unwritten("unlink_target_observer"); }
void Match::release_target_observers(UnitView&) { unwritten("release_target_observers"); }
void Match::lose_target(RuntimeOrder&, UnitView&) { unwritten("lose_target"); }
void Match::wake_target_observers(UnitView&, u32) { unwritten("wake_target_observers"); }
void Match::release_air_driver(u16) { unwritten("release_air_driver"); }

}  // namespace zq::sim::match_runtime
