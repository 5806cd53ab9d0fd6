// Paralysis: a unit that was hit by a paralyzer lets go of its targets and waits.
#include <algorithm>

#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {

namespace {

using activation_bit::paralysed;
using combat_state::WeaponSlot;

// Judges whether a paralyzer hit starts or extends a paralysis, and runs the order that carries it
// out. paralyze_action changes nothing. paralyzed_mission_step needs two calls: the first drops
// the targets of all slots, sets the flag and answers the ticks to wait; the next finds no time
// left, clears the flag and ends the order. Time that is added to the counter in between leads to
// another wait instead.
constexpr u32 longest_step = 1800;  // ticks

void set_paralysed(zq::Unit& unit, bool on, const ParalysisHooks& hooks) {
  // A hook replaces the direct write, so it has to change the activation bit itself.
  if (hooks.set_unit_flag) {
    hooks.set_unit_flag(hooks.user_data, unit, paralysed, on);
  } else {
    unit.activation = on ? unit.activation | paralysed : unit.activation & ~paralysed;
  }
}

}  // namespace

ParalyzeAction paralyze_action(const World& world, const zq::Unit& unit, bool already_paralysed) {
  if (!lives(unit) || !simulation_state::locally_simulated(world, unit)) return ParalyzeAction::none;
  const UnitDef* const def = definition_of(world, unit);
  if (!def || (def->unit_flags & unit_flag_immune_to_paralyzer)) return ParalyzeAction::none;
  return already_paralysed ? ParalyzeAction::extend : ParalyzeAction::insert;
}

bool clear_weapon_target(zq::Unit& unit, u32 slot, const ParalysisHooks& hooks) {
  UnitWeapon& weapon = unit.weapons[slot];
  // Both fields must be at rest, as target_z alone can hold a target. Leaving here also spares the
  // hook a call for an empty slot.
  if (weapon.target_unit == 0 && weapon.target_z == no_weapon_target) return false;
  weapon.target_unit = 0;
  weapon.target_z = no_weapon_target;
  if (hooks.weapon_cleared) hooks.weapon_cleared(hooks.user_data, unit, slot);
  return true;
}

u32 clear_tracked_weapon_targets(zq::Unit& unit, u32 slot, const ParalysisHooks& hooks) {
  const u32 first = slot == all_weapons ? 0 : slot;
  const u32 end = std::min(slot == all_weapons ? slot : slot + 1, weapon_slot_count);
  constexpr u8 tracked = WeaponSlot::has_weapon | WeaponSlot::picks_targets;
  u32 cleared = 0;
  for (u32 i = first; i < end; ++i) {
    if ((unit.weapons[i].weapon_flags & tracked) != tracked) continue;
    // The flag goes even when the slot has no target; the answer names only slots that lost one.
    unit.weapons[i].weapon_flags &= ~WeaponSlot::picks_targets;
    if (clear_weapon_target(unit, i, hooks)) cleared |= 1u << i;
  }
  return cleared;
}

ParalysisStep paralyzed_mission_step(zq::Unit& unit, u32& remaining, const ParalysisHooks& hooks) {
  if (remaining == 0) {
    set_paralysed(unit, false, hooks);
    return {.result = simulation_state::step_done};
  }
  const u32 ticks = std::min(remaining, longest_step);
  // This has to come before the loop below, which empties every slot and would leave no bits to
  // report.
  const u32 released = clear_tracked_weapon_targets(unit, all_weapons, hooks);
  for (u32 slot = 0; slot < weapon_slot_count; ++slot) clear_weapon_target(unit, slot, hooks);
  if (hooks.released) hooks.released(hooks.user_data, released);
  remaining = 0;
  set_paralysed(unit, true, hooks);
  return {.result = simulation_state::step_next, .ticks = ticks};
}

}  // namespace zq::sim::unit_health
