// Teardown: what is left to do for a unit that has died, and the orders that aimed at it.
#include "sim/match-runtime/match-teardown.h"

#include <algorithm>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/saved-orders.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

// Counted in game ticks. remember() hands it to remember_sight together with the current tick, and
// Match::tick later lets remembered sight expire against the same clock.
constexpr u32 remembered_ticks = 60;
constexpr i32 smoke_interval = 15, smoke_ticks = 900;
using effect_particles::smoke_layer;
// -11468 / 65536 is about -0.175, so a wreck begins to sink at roughly one world unit in six
// ticks.
constexpr i32 sinking_speed = -11468;  // 16.16 world units in a tick

// Keeps the surroundings of a dying unit known for a while, but only for the player whose view is
// shown; for a unit of another player it does nothing. It has to run while the unit still has its
// place and definition.
void remember(Match& match, const zq::Unit& unit) {
  if (match.world.players[unit.player_id].player_id != match.world.viewing_player) return;
  const UnitDef& def = match_unit_def(match, unit);
  // The height is 16.16, so the shift keeps whole units: 40.5 is stored as 2654208 and passes 40.
  visibility_state::remember_sight(match.knowledge->remembered_sight, unit.place(), def.sight_distance,
                                   static_cast<u8>(def.model_height >> 16), remembered_ticks,
                                   static_cast<u32>(match.world.game_tick), sight_context(match));
}

// Kills what the unit carries, one passenger at a time from the head of the carry list.
// Self-destruction passes on to the passengers as such; with any other cause they count as lost
// with their carrier. The killer is handed on, so that the deaths can be credited to it.
void end_passengers(Match& match, unit_spawn::Slot& slot, DeathKind kind, unit_spawn::Slot* killer) {
  const DeathKind fate =
      kind == DeathKind::self_destruction ? DeathKind::self_destruction : DeathKind::lost_with_carrier;
  TickHost host(match);
  // set_down is expected to move first_carried on to the next passenger. The bounds test comes
  // before the index is used on the slots.
  while (slot.legacy.first_carried != no_unit && slot.legacy.first_carried.index < match.slots.size()) {
    const UnitRef first = slot.legacy.first_carried;
    unit_spawn::Slot& passenger = match.slots[first.index];
    host.scaled_damage(killer, passenger, lethal, static_cast<u32>(fate));
    set_down(match, passenger.index);
    // If the head has not changed, the passenger could not be taken off the list, and without this
    // return the loop would never end.
    if (slot.legacy.first_carried == first) return;
  }
}

// Takes the unit out of the spatial world. On false a fault has been raised, and the caller must
// not free the record, since the map may still refer to the unit.
bool leave_map(Match& match, unit_spawn::Slot& slot) {
  spatial_state::Unit& record = begin_spatial_change(match, slot);
  const auto error = spatial_state::remove_unit(record, match.land->spatial_world, match.land->map_listeners);
  if (error == spatial_state::Error::none) return true;
  match.fault.raise("death occupancy removal rejected spatial state");
  return false;
}

// Turns the slot back into an empty one. With in_play cleared, a second teardown returns at once,
// and with type_index 0 link_target_observer takes the unit for no target. Whatever needs the
// unit's type, script or flags must run earlier.
void free_record(Match& match, unit_spawn::Slot& slot) {
  zq::Unit& unit = slot.legacy;
  unit.has_movement = unit.has_script = 0;
  unit.state_flags &= ~(unit_state::in_play | unit_state::dying | unit_state::selected | unit_state::selectable);
  unit.type_index = 0;
  unit.health = 0;
  unit_spawn::record_slot_death(match.world, match.state.tables, unit);
  unit.def_index = 1;
  slot.script = slot.model = slot.movement = 0;
}

// Gives up the ground route of a unit. The navigation is released first because it lives inside
// the runtime that reset() destroys; a mirrored runtime skips that release and is only dropped.
void release_movement(Match& match, u16 unit) {
  auto& runtime = match.movement->ground_runtimes[unit];
  if (runtime && !runtime->mirrored) {
    ground_orders::release_navigation(match.routes->search_jobs.controller, runtime->navigation);
  }
  runtime.reset();
}

// --- Corpses ---

// The feature that a unit leaves when `level` corpses are gone through; past the last feature there is none.
u16 corpse_feature(const zq::World& world, const UnitDef& def, u8 level) {
  u16 feature = def.corpse;
  // Level 1 is the unit's own corpse, so the loop does not run. Level 3 follows dead_feature
  // twice, and a missing definition on the way ends the chain with none.
  for (; level > 1; --level) {
    const FeatureDef* const corpse = feature_runtime::definition_of(world, feature);
    if (!corpse) return feature_word::none;
    feature = static_cast<u16>(corpse->dead_feature);
  }
  // The loop checks each feature it leaves, not the one it arrives at, so the last one is checked
  // here.
  return feature_runtime::definition_of(world, feature) ? feature : feature_word::none;
}

// --- Statistics ---

void count_up(u16& counter) { ++counter; }

// Holds the facts of one death, so that the causes in record_death_statistics can pick the steps
// that apply to them. It keeps references and lives only for that call.
struct DeathCount {
  Match& match;
  const zq::Unit& unit;
  unit_spawn::Slot* killer;
  zq::Player* attacker;  // none when nobody did it
  // finished means that nothing was left to build. Kills of unfinished units are not counted,
  // neither for the player nor for the killing unit.
  bool finished, commander;

  zq::Player& owner() const { return match.world.players[unit.player_id]; }
  // With no attacker this is also true, as null differs from the owner; attacker_step therefore
  // tests the attacker first.
  bool by_another() const { return attacker != &owner(); }

  // Counts for the players. An ordinary kill needs a finished victim of another player, while the
  // commander counters ask for neither. The owner's commander loss is counted here even when there
  // is no attacker.
  void attacker_step() {
    if (finished && attacker && by_another()) count_up(attacker->kills);
    if (!commander) return;
    if (attacker) count_up(attacker->commander_kills);
    count_up(owner().commander_losses);
  }
  // Credits the single unit that did it, then tells the listeners. The unit_killed hook gets the
  // attacker's number as it stands, even no_player, whereas board_step stops at that value.
  void killer_step() {
    if (finished && killer && by_another()) count_up(killer->legacy.kill_count);
    const StatisticsHooks& hooks = match.listeners->statistics_hooks;
    if (hooks.unit_killed) hooks.unit_killed(hooks.user, unit.last_attacker_player);
    board_step();
  }
  void board_step();
};

void DeathCount::board_step() {
  if (unit.last_attacker_player == no_player) return;
  const KillBoardHooks& hooks = match.listeners->kill_board_hooks;
  const bool plays = attacker && simulation_state::takes_part(*attacker);
  // The hook is tested last, so promote_on_kill_board is asked even when nobody listens. In a
  // campaign, or for an attacker who takes no part, it is not called at all.
  if (!match.contest->outcome_settings.campaign && plays && scenario::promote_on_kill_board(match.world, *attacker) &&
      hooks.lead_changed) {
    hooks.lead_changed(hooks.user, unit.last_attacker_player, scenario::board_score(match.world, *attacker));
  }
  if (hooks.kill_counted) hooks.kill_counted(hooks.user, unit.last_attacker_player, owner().player_id);
}

}  // namespace

// For deaths whose cause is already written in the unit; the other fields of the outcome keep
// their defaults.
void teardown_dead_unit(Match& match, unit_spawn::Slot& slot) {
  teardown_dead_unit(match, slot, {.kind = static_cast<DeathKind>(slot.legacy.death_cause)});
}

namespace {

void release_air_driver(Match& match, u16 unit) {
  // Whether the driver is local must be read before the next line wipes it. A goal is cleared here
  // only when the driver was not local.
  if (!match.movement->air_drivers[unit].local) match.movement->air_goals[unit] = {};
  match.movement->air_drivers[unit] = {};
  // Other orders and other units may have an air goal that holds this unit, so each goal is
  // visited, not just its own.
  for (const auto& order : match.order_book->owned_orders)
    air::air_goal_unlink(order->air_goal, match.state.units[unit]);
  for (air::AirGoal& goal : match.movement->air_goals) air::air_goal_unlink(goal, match.state.units[unit]);
}

// Books a death by its cause. It reads the build state, the last attacker and the definition, so
// it must run before free_record.
void record_death_statistics(Match& match, unit_spawn::Slot& slot, DeathKind kind, unit_spawn::Slot* killer) {
  zq::Unit& unit = slot.legacy;
  const u8 by = unit.last_attacker_player;
  DeathCount count{match,
                   unit,
                   killer,
                   base::find_at(all_players(match.world), by),
                   unit.build_remaining == 0,
                   side_commander(match.world, unit)};
  zq::Player& owner = count.owner();
  switch (kind) {
    case DeathKind::weapon:
    case DeathKind::lost_with_carrier:
      count_up(owner.losses);
      // attacker_step already counts a lost commander for the owner. The other branch covers a
      // death without an attacking player, so that the loss is counted once either way.
      if (by != no_player) {
        count.attacker_step();
      } else if (count.commander) {
        count_up(owner.commander_losses);
      }
      count.killer_step();
      break;
    case DeathKind::self_destruction:
      if (allied(match, match.world.local_player, owner.player_id)) return;  // what a player gives up is no loss
      count_up(owner.losses);
      if (count.commander) count_up(owner.commander_losses);
      count.board_step();
      break;
    case DeathKind::reclaimed:
      // Reclaiming by nobody or by the owner is no loss. It leaves the switch but not the
      // function, so the metal below is still paid.
      if (by == no_player || by == unit.player_id) break;
      count_up(owner.losses);
      count.attacker_step();
      count.killer_step();
      break;
    default:
      break;
  }
  if (kind == DeathKind::reclaimed && killer) {
    // Only the part already built is paid back: with a cost of 200 and a quarter left to build,
    // 200 * (1 - 0.25) gives 150 metal.
    credit_metal(match, killer->legacy, match_unit_def(match, unit).build_cost_metal * (1 - unit.build_remaining));
  }
}

// Wakes the order and takes the dead unit out of both its target fields; a field that names some
// other unit is kept. It also cuts the list link, so a caller walking the list must read the next
// order beforehand.
void lose_target(RuntimeOrder& order, simulation_state::Unit& unit) {
  order.pending_events |= simulation_state::wake::work_stopped;
  if (order.target == &unit) order.target = nullptr;
  if (order.second_target == &unit) order.second_target = nullptr;
  order.next_observer = nullptr;
}

void release_target_observers(Match& match, simulation_state::Unit& unit) {
  const auto found = match.order_book->target_observers.find(unit.legacy.index);
  if (found == match.order_book->target_observers.end()) return;
  RuntimeOrder* order = found->second;
  // The list is taken out of the map before it is walked, so a later unit with the same index does
  // not inherit these orders.
  match.order_book->target_observers.erase(found);
  while (order) {
    RuntimeOrder* next = order->next_observer;
    lose_target(*order, unit);
    order = next;
  }
}

}  // namespace

// Carries a dead unit from its last sight to an empty slot. The order matters: reports,
// passengers, script, statistics, explosion and corpse read the record, and free_record then
// clears it. Only a unit still in play is handled, which makes a repeated call harmless.
void teardown_dead_unit(Match& match, unit_spawn::Slot& slot, const KillOutcome& outcome, bool settled_elsewhere) {
  zq::Unit& unit = slot.legacy;
  const u16 index = unit.index;
  if (!(unit.state_flags & unit_state::in_play)) return;
  if (match.listeners->event_hooks.unit_died)
    match.listeners->event_hooks.unit_died(match.listeners->event_hooks.user, match.world, index, outcome,
                                           settled_elsewhere);
  remember(match, unit);

  // Index 0 stands for no attacker. A killer may therefore be missing even when
  // last_attacker_player names a player.
  const u16 attacker = unit.last_attacker.index;
  unit_spawn::Slot* const killer = attacker != 0 ? base::find_at(match.slots, attacker) : nullptr;
  if (unit.carried_by != no_unit) set_down(match, index);
  end_passengers(match, slot, outcome.kind, killer);
  ScriptInstance* const script = script_of(match, index);
  // The script is called while the unit still has one, as free_record clears it. A severity of
  // zero or less calls nothing.
  if (settled_elsewhere && outcome.severity > 0 && script) {
    script->call("Killed", std::array<i32, 1>{outcome.severity}, true);
  }
  record_death_statistics(match, slot, outcome.kind, killer);
  match.assign_squad(slot, -1);
  scenario_unit_destroyed(match, slot, outcome.kind);
  weapon_execution::cancel_burst_spawners(match.world, {index});

  // After a refused removal the slot stays taken and in play, and the steps below are left out.
  if (!leave_map(match, slot)) return;
  if (match.world.sight_rules & sight_flag::line_of_sight) {
    visibility_state::clear_unit_sight(unit, match_unit_def(match, unit), match.world.players[unit.player_id],
                                       sight_context(match));
  }
  release_target_observers(match, slot.unit);
  // A unit that was still being built does not explode, and neither does one whose death has no
  // severity.
  if (unit.build_remaining == 0 && outcome.severity > 0) {
    explode_unit(match, slot, outcome.kind == DeathKind::self_destruction);
  }
  // The corpse takes its place, angles and definition from the unit, so it comes before
  // free_record. A corpse of kind left_wreck gives no smoke.
  if (outcome.corpse_level > 0) spawn_corpse(match, slot, outcome.corpse_level, outcome.kind != DeathKind::left_wreck);

  unbind_modern_unit(match, index);
  match.spawn->runtime(slot).instance.reset();
  free_record(match, slot);
  release_movement(match, index);
  release_air_driver(match, index);
  zq::Player& owner = match.world.players[unit.player_id];
  // A count already at zero is not lowered further and calls no hook; the hook runs only when the
  // last unit goes, from 1 to 0.
  if (owner.units_owned == 0 || --owner.units_owned != 0) return;
  if (match.listeners->death_hook.player_without_units)
    match.listeners->death_hook.player_without_units(match.listeners->death_hook.user, unit.player_id);
}

// Places the wreck for the given corpse level where the unit died. If the type leaves no feature
// at that level, or the cell lies off the map, there is neither wreck nor smoke.
void spawn_corpse(Match& match, unit_spawn::Slot& slot, u8 level, bool smoke) {
  const zq::Unit& unit = slot.legacy;
  const UnitDef* def = definition_of(match.world, unit);
  if (!def) return;
  const u16 feature = corpse_feature(match.world, *def, level);
  const i32 column = unit.footprint_x, row = unit.footprint_z;
  if (feature == feature_word::none || !match.world.plots || column < 0 || row < 0 ||
      column >= match.world.width_cells || row >= match.world.height_cells) {
    return;
  }
  const FixedVec3 position = unit.place();
  const i32 ground = match.sample_terrain_height(unit.x, unit.z);
  // Plots are stored row by row: row 3, column 5 on a map 128 cells wide is plot 389.
  const u32 plot = static_cast<u32>(row * match.world.width_cells + column);
  const feature_runtime::Angles angles{unit.roll, unit.heading, unit.pitch};
  feature_runtime::PlacedFeature* placed = feature_runtime::place_feature(match.world, feature_host(match), plot,
                                                                          feature, &position, &angles, unit.player_id);
  // Ground at or below sea level means that the wreck lies in water: it sinks and gives no smoke.
  if (placed && ground <= static_cast<u8>(match.world.sea_level)) {
    smoke = false;
    if (!(def->unit_flags & unit_flag_is_feature)) placed->velocity.y = sinking_speed;  // walls stay afloat
  } else if (placed && !unit.on_ground()) {
    placed->velocity.y = sinking_speed;  // gravity does the rest
  }
  // The wreck is listed only if its plot really holds this feature after the placement.
  if (match.world.plots[plot].feature == feature) {
    match.scenery->wrecks.push_back(
        {feature, position, static_cast<u16>(unit.pitch), unit.heading, static_cast<u16>(unit.roll), column, row});
  }
  if (smoke) {
    // The smoke of a unit that died in the air starts at the ground. The sampled height is in
    // whole units, so 12 becomes 786432 in 16.16.
    const FixedVec3 lies{position.x, unit.on_ground() ? position.y : ground * 65536, position.z};
    effect_particles::spawn_smoke_column(*match.scenery->effects, match.world, effect_host(match), lies, smoke_interval,
                                         smoke_ticks, smoke_layer);
  }
}

// --- Orders that aim at a unit ---

void link_target_observer(Match& match, RuntimeOrder& order, simulation_state::Unit* target) {
  // Puts the order at the head of the target's list, overwriting its next_observer. An order still
  // in another list must be unlinked first, or that list would be cut. An empty slot counts as no
  // target.
  if (target && target->legacy.type_index != 0) {
    RuntimeOrder*& first = match.order_book->target_observers[target->legacy.index];
    order.next_observer = first;
    first = &order;
    order.target = target;
  } else {
    order.target = nullptr;
    order.next_observer = nullptr;
  }
}

void unlink_target_observer(Match& match, RuntimeOrder& order) {
  if (!order.target) return;
  const auto found = match.order_book->target_observers.find(order.target->legacy.index);
  if (found != match.order_book->target_observers.end()) {
    // link points at whichever pointer leads to the order, so the head needs no case of its own.
    // Taking B out of A, B, C makes A point to C.
    RuntimeOrder** link = &found->second;
    while (*link && *link != &order) link = &(*link)->next_observer;
    if (*link) *link = order.next_observer;
    // An empty list is removed from the map, so an entry found there has at least one order.
    if (!found->second) match.order_book->target_observers.erase(found);
  }
  order.target = nullptr;
  order.next_observer = nullptr;
}

// Adds event bits to each order in the unit's list without changing the list or the targets; bits
// already pending stay set.
void wake_target_observers(Match& match, simulation_state::Unit& unit, u32 bits) {
  const auto found = match.order_book->target_observers.find(unit.legacy.index);
  if (found == match.order_book->target_observers.end()) return;
  for (RuntimeOrder* order = found->second; order; order = order->next_observer) order->pending_events |= bits;
}

}  // namespace zq::sim::match_runtime
