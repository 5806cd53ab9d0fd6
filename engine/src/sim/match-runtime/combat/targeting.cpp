// Targeting in a match: whom units shoot at by themselves, and how attacks are ordered.
#include "sim/match-runtime/combat/targeting.h"

#include <algorithm>

#include "base/game-math.h"
#include "data/definitions/unit-definitions.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/combat/target-host.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/selection/command-summary.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using activation_bit::paralysed;
using combat_state::TargetUnit;
using combat_state::WeaponDefinition;
using combat_state::WeaponSlot;

using data::UnitAnnouncementCategory;
using standing_order::fire_at_will;
constexpr u32 sweep_period = 30;  // ticks in which every unit of a player has its turn

// The anchor keeps the whole world units of a 16.16 position: an x of 0x00648000, which is 100.5,
// gives 100. The leash comes from the unit's definition, so the unit must have a type.
combat_state::AttackSource attack_source(Match& match, u16 unit) {
  const zq::Unit& record = match.state.units[unit];
  return {.unit = {unit},
          .state_flags = record.state_flags,
          .position = record.place(),
          .leash = match_unit_def(match, record).maneuver_leash_length,
          .anchor_x = static_cast<i16>(record.x >> 16),
          .anchor_z = static_cast<i16>(record.z >> 16)};
}

// --- The sweep over a player's weapons ---

const WeaponDef* slot_weapon(const Match& match, const zq::Unit& unit, u32 weapon) {
  // Weapon types count from 1. An empty slot's 0 wraps round to the largest u32, fails the range
  // test below and gives null, so one comparison covers both ends.
  const u32 type = unit.weapons[weapon].weapon_type - 1;
  return type < weapon_type_count ? &match.world.weapon_defs[type] : nullptr;
}

// Both bits must be set, hence the comparison with the whole mask and not with zero. Weapons fired
// on command stay out unless admit_all lets them in.
bool wants_target(const Match& match, const zq::Unit& unit, u32 weapon, bool admit_all) {
  constexpr u8 free_weapon = WeaponSlot::has_weapon | WeaponSlot::picks_targets;
  if ((unit.weapons[weapon].weapon_flags & free_weapon) != free_weapon) return false;
  const WeaponDef* type = slot_weapon(match, unit, weapon);
  return type && !(type->flags & weapon_flag_dropped) && (admit_all || !(type->flags & weapon_flag_command_fire));
}

// The weapon's definition is read without a null test: wants_target has found one for this slot
// before check_target gets here.
bool suits_weapon(Match& match, u8 player, unit_spawn::Slot& slot, u32 weapon, const zq::Unit& target) {
  const auto* masks = match.fields(slot).target_masks;
  if (masks && masks->bad_targets[weapon].contains(target.type_index)) return false;
  const WeaponDef* type = slot_weapon(match, slot.legacy, weapon);
  if ((type->flags & weapon_flag_paralyzer) && (target.activation & paralysed)) return false;
  // Owners from player_count upwards have no place among the players, so they count as no ally.
  // That test stands first to keep such a number away from allied.
  return target.player_id >= player_count || !allied(match, player, target.player_id);
}

// Declared ahead, since check_target calls both and they rest on the search defined further down.
void retarget_weapon_slot(Match& match, unit_spawn::Slot& slot, u32 weapon);
bool finds_clear_target(Match& match, unit_spawn::Slot& slot, u32 weapon);

// Keeps the target a weapon has unless there is a reason to change it. The tests run from no
// target, through ground in the way and reach, to whether the target suits the weapon.
void check_target(Match& match, u8 player, unit_spawn::Slot& slot, u32 weapon) {
  UnitWeapon& record = slot.legacy.weapons[weapon];
  const u16 index = record.target().index;
  // Place 0 is no unit, and the upper bound guards the lookups by index below.
  if (index == 0 || index >= match.slots.size()) {
    return retarget_weapon_slot(match, slot, weapon);
  }
  // finds_clear_target also aims the weapon when it succeeds, so nothing is left to do. When it
  // fails, the old target stays and still has to pass the tests below.
  if (ground_shields(match, index, slot.index, weapon) && finds_clear_target(match, slot, weapon)) return;
  // This applies only under the match rule. A slot without a bound weapon skips the reach test.
  if (match.rules_view()->weapons_retarget_out_of_range.on && match.arms->unit_weapons[slot.index].bound[weapon] &&
      !weapon_can_reach(match, slot.index, index, weapon)) {
    // Only the record is cleared. The index read above still names the old target for the test
    // that follows.
    record.target_unit = 0;
  }
  if (!suits_weapon(match, player, slot, weapon, match.state.units[index])) retarget_weapon_slot(match, slot, weapon);
}

// Empty places, units still being built and unarmed units are passed over. The match rule widens
// the sweep from fire_at_will alone to that order and those above it; retarget_weapon_slot still
// picks new unit targets for fire_at_will only.
bool sweeps(const Match& match, const zq::Unit& unit) {
  if (unit.type_index == 0 || unit.build_remaining != 0 || !(unit.state_flags & unit_state::armed)) return false;
  return match.rules_view()->weapons_retarget_out_of_range.on ? unit.fire_order() >= fire_at_will
                                                              : unit.fire_order() == fire_at_will;
}

}  // namespace

// Walks the straight line from gun to target and compares its height with the land at each step.
// No gun, a flyer at either end, or a weapon that does not fly straight or bounces off the ground
// gives false at once.
bool ground_shields(Match& match, u16 target, u16 shooter, u32 weapon, const FixedVec3* place) {
  constexpr i32 step = 8, margin = 2;  // world units
  const WeaponDefinition* const gun = match.arms->unit_weapons.at(shooter).bound[weapon];
  const zq::Unit &from = match.state.units[shooter], &to = match.state.units[target];
  const bool flies = (from.state_flags | to.state_flags) & unit_state::in_air;
  constexpr u32 flight = weapon_flag_line_of_sight | weapon_flag_ground_bounce;
  if (!gun || (gun->flags & flight) != weapon_flag_line_of_sight || flies) return false;

  // Guns sit in the middle of a unit, and aim at the lower half of another. A shot hits whoever stands in a plot before
  // it can end in the ground there, and does so below the lowest corner.
  const FixedVec3 at = place ? *place : from.place();
  // Heights are 16.16 like the positions. On level ground at 0, two units 40 high give a line from
  // 20 at the gun down to 10 at the target.
  const i32 low = at.y + match_unit_def(match, from).model_height / 2;
  const i32 high = to.y + match_unit_def(match, to).model_height / 4;
  // A distance of 100 gives 12 steps, of which 1 to 11 are looked at. Below 16 units there is at
  // most one step and the loop never runs, so along cannot divide by zero.
  const i32 steps = static_cast<i32>(base::game_math::distance(to.x - at.x, to.z - at.z) >> 16) / step;
  const auto along = [steps](i32 start, i32 end, i32 i) {
    // The product needs 64 bits: 1000 world units are 65536000 in 16.16, and times 40 that is
    // already more than an i32 holds.
    return start + static_cast<i32>(i64{end - start} * i / steps);
  };
  for (i32 i = 1; i < steps; ++i) {
    const spatial_state::Plot* const plot = plot_at(match, along(at.x, to.x, i), along(at.z, to.z, i));
    // Reaching the plot where the target stands means nothing was in the way. A line that comes to
    // a place without a plot counts as clear too.
    if (!plot || plot->ground_occupant.index == target) return false;
    // Takes the height one step back. With the line from 20 to 10 in 12 steps, i = 6 uses step 5,
    // about 15.8, cut to 15; with the margin that is 17, so a plot whose lowest corner is at 18
    // shields and one at 17 does not.
    if ((along(low, high, i - 1) >> 16) + margin < plot->height_low) return true;  // a barrel is a step long
  }
  return false;
}

// --- Targets that units find by themselves ---

namespace {

// Gathers what the shared rules need to know of the shooter and lets them choose. Null means
// either that nobody was found or that the match could not supply the data; only the second raises
// a fault.
simulation_state::Unit* search_automatic_target(Match& match, simulation_state::Unit& unit,
                                                const combat_state::TargetSearchRequest& request) {
  const auto refuse = [&match](const char* text) {
    match.fault.raise(text);
    return nullptr;
  };
  const u16 place = unit.legacy.index;
  const auto* masks = match.fields(match.slots[place]).target_masks;
  if (!masks) return refuse("automatic targeting requires resolved category masks");
  TargetHost host(match);
  const TargetUnit* resolved = host.resolve(place);
  if (!resolved) return refuse("target source has no type or owner");

  combat_state::TargetSource source;
  // Fills the base part from the resolved unit; the fields below are what a source has beyond a
  // target.
  static_cast<TargetUnit&>(source) = *resolved;
  source.owner_id = unit.legacy.player_id;
  source.owner_present = source.owner && source.owner->legacy.active != 0;
  source.owner_controller = source.owner ? source.owner->legacy.controller : u8{0};
  source.unit_flags = match.inputs.types[unit.legacy.type_index].unit_flags;
  source.categories = masks;
  for (u32 i = 0; i < weapon_slot_count; ++i) {
    const WeaponDefinition* weapon = match.arms->unit_weapons[place].bound[i];
    // Every slot must have a bound weapon, even when the request is for a single slot: one null
    // ends the whole search.
    if (!weapon) return refuse("target source weapon not initialized");
    // Only the lowest eight bits of the weapon's flags go along.
    source.slot_flags[i] = static_cast<u8>(weapon->flags);
  }
  const u32 target = combat_state::select_automatic_target(source, request, host);
  return target != 0 ? &match.unit_views[target] : nullptr;
}

}  // namespace

// The fire order is tested here and not in the search, because find_target uses the same search
// and leaves that test to its callers.
simulation_state::Unit* find_automatic_target(Match& match, simulation_state::Unit& unit) {
  return unit.legacy.fire_order() == fire_at_will ? search_automatic_target(match, unit, {}) : nullptr;
}

bool weapon_can_reach(Match& match, u16 source, u16 target, u32 weapon) {
  TargetHost host(match);
  const TargetUnit *shooter = host.resolve(source), *aim = host.resolve(target);
  return shooter && aim && host.weapon_can_reach(*shooter, *aim, weapon);
}

// --- Attack orders ---

bool issue_automatic_attack(Match& match, simulation_state::Unit& unit, simulation_state::Unit& target) {
  return issue_attack(match, unit.legacy.index, target.legacy.index, false);
}

// Both places index the unit table before host.place or resolve can refuse them, so callers must
// pass places within it.
bool issue_attack(Match& match, u16 unit, u16 target, bool forced) {
  // Players go on seeing enemies in those who have just made peace, until they look again.
  if (allied(match, match.state.units[unit].player_id, match.state.units[target].player_id)) return false;
  TargetHost host(match);
  const TargetUnit* aim = host.resolve(target);
  return aim && combat_state::issue_attack_order(attack_source(match, host.place(unit)), *aim, forced, host);
}

// Does not ask about alliances itself, unlike issue_attack. The order's kind is settled from the
// target alone; the point is only handed on to the order.
bool issue_attack_command(Match& match, u16 unit, u16 target, bool queued, const FixedVec3* point) {
  if (unit == target) return false;
  TargetHost host(match);
  const TargetUnit* aim = host.resolve(target);
  if (!aim) return false;
  const u8 kind =
      host.resolve_order(combat_state::OrderCommand::attack, attack_source(match, host.place(unit)), aim, nullptr);
  return kind != 0 && !issue_order(match, unit, kind, queued, target, point, 0, 0).refused();
}

// With neither target nor point, resolve_order settles the kind from the shooter alone, and 0
// means that there is none. Place 0 then stands for no target in the order.
RuntimeOrder* issue_attack_ground(Match& match, u16 unit, const FixedVec3& point, bool queued) {
  TargetHost host(match);
  const u8 kind =
      host.resolve_order(combat_state::OrderCommand::attack, attack_source(match, host.place(unit)), nullptr, nullptr);
  if (kind == 0) return nullptr;
  RuntimeOrder& order = issue_order(match, unit, kind, queued, 0, &point, 0, 0);
  // issue_order gives back an order even when it refuses, so refused() must be asked before the
  // pointer is handed out.
  return order.refused() ? nullptr : &order;
}

// --- Weapons that look for new targets ---

namespace {

// Asks for one slot and not for the unit as a whole, and passes over the no-chase restriction.
simulation_state::Unit* find_target(Match& match, unit_spawn::Slot& slot, u32 weapon) {
  return search_automatic_target(match, slot.unit, {.slot = static_cast<u8>(weapon), .ignore_no_chase = true});
}

// Somebody whom no ground shields.
bool finds_clear_target(Match& match, unit_spawn::Slot& slot, u32 weapon) {
  const simulation_state::Unit* const target = find_target(match, slot, weapon);
  // Only the one unit that the search prefers is tried. If ground shields it too, the slot's aim
  // stays as it was.
  if (!target || ground_shields(match, target->legacy.index, slot.index, weapon)) return false;
  weapon_execution::aim_slot_at_unit(slot.legacy, target->legacy, weapon);
  return true;
}

// Interceptors aim at the point where a projectile is, other weapons at a unit. An interceptor
// without quarry and a free weapon without target are both stopped, while a unit not on
// fire_at_will returns early and keeps its aim.
void retarget_weapon_slot(Match& match, unit_spawn::Slot& slot, u32 weapon) {
  const WeaponDef* type = slot_weapon(match, slot.legacy, weapon);
  if (type && (type->flags & weapon_flag_interceptor)) {
    const i32 quarry = weapon_execution::find_interceptor_target(match.world, slot.legacy, weapon);
    // Quarries count from 1, so 3 is projectiles[2], and both bounds must hold before the lookup.
    if (quarry > 0 && quarry <= match.world.projectile_count) {
      return weapon_execution::aim_slot_at_point(slot.legacy, match.world.projectiles[quarry - 1].position, weapon);
    }
  } else {
    if (slot.legacy.fire_order() != fire_at_will) return;
    const simulation_state::Unit* const target = find_target(match, slot, weapon);
    if (target) return weapon_execution::aim_slot_at_unit(slot.legacy, target->legacy, weapon);
  }
  match.stop_weapon(slot, weapon);
}

}  // namespace

// Visits a slice of the player's units on each call. The player must have at least one unit place,
// as the first and last are read straight away.
void sweep_weapon_targets(Match& match, u8 player, bool admit_all) {
  const std::span<zq::Unit> units = player_units(match.world, match.world.players[player]);
  const u16 first = units.front().index, last = units.back().index;
  // A reference, so that the next call goes on where this one stopped.
  u16& cursor = match.arms->sweep_cursors[player];
  // With 500 units per player that is 500 / 30 + 1 = 17 visits, and 30 calls make 510. The added 1
  // makes up for the rounding, and gives small armies a visit per call.
  for (u32 visits = match.world.units_per_player / sweep_period + 1; visits > 0; --visits) {
    // A cursor of 0 has not started yet. With places 1 to 500, both 0 and 500 lead to 1.
    cursor = cursor == 0 || cursor == last ? first : static_cast<u16>(cursor + 1);
    unit_spawn::Slot& slot = match.slots[cursor];
    if (!sweeps(match, slot.legacy)) continue;
    for (u32 weapon = 0; weapon < weapon_slot_count; ++weapon) {
      if (wants_target(match, slot.legacy, weapon, admit_all)) check_target(match, player, slot, weapon);
    }
  }
}

// --- What computer players think ---

void refresh_strategic_state(Match& match, u8 player) { TargetHost(match).strategic_refresh(player); }

}  // namespace zq::sim::match_runtime
