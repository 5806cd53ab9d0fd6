// Command summary: what the choice of a combat command must know of the unit that is told and of its target.
#pragma once

#include "sim/match-runtime/legacy-records.h"
#include "sim/rules/combat/combat-commands.h"

namespace zq::sim::simulation_state {
struct Unit;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

CommandSource command_source(Match& match, const unit_spawn::Slot& unit);
CommandTarget command_target(Match& match, const unit_spawn::Slot& unit, const zq::Unit& target);

bool can_repair(Match& match, const unit_spawn::Slot& builder, const simulation_state::Unit& target);
// The kinds of order that these commands become; 0 when the unit can't carry them out.
u8 move_command_kind(Match& match, const unit_spawn::Slot& unit);
u8 repair_command_kind(Match& match, const unit_spawn::Slot& builder, const simulation_state::Unit& target);

}  // namespace zq::sim::match_runtime
