// The unit pass of a tick: what every unit does, and in which order.
#include <algorithm>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::simulation_state {

namespace {

// Runs one tick for the units of the players taking part. `update_units` walks the players and
// hands each occupied slot to `update_unit`, which goes through script, timers, health, orders,
// movement and height in that order. The first StepFault travels straight back up and ends the
// pass. With shared physics, weapon aim and player reports wait until all units have moved and the
// common step is complete; without it, they happen player by player. The remaining functions
// answer questions about units and players and change nothing.
constexpr u64 order_budget = 100000;
// Health percent and water damage share this beat. The percent is refreshed first, so water damage
// shows in it only at the next refresh, 30 ticks later.
constexpr i32 slow_update_ticks = 30;
constexpr i16 observer_camera_ticks = 90;

StepFault update_player_units(World& world, std::span<OrderQueue> queues, zq::Player& player, Host& host,
                              bool shared_physics) {
  const std::span<zq::Unit> units = player_units(world.legacy, player);
  for (zq::Unit& unit : units) {
    if (unit.type_index == 0) continue;
    ++world.legacy.units_ticked;
    host.update_wind_generator(unit);
    // Aims before the unit moves in this tick. With shared physics the aim is left to
    // `finish_shared_physics`.
    if (!shared_physics && simulated_here(player)) host.tick_weapon_aim(unit);
    // The place of a unit in the pool is also the place of its queue, which is why `update_units`
    // insists on equal sizes.
    const StepFault fault = update_unit(world, queues[&unit - world.legacy.units], unit, host, shared_physics);
    if (fault != StepFault::none) return fault;
  }
  return StepFault::none;
}

void report_local_player(World& world, zq::Player& player, Host& host) {
  if (world.report_local_players && simulated_here(player)) host.local_player_ticked(player);
}

// With a shared physical world weapons aim from where its step has put the units.
StepFault finish_shared_physics(World& world, Host& host) {
  // When the step fails, no weapon aims, no player is reported and the camera stays where it is.
  if (!host.complete_shared_physics()) return StepFault::shared_physics_failed;
  for (zq::Player& player : all_players(world.legacy)) {
    if (!takes_part(player)) continue;
    if (player.controller != controller::remote) {
      for (zq::Unit& unit : player_units(world.legacy, player)) {
        if (unit.type_index != 0) host.tick_weapon_aim(unit);
      }
    }
    report_local_player(world, player, host);
  }
  return StepFault::none;
}

// The key check comes before the countdown, so holding the key freezes the remaining time. From 90
// the view moves on at the 90th call that counts; a countdown already at 0 moves it at once.
void move_observer_camera(World& world, Host& host) {
  if (!world.observer_camera || host.is_key_down(observer_key)) return;
  if (--world.legacy.viewpoint_countdown > 0) return;
  world.legacy.viewpoint_countdown = observer_camera_ticks;
  host.select_next_viewpoint_unit();
  host.follow_next_selected(false);
}

// Runs for remote units too. The timers drop before the selection check, so a unit whose
// `action_timer` reaches 0 in this tick is no longer deselected because of it.
void count_down(const zq::World& world, zq::Unit& unit) {
  if (unit.short_timer != 0) --unit.short_timer;
  if (unit.action_timer != 0) --unit.action_timer;
  if ((unit.state_flags & unit_state::selected) && !unit_selectable(world, unit)) {
    unit.state_flags &= ~unit_state::selected;
  }
}

// Rounds down and stays within 0 to 100: health 150 of 400 gives 37, 1 of 300 gives 0, and
// negative health counts as 0. A type with no maximum is a fault, as the division needs one.
StepFault refresh_health_percent(const zq::World& world, zq::Unit& unit) {
  const UnitDef* def = definition_of(world, unit);
  if (!def) return StepFault::unit_without_type;
  if (def->max_damage == 0) return StepFault::zero_maximum_health;
  unit.health_percent_before = unit.health_percent;
  const u32 health = static_cast<u32>(std::max<i16>(unit.health, 0));
  unit.health_percent = static_cast<u8>(std::min(health * 100 / def->max_damage, 100u));
  return StepFault::none;
}

StepFault take_water_damage(const World& world, zq::Unit& unit, Host& host) {
  const UnitDef* def = definition_of(world.legacy, unit);
  if (!def) return StepFault::unit_without_type;
  if (world.legacy.water_damage_on == 0 || world.legacy.water_damage == 0 ||
      world.legacy.game_tick % slow_update_ticks != 0) {
    return StepFault::none;
  }
  // The upper half of `y` is the whole height. A unit exactly at sea level counts as in the water.
  const bool in_water = unit.y >> 16 <= static_cast<u8>(world.legacy.sea_level);
  if (!in_water || (def->unit_flags & unit_flag_can_hover)) return StepFault::none;
  host.apply_scaled_damage(unit, world.legacy.water_damage, static_cast<u32>(match_runtime::DeathKind::unnoticed));
  // Looked up again after the host has dealt the damage, because `repair_itself` follows the
  // definition without a check.
  return definition_of(world.legacy, unit) ? StepFault::none : StepFault::unit_without_type;
}

void repair_itself(const World& world, zq::Unit& unit, Host& host) {
  const UnitDef& def = *definition_of(world.legacy, unit);
  if (def.heal_time == 0 || unit.health >= static_cast<i64>(def.max_damage)) return;
  const auto& rule = host.rules->repair_healtime_self_heal;
  if (rule.skip_under_construction && unit.build_remaining != 0) return;
  // A tick repairs when it shares no bit with the mask. Mask 7 means every 8th tick, and a
  // `heal_time` of 15 every 16th. Other values give uneven beats: 10 passes ticks 0, 1, 4, 5, 16,
  // 17. A low byte of 0 passes every tick.
  const u32 mask = rule.cadence == 1 ? def.heal_time & 0xFFu : 7u;
  if ((static_cast<u32>(world.legacy.game_tick) & mask) == 0) host.regenerate_health(unit);
}

}  // namespace

// The range test relies on the order of the controller values, with `human` lowest and `remote`
// highest among those that play.
bool takes_part(const zq::Player& player) {
  return player.active != 0 && player.controller >= controller::human && player.controller <= controller::remote &&
         player.player_id != no_player;
}

StepFault update_units(World& world, std::span<OrderQueue> queues, Host& host) {
  if (queues.size() != world.legacy.unit_count) return StepFault::queues_do_not_cover_pool;
  world.legacy.units_ticked = 0;
  // Asked once and passed down, so that all units of the tick follow the same path.
  const bool shared_physics = host.shared_physics_enabled();
  for (zq::Player& player : all_players(world.legacy)) {
    if (!takes_part(player)) continue;
    const StepFault fault = update_player_units(world, queues, player, host, shared_physics);
    if (fault != StepFault::none) return fault;
    if (!shared_physics) report_local_player(world, player, host);
  }
  const StepFault fault = shared_physics ? finish_shared_physics(world, host) : StepFault::none;
  if (fault == StepFault::none) move_observer_camera(world, host);
  return fault;
}

// A unit simulated elsewhere gets only its script, timers, health percent and death here; `act`
// holds what the simulating machine alone does.
StepFault update_unit(World& world, OrderQueue& queue, zq::Unit& unit, Host& host, bool shared_physics) {
  const auto act = [&] {
    StepFault fault = take_water_damage(world, unit, host);
    if (fault != StepFault::none) return fault;
    repair_itself(world, unit, host);
    fault = primary_orders(world, queue, unit, host, order_budget);
    if (fault != StepFault::none) return fault;
    // Whatever fault the secondary queue reports, the caller sees `budget`.
    if (secondary_orders(world, queue, unit, host, order_budget) != StepFault::none) return StepFault::budget;
    if (unit.has_movement == 0) return StepFault::none;
    host.movement_tick(unit);
    // When the physical world has already set the height, `update_height` must not overwrite it.
    if (shared_physics && host.physical_height(unit)) return StepFault::none;
    return update_height(world, unit, host);
  };

  if (unit.has_script != 0) host.tick_script(unit, 1);
  count_down(world.legacy, unit);
  if (world.legacy.game_tick % slow_update_ticks == 0) {
    const StepFault fault = refresh_health_percent(world.legacy, unit);
    if (fault != StepFault::none) return fault;
  }
  if (locally_simulated(world.legacy, unit)) {
    const StepFault fault = act();
    if (fault != StepFault::none) return fault;
  }
  // Comes last, so a unit marked as dying by its own damage or orders is killed in the same tick.
  // A fault above returns before this.
  if (unit.state_flags & unit_state::dying) host.kill_unit(unit, unit.death_cause);
  return StepFault::none;
}

StepFault update_height(World& world, zq::Unit& unit, Host& host) {
  const UnitDef* def = definition_of(world.legacy, unit);
  if (!def) return StepFault::unit_without_type;
  const bool hovers = def->unit_flags & unit_flag_can_hover;
  if (!hovers && !(unit.state_flags & unit_state::moved)) return StepFault::none;
  // Cleared before the ground check, so a unit in the air uses up its mark as well. Hovering units
  // go on without the mark.
  unit.state_flags &= ~unit_state::moved;
  if (unit.has_movement == 0 || !unit.on_ground()) {
    return StepFault::none;
  }
  // Whole units; the factor 65536 below turns them into fixed point. With sea level 75 and
  // waterline 5 the surface is 70. Over ground at 60, an upright hovering unit stands at 70,
  // another upright one at 60, and a floater at 70.
  const i32 surface = static_cast<u8>(world.legacy.sea_level) - def->waterline;
  if (def->unit_flags & unit_flag_upright) {
    const i32 ground = host.terrain_height_under(unit);
    unit.y = (hovers ? std::max(ground, surface) : ground) * 65536;
  } else if (def->unit_flags & unit_flag_floater) {
    unit.y = surface * 65536;
  } else {
    host.settle_on_ground(unit);
  }
  return StepFault::none;
}

// The factor 8 fits the eight-tick beat that `repair_itself` uses for cadences other than 1: one
// repair carries the work of eight ticks. Cadence 1 reads `heal_time` as signed.
f32 self_heal_rate(const data::match_rules::RepairHealtimeSelfHeal& rule, u16 heal_time) {
  if (rule.cadence == 1)
    return static_cast<f32>(static_cast<i16>(heal_time) * rule.work_multiplier * 8 / ticks_a_second);
  return static_cast<f32>(heal_time * static_cast<u32>(rule.work_multiplier) * 8 / ticks_a_second);
}

// --- Questions ---

bool locally_simulated(const zq::World& world, const zq::Unit& unit) {
  const zq::Player* const owner = owner_of(world, unit);
  return owner && simulated_here(*owner);
}

bool locally_simulated(const Unit& unit) {
  const Player* owner = unit.owner;
  return owner && simulated_here(owner->legacy);
}

bool unit_selectable(const zq::World& world, const zq::Unit& unit) {
  if (!(unit.state_flags & unit_state::selectable) || unit.build_remaining > 0 || unit.build_remaining < 0) {
    return false;
  }
  if (unit.action_timer != 0) return false;
  if (unit.carried_by == no_unit) return world.unit_count > 0;
  // A carrier that cannot be found makes the unit unselectable.
  const zq::Unit* const carrier = unit_of(world, unit.carried_by);
  return carrier && (carrier->state_flags & unit_state::air_base);  // units on an air base take orders
}

// Returns null when nobody qualifies. Players are excluded by their id; an id past the end of
// `excluded` is not excluded, so an empty span shuts out nobody.
zq::Unit* nearest_candidate_unit(zq::World& world, std::span<const u8> excluded, i32 x, i32 z, CandidateFilter filter) {
  namespace state = unit_state;
  const u32 busy = filter.ground_targets ? state::withheld | 0xA : state::withheld;
  const auto candidate = [&](const zq::Unit& unit) {
    if (!(unit.state_flags & state::in_play) || (unit.activation & activation_bit::cloaked) ||
        (unit.state_flags & busy))
      return false;
    if (!filter.ground_targets && unit.in_air()) return false;
    return !filter.skip_submerged || unit.sea_occupy != 3;
  };
  zq::Unit* nearest = nullptr;
  i32 least = 0;
  for (const zq::Player& player : all_players(world)) {
    if (!takes_part(player) || (player.player_id < excluded.size() && excluded[player.player_id] != 0)) continue;
    for (zq::Unit& unit : player_units(world, player)) {
      if (!candidate(unit)) continue;
      const i64 dx = i64{x} - unit.x, dz = i64{z} - unit.z;
      // Squared distance in whole units, which orders units as the distance would without a root.
      // An offset of 3 and 4 units gives 9 + 16 = 25; an offset below one unit on an axis counts
      // as 0.
      const i32 distance = static_cast<i32>((dx * dx >> 32) + (dz * dz >> 32));
      // On a tie the unit met first stays. `wanted` is asked last, so it runs only for units that
      // would become the nearest.
      if ((nearest && distance >= least) || (filter.wanted && !filter.wanted(unit))) continue;
      nearest = &unit;
      least = distance;
    }
  }
  return nearest;
}

}  // namespace zq::sim::simulation_state
