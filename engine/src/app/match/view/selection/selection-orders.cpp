#include "app/match/view/selection/selection-orders.h"

#include <iostream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/reclaim-point.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/world-view.h"

namespace zq::app {
namespace {

namespace kinds = data::mission_types;
using sim::gameplay_input::SelectionOrder;
using sim::gameplay_input::unit_order_kind;
using sim::match_runtime::Match;

// What the orders of one call have in common.
struct Aim {
  u16 target = 0;                    // whom the order is about, 0 for none
  std::optional<FixedVec3> place;    // of the target
  std::optional<FixedVec3> ground;   // as clicked
  std::optional<FixedVec3> feature;  // that can be reclaimed there
  bool queued = false;
};

// An order that takes its target and its place as they are.
const char* give_plainly(Match& match, u16 unit, u8 kind, const Aim& aim) {
  const kinds::OrderKind& row = kinds::order_kind(kind);
  const bool aimed = aim.target || !(row.bits.order & kinds::order_flag::has_target);
  const bool placed = aim.ground || !(row.bits.order & kinds::order_flag::has_point);
  if (!aimed || !placed) return nullptr;
  issue_order(match, unit, kind, aim.queued, aim.target, aim.ground ? &*aim.ground : nullptr, 0, 0);
  return row.name.data();
}

// The order's name for the player, or null when nothing was ordered.
const char* give(Match& match, u16 unit, const SelectionOrder& order, const Aim& aim) {
  const FixedVec3* ground = aim.ground ? &*aim.ground : nullptr;
  const u8 kind = unit_order_kind(order.order);
  switch (kind) {
    case kinds::move_ground:
    case kinds::vtol_move:
    case kinds::queued_move:
      if (!ground || !takes_move_order(match, unit)) return nullptr;
      issue_ground_move(match, unit, order.point, aim.queued);
      return "Move";
    case kinds::attack_chase:
    case kinds::attack_no_move:
    case kinds::attack_kamikaze:
    case kinds::air_to_ground:
    case kinds::air_to_ground_hover:
    case kinds::air_to_air:
    case kinds::air_strike:
      if (aim.target != 0) {
        issue_attack_command(match, unit, aim.target, aim.queued, ground);
        return "Attack";
      }
      if (!ground) return nullptr;
      issue_attack_ground(match, unit, *ground, aim.queued);
      return "Attack ground";
    case kinds::suppress:
      if (!aim.place && !ground) return nullptr;
      issue_attack_ground(match, unit, aim.place ? *aim.place : *ground, aim.queued);
      return "Attack ground";
    case kinds::attack_special:
      if (!aim.place && !ground) return nullptr;
      issue_attack_special(match, unit, ground ? *ground : *aim.place, aim.queued, aim.target);
      return "D-Gun";
    case kinds::ground_unload:
    case kinds::vtol_unload:
      if (!ground) return nullptr;
      issue_unload(match, unit, *ground, aim.queued);
      return "Unload";
    case kinds::reclaim:
    case kinds::vtol_reclaim:
      if (!aim.feature) return nullptr;
      issue_feature_reclaim(match, unit, *aim.feature, aim.queued);
      return "Reclaim";
    case kinds::resurrect:
      if (!aim.feature) return nullptr;
      issue_order(match, unit, kinds::resurrect, aim.queued, 0, &*aim.feature, 0, 0);
      return "Resurrect";
    default:
      break;
  }
  if (aim.target == 0) return give_plainly(match, unit, kind, aim);
  switch (kind) {
    case kinds::vtol_landing:
      issue_order(match, unit, kinds::vtol_landing, aim.queued, aim.target, nullptr, 0, 0);
      return "Land";
    case kinds::ground_pickup:
    case kinds::vtol_pickup:
      issue_load(match, unit, aim.target, aim.queued);
      return "Load";
    case kinds::follow_ground:
    case kinds::vtol_follow:
      issue_guard(match, unit, aim.target, aim.queued);
      return "Guard";
    case kinds::repair_unit:
    case kinds::vtol_repair_unit:
      issue_repair(match, unit, aim.target, aim.queued);
      return "Repair";
    case kinds::help_build:
    case kinds::vtol_help_build:
      issue_help_build(match, unit, aim.target, aim.queued);
      return "Assist";
    case kinds::reclaim_unit:
    case kinds::vtol_reclaim_unit:
      issue_reclaim(match, unit, aim.target, aim.queued);
      return "Reclaim";
    case kinds::capture:
      issue_capture(match, unit, aim.target, aim.queued);
      return "Capture";
    default:
      return give_plainly(match, unit, kind, aim);
  }
}

std::ostream& operator<<(std::ostream& out, const FixedVec3& point) {
  return out << point.x << ',' << point.y << ',' << point.z;
}

void trace_resolution(const World& world, OrderCommand command, u16 target, const Aim& aim) {
  const Unit* left_out = aim.target ? &world.units[aim.target] : nullptr;
  const auto centre = sim::gameplay_input::selection_centre(world, left_out);
  std::cerr << "input order resolution tick=" << world.game_tick << " command=" << static_cast<u32>(command)
            << " target=" << target << " bound=" << aim.target << " local_player=" << u32{world.local_player}
            << " queued=" << aim.queued << " ground_fixed=";
  aim.ground ? std::cerr << *aim.ground : std::cerr << "none";
  std::cerr << " cursor_fixed=" << sim::gameplay_input::pointer_position(world) << " centre_units=" << centre.count
            << " centre_sum_map=" << centre.sum_x << ',' << centre.sum_z << " centre_min_map=" << centre.min_x << ','
            << centre.min_z << " centre_max_map=" << centre.max_x << ',' << centre.max_z << '\n';
}

void trace_order(const World& world, u32 index, u32 count, const SelectionOrder& order) {
  const Unit& unit = *order.unit;
  std::cerr << "input selection order tick=" << world.game_tick << " index=" << index << " count=" << count
            << " unit=" << unit.index << " resolved_order=" << static_cast<u32>(order.order)
            << " keeps_shape=" << sim::gameplay_input::order_keeps_group_shape(order.order)
            << " position_fixed=" << order.point << " actor_fixed=" << FixedVec3{unit.x, unit.y, unit.z} << '\n';
}

void trace_move(const World& world, const SelectionOrder& order, bool accepted, bool queued) {
  const u8 kind = unit_order_kind(order.order);
  if (kind != kinds::move_ground && kind != kinds::vtol_move && kind != kinds::queued_move) return;
  std::cerr << "input move order tick=" << world.game_tick << " unit=" << order.unit->index
            << " kind=" << static_cast<u32>(order.order) << " accepted=" << accepted << " queued=" << queued
            << " destination_fixed=" << order.point << '\n';
}

bool takes_back(Runtime& runtime, u16 unit, const SelectionOrder& order, const Aim& aim) {
  if (!aim.queued) return false;
  const u8 kind = unit_order_kind(order.order);
  const bool follows = kind == kinds::follow_ground || kind == kinds::vtol_follow;
  const FixedVec3* point = follows && aim.place ? &*aim.place : aim.ground ? &order.point : nullptr;
  return cancel_queued_order(*runtime.match, unit, kind, aim.target, point, command_state(runtime).snapped_point);
}

}  // namespace

std::string issue_selection_orders(Runtime& runtime, OrderCommand command, u16 target,
                                   const std::optional<FixedVec3>& ground, bool queued) {
  if (!runtime.match || (current_extension_state(runtime) & watching_only) != 0) return {};
  Match& match = *runtime.match;
  World& world = match.world;
  const u16 hovered = world.view.hover_unit;
  world.view.hover_unit = target;
  if (ground) sim::gameplay_input::set_pointer_position(world, *ground);

  Aim aim;
  if (sim::gameplay_input::command_binds_cursor_unit(static_cast<u8>(command))) aim.target = target;
  aim.ground = ground;
  if (ground) aim.feature = feature_reclaim_point(runtime, *ground);
  aim.queued = queued;
  if (aim.target != 0) {
    const Unit& unit = world.units[aim.target];
    aim.place = FixedVec3{unit.x, unit.y, unit.z};
  }
  const bool traced = runtime.options.trace_input;
  if (traced) trace_resolution(world, command, target, aim);
  std::vector<SelectionOrder> orders(world.unit_count);
  const u32 count = sim::gameplay_input::selection_orders(world, command, order_cursor_hooks(runtime), orders);

  std::string text;
  for (u32 i = 0; i < count; ++i) {
    const u16 unit = orders[i].unit->index;
    if (traced) trace_order(world, i, count, orders[i]);
    if (takes_back(runtime, unit, orders[i], aim)) continue;
    const char* given = give(match, unit, orders[i], aim);
    if (traced) trace_move(world, orders[i], given != nullptr, queued);
    if (given && (text.empty() || std::string_view{given} != "Move")) text = given;
  }
  world.view.hover_unit = hovered;
  return text;
}

bool cancels_queued_command(Runtime& runtime, u16 unit, OrderCommand command, u16 target,
                            const std::optional<FixedVec3>& ground, bool queued) {
  if (!queued || !runtime.match) return false;
  World& world = runtime.match->world;
  const FixedVec3* point = ground ? &*ground : nullptr;
  const u8 kind = unit_order_kind(sim::gameplay_input::unit_order(
      world, command, world.units[unit], target ? &world.units[target] : nullptr, point, order_cursor_hooks(runtime)));
  return kind != kinds::none &&
         cancel_queued_order(*runtime.match, unit, kind, target, point, command_state(runtime).snapped_point);
}

void issue_resume_or_repair_from(Runtime& runtime, u16 builder, u16 unit, bool queued) {
  if (builder == unit || builder == 0 || unit == 0 || !runtime.match) return;
  Match& match = *runtime.match;
  const bool unfinished = match.world.units[unit].type_index != 0 && match.world.units[unit].build_remaining != 0;
  if (unfinished) {
    issue_help_build(match, builder, unit, queued);
  } else {
    issue_repair(match, builder, unit, queued);
  }
  runtime.state.status_text = unfinished ? "Resume construction" : "Repair";
}

}  // namespace zq::app
