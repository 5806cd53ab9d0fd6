// Retaliation: what a unit does about the one that has just hurt it.
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/order-flags.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {

namespace {

using combat_state::WeaponSlot;

// The places before it are asked for by slot number, so a weapon and its category share the same
// index.
constexpr u32 no_chase = 3;                                  // place of the category among those of a type
constexpr i32 shortest_hold = 30, longest_extra_hold = 300;  // ticks

Player* owner_of(World& world, const Unit& unit) {
  // `owner_ref` counts from 1 and must not be 0 here. An inactive owner is reported as null, which
  // rules out striking back.
  Player& owner = world.players[unit.owner_ref - 1];
  return owner.active != 0 ? &owner : nullptr;
}

bool in_category(const RetaliationHooks& hooks, const UnitDef& def, u32 place, u16 type) {
  // Without a hook or with an empty mask no type is in the category, so nothing is held back on
  // its account.
  return hooks.category_contains && def.category_masks[place] != 0 &&
         hooks.category_contains(hooks.user, def.category_masks[place], type);
}

bool able_to_strike_back(const Unit& unit, const UnitDef& def, const Player& owner, const Unit& attacker) {
  if (owner.controller != controller::human && owner.controller != controller::computer) return false;
  // A unit without weapons still qualifies if it is a kamikaze, but one whose building is not
  // finished does not.
  if (!(def.unit_flags & (unit_flag_has_weapons | unit_flag_kamikaze)) || unit.build_remaining != 0) return false;
  return !owner.allies[attacker.player_id];
}

// A better target than the attacker is one that the weapon reaches and is meant for.
bool keeps_target(const World& world, const Unit& unit, const UnitDef& def, u32 slot, const RetaliationHooks& hooks) {
  const Unit* target = slot_target_unit(world, unit, slot);
  // The category lists what the weapon is not meant for, hence the negation. A slot without a
  // target unit fails at once and is free for the attacker.
  return target && slot_reaches_unit(world, unit, *target, slot, hooks.rules) &&
         !in_category(hooks, def, slot, target->type_index);
}

// Returns one bit for each slot that was turned on the attacker: slots 0 and 2 give 1 + 4 = 5.
u8 retarget_slots(World& world, Unit& unit, const UnitDef& def, const Unit& attacker, const RetaliationHooks& hooks) {
  u8 changed = 0;
  for (u32 slot = 0; slot < weapon_slot_count; ++slot) {
    constexpr u8 free_weapon = WeaponSlot::has_weapon | WeaponSlot::picks_targets;
    // Both flags are needed, so a slot that has a weapon but does not pick its own targets is left
    // as it is.
    if ((unit.weapons[slot].weapon_flags & free_weapon) != free_weapon) continue;
    // Has to come before the weapon flags are read: it fails for a slot whose type finds no
    // definition, so the index `weapon_type - 1` below lies in the table.
    if (!slot_reaches_unit(world, unit, attacker, slot, hooks.rules)) continue;
    constexpr u32 never_by_itself = weapon_flag_command_fire | weapon_flag_dropped;
    if (world.weapon_defs[unit.weapons[slot].weapon_type - 1].flags & never_by_itself) continue;
    if (keeps_target(world, unit, def, slot, hooks)) continue;
    aim_slot_at_unit(unit, attacker, slot);
    changed |= static_cast<u8>(1 << slot);
  }
  return changed;
}

}  // namespace

// Call it before the new damage is written into the unit, since the end of the function reads the
// attacker and cause of the damage before. The effects on the game go through the hooks and the
// weapon slots; the result reports what was done.
Retaliation retaliate(World& world, Unit& damaged, Unit* attacker, const RetaliationHooks& hooks) {
  Retaliation result;
  const UnitDef* const type = definition_of(world, damaged);
  if (!type) return result;
  const UnitDef& def = *type;
  const Player* owner = owner_of(world, damaged);
  // Type 0 counts as no attacker, so the unit does not strike back.
  if (attacker && attacker->type_index == 0) attacker = nullptr;

  // A computer player's commander runs for a while before it is given work again.
  if (!hooks.rules->ai_commander_keeps_orders_when_damaged.on && owner && owner->controller == controller::computer &&
      (def.ability_flags & unit_ability_capture) && hooks.random) {
    // The hold is reported even without a `hold_ai` hook, so a caller can act on the result
    // itself.
    result.ai_hold = true;
    result.hold_until =
        world.game_tick + shortest_hold + static_cast<i32>(hooks.random(hooks.user, longest_extra_hold));
    if (hooks.hold_ai) hooks.hold_ai(hooks.user, damaged, result.hold_until);
  }

  const CurrentOrder order = hooks.current_order ? hooks.current_order(hooks.user, damaged) : CurrentOrder{};
  if (attacker && owner && able_to_strike_back(damaged, def, *owner, *attacker)) {
    const u16 enemy = attacker->type_index;
    const bool idle = !order.present || (order.class_flags & data::mission_types::class_flag::standby);
    // The order matters: `issue_attack` acts on the game and so comes last, after both categories
    // and the reach of slot 0 have allowed it. If it refuses, the branch below can still turn
    // single weapons.
    if (idle && !in_category(hooks, def, no_chase, enemy) && !in_category(hooks, def, 0, enemy) &&
        slot_reaches_unit(world, damaged, *attacker, 0, hooks.rules) && hooks.issue_attack &&
        hooks.issue_attack(hooks.user, damaged, *attacker)) {
      result.counterattack = true;
    } else if (damaged.state_flags >> unit_state::fire_order_shift & 3) {
      result.retargeted_slots = retarget_slots(world, damaged, def, *attacker, hooks);
    }
  }

  // Attacker and cause are still those of the damage before.
  result.notify = (!order.present || !(order.queue_flags & data::mission_types::queue_flag::attacks)) &&
                  (damaged.last_attacker_player != damaged.player_id ||
                   damaged.death_cause == static_cast<u8>(match_runtime::DeathKind::weapon));
  return result;
}

}  // namespace zq::sim::weapon_execution
