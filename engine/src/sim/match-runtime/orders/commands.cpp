// Commands: what each thing that a player can tell a unit to do becomes for a unit of its kind.
#include <algorithm>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;

const zq::Unit& record_of(const Match& match, u16 unit) {
  return match.state.units[unit < match.state.units.size() ? unit : 0];
}

// The first kind is for aircraft.
u8 kind_for(Match& match, u16 unit, u8 flying, u8 other) {
  const zq::Unit& record = record_of(match, unit);
  if (record.type_index == 0) return other;
  return match_unit_def(match, record).unit_flags & unit_flag_can_fly ? flying : other;
}

RuntimeOrder& command_at_unit(Match& match, u16 unit, u8 kind, u16 target, bool queued) {
  simulation_state::Unit& aim = match.unit_views[target < match.unit_views.size() ? target : 0];
  RuntimeOrder& order = match.issue_queued_command(unit, kind, {aim.legacy.x, aim.legacy.y, aim.legacy.z}, queued);
  if (!match.owned_extra(order)) return order;
  order.target = &aim;
  match.link_target_observer(order, &aim);
  return order;
}

}  // namespace

FixedVec3 snap_build_position(const FixedVec3& point, i16 width, i16 depth) {
  const auto snap = [](i32 position, i32 plots) {
    const i32 half = plots * 0x80000;
    return half + static_cast<i32>((position - half + 0x80000) & 0xFFF00000);
  };
  return {snap(point.x, width), point.y, snap(point.z, depth)};
}

RuntimeOrder& Match::issue_cloak(u16 unit, bool on) {
  return issue_state_order(unit, on ? kinds::cloak_on : kinds::cloak_off, 0);
}

RuntimeOrder& Match::issue_mobile_build(u16 unit, u16 type, const FixedVec3& point, bool queued, u8 facing) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_mobile_build, kinds::mobile_build);
  RuntimeOrder& order = issue_queued_command(unit, kind, point, queued);
  if (!owned_extra(order)) return order;
  order.work_type = type;
  order.build_facing = facing & 3;
  return order;
}

RuntimeOrder& Match::issue_patrol(u16 unit, const FixedVec3& point, bool queued) {
  if (!ground_runtimes.at(unit)) return issue_queued_command(unit, kinds::queued_patrol, point, queued);
  if (record_of(*this, unit).type_index == 0) return refused_order();
  if (match_unit_def(*this, record_of(*this, unit)).ability_flags & unit_ability_reclaim) {
    return issue_repair_patrol(unit, point, queued);
  }
  const u8 kind = kind_for(*this, unit, kinds::vtol_patrol, kinds::patrol);
  return issue_queued_command(unit, kind, point, queued);
}

RuntimeOrder& Match::issue_repair_patrol(u16 unit, const FixedVec3& point, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_repair_patrol, kinds::repair_patrol);
  return issue_queued_command(unit, kind, point, queued);
}

RuntimeOrder& Match::issue_feature_reclaim(u16 unit, const FixedVec3& point, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_reclaim, kinds::reclaim);
  return issue_queued_command(unit, kind, point, queued);
}

RuntimeOrder& Match::issue_build_weapon(u16 unit, i32 value, i32 count) {
  RuntimeOrder& order = insert_ground_order(unit, kinds::build_weapon, nullptr, value, 0);
  if (!owned_extra(order)) return order;
  order.work_counter = order.work_type = value;
  order.work_count = count;
  return order;
}

RuntimeOrder& Match::issue_attack_special(u16 unit, const FixedVec3& point, bool queued, u16 target) {
  RuntimeOrder& order = issue_queued_command(unit, kinds::attack_special, point, queued);
  if (!owned_extra(order)) return order;
  order.origin = point;
  order.work_counter = 2;
  if (target != 0) link_target_observer(order, &unit_views[target < unit_views.size() ? target : 0]);
  return order;
}

RuntimeOrder& Match::issue_building_build(u16 unit, u16 type, i32 count, bool queued) {
  const zq::Unit& factory = record_of(*this, unit);
  RuntimeOrder& order = issue_queued_command(unit, kinds::building_build, {factory.x, factory.y, factory.z}, queued);
  if (!owned_extra(order)) return order;
  order.work_type = type;
  order.work_count = std::max(count, 1);
  return order;
}

RuntimeOrder& Match::issue_help_build(u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_help_build, kinds::help_build);
  RuntimeOrder& order = command_at_unit(*this, unit, kind, target, queued);
  if (owned_extra(order)) order.work_type = order.target->legacy.type_index;
  return order;
}

RuntimeOrder& Match::issue_repair(u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_repair_unit, kinds::repair_unit);
  RuntimeOrder& order = command_at_unit(*this, unit, kind, target, queued);
  if (owned_extra(order)) order.work_type = order.target->legacy.type_index;
  return order;
}

RuntimeOrder& Match::issue_reclaim(u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_reclaim_unit, kinds::reclaim_unit);
  return command_at_unit(*this, unit, kind, target, queued);
}

RuntimeOrder& Match::issue_capture(u16 unit, u16 target, bool queued) {
  return command_at_unit(*this, unit, kinds::capture, target, queued);
}

RuntimeOrder& Match::issue_load(u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_pickup, kinds::ground_pickup);
  return command_at_unit(*this, unit, kind, target, queued);
}

RuntimeOrder& Match::issue_unload(u16 unit, const FixedVec3& point, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_unload, kinds::ground_unload);
  return issue_queued_command(unit, kind, point, queued);
}

RuntimeOrder& Match::issue_guard(u16 unit, u16 target, bool queued) {
  const u8 kind = kind_for(*this, unit, kinds::vtol_follow, kinds::follow_ground);
  return command_at_unit(*this, unit, kind, target, queued);
}

RuntimeOrder& Match::issue_stop(u16 unit) {
  const zq::Unit& record = record_of(*this, unit);
  return issue_queued_command(unit, kinds::stop, {record.x, record.y, record.z}, false);
}

}  // namespace zq::sim::match_runtime
