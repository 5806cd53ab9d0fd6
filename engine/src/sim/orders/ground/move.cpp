// Ground missions: moving, patrolling, guarding and waiting.
#include <algorithm>
#include <cstdlib>

#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/selection/command-summary.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using simulation_state::wake::goal_events;
constexpr u32 hold_fire = 0, roam = 2;

u32 standing_fire(const simulation_state::Unit& unit) {
  return unit.legacy.state_flags >> unit_state::fire_order_shift & 3;
}
u32 standing_move(const simulation_state::Unit& unit) {
  return unit.legacy.state_flags >> unit_state::move_order_shift & 3;
}

bool is_work(const Order& order) { return order.class_flags & class_flag::builder; }

}  // namespace

// --- Which order a command becomes ---

u8 TickHost::GroundMissions::patrol_command_kind() {
  const zq::UnitDef& type = def();
  if (!(type.ability_flags & unit_ability_patrol)) return 0;
  if (!host.match.ground_runtimes.at(slot.index)) return kinds::queued_patrol;
  const bool flies = type.unit_flags & unit_flag_can_fly;
  if (type.ability_flags & unit_ability_reclaim) return flies ? kinds::vtol_repair_patrol : kinds::repair_patrol;
  return flies ? kinds::vtol_patrol : kinds::patrol;
}

// --- Standing still and standing orders ---

u32 TickHost::GroundMissions::stop() {
  announce(nullptr);
  for (u32 weapon = 0; weapon < all_weapons; ++weapon) host.match.stop_weapon(slot, weapon);
  if ((slot.legacy.state_flags & unit_state::layer_mask) == unit_state::in_air && can_fly()) {
    const FixedVec3 here = place();
    push_order_front(*create_order(kinds::vtol_land_if_can, nullptr, &here));
  }
  return step_done;
}

u32 TickHost::GroundMissions::make_selectable() {
  slot.legacy.state_flags = (slot.legacy.state_flags | unit_state::selectable) & ~unit_state::withheld;
  return step_done;
}

u32 TickHost::GroundMissions::standing_move_order() {
  u32& state = slot.legacy.state_flags;
  state = (state & ~(3u << unit_state::move_order_shift)) | (static_cast<u32>(runtime.parameter) & 3)
                                                                << unit_state::move_order_shift;
  return step_done;
}

u32 TickHost::GroundMissions::standing_fire_order() {
  constexpr u32 return_fire = 1;
  const auto value = static_cast<u32>(runtime.parameter);
  u32& state = slot.legacy.state_flags;
  state = (state & ~(3u << unit_state::fire_order_shift)) | (value & 3) << unit_state::fire_order_shift;
  for (u32 weapon = 0; weapon < all_weapons && value <= return_fire; ++weapon) {
    if (slot.legacy.weapons[weapon].weapon_flags & weapon_state::picks_targets) host.match.stop_weapon(slot, weapon);
  }
  return step_done;
}

u32 TickHost::GroundMissions::wait_for_attack() {
  if (!subject() || order.phase == 1) return step_done;
  if (order.phase != 0) return step_give_up;
  order.wait_mask = wake::work_stopped | wake::replan;
  return step_next;
}

u32 TickHost::GroundMissions::wait() {
  if (runtime.parameter2 == 0) {
    if (order.phase > 1) return step_give_up;
    if (order.phase == 1) return step_done;
    sleep(static_cast<u32>(runtime.parameter));
    return step_next;
  }
  if (runtime.parameter <= 0 || !known_units_near(place(), runtime.parameter2).empty()) return step_done;
  const u32 pause = host.random_bounded(30) + 150;
  runtime.parameter -= static_cast<i32>(pause);
  sleep(pause);
  return step_keep;
}

// --- Moving ---

// Rally orders wait in a factory's queue for the units that it finishes.
u32 TickHost::GroundMissions::queued_move() {
  sleep(60);
  return step_rotate;
}

u32 TickHost::GroundMissions::patrol() {
  switch (order.phase) {
    case 0:
      if (!slot.legacy.has_movement) return step_give_up;
      announce(nullptr);
      clone_patrol();
      sleep(1);
      return step_next;
    case 1:
      weapons().reset_weapons();
      circle_goal(runtime.position, 0);
      sleep(15, goal_events);
      return step_next;
    case 2: {
      order.phase = 1;
      if (wake & goal_events) return step_rotate;
      UnitView* const target = host.match.find_automatic_target(slot.unit);
      if (target && host.match.issue_automatic_attack(slot.unit, *target)) {
        order.wait_mask = 0;
        return step_rest;
      }
      sleep(30 + host.random_bounded(30));
      return step_wait;
    }
    default:
      return step_give_up;
  }
}

// The nearest free place on one of the lines around the unit. Others pass between those who stand there, so a works
// never shuts itself in.
std::optional<FixedVec3> TickHost::GroundMissions::parking_place(i32 first_line) {
  constexpr i32 lines = 12;
  const spatial_state::Unit& map = host.match.project_spatial(slot);
  const i32 own = slot.legacy.footprint_width, spacing = own + 3;
  const i32 size = own + (def().min_water_depth < 0 ? 0 : 3);
  const auto free = [&](i32 x, i32 z) {
    const spatial_state::PlotPair corner{static_cast<i16>(x), static_cast<i16>(z)};
    return spatial_state::can_occupy(map, slot.index, corner, unit_state::on_ground, host.match.spatial_world).allowed;
  };
  for (i32 line = first_line; line < first_line + lines; ++line) {
    const i32 half_width = 4 * size + line * spacing, half_depth = 3 * size + line * spacing;
    std::optional<FixedVec3> best;
    i32 least = 0;
    const auto offer = [&](i32 dx, i32 dz) {
      const i32 away = dx * dx + dz * dz;
      if ((best && away >= least) || !free(slot.legacy.footprint_x + dx, slot.legacy.footprint_z + dz)) return;
      best = {slot.legacy.x + dx * fixed_plot, slot.legacy.y, slot.legacy.z + dz * fixed_plot};
      least = away;
    };
    for (i32 dx = -half_width; dx <= half_width; dx += spacing) offer(dx, half_depth), offer(dx, -half_depth);
    for (i32 dz = -half_depth; dz <= half_depth; dz += spacing) offer(half_width, dz), offer(-half_width, dz);
    if (best) return best;
  }
  return {};
}

u32 TickHost::GroundMissions::park() {
  if (order.phase == 1) {
    if ((wake & wake::goal_reached) || order.next) return step_done;
    if (wake & wake::goal_unreachable) ++runtime.parameter;
    sleep(30);
    return step_restart;
  }
  if (order.phase != 0 || !slot.legacy.has_movement) return step_give_up;
  const zq::UnitDef& type = def();
  if (type.unit_flags & unit_flag_can_fly) {
    order.kind = kinds::vtol_move;
    order.queue_flags = queue_flag::moves;
    order.class_flags = 0;
    runtime.order_flags &= order_flag::has_target | order_flag::has_point;
    runtime.position = place();
    return step_restart;
  }
  const auto free = parking_place(runtime.parameter);
  if (!free) return step_done;
  circle_goal(*free, 16);
  order.wait_mask = goal_events;
  return step_next;
}

// --- Guarding ---

u32 TickHost::GroundMissions::guard_no_move() {
  constexpr u32 guard_radius = 640, patience = 80;
  if (wake & (wake::work_stopped | wake::target_cloaked)) {
    order.phase = 3;
    return step_keep;
  }
  AttackAdapter guns = weapons();
  switch (order.phase) {
    case 0:
      guns.reset_weapons();
      sleep(30);
      return step_next;
    case 1: {
      host.retarget(runtime, weapon_target(0));
      UnitView* const target = subject();
      if (!target || !(target->legacy.state_flags & unit_state::in_play)) {
        sleep(30);
        return step_keep;
      }
      runtime.position = {target->legacy.x, target->legacy.y, target->legacy.z};
      guns.release_weapon_targets(0);
      guns.assign_target(*target, 0);
      runtime.work_counter = 0;
      runtime.parameter2 = 3 + static_cast<i32>(host.random_bounded(3));
      return step_next;
    }
    case 2: {
      runtime.work_counter = wake & wake::target_moved ? 0 : runtime.work_counter + 1;
      UnitView* const target = subject();
      if (target && runtime.work_counter <= runtime.parameter2 && guns.can_reach(*target, 0)) {
        order.wait_mask |= wake::work_stopped | wake::guard_events;
        return step_keep;
      }
      if (host.random_bounded(100) >= patience) return step_restart;
      runtime.work_counter = 0;
      return step_next;
    }
    case 3: {
      const auto near = known_units_near(runtime.position, guard_radius);
      if (near.empty()) return step_restart;
      UnitView* const target = near[host.random_bounded(static_cast<u32>(near.size()))];
      host.retarget(runtime, target);
      guns.assign_target(*target, 0);
      order.phase = 1;
      return step_keep;
    }
    default:
      return step_give_up;
  }
}

// Repairs the guarded unit, or helps it with its work. True when such an order now runs in front.
bool TickHost::GroundMissions::assist(UnitView& guarded) {
  const bool builds = def().unit_flags & unit_flag_builder;
  const auto take_up = [&](RuntimeOrder& work) {
    install_goal(nullptr);
    push_order_front(work);
    return true;
  };
  const zq::UnitDef& guarded_type = def_of(guarded.legacy);
  if (builds && static_cast<u32>(guarded.legacy.health) < guarded_type.max_damage) {
    if (const u8 kind = repair_command_kind(guarded)) return take_up(*create_order(kind, &guarded, nullptr));
  }

  const RuntimeOrder* const work = host.match.runtime_order(guarded.queue.primary);
  if (!work || work->kind == kinds::none || !builds || !(guarded_type.unit_flags & unit_flag_builder) ||
      !is_work(*work)) {
    return false;
  }
  UnitView* const target = work->target ? work->target : work->second_target;
  if (target == &slot.unit) return false;
  if (work->kind == kinds::mobile_build || work->kind == kinds::building_build) {
    return target && take_up(*create_order(kinds::help_build, target, &work->position));
  }
  const bool has_place = work->order_flags & order_flag::has_point;
  if (!has_place && !(target && (work->order_flags & order_flag::has_target))) return false;
  return take_up(*create_order(work->kind, target, &work->position));
}

// Where a guarding builder keeps, by its standing move order and the rules of the match.
void TickHost::GroundMissions::choose_guard_place(const UnitView& guarded) {
  enum Place : u8 { stay, base, scatter };
  const auto& rule = host.match.rules_view()->orders_con_patrol_guard_options;
  const u32 standing = standing_move(slot.unit);
  if (!rule.guard_hook || standing > roam || rule.guard[standing] == base) return;
  const auto spacing = static_cast<u32>(runtime.parameter);
  const auto aside = static_cast<i32>(rule.guard[standing] == stay ? spacing * 7 / 20 : spacing);
  const auto set_whole = [&](i32& offset, i32 own, i32 other) {
    const i32 whole = (own >> 16) < (other >> 16) ? -aside : aside;
    offset = static_cast<i32>(static_cast<u32>(whole) << 16 | (static_cast<u32>(offset) & 0xFFFF));
  };
  set_whole(runtime.position.x, slot.legacy.x, guarded.legacy.x);
  set_whole(runtime.position.z, slot.legacy.z, guarded.legacy.z);
}

// Guards keep their places around a unit that moves, a little ahead of time, so that nobody stands in its way.
FixedVec3 TickHost::GroundMissions::guard_place(const UnitView& guarded) {
  const auto& moving = host.match.ground_runtimes.at(guarded.legacy.index);
  const FixedVec3 way = moving ? moving->motion.velocity : FixedVec3{};
  constexpr i32 ahead = 60;  // ticks
  return {guarded.legacy.x + runtime.position.x + ahead * way.x, guarded.legacy.y + runtime.position.y,
          guarded.legacy.z + runtime.position.z + ahead * way.z};
}

u32 TickHost::GroundMissions::follow() {
  UnitView* const guarded = subject();
  if (!guarded) return step_done;
  if (slot.legacy.carried_by != 0) return step_give_up;
  if (def_of(guarded->legacy).unit_flags & unit_flag_can_fly) return step_failed;
  if (order.phase == 0) {
    announce("Guarding");
    weapons().reset_weapons();
    runtime.parameter = (slot.legacy.footprint_width + guarded->legacy.footprint_width + 2) * 16;
    const auto way = static_cast<u16>(host.random_bounded(65536));
    const i32 spacing = runtime.parameter * 65536;
    runtime.position = {-unit_movement::sine_scaled(way, spacing), 0, -unit_movement::cosine_scaled(way, spacing)};
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  if (defend(guarded->legacy) || assist(*guarded)) {
    order.wait_mask = 0;
    return step_rest;
  }
  choose_guard_place(*guarded);
  circle_goal(guard_place(*guarded), runtime.parameter / 2);
  sleep(30, wake::work_stopped | wake::replan);
  return step_keep;
}

// --- Mines ---

u32 TickHost::GroundMissions::standby_mine() {
  constexpr i32 at_once = 1;
  if (order.phase == 0) {
    if (!(slot.legacy.state_flags & unit_state::structure)) return step_give_up;
    weapons().reset_weapons();
    sleep(1, wake::target_cloaked);
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  UnitView* const target = host.match.find_automatic_target(slot.unit);
  const bool on_ground = target && (target->legacy.state_flags & unit_state::layer_mask) == unit_state::on_ground;
  if (on_ground && standing_fire(slot.unit) != hold_fire) {
    push_order_front(*create_order(kinds::self_destruct, nullptr, nullptr, at_once));
    return step_done;
  }
  sleep(30 + host.random_bounded(30), wake::target_cloaked);
  return step_keep;
}

}  // namespace zq::sim::match_runtime
