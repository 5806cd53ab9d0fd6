// Health of a match's units: repair, completion and death.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/combat/death.h"

namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

void keep_repair_remainders(Match& match);
void kill_unit(Match& match, u16 unit, DeathKind kind);
// Decided elsewhere.
void apply_kill(Match& match, u16 unit, const KillOutcome& outcome, u16 attacker, u8 attacker_player);
void link_built_unit(Match& match, unit_spawn::Slot& built, unit_spawn::Slot& builder);
void finish_unit(Match& match, u16 built, u16 builder);

}  // namespace zq::sim::match_runtime
