// Targeting: whom units attack, told to or by themselves.
#pragma once

#include "base/numbers.h"

namespace zq {
struct FixedVec3;
}
namespace zq::sim::simulation_state {
struct Unit;
}

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// Null when the unit is not on fire_at_will, when nobody is found, or after a fault.
simulation_state::Unit* find_automatic_target(Match& match, simulation_state::Unit& unit);
bool weapon_can_reach(Match& match, u16 source, u16 target, u32 weapon);
bool issue_automatic_attack(Match& match, simulation_state::Unit& unit, simulation_state::Unit& target);
// Refuses allies, which issue_attack_command does not do itself.
bool issue_attack(Match& match, u16 unit, u16 target, bool forced);
bool issue_attack_command(Match& match, u16 unit, u16 target, bool queued, const FixedVec3* point = nullptr);
// Null when the unit has no such order or the order is refused.
RuntimeOrder* issue_attack_ground(Match& match, u16 unit, const FixedVec3& point, bool queued);
// Call it regularly: each call covers only part of the player's units and remembers where it
// stopped.
void sweep_weapon_targets(Match& match, u8 player, bool admit_all);
void refresh_strategic_state(Match& match, u8 player);

}  // namespace zq::sim::match_runtime
