// Tick host: which mission carries out an order, and how an order ends.
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/air/air.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/units/mirrored-movement.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::match_runtime {

namespace {

using data::UnitAnnouncementCategory;
using simulation_state::no_wake_tick;
namespace wake_bit = simulation_state::wake;
namespace class_flag = simulation_state::class_flag;
namespace kinds = data::mission_types;

constexpr i32 circle_radius = 8 * 65536;  // of aircraft that wait for orders, and up to 31 units more

// The missions that the dispatch carries out itself.
struct OwnMissions {
  TickHost& host;
  unit_spawn::Slot& slot;
  simulation_state::Order& order;

  Match& match() { return host.match; }
  u32 now() { return static_cast<u32>(match().world.game_tick); }
  const zq::UnitDef* definition() { return definition_of(match().world, slot.legacy); }

  u32 be_paralysed(ground_orders::GroundRuntime* ground);
  u32 get_repaired();
  u32 wait_in_the_air();
  u32 circle(const zq::UnitDef& def);
};

u32 OwnMissions::be_paralysed(ground_orders::GroundRuntime* ground) {
  struct User {
    OwnMissions& missions;
    ground_orders::GroundRuntime* ground;
    RuntimeOrder& runtime;
  } user{*this, ground, host.owned(order)};
  unit_health::ParalysisHooks hooks;
  hooks.user_data = &user;
  hooks.weapon_cleared = [](void* u, zq::Unit& unit, u32 weapon) {
    static_cast<User*>(u)->missions.match().target_cleared(unit, weapon);
  };
  hooks.set_unit_flag = [](void* u, zq::Unit&, u8 bit, bool on) {
    OwnMissions& missions = static_cast<User*>(u)->missions;
    missions.match().set_activation(missions.slot, bit, on);
  };
  hooks.released = [](void* u, u32) {
    auto& [missions, runtime, own] = *static_cast<User*>(u);
    if (!own.goal || !runtime) return;
    auto view = missions.host.view(missions.slot, *runtime);
    ground_orders::install_goal(view, nullptr, missions.now(), missions.host);
    own.goal.reset();
  };

  auto remaining = static_cast<u32>(user.runtime.parameter);
  const auto step = unit_health::paralyzed_mission_step(slot.legacy, remaining, hooks);
  user.runtime.parameter = static_cast<i32>(remaining);
  if (step.result == simulation_state::step_next) {
    order.wait_mask |= wake_bit::timer;
    order.wake_tick = now() + step.ticks;
  }
  return step.result;
}

u32 OwnMissions::get_repaired() {
  const RuntimeOrder& runtime = host.owned(order);
  const bool has_pad = runtime.target || runtime.second_target;
  const zq::UnitDef* const def = definition();
  if (!def && order.phase == 0 && has_pad) {
    match().fault.raise("VTOL_GetRepaired unit has no type");
    return simulation_state::step_failed;
  }
  if (!has_pad) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::cant, "Repair aborted.");
    return simulation_state::step_failed;
  }
  if (order.phase == 1) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::repair, "Unit repaired");
    return simulation_state::step_done;
  }
  if (order.phase != 0) return simulation_state::step_give_up;
  if (static_cast<i64>(def ? def->max_damage : 0) <= slot.legacy.health) return simulation_state::step_next;
  order.wait_mask |= wake_bit::timer | wake_bit::work_stopped;
  order.wake_tick = now() + 30;
  return simulation_state::step_keep;
}

u32 OwnMissions::wait_in_the_air() {
  const zq::UnitDef* const def = definition();
  if (!slot.legacy.has_movement || !def || !(def->unit_flags & unit_flag_can_fly))
    return simulation_state::step_give_up;
  RuntimeOrder& runtime = host.owned(order);
  switch (order.phase) {
    case 0:
      match().release_tracked_weapons(slot, all_weapons);
      order.wait_mask |= wake_bit::timer | wake_bit::target_cloaked;
      order.wake_tick = now() + 1;
      runtime.anchor_x = static_cast<i16>(slot.legacy.x >> 16);
      runtime.anchor_z = static_cast<i16>(slot.legacy.z >> 16);
      return simulation_state::step_next;
    case 1: {
      auto view = host.view(slot, host.ground(slot.unit));
      simulation_state::Unit* const target = host.find_target(view);
      if (!target || !host.issue_attack(view, *target)) return simulation_state::step_next;
      order.phase = 0;
      return simulation_state::step_rest;
    }
    case 2:
      return circle(*def);
    default:
      return simulation_state::step_give_up;
  }
}

u32 OwnMissions::circle(const zq::UnitDef& def) {
  u32 longest_delay = 30;
  if ((slot.legacy.state_flags & unit_state::layer_mask) != unit_state::in_air) {
    order.wait_mask |= wake_bit::timer | wake_bit::target_cloaked;
  } else {
    if (slot.legacy.first_carried == no_unit) {
      insert_ground_order(match(), slot.index, kinds::vtol_land_if_can, nullptr, 0, 0);
      return simulation_state::step_done;
    }
    RuntimeOrder& runtime = host.owned(order);
    const auto angle = static_cast<u16>(host.random_bounded(65536));
    const i32 radius = static_cast<i32>(host.random_bounded(32)) * 65536 + circle_radius;
    const FixedVec3 point{runtime.anchor_x * 65536 - unit_movement::sine_scaled(angle, radius), 0,
                          runtime.anchor_z * 65536 - unit_movement::cosine_scaled(angle, radius)};
    air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy, point);
    air::air_goal_set_altitude(goal, host.air_host(), def.cruise_alt);
    host.install_air_goal(slot, runtime, &goal);
    order.wait_mask |= wake_bit::timer;
    longest_delay = 15;
  }
  order.phase = 1;
  order.wake_tick = now() + 30 + host.random_bounded(longest_delay);
  return simulation_state::step_keep;
}

}  // namespace

u32 TickHost::dispatch_mission(simulation_state::World*, zq::Unit& unit, Order& order, u32 events) {
  Slot& place = slot(unit_view(unit));
  if (order.kind == kinds::none) return simulation_state::step_done;

  OwnMissions missions{*this, place, order};
  if (order.kind == kinds::vtol_get_repaired) return missions.get_repaired();
  const bool own = order.kind == kinds::move_ground || order.kind == kinds::paralyze || order.kind == kinds::standby ||
                   order.kind == kinds::vtol_standby;
  if (!own) {
    for (const auto dispatch : {&TickHost::dispatch_ground_mission, &TickHost::dispatch_vtol_mission,
                                &TickHost::dispatch_vtol_build_mission, &TickHost::dispatch_air_attack_mission}) {
      if (const auto result = (this->*dispatch)(place, order, events)) return *result;
    }
    match.fault.raise("mission kind outside the ground order handlers");
    return simulation_state::step_failed;
  }

  ground_orders::GroundRuntime* const runtime = match.movement->ground_runtimes.at(place.index).get();
  if (order.kind == kinds::paralyze) return missions.be_paralysed(runtime);
  if (order.kind == kinds::vtol_standby) return missions.wait_in_the_air();
  if (order.kind == kinds::standby && !runtime && order.phase == 0) return simulation_state::step_give_up;
  auto ground_view = view(place, ground(place.unit));
  if (order.kind == kinds::standby) return ground_orders::standby(ground_view, order, missions.now(), *this);
  return ground_orders::move_ground(ground_view, order, owned(order), events, missions.now(), *this);
}

void TickHost::queue_default_mission(simulation_state::World&, zq::Unit& unit) {
  const u8 kind = match_unit_def(match, unit).default_mission;
  switch (kind) {
    case kinds::get_built:
    case kinds::standby_mine:
      break;
    case kinds::follow_ground:
    case kinds::move_ground:
    case kinds::patrol:
    case kinds::standby:
    case kinds::vtol_land_if_can:
    case kinds::vtol_move:
    case kinds::vtol_standby:
      if (match.movement->ground_runtimes.at(unit.index)) break;
      return;
    default:
      return;
  }
  RuntimeOrder& order = insert_ground_order(match, unit.index, kind, nullptr, 0, 0);
  order.order_flags |= simulation_state::order_flag::transient;
}

void TickHost::destroy_order(zq::Unit& unit, Order& order) {
  Slot& place = slot(unit_view(unit));
  RuntimeOrder& runtime = owned(order);
  if (order.wait_mask & wake_bit::cancelled) dispatch_mission(nullptr, unit, order, wake_bit::cancelled);
  stop_building(place, runtime);

  if (const auto& movement = match.movement->ground_runtimes.at(place.index); movement && runtime.goal) {
    if (movement->navigation.goal == runtime.goal.get()) {
      auto ground_view = view(place, *movement);
      ground_orders::install_goal(ground_view, nullptr, static_cast<u32>(match.world.game_tick), *this);
    }
    runtime.goal.reset();
  }
  air::AirDriver& driver = match.movement->air_drivers.at(place.index);
  if (driver.goal == &runtime.air_goal) air::air_driver_set_goal(driver, nullptr);
  runtime.air_goal = {};

  if (!(order.class_flags & class_flag::keeps_weapon_targets)) match.spawn->reset_weapon_targets(unit, all_weapons);
  unlink_target_observer(match, runtime);
  free_order(match, order);
}

void TickHost::stop_building(Slot& slot, RuntimeOrder& order) {
  if (!(order.class_flags & class_flag::told_script)) return;
  if (ScriptInstance* const script = script_of(match, slot.index)) script->call_no_arguments("StopBuilding", false);
  share_named_script_start(match, slot.index, "StopBuilding", 0, {});
  order.class_flags &= static_cast<u8>(~class_flag::told_script);
}

void TickHost::take_off(Slot& slot, RuntimeOrder& order) {
  match.release_tracked_weapons(slot, all_weapons);
  if (slot.legacy.carried_by != no_unit) set_carry_link(match, slot.index, 0, -1, unit_state::on_ground);
  match.set_activation(slot, activation_bit::active, true);
  const auto& runtime = match.movement->ground_runtimes.at(slot.index);
  if (!runtime || (runtime->motion.flags & unit_state::layer_mask) != unit_state::on_ground) return;
  set_movement_layer(match, slot, *runtime, unit_state::in_air);
  air::AirGoal goal =
      air::air_goal_at_point(&order.pending_events, &slot.legacy, {slot.legacy.x, slot.legacy.y, slot.legacy.z});
  air::air_goal_set_altitude(goal, air_host(), static_cast<i16>(match_unit_def(match, slot.legacy).cruise_alt / 2));
  install_air_goal(slot, order, &goal);
  order.wait_mask |= wake_bit::goal_reached | wake_bit::goal_unreachable | wake_bit::goal_ended;
}

}  // namespace zq::sim::match_runtime
