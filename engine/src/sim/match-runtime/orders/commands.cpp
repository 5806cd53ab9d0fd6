// Commands: what each thing that a player can tell a unit to do becomes for a unit of its kind.
#include "sim/match-runtime/orders/commands.h"

#include <algorithm>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;

// The first kind is for aircraft.
u8 kind_for(Match& match, u16 unit, u8 flying, u8 other) {
  const zq::Unit& record = view_of(match, unit).legacy;
  if (record.type_index == 0) return other;
  return match_unit_def(match, record).unit_flags & unit_flag_can_fly ? flying : other;
}

RuntimeOrder& command_at_unit(Match& match, u16 unit, u8 kind, u16 target, bool queued) {
  simulation_state::Unit& aim = view_of(match, target);
  RuntimeOrder& order = issue_queued_command(match, unit, kind, {aim.legacy.x, aim.legacy.y, aim.legacy.z}, queued);
  if (!owned_extra(match, order)) return order;
  order.target = &aim;
  link_target_observer(match, order, &aim);
  return order;
}

}  // namespace

FixedVec3 snap_build_position(const FixedVec3& point, i16 width, i16 depth) {
  const auto snap = [](i32 middle, i32 plots) { return middle_of_plots(first_plot(middle, plots), plots); };
  return {snap(point.x, width), point.y, snap(point.z, depth)};
}

kinds::Kind patrol_kind(const UnitDef& type, bool moves) {
  if (!moves) return kinds::queued_patrol;
  const bool flies = type.unit_flags & unit_flag_can_fly;
  if (type.ability_flags & unit_ability_reclaim) return flies ? kinds::vtol_repair_patrol : kinds::repair_patrol;
  return flies ? kinds::vtol_patrol : kinds::patrol;
}

RuntimeOrder& issue_cloak(Match& match, u16 unit, bool on) {
  return issue_state_order(match, unit, on ? kinds::cloak_on : kinds::cloak_off, 0);
}

RuntimeOrder& issue_mobile_build(Match& match, u16 unit, u16 type, const FixedVec3& point, bool queued, u8 facing) {
  const u8 kind = kind_for(match, unit, kinds::vtol_mobile_build, kinds::mobile_build);
  RuntimeOrder& order = issue_queued_command(match, unit, kind, point, queued);
  if (!owned_extra(match, order)) return order;
  order.work_type = type;
  order.build_facing = facing & 3;
  return order;
}

RuntimeOrder& issue_patrol(Match& match, u16 unit, const FixedVec3& point, bool queued) {
  const bool moves = match.movement->ground_runtimes.at(unit) != nullptr;
  const zq::Unit& record = view_of(match, unit).legacy;
  if (record.type_index == 0) return refused_order(match);
  return issue_queued_command(match, unit, patrol_kind(match_unit_def(match, record), moves), point, queued);
}

RuntimeOrder& issue_feature_reclaim(Match& match, u16 unit, const FixedVec3& point, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_reclaim, kinds::reclaim);
  return issue_queued_command(match, unit, kind, point, queued);
}

RuntimeOrder& issue_build_weapon(Match& match, u16 unit, i32 value, i32 count) {
  RuntimeOrder& order = insert_ground_order(match, unit, kinds::build_weapon, nullptr, value, 0);
  if (!owned_extra(match, order)) return order;
  order.work_counter = order.work_type = value;
  order.work_count = count;
  return order;
}

RuntimeOrder& issue_attack_special(Match& match, u16 unit, const FixedVec3& point, bool queued, u16 target) {
  RuntimeOrder& order = issue_queued_command(match, unit, kinds::attack_special, point, queued);
  if (!owned_extra(match, order)) return order;
  order.origin = point;
  order.work_counter = 2;
  if (target != 0) link_target_observer(match, order, &view_of(match, target));
  return order;
}

RuntimeOrder& issue_building_build(Match& match, u16 unit, u16 type, i32 count, bool queued) {
  const zq::Unit& factory = view_of(match, unit).legacy;
  RuntimeOrder& order =
      issue_queued_command(match, unit, kinds::building_build, {factory.x, factory.y, factory.z}, queued);
  if (!owned_extra(match, order)) return order;
  order.work_type = type;
  order.work_count = std::max(count, 1);
  return order;
}

RuntimeOrder& issue_help_build(Match& match, u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_help_build, kinds::help_build);
  RuntimeOrder& order = command_at_unit(match, unit, kind, target, queued);
  if (owned_extra(match, order)) order.work_type = order.target->legacy.type_index;
  return order;
}

RuntimeOrder& issue_repair(Match& match, u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_repair_unit, kinds::repair_unit);
  RuntimeOrder& order = command_at_unit(match, unit, kind, target, queued);
  if (owned_extra(match, order)) order.work_type = order.target->legacy.type_index;
  return order;
}

RuntimeOrder& issue_reclaim(Match& match, u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_reclaim_unit, kinds::reclaim_unit);
  return command_at_unit(match, unit, kind, target, queued);
}

RuntimeOrder& issue_capture(Match& match, u16 unit, u16 target, bool queued) {
  return command_at_unit(match, unit, kinds::capture, target, queued);
}

RuntimeOrder& issue_load(Match& match, u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_pickup, kinds::ground_pickup);
  return command_at_unit(match, unit, kind, target, queued);
}

RuntimeOrder& issue_unload(Match& match, u16 unit, const FixedVec3& point, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_unload, kinds::ground_unload);
  return issue_queued_command(match, unit, kind, point, queued);
}

RuntimeOrder& issue_guard(Match& match, u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_follow, kinds::follow_ground);
  return command_at_unit(match, unit, kind, target, queued);
}

RuntimeOrder& issue_stop(Match& match, u16 unit) {
  const zq::Unit& record = view_of(match, unit).legacy;
  return issue_queued_command(match, unit, kinds::stop, {record.x, record.y, record.z}, false);
}

const char* give_order(Match& match, u16 unit, u8 kind, const OrderAim& aim, bool queued) {
  const auto [aimed_at, ground, feature] = aim;
  const u16 target = aimed_at.index;
  const auto told = [&](const char* name, const RuntimeOrder& order) {
    return &order != match.order_book->refused.get() ? name : nullptr;
  };
  const auto at_unit = [&](const char* name, RuntimeOrder& (*issue)(Match&, u16, u16, bool)) {
    return target ? told(name, issue(match, unit, target, queued)) : nullptr;
  };
  const auto at_place = [&](const char* name, const FixedVec3* place,
                            RuntimeOrder& (*issue)(Match&, u16, const FixedVec3&, bool)) {
    return place ? told(name, issue(match, unit, *place, queued)) : nullptr;
  };
  const zq::Unit& other = view_of(match, target).legacy;
  const FixedVec3 there{other.x, other.y, other.z};
  switch (kind) {
    case kinds::move_ground:
    case kinds::vtol_move:
    case kinds::queued_move:
      return at_place("Move", ground, issue_ground_move);
    case kinds::patrol:
    case kinds::vtol_patrol:
    case kinds::repair_patrol:
    case kinds::vtol_repair_patrol:
    case kinds::queued_patrol:
      return at_place("Patrol", ground, issue_patrol);
    case kinds::ground_unload:
    case kinds::vtol_unload:
      return at_place("Unload", ground, issue_unload);
    case kinds::reclaim:
    case kinds::vtol_reclaim:
      return at_place("Reclaim", feature, issue_feature_reclaim);
    case kinds::resurrect:
      return feature ? told("Resurrect", issue_order(match, unit, kind, queued, 0, feature, 0, 0)) : nullptr;
    case kinds::attack_chase:
    case kinds::attack_no_move:
    case kinds::attack_kamikaze:
    case kinds::air_to_ground:
    case kinds::air_to_ground_hover:
    case kinds::air_to_air:
    case kinds::air_strike:
      if (target) return issue_attack_command(match, unit, target, queued, ground) ? "Attack" : nullptr;
      return ground && issue_attack_ground(match, unit, *ground, queued) ? "Attack ground" : nullptr;
    case kinds::suppress:
      if (!target && !ground) return nullptr;
      return issue_attack_ground(match, unit, target ? there : *ground, queued) ? "Attack ground" : nullptr;
    case kinds::attack_special:
      if (!target && !ground) return nullptr;
      return told("D-Gun", issue_attack_special(match, unit, ground ? *ground : there, queued, target));
    case kinds::vtol_landing:
      return target ? told("Land", issue_order(match, unit, kind, queued, target, nullptr, 0, 0)) : nullptr;
    case kinds::ground_pickup:
    case kinds::vtol_pickup:
      return at_unit("Load", issue_load);
    case kinds::follow_ground:
    case kinds::vtol_follow:
      return at_unit("Guard", issue_guard);
    case kinds::repair_unit:
    case kinds::vtol_repair_unit:
      return at_unit("Repair", issue_repair);
    case kinds::help_build:
    case kinds::vtol_help_build:
      return at_unit("Assist", issue_help_build);
    case kinds::reclaim_unit:
    case kinds::vtol_reclaim_unit:
      return at_unit("Reclaim", issue_reclaim);
    case kinds::capture:
      return at_unit("Capture", issue_capture);
    case kinds::stop:
      return told("Stop", issue_stop(match, unit));
    default:
      break;
  }
  // All others take their target and their place as they are.
  const kinds::OrderKind& row = kinds::order_kind(kind);
  const bool aimed = target || !(row.bits.order & kinds::order_flag::has_target);
  const bool placed = ground || !(row.bits.order & kinds::order_flag::has_point);
  return aimed && placed ? told(row.name.data(), issue_order(match, unit, kind, queued, target, ground, 0, 0))
                         : nullptr;
}

}  // namespace zq::sim::match_runtime
