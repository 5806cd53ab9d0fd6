// VTOL missions: moving, patrolling, guarding and carrying.
#include "sim/orders/air/vtol-missions.h"

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/selection/selection-units.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
// Flies aircraft to points, along patrols, around guarded units and with cargo. Each mission is
// called again and again: order.phase says where it stands, wake says why it was woken, and the
// StepResult it answers says what becomes of the phase and the order. A step typically installs a
// goal, sets order.wait_mask to the events worth waking for, and returns. The first phase checks
// ready_to_fly and takes off. runtime.parameter carries one number between steps, a bearing in
// follow and a hook piece in pick_up.
constexpr u32 any_goal_event = ~(wake::goal_reached - 1);  // and whatever comes after them
constexpr u32 cargo_lost = wake::work_stopped | wake::goal_unreachable | wake::target_cloaked;

// The order by which an aircraft takes part in the work of another builder.
u8 kind_of_help(u8 kind) {
  // All ways of building become one helping order, and repair and reclaim become their flying
  // counterparts. A kind not listed passes unchanged.
  switch (kind) {
    case kinds::building_build:
    case kinds::mobile_build:
    case kinds::vtol_mobile_build:
    case kinds::help_build:
      return kinds::vtol_help_build;
    case kinds::reclaim_unit:
      return kinds::vtol_reclaim_unit;
    case kinds::reclaim:
      return kinds::vtol_reclaim;
    case kinds::repair_unit:
      return kinds::vtol_repair_unit;
    default:
      return kind;
  }
}

// Narrower than the list in kind_of_help: help_build isn't here, so assist_builder asks that such
// work has a point or a target.
bool builds(u8 kind) {
  return kind == kinds::building_build || kind == kinds::mobile_build || kind == kinds::vtol_mobile_build;
}

}  // namespace

// Index 0 stands for no unit, so it is refused before anything is asked of it.
bool TickHost::VtolMissions::ready_to_fly() { return slot.index != 0 && can_fly(); }

void TickHost::VtolMissions::run_script(const char* name, bool run_now) {
  if (ScriptInstance* const script = script_of(host.match, slot.index)) script->call_no_arguments(name, run_now);
}

// Height of a piece relative to the aircraft, in fixed point and negative for a piece that hangs
// below. Without a piece or an instance it is 0, so the caller uses the aircraft's own height.
i32 TickHost::VtolMissions::height_of_piece(i32 piece) {
  UnitInstance* const instance = host.match.instance(slot.index);
  return piece < 0 || !instance ? 0 : instance->piece_world(piece).y - place().y;
}

// --- Moving ---

u32 TickHost::VtolMissions::move() {
  switch (order.phase) {
    case 0:
      if (!ready_to_fly()) return step_give_up;
      host.take_off(slot, runtime);
      return step_next;
    case 1:
      announce(nullptr);
      weapons().reset_weapons();
      // Changes the order's own position, so the aircraft heads for the centre its footprint fits
      // and not the raw point.
      ground_orders::snap_to_footprint_centre(runtime.position, slot.legacy.footprint_width,
                                              slot.legacy.footprint_depth);
      fly_to(runtime.position);
      order.wait_mask = goal_events;
      return step_next;
    case 2:
      // wake isn't looked at, so any of the awaited goal events ends the move. The arrival sound
      // is kept for the last order of the queue.
      if (!order.next) host.play_sound(slot.unit, UnitAnnouncementCategory::arrived);
      return step_done;
    default:
      return step_give_up;
  }
}

u32 TickHost::VtolMissions::patrol() {
  constexpr i32 beyond = 320;  // an aircraft flies over the point, not up to it
  switch (order.phase) {
    case 0:
      if (!ready_to_fly()) return step_give_up;
      clone_patrol();
      announce("Patrolling");
      host.take_off(slot, runtime);
      weapons().reset_weapons();
      return step_next;
    case 1:
      // Events left from the previous leg would make the next phase rotate at once, without flying
      // to the point.
      order.pending_events &= ~goal_events;
      return step_next;
    case 2: {
      if (wake & goal_events) return step_rotate;
      // The goal lies 320 past the point on the present heading, with a radius of 336. It
      // therefore counts as reached from 16 short of the point, and the aircraft passes over
      // without slowing to a stop there.
      fly_to(forward(runtime.position, heading_to(place(), runtime.position), beyond * whole), beyond + 16);
      order.wait_mask |= goal_events;
      // Comes before the search for targets, so a badly damaged aircraft goes to a pad instead of
      // starting another fight.
      if (health_low() && land_on_nearby_pad()) return step_restart;
      UnitView* const target = find_automatic_target(host.match, slot.unit);
      if (target && issue_automatic_attack(host.match, slot.unit, *target)) {
        // The wait for the patrol point is dropped, as the attack now comes first.
        order.wait_mask = 0;
        return step_rest;
      }
      sleep(30);
      return step_keep;
    }
    default:
      return step_give_up;
  }
}

// --- Guarding ---

bool TickHost::VtolMissions::assist_builder(UnitView& guarded) {
  const RuntimeOrder* const work = runtime_order(host.match, guarded.queue.primary);
  // Only a guarded unit at builder's work is helped, and both units must be builders.
  if (!work || work->kind == kinds::none || !(work->class_flags & class_flag::builder)) return false;
  if (!(def().unit_flags & unit_flag_builder) || !(def_of(guarded.legacy).unit_flags & unit_flag_builder)) return false;
  UnitView* const target = work->target ? work->target : work->second_target;
  // Without the second test a guard could be told to work on itself, when it is what the guarded
  // unit is repairing.
  if (!target || target == &slot.unit || !can_repair(*target)) return false;
  if (!builds(work->kind) && !(work->order_flags & (order_flag::has_point | order_flag::has_target))) return false;
  const FixedVec3 position = work->position;
  run_first(*create_order(kind_of_help(work->kind), target, &position));
  return true;
}

// Gunships don't wait until somebody shoots at the guarded unit.
bool TickHost::VtolMissions::engage_in_reach() {
  const auto& rule = host.match.rules_view()->air_gunships_hover_to_strafe;
  // Needs both the match rule and a type that attacks while hovering. Otherwise the caller goes on
  // to orbit.
  if (!rule.guard_engagements || !(def().unit_flags & unit_flag_hover_attack)) return false;
  UnitView* const target = find_automatic_target(host.match, slot.unit);
  if (!target || !issue_automatic_attack(host.match, slot.unit, *target)) return false;
  order.wait_mask = 0;
  return true;
}

u32 TickHost::VtolMissions::orbit(const UnitView& guarded) {
  i32& bearing = runtime.parameter;
  // Turns only when woken by goal_reached or a higher bit, by a quarter turn plus up to 8191 of
  // 65536, so roughly 90 to 135 degrees. After a plain timeout the bearing stays, and only the
  // centre moves with the guarded unit.
  if (wake & any_goal_event) bearing -= static_cast<i32>(host.random_bounded(8192)) + quarter_turn;
  // An armed aircraft circles 160 beyond its reach(), an unarmed one at a fixed 320.
  const i32 radius = slot.legacy.state_flags & unit_state::armed ? 160 + reach() : 320;
  fly_to(forward(guarded.legacy.place(), static_cast<u16>(bearing), radius * whole), 128);
  sleep(30, goal_events | wake::work_stopped | wake::replan);
  return step_keep;
}

u32 TickHost::VtolMissions::follow() {
  UnitView* const guarded = subject();
  const bool present = guarded && (guarded->legacy.state_flags & unit_state::in_play);
  if (!present || (wake & (wake::work_stopped | wake::goal_unreachable))) {
    // Holds the place noted by the last step that still saw the guarded unit, since position is
    // renewed below this exit. The seek order starts from there, and is left out when other orders
    // wait.
    const FixedVec3 last_seen = runtime.position;
    if (!order.next) push_order_back(*create_order(kinds::vtol_seek_guard, present ? guarded : nullptr, &last_seen));
    return step_done;
  }
  if (return_to_map()) return step_keep;
  // Must come after the check above, which has ruled out a null guarded unit.
  runtime.position = guarded->legacy.place();
  switch (order.phase) {
    case 0:
      if (!ready_to_fly()) return step_give_up;
      announce("Guarding");
      host.take_off(slot, runtime);
      runtime.parameter = draw_bearing();
      return step_next;
    case 1:
      weapons().reset_weapons();
      return step_next;
    case 2: {
      // Under this rule, hold position stops the guard from defending. Repairing, helping and
      // engage_in_reach are still tried.
      const bool stays = host.match.rules_view()->air_guard_respects_hold_position.on &&
                         slot.legacy.move_order() == standing_order::hold_position;
      if (!stays && defend(guarded->legacy)) {
        order.wait_mask = 0;
        return step_rest;
      }
      // A kind of 0 means there is nothing to repair. Repair comes before helping with the guarded
      // unit's own work.
      if (const u8 kind = repair_command_kind(*guarded)) {
        run_first(*create_order(kind, guarded, nullptr));
        return step_rest;
      }
      // The || stops at the first success, so fighting is tried only if there is no work to share,
      // and orbiting only if both fail.
      return assist_builder(*guarded) || engage_in_reach() ? u32{step_rest} : orbit(*guarded);
    }
    default:
      return step_give_up;
  }
}

// --- Carrying ---

u32 TickHost::VtolMissions::pickup() {
  UnitView* const cargo = subject();
  const auto sunk = [&] {
    // True when the cargo's top is at or below the sea: y 10 and height 20 under sea level 30
    // count as sunk. It reads cargo, so it has to stay last in the condition below, after the null
    // test.
    return cargo->legacy.y + def_of(cargo->legacy).model_height <= host.match.world.sea_level * whole;
  };
  if (!cargo || !(cargo->legacy.state_flags & unit_state::in_play) || (wake & cargo_lost) || sunk()) {
    return fail_with("Transport mission failed", step_failed);
  }
  // One load at a time.
  if (slot.legacy.first_carried != no_unit) return step_failed;
  return pick_up(*cargo);
}

u32 TickHost::VtolMissions::pick_up(UnitView& cargo) {
  enum Phase : u8 { take_off, fly_to_cargo, choose_hook, let_down_hook, load };
  i32& hook = runtime.parameter;
  // Another one was faster.
  if (order.phase > fly_to_cargo && !selection::free_of_carrier(host.match.world, cargo.legacy)) {
    run_script("EndTransport", false);
    return step_done;
  }
  switch (order.phase) {
    case take_off:
      if (!ready_to_fly()) return step_give_up;
      // The limit is on footprint width: a cargo 3 wide is refused by a transport_size of 2.
      if (cargo.legacy.footprint_width > def().transport_size) {
        return fail_with("Unit is too heavy to transport", step_failed);
      }
      announce("Loading");
      host.take_off(slot, runtime);
      return step_next;
    case fly_to_cargo: {
      // The goal follows the unit and not a point, as the cargo may move while the transport is on
      // its way.
      air::AirGoal goal =
          air::air_goal_follow_unit(host.air_host(), &order.pending_events, &slot.legacy, &cargo.legacy);
      air::air_goal_set_arrival_radius(goal, 48);
      install_with_altitude(goal, cruise_altitude());
      order.wait_mask = cargo_lost | goal_events;
      return step_next;
    }
    case choose_hook: {
      announce("Preparing for transport");
      std::array<i32, 4> piece{-1};
      ScriptInstance* const script = script_of(host.match, slot.index);
      const bool answered = script && script->query("QueryTransport", piece);
      // Only the first answer is used. -1 makes height_of_piece answer 0, so the transport then
      // goes down to the cargo's own height.
      hook = answered ? piece[0] : -1;
      order.wait_mask = cargo_lost | goal_events;
      return step_next;
    }
    case let_down_hook: {
      const std::array<i32, 4> arguments{def_of(cargo.legacy).model_height};
      ScriptInstance* const script = script_of(host.match, slot.index);
      // At once, for it lets the hook down, and so tells how high above the cargo the transport has to hover.
      if (script) script->call_with_locals("BeginTransport", arguments, 1, true);
      share_named_script_start(host.match, slot.index, "BeginTransport", 1, arguments);
      install_with_altitude(air::air_goal_over_unit(&order.pending_events, &slot.legacy, &cargo.legacy, -1),
                            static_cast<i16>(-(height_of_piece(hook) >> 16)));
      // Adds cancelled to the wait, which the load phase treats like an unreachable goal: it ends
      // the script and fails.
      order.wait_mask = wake::cancelled | cargo_lost | goal_events;
      return step_next;
    }
    case load:
      if (wake & (wake::cancelled | wake::goal_unreachable)) {
        run_script("EndTransport", false);
        return step_failed;
      }
      set_carry_link(host.match, cargo.legacy.index, slot.index, static_cast<i8>(hook), 0);
      host.play_sound(slot.unit, UnitAnnouncementCategory::load);
      return step_done;  // its goal is the cargo, which it would follow for ever
    default:
      return step_give_up;
  }
}

u32 TickHost::VtolMissions::unload() {
  enum Phase : u8 { fly_there, go_down, set_down, report };
  Match& match = host.match;
  // Handled before the cargo checks, because set_down has cut the link by then. An empty
  // first_carried would otherwise end the order without the sound.
  if (order.phase == report) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::unload);
    return step_done;
  }
  if (order.phase > report) return step_give_up;

  const u16 first = slot.legacy.first_carried.index;
  if (first == 0 || first >= match.unit_views.size()) return step_done;
  if (order.phase == fly_there) {
    if (!ready_to_fly()) return step_give_up;
    if (slot.legacy.on_ground()) {  // with its load
      host.take_off(slot, runtime);
      // Keeps the phase, so the next call finds the aircraft in the air and goes on from here.
      return step_keep;
    }
    announce("Unloading");
    UnitView& cargo = match.unit_views[first];
    // The cargo becomes the order's target, and later phases get it through subject(). If it isn't
    // in play the target is null, and the next phase raises the fault.
    host.retarget(runtime, cargo.legacy.state_flags & unit_state::in_play ? &cargo : nullptr);
    air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy, runtime.position);
    air::air_goal_set_arrival_radius(goal, 320);
    install_with_altitude(goal, cruise_altitude());
    order.wait_mask = wake::work_stopped | goal_events;
    return step_next;
  }

  UnitView* const cargo = subject();
  if (!cargo || !(cargo->legacy.state_flags & unit_state::in_play)) {
    match.fault.raise("VTOL_Unload without a cargo target");
    return step_failed;
  }
  if (order.phase == set_down && (wake & wake::goal_unreachable)) return step_done_when_followed;
  // Asked before going down and again before letting go, since the place may be taken during the
  // descent.
  if (!can_set_down(match, cargo->legacy, runtime.position)) {
    return fail_with("Unable to unload unit", step_done_when_followed);
  }
  if (order.phase == go_down) {
    install_with_altitude(air::air_goal_at_point(&order.pending_events, &slot.legacy, runtime.position),
                          static_cast<i16>(def_of(cargo->legacy).model_height >> 16));
    order.wait_mask = wake::work_stopped | goal_events;
    return step_next;
  }
  run_script("EndTransport", false);
  // Carrier 0 and piece -1 mean carried by nobody. The cargo's index is read from the target, not
  // from the aircraft's list, which this call changes.
  set_carry_link(match, cargo->legacy.index, 0, -1, 1);
  // Climbs back to cruise height on the spot. The report waits for this goal, so the sound comes
  // after the climb and not at the release.
  install_with_altitude(air::air_goal_at_point(&order.pending_events, &slot.legacy, place()), cruise_altitude());
  order.wait_mask = goal_events;
  return step_next;
}

}  // namespace zq::sim::match_runtime
