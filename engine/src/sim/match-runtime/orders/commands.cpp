// Commands: what each thing that a player can tell a unit to do becomes for a unit of its kind.
#include "sim/match-runtime/orders/commands.h"

#include <algorithm>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;

// The first kind is for aircraft.
u8 kind_for(Match& match, u16 unit, u8 flying, u8 other) {
  const zq::Unit& record = view_of(match, unit).legacy;
  // Type 0 counts as no type, so no definition is looked up for it and it gets the other kind.
  if (record.type_index == 0) return other;
  return match_unit_def(match, record).unit_flags & unit_flag_can_fly ? flying : other;
}

// The order is issued at the place where the target stands now, then gets the target itself and an
// observer on it. A refused order comes back before its target is set, so callers ask refused()
// before they read order.target.
RuntimeOrder& command_at_unit(Match& match, u16 unit, u8 kind, u16 target, bool queued) {
  simulation_state::Unit& aim = view_of(match, target);
  RuntimeOrder& order = issue_queued_command(match, unit, kind, aim.legacy.place(), queued);
  if (order.refused()) return order;
  order.target = &aim;
  link_target_observer(match, order, &aim);
  return order;
}

}  // namespace

// Each axis goes to the first plot of the footprint and back to the middle of that many plots,
// width along x and depth along z. The height stays as it was given.
FixedVec3 snap_build_position(const FixedVec3& point, i16 width, i16 depth) {
  const auto snap = [](i32 middle, i32 plots) { return middle_of_plots(first_plot(middle, plots), plots); };
  return {snap(point.x, width), point.y, snap(point.z, depth)};
}

// Whether the unit moves decides first, before flight and abilities are looked at. After that the
// reclaim ability picks the repairing patrol and flight its vtol form: a flyer that can reclaim
// gets vtol_repair_patrol, a walker that can't gets patrol.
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
  if (order.refused()) return order;
  order.work_type = type;
  // The lowest two bits keep the facing within 0 to 3: 5 becomes 1.
  order.build_facing = facing & 3;
  return order;
}

RuntimeOrder& issue_patrol(Match& match, u16 unit, const FixedVec3& point, bool queued) {
  // To move means here to have a ground runtime; a unit without one gets queued_patrol.
  const bool moves = match.movement->ground_runtimes.at(unit) != nullptr;
  const zq::Unit& record = view_of(match, unit).legacy;
  // patrol_kind needs the definition of the type, and type 0 is taken to have none.
  if (record.type_index == 0) return refused_order(match);
  return issue_queued_command(match, unit, patrol_kind(match_unit_def(match, record), moves), point, queued);
}

// Carries a point and no target unit; issue_reclaim is the one for units and uses other kinds.
RuntimeOrder& issue_feature_reclaim(Match& match, u16 unit, const FixedVec3& point, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_reclaim, kinds::reclaim);
  return issue_queued_command(match, unit, kind, point, queued);
}

// Goes in through insert_ground_order, without a point and without a choice of queueing. The value
// is passed there and then kept in both work_counter and work_type.
RuntimeOrder& issue_build_weapon(Match& match, u16 unit, i32 value, i32 count) {
  RuntimeOrder& order = insert_ground_order(match, unit, kinds::build_weapon, nullptr, value, 0);
  if (order.refused()) return order;
  order.work_counter = order.work_type = value;
  order.work_count = count;
  return order;
}

RuntimeOrder& issue_attack_special(Match& match, u16 unit, const FixedVec3& point, bool queued, u16 target) {
  RuntimeOrder& order = issue_queued_command(match, unit, kinds::attack_special, point, queued);
  if (order.refused()) return order;
  order.origin = point;
  order.work_counter = 2;
  // Index 0 means no target: the order then has the point alone.
  if (target != 0) link_target_observer(match, order, &view_of(match, target));
  return order;
}

RuntimeOrder& issue_building_build(Match& match, u16 unit, u16 type, i32 count, bool queued) {
  const zq::Unit& factory = view_of(match, unit).legacy;
  // The point is the factory's own place, since the caller gives none.
  RuntimeOrder& order = issue_queued_command(match, unit, kinds::building_build, factory.place(), queued);
  if (order.refused()) return order;
  order.work_type = type;
  // At least one is built: a count of 0 or -3 becomes 1.
  order.work_count = std::max(count, 1);
  return order;
}

RuntimeOrder& issue_help_build(Match& match, u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_help_build, kinds::help_build);
  RuntimeOrder& order = command_at_unit(match, unit, kind, target, queued);
  // command_at_unit has set the target unless the order was refused, so the check must come before
  // the read.
  if (!order.refused()) order.work_type = order.target->legacy.type_index;
  return order;
}

RuntimeOrder& issue_repair(Match& match, u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(match, unit, kinds::vtol_repair_unit, kinds::repair_unit);
  RuntimeOrder& order = command_at_unit(match, unit, kind, target, queued);
  if (!order.refused()) order.work_type = order.target->legacy.type_index;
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

// Issued with queued as false, at the place where the unit stands now.
RuntimeOrder& issue_stop(Match& match, u16 unit) {
  const zq::Unit& record = view_of(match, unit).legacy;
  return issue_queued_command(match, unit, kinds::stop, record.place(), false);
}

}  // namespace zq::sim::match_runtime
