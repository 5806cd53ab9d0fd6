// VTOL build missions: building, repairing and reclaiming from the air.
#include "sim/orders/air/vtol-build-missions.h"

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/players.h"
#include "sim/orders/ground/construction-adapter.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
// Either event ends reclaiming quietly; reclaim_unit looks for them before its phases.
constexpr u32 work_over = wake::work_stopped | wake::target_cloaked;
using script_mark::in_build_stance;
constexpr u32 visible_ticks = 300;  // for which a builder cannot cloak

}  // namespace

// Asked in the first phase of each mission, before the order is announced or the aircraft takes
// off.
bool TickHost::VtolBuildMissions::ready_to_work() { return slot.legacy.has_movement && can_fly(); }

void TickHost::VtolBuildMissions::fly_within_reach(const FixedVec3& point) {
  air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy, point);
  // With a radius, arrival goes by distance alone, so the aircraft may stop anywhere within build
  // distance and at any height.
  air::air_goal_set_arrival_radius(goal, static_cast<i16>(def().build_distance));
  install(goal);
}

void TickHost::VtolBuildMissions::fly_at_cruise(const FixedVec3& point) {
  // The cruise altitude is counted from the ground or sea at `point`, not from what lies under the
  // aircraft on its way.
  install_with_altitude(air::air_goal_at_point(&order.pending_events, &slot.legacy, point), cruise_altitude());
}

void TickHost::VtolBuildMissions::fly_over(const FixedVec3& point) {
  // Without a radius it must come within half a unit of the point, at its own cruise height.
  install(air::air_goal_at_point(&order.pending_events, &slot.legacy, point));
}

// --- Building ---

u32 TickHost::VtolBuildMissions::build_step(UnitView& target) {
  // One tick of work on the target. It is shared by the builder of the frame and those who help,
  // so both circle the same way.
  constexpr u32 change_place_ticks = 150;
  constexpr u16 seventh_of_turn = 9362;
  // Goes by the game's clock, not by when the work began, so the first change of place may come at
  // once or after 149 ticks.
  if (now() % change_place_ticks == 0) {
    // A seventh of a turn is 65,536 / 7 = 9,362. Going backward from the target at the shifted
    // bearing gives a place at build distance round the circle, with the target straight ahead.
    const auto bearing = static_cast<u16>(heading_to(place(), target.legacy.place()) - seventh_of_turn);
    air::AirGoal goal = air::air_goal_at_point(&order.pending_events, &slot.legacy,
                                               backward(target.legacy.place(), bearing, def().build_distance * whole));
    // Makes the aircraft face the target from its new place.
    air::air_goal_set_bearing(goal, bearing);
    install(goal);
  }
  construction().construct(target, static_cast<f32>(def().worker_time / ticks_a_second));
  // Asked after the work, so the tick that completes the target also ends the step.
  if (target.legacy.finished()) return step_next;
  sleep(1, wake::cancelled | wake::work_stopped);
  return step_keep;
}

u32 TickHost::VtolBuildMissions::wait_for_site() {
  ConstructionAdapter builder = construction();
  // The ground mission is made for this call and works on the same slot, order and wake events, so
  // both kinds of builder treat a blocked site alike.
  return GroundMissions(host, slot, order, wake).wait_for_site(builder.footprint_x(), builder.footprint_z());
}

bool TickHost::VtolBuildMissions::somebody_comes_out() {
  ConstructionAdapter builder = construction();
  return GroundMissions(host, slot, order, wake).somebody_comes_out(builder.footprint_x(), builder.footprint_z());
}

u32 TickHost::VtolBuildMissions::start_frame() {
  ConstructionAdapter builder = construction();
  // The height must be settled before the frame is created on it.
  builder.snap_build_height();
  UnitView* const frame = builder.spawn_nanoframe();
  // No frame means that no further unit can be created. The order then fails before any sound or
  // build stance starts.
  if (!frame) return fail_with("Unable to create any more units", step_failed);
  host.play_sound(slot.unit, UnitAnnouncementCategory::build, "Starting construction");
  builder.issue_get_built(*frame);
  // The angle is relative to the builder's own heading, and the cast to i16 takes the shorter way
  // round.
  builder.start_building(static_cast<i16>(heading_to(place(), frame->legacy.place()) - slot.legacy.heading));
  refresh_selection();
  return step_next;
}

u32 TickHost::VtolBuildMissions::mobile_build() {
  enum Phase : u8 { take_off, fly_to_site, place_frame, build, finish, report };
  // Looked at before the phases, so it ends the order at any stage. When both events are set,
  // cancelling wins and no failure is reported.
  if (wake & (wake::cancelled | wake::work_stopped)) {
    refresh_selection();
    return wake & wake::cancelled ? u32{step_done} : fail_with("Construction terminated", step_failed);
  }
  switch (order.phase) {
    case take_off:
      if (!ready_to_work()) return step_give_up;
      announce("Building");
      host.take_off(slot, runtime);
      return step_next;
    case fly_to_site: {
      ConstructionAdapter builder = construction();
      runtime.work_progress = 0;
      // Must come before the flight, as the aircraft heads for the corrected place.
      ground_orders::snap_to_footprint_centre(runtime.position, builder.footprint_x(), builder.footprint_z());
      fly_within_reach(runtime.position);
      order.wait_mask = goal_events;
      return step_next;
    }
    case place_frame:
      if (wake & wake::goal_unreachable) return step_failed;
      // While somebody still leaves the builder's site, the phase stays and asks again at the next
      // wake.
      if (somebody_comes_out()) return step_keep;
      // A site that is clear gets its frame at once; otherwise wait_for_site decides whether to
      // wait or fail.
      return construction().site_clear() ? start_frame() : wait_for_site();
    case build:
    // `finish` shares the step of `build` without the wait for the stance. With the frame complete
    // it passes on to `report`.
    case finish: {
      if (order.phase == build && !(slot.legacy.activation_extra & in_build_stance)) {
        order.wait_mask = wake::cancelled | wake::script_value | wake::work_stopped;
      }
      UnitView* const frame = subject();
      // The frame is looked up on each wake, since it may have been destroyed in between.
      return frame ? build_step(*frame) : u32{step_give_up};
    }
    case report:
      host.play_sound(slot.unit, UnitAnnouncementCategory::unit_complete, "Building complete");
      return step_done;
    default:
      return step_give_up;
  }
}

u32 TickHost::VtolBuildMissions::help_build() {
  enum Phase : u8 { take_off, fly_to_frame, arrive, build };
  if (wake & wake::cancelled) {
    refresh_selection();
    return step_done;
  }
  UnitView* const frame = subject();
  // Cancelling was handled above, so what is left here is a lost frame or stopped work, and both
  // are reported as failure.
  if (!frame || (wake & wake::work_stopped)) {
    refresh_selection();
    return fail_with("Construction terminated by hostile action", step_failed);
  }
  switch (order.phase) {
    case take_off:
      // Helping also needs a build list, so aircraft that cannot build anything give up here.
      if (!ready_to_work() || !def().build_list) return step_give_up;
      announce("Building");
      host.take_off(slot, runtime);
      return step_next;
    case fly_to_frame:
      runtime.work_progress = 0;
      fly_within_reach(frame->legacy.place());
      order.wait_mask = goal_events;
      return step_next;
    case arrive:
      if (wake & wake::goal_unreachable) return step_failed;
      // Others may have completed the frame during the flight; then there is nothing left to do
      // and nothing to report.
      if (frame->legacy.finished()) return step_done;
      construction().start_building(static_cast<i16>(heading_to(place(), frame->legacy.place())));
      refresh_selection();
      return step_next;
    case build:
      // There is no report phase here, so a completed frame ends the order directly.
      return build_step(*frame) == step_next ? u32{step_done} : u32{step_keep};
    default:
      return step_give_up;
  }
}

// --- Repairs ---

u32 TickHost::VtolBuildMissions::repair_unit() {
  enum Phase : u8 { take_off, fly_to_unit, repair, report };
  UnitView* const unit = subject();
  if (!unit) return fail_with("Repairs unsuccessful.", step_failed);
  // Checked on each wake against the anchor of the order, so a repairer drawn too far away stops
  // without a message.
  if (outside_leash(place(), runtime.anchor_x, runtime.anchor_z)) return step_done;
  // A unit that leaves the ground at any stage ends the repair.
  if (!unit->legacy.on_ground()) {
    return fail_with("Repairs unsuccessful.", step_done);
  }
  // Refreshed on each wake, so after a restart the flight leads to where the unit is now.
  runtime.position = unit->legacy.place();
  switch (order.phase) {
    case take_off:
      if (!ready_to_work()) return step_give_up;
      // Asked before take-off, so a hopeless order never leaves the ground.
      if (!can_repair(*unit)) return fail_with("Repair mission failed", step_failed);
      announce("Repairing");
      host.take_off(slot, runtime);
      return step_next;
    case fly_to_unit:
      fly_at_cruise(runtime.position);
      order.wait_mask = wake::work_stopped | goal_events;
      return step_next;
    case repair:
      if (wake & wake::goal_unreachable) return step_failed;
      // A moving unit is not repaired. After 15 ticks the order starts again and flies to its new
      // place.
      if (unit->legacy.state_flags & unit_state::move_rate_mask) {  // it follows
        sleep(15);
        return step_restart;
      }
      // Checked before repairing, so a unit that is already whole goes straight to the report.
      if (unit->legacy.health >= static_cast<i32>(def_of(unit->legacy).max_damage)) return step_next;
      // The spray is drawn here just when nano_repair returns false.
      if (!host.nano_repair(slot, *unit)) spray_nano(host.match, slot, *unit, NanoSpray::repair);
      sleep(1, wake::work_stopped);
      return step_keep;
    case report:
      host.play_sound(slot.unit, UnitAnnouncementCategory::repair, "Unit repaired");
      return step_done;
    default:
      return step_give_up;
  }
}

// --- Reclaiming ---

u32 TickHost::VtolBuildMissions::reclaim_unit() {
  enum Phase : u8 { take_off, fly_to_unit, reclaim, reclaim_on };
  // General words of the runtime, named for this mission. They must live there because each wake
  // enters the method anew.
  i32 &bite = runtime.work_type, &ticks_since_bite = runtime.work_count;
  constexpr u32 bite_ticks = 15;
  UnitView* const unit = subject();
  // The unit also disappears when the last bite destroys it, so a missing unit counts as success.
  if (!unit || (wake & work_over)) return step_done;
  // Nonzero delays the working sound until reclaiming begins; zero plays it on departure.
  const bool late_voice = host.match.inputs.display_rules.vtol_reclaim_voice_at_start != 0;
  switch (order.phase) {
    case take_off:
      if (!ready_to_work()) return step_give_up;
      if (!(def().ability_flags & unit_ability_reclaim)) return fail_with("Reclamation failed", step_give_up);
      if (!can_reclaim(unit->legacy)) return fail_with("That unit cannot be reclaimed", step_failed);
      announce("Reclaiming");
      host.take_off(slot, runtime);
      return step_next;
    case fly_to_unit:
      // Fixed once for the flight: the damage that 15 ticks of reclaiming are worth for this unit.
      bite = static_cast<i32>(reclaim_bite(unit->legacy, bite_ticks));
      ticks_since_bite = 0;
      ground_orders::snap_to_footprint_centre(runtime.position, slot.legacy.footprint_width,
                                              slot.legacy.footprint_depth);
      fly_over(unit->legacy.place());
      order.wait_mask |= work_over | goal_events;
      if (!late_voice) host.play_sound(slot.unit, UnitAnnouncementCategory::working);
      return step_next;
    case reclaim:
    case reclaim_on: {
      // reclaim_on is entered through the late sound alone, so without that setting the phase is
      // not valid.
      if (order.phase == reclaim_on && !late_voice) return step_give_up;
      if (wake & wake::goal_unreachable) return step_done_when_followed;
      if (order.phase == reclaim && late_voice) {
        // The phase is moved by hand and kept by step_keep, so the sound plays once and not on
        // each pass.
        order.phase = reclaim_on;
        host.play_sound(slot.unit, UnitAnnouncementCategory::working);
      }
      order.wait_mask |= work_over;
      // Shifted to whole world units first, to match build_distance.
      const i64 dx = (slot.legacy.x >> 16) - (unit->legacy.x >> 16),
                dz = (slot.legacy.z >> 16) - (unit->legacy.z >> 16);
      const i64 reach = def().build_distance;
      // Out of reach it flies there again after 30 ticks. If the unit can no longer be reclaimed,
      // the restart refuses it with a message in the first phase.
      if (dx * dx + dz * dz > reach * reach || !can_reclaim(unit->legacy)) {
        sleep(30);
        return step_restart;
      }
      // The count rises by 2 from 0, so it first passes 15 at 16: a bite falls on every eighth
      // pass after the last.
      if (ticks_since_bite >= static_cast<i32>(bite_ticks)) {
        // The kind of death tells a unit that was reclaimed from one that was shot.
        host.scaled_damage(&slot, host.slot(*unit), bite, static_cast<u32>(DeathKind::reclaimed));
        ticks_since_bite = 0;
      }
      spray_nano(host.match, slot, *unit, NanoSpray::reclaim);
      sleep(2);
      ticks_since_bite += 2;
      return step_keep;
    }
    default:
      return step_give_up;
  }
}

u32 TickHost::VtolBuildMissions::reclaim_feature() {
  enum Phase : u8 { take_off, fly_there, arrive, reclaim, finish };
  i32& ticks_left = runtime.work_type;
  // Looked up on each wake, so the order fails if the feature has gone in the meantime.
  const ground::FeatureSite site = feature_site(runtime.position);
  if (site.definition_number == feature_word::none) return fail_with("Reclamation failed", step_failed);
  if (!site.definition || !(site.definition->flags & feature_flag_reclaimable)) return step_failed;
  switch (order.phase) {
    case take_off:
      if (!ready_to_work() || !(def().ability_flags & unit_ability_reclaim)) return step_give_up;
      announce("Reclaiming");
      host.take_off(slot, runtime);
      return step_next;
    case fly_there:
      fly_over(runtime.position);
      order.wait_mask = goal_events;
      return step_next;
    case arrive:
      if (wake & wake::goal_unreachable) return step_failed;
      // Half of metal and energy together, plus 30: metal 100 and energy 50 take 105 ticks. Even a
      // worthless feature takes 30.
      ticks_left = static_cast<i32>(trunc_i64((f64{site.definition->metal} + site.definition->energy) * 0.5 + 30, 0));
      host.play_sound(slot.unit, UnitAnnouncementCategory::working);
      return step_next;
    case reclaim: {
      // The count from before this pass decides below. From 105 the passes see 105, 103 and so on
      // down to 1, which is under 3 and ends the phase.
      const i32 left = ticks_left;
      sleep(2);
      ticks_left -= 2;
      if (left < 3) return step_next;
      // Renewed on each pass, so the builder stays visible for 300 ticks after its last one.
      slot.legacy.exposed_until = now() + visible_ticks;
      // Two sprays a pass, but none in the last 32 ticks, so the stream has ended before the
      // feature goes.
      for (int i = 0; i < 2 && left > 32; ++i) {
        spray_nano_feature(host.match, slot, site.plot_x, site.plot_z, *site.definition, true);
      }
      return step_keep;
    }
    case finish:
      // The namespace is named because this method hides the free function. The phases before only
      // count down and spray; the feature is taken here in one go.
      match_runtime::reclaim_feature(host.match, slot.legacy, runtime.position);
      return step_done;
    default:
      return step_give_up;
  }
}

// --- Patrols ---

// Anything but step_keep: there was somebody to help.
u32 TickHost::VtolBuildMissions::assist_on_patrol() {
  const auto friends = repair_candidates(def().sight_distance * whole);
  if (friends.empty()) return step_keep;
  // The list is not empty here, so the bound of the draw is at least 1. A random choice spreads
  // several patrols over the damaged units.
  UnitView& unit = *friends[host.random_bounded(static_cast<u32>(friends.size()))];
  if (!can_repair(unit)) return step_keep;
  // A finished unit needs repair, an unfinished one help with its building.
  if (unit.legacy.finished()) return queue_repair(unit) ? step_rotate : step_rest;
  run_first(*create_order(kinds::vtol_help_build, &unit, nullptr));
  return step_rest;
}

u32 TickHost::VtolBuildMissions::repair_patrol() {
  enum Option : u8 { reclaim_only, both, assist_only };
  constexpr i32 search_size = 240 * whole;
  // Stopped work or an unreachable place does not end a patrol; it starts again after 30 ticks.
  if (wake & (wake::work_stopped | wake::goal_unreachable)) {
    sleep(30);
    return step_restart;
  }
  if (order.phase == 0) {
    if (!ready_to_work() || !(def().ability_flags & unit_ability_reclaim)) return step_give_up;
    // An order given on a unit patrols to where that unit stands at the start and does not follow
    // it.
    if (const UnitView* const target = subject()) runtime.position = target->legacy.place();
    clone_patrol();
    announce("Patrolling");
    host.take_off(slot, runtime);
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  // This leg is over, so the turn passes to another order of the patrol.
  if (wake & (wake::goal_reached | wake::goal_ended)) return step_rotate;
  fly_at_cruise(runtime.position);
  // Set before the choices below, so each later step_keep waits these 45 ticks or for the goal.
  sleep(45, goal_events);
  // The pads are searched, and a random number drawn, just when health is low.
  if (health_low() && land_on_nearby_pad()) return step_restart;
  const zq::Player* const owner = owner_of(host.match.world, slot.legacy);
  if (!owner) return step_keep;
  const u32 standing = slot.legacy.move_order();
  // The first three move orders each have their own option in the rules; anything else both helps
  // and reclaims.
  const u8 option = standing < 3 ? host.match.rules_view()->orders_con_patrol_guard_options.patrol[standing] : u8{both};
  // Helping uses energy, so it is left out while the owner's store is low, and reclaiming gets its
  // chance.
  if (option != reclaim_only && !low(owner->energy, owner->energy_storage)) {
    if (const u32 result = assist_on_patrol(); result != step_keep) return result;
  }
  if (option == assist_only) return step_keep;
  // Reached when nobody needed help, or helping was ruled out. Features are looked for within 240
  // units of the aircraft, not of the patrol point.
  return reclaim_needed(choose_reclaim_features(place(), search_size), *owner, kinds::vtol_reclaim);
}

}  // namespace zq::sim::match_runtime
