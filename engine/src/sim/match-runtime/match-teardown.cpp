// Teardown: what is left to do for a unit that has died, and the orders that aimed at it.
#include <algorithm>

#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/world-view.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

constexpr u32 target_lost = 0x08;  // event of orders that aim at a unit
constexpr u32 remembered_ticks = 60;
constexpr i32 lethal = 30000;
constexpr i32 smoke_interval = 15, smoke_ticks = 900;
constexpr u32 smoke_layer = 9;
constexpr i32 sinking_speed = -11468;  // 16.16 world units in a tick

// What sight needs to know of a unit; none when its type or owner is not known.
struct Observer {
  const UnitDef* def = nullptr;
  const zq::Player* owner = nullptr;
  explicit operator bool() const { return def && owner; }
};
Observer observer(const Match& match, const zq::Unit& unit) {
  const bool owned = unit.player_id < player_count;
  return {definition_of(match.world, unit), owned ? &match.world.players[unit.player_id] : nullptr};
}

void remember(Match& match, const zq::Unit& unit) {
  const Observer seen = observer(match, unit);
  if (!seen || seen.owner->player_id != match.world.viewing_player) return;
  visibility_state::remember_sight(match.remembered_sight, {unit.x, unit.y, unit.z}, seen.def->sight_distance,
                                   static_cast<u8>(seen.def->model_height >> 16), remembered_ticks,
                                   static_cast<u32>(match.world.game_tick), match.sight_context());
}

void end_passengers(Match& match, unit_spawn::Slot& slot, DeathKind kind, unit_spawn::Slot* killer) {
  const DeathKind fate =
      kind == DeathKind::self_destruction ? DeathKind::self_destruction : DeathKind::lost_with_carrier;
  TickHost host(match);
  while (slot.legacy.first_carried != no_unit && slot.legacy.first_carried.index() < match.slots.size()) {
    const UnitRef first = slot.legacy.first_carried;
    unit_spawn::Slot& passenger = match.slots[first.index()];
    host.scaled_damage(killer, passenger, lethal, static_cast<u32>(fate));
    match.set_carry_link(passenger.index, 0, -1, 1);
    if (slot.legacy.first_carried == first) return;
  }
}

bool leave_map(Match& match, unit_spawn::Slot& slot) {
  spatial_state::Unit& record = match.begin_spatial_change(slot);
  const auto error = spatial_state::remove_unit(record, match.spatial_world, match.map_listeners);
  if (error == spatial_state::Error::none) return true;
  match.fault.raise("death occupancy removal rejected spatial state");
  return false;
}

void free_record(Match& match, unit_spawn::Slot& slot) {
  zq::Unit& unit = slot.legacy;
  unit.has_movement = unit.has_script = 0;
  unit.state_flags &= ~(unit_state::in_play | unit_state::dying | unit_state::selected | unit_state::selectable);
  unit.type_index = 0;
  unit.health = 0;
  unit_spawn::record_slot_death(match.world, match.state.tables, unit);
  slot.unit.definition = match.inputs.types.data();
  slot.script = slot.model = slot.movement = 0;
}

void release_movement(Match& match, u16 unit) {
  auto& runtime = match.ground_runtimes[unit];
  if (runtime && !runtime->mirrored) {
    ground_orders::release_navigation(match.search_jobs.controller, runtime->navigation);
  }
  runtime.reset();
}

// --- Corpses ---

// The feature that a unit leaves when `level` corpses are gone through; past the last feature there is none.
u16 corpse_feature(const zq::World& world, const UnitDef& def, u8 level) {
  u16 feature = def.corpse;
  for (; level > 1; --level) {
    if (feature > feature_word::last_feature || feature >= world.feature_def_count) return feature_word::none;
    feature = static_cast<u16>(world.feature_defs[feature].dead_feature);
  }
  return feature < world.feature_def_count ? feature : feature_word::none;
}

// --- Statistics ---

void count_up(u16& counter) { ++counter; }

struct DeathCount {
  Match& match;
  const zq::Unit& unit;
  unit_spawn::Slot* killer;
  zq::Player* attacker;  // none when nobody did it
  bool finished, commander;

  zq::Player& owner() const { return match.world.players[unit.player_id]; }
  bool by_another() const { return attacker != &owner(); }

  void attacker_step() {
    if (finished && attacker && by_another()) count_up(attacker->kills);
    if (!commander) return;
    if (attacker) count_up(attacker->commander_kills);
    count_up(owner().commander_losses);
  }
  void killer_step() {
    if (finished && killer && by_another()) count_up(killer->legacy.kill_count);
    const StatisticsHooks& hooks = match.statistics_hooks;
    if (hooks.unit_killed) hooks.unit_killed(hooks.user, unit.last_attacker_player);
    board_step();
  }
  void board_step();
};

void DeathCount::board_step() {
  if (unit.last_attacker_player == no_player) return;
  const KillBoardHooks& hooks = match.kill_board_hooks;
  const bool plays = attacker && attacker->active != 0 && attacker->controller >= controller::human &&
                     attacker->controller <= controller::remote && attacker->player_id != no_player;
  if (!match.outcome_settings.campaign && plays && scenario::promote_on_kill_board(match.world, *attacker) &&
      hooks.lead_changed) {
    hooks.lead_changed(hooks.user, unit.last_attacker_player, scenario::board_score(match.world, *attacker));
  }
  if ((match.world.view.display_flags & display_kill_board_pinned) && hooks.kill_counted) {
    hooks.kill_counted(hooks.user, unit.last_attacker_player, owner().player_id);
  }
}

}  // namespace

void Match::teardown_dead_unit(Slot& slot) {
  teardown_dead_unit(slot, {.kind = static_cast<DeathKind>(slot.legacy.death_cause)});
}

void Match::teardown_dead_unit(Slot& slot, const KillOutcome& outcome, bool settled_elsewhere) {
  zq::Unit& unit = slot.legacy;
  const u16 index = unit.index;
  if (!(unit.state_flags & unit_state::in_play)) return;
  if (event_hooks.unit_died) event_hooks.unit_died(event_hooks.user, world, index, outcome, settled_elsewhere);
  remember(*this, unit);

  const u16 attacker = unit.last_attacker.index();
  Slot* killer = attacker != 0 && attacker < slots.size() ? &slots[attacker] : nullptr;
  if (unit.carried_by != no_unit) set_carry_link(index, 0, -1, 1);
  end_passengers(*this, slot, outcome.kind, killer);
  const UnitInstance* posed = instance(index);
  if (settled_elsewhere && outcome.severity > 0 && posed && posed->script) {
    posed->script->call("Killed", std::array<i32, 1>{outcome.severity}, true);
  }
  record_death_statistics(slot, outcome.kind, killer);
  assign_squad(slot, -1);
  scenario_unit_destroyed(slot, outcome.kind);
  weapon_execution::cancel_burst_spawners(world, index + 1u);

  if (!leave_map(*this, slot)) return;
  if (const Observer seen = observer(*this, unit);
      seen && (world.sight_rules & visibility_state::sight_flag::line_of_sight)) {
    visibility_state::clear_unit_sight(unit, *seen.def, *seen.owner, sight_context());
  }
  release_target_observers(slot.unit);
  if (unit.build_remaining == 0 && outcome.severity > 0) {
    explode_unit(slot, outcome.kind == DeathKind::self_destruction);
  }
  if (outcome.corpse_level > 0) spawn_corpse(slot, outcome.corpse_level, outcome.kind != DeathKind::left_wreck);

  unbind_modern_unit(index);
  spawn->runtime(slot).instance.reset();
  free_record(*this, slot);
  release_movement(*this, index);
  release_air_driver(index);
  zq::Player& owner = world.players[unit.player_id];
  if (owner.units_owned == 0 || --owner.units_owned != 0) return;
  if (death_hook.player_without_units) death_hook.player_without_units(death_hook.user, unit.player_id);
}

void Match::release_air_driver(u16 unit) {
  if (!air_drivers[unit].local) air_goals[unit] = {};
  air_drivers[unit] = {};
  for (const auto& order : owned_orders) air::air_goal_unlink(order->air_goal, state.units[unit]);
  for (air::AirGoal& goal : air_goals) air::air_goal_unlink(goal, state.units[unit]);
}

void Match::spawn_corpse(Slot& slot, u8 level, bool smoke) {
  const zq::Unit& unit = slot.legacy;
  const UnitDef* def = definition_of(world, unit);
  if (!def) return;
  const u16 feature = corpse_feature(world, *def, level);
  const i32 column = unit.footprint_x, row = unit.footprint_z;
  if (feature == feature_word::none || !world.plots || column < 0 || row < 0 || column >= world.width_cells ||
      row >= world.height_cells) {
    return;
  }
  const FixedVec3 position{unit.x, unit.y, unit.z};
  const i32 ground = sample_terrain_height(unit.x, unit.z);
  const u32 plot = static_cast<u32>(row * world.width_cells + column);
  const feature_runtime::Angles angles{unit.roll, unit.heading, unit.pitch};
  feature_runtime::PlacedFeature* placed =
      feature_runtime::place_feature(world, feature_host(), plot, feature, &position, &angles, unit.player_id);
  if (placed && ground <= static_cast<u8>(world.sea_level)) {
    smoke = false;
    if (!(def->unit_flags & unit_flag_is_feature)) placed->velocity.y = sinking_speed;  // walls stay afloat
  }
  if (world.plots[plot].feature == feature) {
    wrecks.push_back(
        {feature, position, static_cast<u16>(unit.pitch), unit.heading, static_cast<u16>(unit.roll), column, row});
  }
  if (smoke) {
    effect_particles::spawn_smoke_column(*effects, world, effect_host(), position, smoke_interval, smoke_ticks,
                                         smoke_layer);
  }
}

void Match::record_death_statistics(Slot& slot, DeathKind kind, Slot* killer) {
  zq::Unit& unit = slot.legacy;
  const u8 by = unit.last_attacker_player;
  if (unit.player_id < player_count) {
    DeathCount count{*this,
                     unit,
                     killer,
                     by < player_count ? &world.players[by] : nullptr,
                     unit.build_remaining == 0,
                     side_commander(world, unit)};
    zq::Player& owner = count.owner();
    switch (kind) {
      case DeathKind::weapon:
      case DeathKind::lost_with_carrier:
        count_up(owner.losses);
        if (by != no_player) {
          count.attacker_step();
        } else if (count.commander) {
          count_up(owner.commander_losses);
        }
        count.killer_step();
        break;
      case DeathKind::self_destruction:
        if (allied(world.local_player, owner.player_id)) return;
        count_up(owner.losses);
        if (count.commander) count_up(owner.commander_losses);
        count.board_step();
        break;
      case DeathKind::reclaimed:
        if (by == no_player || by == unit.player_id) break;
        count_up(owner.losses);
        count.attacker_step();
        count.killer_step();
        break;
      default:
        break;
    }
  }
  const UnitDef* def = definition_of(world, unit);
  if (kind == DeathKind::reclaimed && killer && def) {
    credit_metal(killer->legacy, def->build_cost_metal * (1 - unit.build_remaining));
  }
}

// --- Orders that aim at a unit ---

void Match::link_target_observer(RuntimeOrder& order, UnitView* target) {
  if (target && target->legacy.type_index != 0) {
    RuntimeOrder*& first = target_observers[target->legacy.index];
    order.next_observer = first;
    first = &order;
    order.target = target;
  } else {
    order.target = nullptr;
    order.next_observer = nullptr;
  }
}

void Match::unlink_target_observer(RuntimeOrder& order) {
  if (!order.target) return;
  const auto found = target_observers.find(order.target->legacy.index);
  if (found != target_observers.end()) {
    RuntimeOrder** link = &found->second;
    while (*link && *link != &order) link = &(*link)->next_observer;
    if (*link) *link = order.next_observer;
    if (!found->second) target_observers.erase(found);
  }
  order.target = nullptr;
  order.next_observer = nullptr;
}

void Match::release_target_observers(UnitView& unit) {
  const auto found = target_observers.find(unit.legacy.index);
  if (found == target_observers.end()) return;
  RuntimeOrder* order = found->second;
  target_observers.erase(found);
  while (order) {
    RuntimeOrder* next = order->next_observer;
    lose_target(*order, unit);
    order = next;
  }
}

void Match::lose_target(RuntimeOrder& order, UnitView& unit) {
  order.pending_events |= target_lost;
  if (order.target == &unit) order.target = nullptr;
  if (order.second_target == &unit) order.second_target = nullptr;
  order.next_observer = nullptr;
}

void Match::wake_target_observers(UnitView& unit, u32 bits) {
  const auto found = target_observers.find(unit.legacy.index);
  if (found == target_observers.end()) return;
  for (RuntimeOrder* order = found->second; order; order = order->next_observer) order->pending_events |= bits;
}

}  // namespace zq::sim::match_runtime
