// Weapon tick: aim, pay, fire, reload.
#include <cstdlib>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {

namespace {

using combat_state::WeaponSlot;

// A slot that only waits for its reload has no use for the place of its target. The target's script is asked all the
// same, unless it is known to do nothing but answer: it may count, or draw lots.
bool only_reloads(const SlotState& slot) {
  // With the reload over the slot may fire this very tick, and then the place is needed.
  if (slot.record->reload_left == 0) return false;
  // Only a turret needs the place to begin its aim. Once that has begun, the place is of no use
  // until the reload ends.
  const bool aims_by_place = slot.weapon && (slot.weapon->flags & weapon_flag_turret);
  return !aims_by_place || (slot.weapon_flags & WeaponSlot::aim_started);
}

// aim_started lets the aim script start once, not on every tick. It stays clear when a turret
// finds no solution, and a stockpiling vertical launcher with nothing in stock does not aim at
// all.
void start_aiming(SlotState& slot, u32 number, const Target& target, Host& host) {
  if (slot.weapon_flags & WeaponSlot::aim_started) return;
  const u32 flags = slot.weapon->flags;
  if (flags & weapon_flag_turret) {
    if (host.begin_turret_aim(number, target)) slot.weapon_flags |= WeaponSlot::aim_started;
  } else if ((flags & weapon_flag_vlaunch) && (!(flags & weapon_flag_stockpile) || slot.stockpile > 0)) {
    host.begin_vlaunch_aim(number);
    slot.weapon_flags |= WeaponSlot::aim_started;
  }
}

// Whether the turret points at the target. When it does not, it will be told anew where to point.
bool turret_ready(UnitState& unit, SlotState& slot, u32 number, const Target& target, Host& host) {
  // Begun is not enough: the script must also have answered that it is ready.
  if (!(slot.weapon_flags & WeaponSlot::aim_started) || !host.aim_ready(number)) return false;
  const TurretState state = host.turret_aim(number, target);
  if (state == turret_on_target) return true;
  // Clearing the flag makes the next tick begin a new aim with fresh angles. Only a missing
  // solution also wakes the unit as out of reach; a turret still turning does not.
  slot.weapon_flags &= ~WeaponSlot::aim_started;
  if (state == turret_no_solution) unit.work_flags |= simulation_state::wake::out_of_reach;
  return false;
}

Outcome settle_shot(UnitState& unit, SlotState& slot, u32 number, FireMode mode, Host& host) {
  const WeaponSummary& weapon = *slot.weapon;
  const bool stockpiled = weapon.flags & weapon_flag_stockpile;
  // Vertical and turret shots need a new aim each time, while line and dropped weapons leave the
  // flag alone.
  if (mode == FireMode::vertical || mode == FireMode::turret) slot.weapon_flags &= ~WeaponSlot::aim_started;
  if (stockpiled) {
    // tick_slot lets no stockpiling weapon through at 0, so this cannot wrap. Such a shot sets no
    // reload and costs nothing here.
    --slot.stockpile;
    host.stockpile_consumed(number);
  } else {
    // Returns before payment and wake flags, and makes tick_weapons skip the remaining slots.
    if (unit.full_health == 0) return Outcome::no_health;
    slot.record->reload_left = reload_ticks_after_shot(weapon.reload_ticks, unit.kill_count, unit.health,
                                                       unit.full_health, host.rules, unit.type_index);
  }
  unit.work_flags |= weapon.flags & weapon_flag_command_fire ? simulation_state::wake::weapon_fired
                                                             : simulation_state::wake::shot_fired;
  if (!stockpiled) host.pay_shot_cost(weapon.energy_per_shot, weapon.metal_per_shot);
  return Outcome::fired;
}

// The order matters: reload, target, aim, reach, means to shoot, turret, and only then the shot.
// Each step that fails ends the slot's tick, and nothing is paid before a projectile exists.
Outcome tick_slot(UnitState& unit, u32 number, Host& host) {
  SlotState& slot = unit.slots[number];
  // Counts down even without a target. As it comes first, a reload of 30 set at tick 100 reaches 0
  // at tick 130, and the weapon may fire in that same tick.
  if (slot.record->reload_left != 0) --slot.record->reload_left;

  if (!host.has_target(number)) {
    slot.weapon_flags &= ~WeaponSlot::aim_started;
    return Outcome::no_target;
  }
  if (!slot.weapon || !slot.weapon->has_weapon) return Outcome::waiting;

  // Done before start_aiming, so a lost aim is begun again within this tick.
  if ((slot.weapon_flags & WeaponSlot::aim_started) && host.aim_lost(number)) {
    slot.weapon_flags &= ~WeaponSlot::aim_started;
  }

  // A weapon aims while it reloads.
  Target target;
  // When only asked, target stays empty. That does no harm: start_aiming either has nothing to
  // begin or needs no place, and the reload check returns before anything else reads it.
  if (only_reloads(slot)) {
    host.ask_target(number);
  } else {
    target = host.resolve_target(number);
  }
  start_aiming(slot, number, target, host);
  if (slot.record->reload_left != 0) return Outcome::waiting;

  if (!host.can_reach(number, host.source_position(), target)) {
    unit.work_flags |= simulation_state::wake::out_of_reach;
    return Outcome::out_of_reach;
  }
  // Stockpiling weapons need a shot in stock, others the resources for one.
  if (slot.weapon->flags & weapon_flag_stockpile) {
    if (slot.stockpile == 0) return Outcome::waiting;
  } else if (!host.can_pay_shot_cost(slot.weapon->energy_per_shot, slot.weapon->metal_per_shot)) {
    return Outcome::cannot_pay;
  }

  const FireMode mode = select_fire_mode(slot.weapon->flags, host.rules->weapons_vlaunch_before_turret.on);
  if (mode == FireMode::turret && !turret_ready(unit, slot, number, target, host)) return Outcome::waiting;
  if (!host.fire_projectile(number, target)) return Outcome::not_fired;
  return settle_shot(unit, slot, number, mode, host);
}

bool within(i16 current, i16 desired, u16 limit) {
  // The cast takes the short way round the circle: 32700 and -32700 differ by 65400, which becomes
  // -136. Widening to i32 keeps abs valid for -32768.
  const i32 difference = static_cast<i16>(current - desired);
  return std::abs(difference) <= limit;
}

}  // namespace

// Slots without a weapon keep the default no_weapon, and so do those left out after no_health.
std::array<Outcome, 3> tick_weapons(UnitState& unit, Host& host) {
  std::array<Outcome, 3> outcomes{};
  for (u32 slot = 0; slot < 3; ++slot) {
    if (!(unit.slots[slot].weapon_flags & WeaponSlot::has_weapon)) continue;
    outcomes[slot] = tick_slot(unit, slot, host);
    if (outcomes[slot] == Outcome::no_health) break;
  }
  return outcomes;
}

FireMode select_fire_mode(u32 flags, bool vlaunch_before_turret) {
  // With the rule on, a weapon flagged both vlaunch and turret fires vertically; with it off, the
  // turret wins.
  if (vlaunch_before_turret && (flags & weapon_flag_vlaunch)) return FireMode::vertical;
  if (flags & weapon_flag_turret) return FireMode::turret;
  if (flags & weapon_flag_vlaunch) return FireMode::vertical;
  if (flags & (weapon_flag_line_of_sight | weapon_flag_self_prop)) return FireMode::line;
  if (flags & weapon_flag_dropped) return FireMode::dropped;
  return FireMode::none;
}

ProjectileRoute projectile_route(u32 flags) {
  // Tested first, so a weapon that is also flagged ballistic still goes by line.
  if (flags & (weapon_flag_line_of_sight | weapon_flag_self_prop)) return ProjectileRoute::line;
  return flags & weapon_flag_ballistic ? ProjectileRoute::ballistic : ProjectileRoute::none;
}

bool turret_within_tolerance(const TurretSlewInput& input) {
  // About 0.8 degrees at rest and 11 on the move. A tolerance of the weapon's own replaces both,
  // moving or not, and serves for pitch too if none is given for that.
  u16 heading_limit = input.moving ? 2000 : 150, pitch_limit = heading_limit;
  if (input.tolerance != 0) {
    heading_limit = input.tolerance;
    pitch_limit = input.pitch_tolerance != 0 ? input.pitch_tolerance : input.tolerance;
  }
  return within(static_cast<i16>(input.current.pitch), static_cast<i16>(input.desired.pitch), pitch_limit) &&
         within(static_cast<i16>(input.current.heading), static_cast<i16>(input.desired.heading), heading_limit);
}

// A wrecked unit takes up to a fifth longer.
u16 reload_ticks_after_shot(u16 reload, u16 kills, i16 health, u32 full_health, const Rules& rules, u16 type) {
  if (full_health == 0) return 0;
  const i32 veteran = reload * unit_health::veteran_reload_percent(rules, type, kills) / 100;
  // Full health gives 100 percent, none gives 120. If veterancy leaves 80 of 100 ticks and the
  // unit has 50 of 100 health, percent is 110 and the reload 88.
  const i64 percent = 120 - i64{health} * 20 / i64{full_health};
  return static_cast<u16>(veteran * percent / 100);
}

// Not called by the engine.
BurstFire burst_fire_step(u16 shots_left, u32 interval, u32 last_shot_tick, u32 now) {
  BurstFire result{.shots_left = shots_left, .shot_tick = last_shot_tick, .due_tick = last_shot_tick + interval};
  if (shots_left == 0) return result;
  result.pending = true;
  if (now < result.due_tick) return result;
  result.fired = true;
  result.shots_left = static_cast<u16>(shots_left - 1);
  // Counts from the due tick, not from now, so a late call does not shift the burst. With 3 shots
  // left, interval 10 and the last shot at 100, a call at 112 records tick 110, leaves 2 and is
  // due again at 120.
  result.shot_tick = result.due_tick;
  result.due_tick += interval;
  result.pending = shots_left > 1;
  return result;
}

}  // namespace zq::sim::weapon_execution
