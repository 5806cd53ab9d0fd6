// Ground missions: reclaiming, resurrecting and capturing.
#include <algorithm>
#include <string_view>

#include "base/ascii.h"
#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/players.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/construction-adapter.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
// These events end work on a unit: reclaim_unit and capture test them before their phases, and
// also put them in their wait masks so that a waiting builder wakes for them. The first reads them
// as done, the second as a failure.
constexpr u32 work_over = wake::work_stopped | wake::target_cloaked;
constexpr u32 feature_work_visible_ticks = 300, unit_work_visible_ticks = 900;  // for which a builder cannot cloak

// The part of a wreck's name that names the unit it was.
std::string_view unit_of_wreck(const FeatureDef& wreck) {
  // The array may be full with no terminator; the search then stops at its end and the whole array
  // is the name.
  const std::string_view name(wreck.name, std::find(std::begin(wreck.name), std::end(wreck.name), '\0') - wreck.name);
  // "tank_dead" gives "tank". Without an underscore find returns npos, and the bound of 63
  // characters applies instead.
  return name.substr(0, std::min<std::size_t>(name.find('_'), 63));
}

}  // namespace

// --- Patrols of builders ---

u32 TickHost::GroundMissions::assist_on_patrol(i32 radius) {
  // A result of step_keep tells repair_patrol that nobody was helped, so it may go on to
  // reclaiming; another result ends its call.
  auto friends = repair_candidates(radius);
  if (passes_by()) {  // it still helps those beside its way, without leaving that: not even to come a little nearer
    // Positions carry 16 fraction bits, so the shift brings them to the whole units of
    // build_distance. The distance runs from centre to centre, without the target's size.
    std::erase_if(friends, [&](const UnitView* unit) {
      const i32 x = slot.legacy.x - unit->legacy.x, z = slot.legacy.z - unit->legacy.z;
      return base::game_math::distance(x >> 16, z >> 16) > static_cast<u32>(def().build_distance);
    });
  }
  if (friends.empty()) return step_keep;
  // The list is known not to be empty here, so the bound is at least 1. One candidate is drawn and
  // then vetted; if it is refused, the attempt ends without trying another.
  UnitView& unit = *friends[host.random_bounded(static_cast<u32>(friends.size()))];
  if (!allied(slot.legacy.player_id, unit.legacy.player_id) || repair_command_kind(unit) == 0) return step_keep;
  if (!queue_repair(unit)) return step_rest;
  install_goal(nullptr);  // or it would walk on while it repairs, until it is too far away
  return step_rotate;
}

u32 TickHost::GroundMissions::reclaim_on_patrol(const zq::Player& owner, i32 radius) {
  // One low resource is enough to go looking for features; with neither low, the patrol leaves
  // them standing.
  if (!low(owner.energy, owner.energy_storage) && !low(owner.metal, owner.metal_storage)) return step_keep;
  return reclaim_needed(choose_reclaim_features(place(), radius), owner, kinds::reclaim);
}

u32 TickHost::GroundMissions::repair_patrol() {
  enum Option : u8 { reclaim_only, both, assist_only };
  if (order.phase == 0) {
    // The target's place is copied once, before the patrol begins, so the leg does not follow a
    // target that moves later.
    if (const UnitView* const target = subject()) runtime.position = target->legacy.place();
    clone_patrol();
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  if (leg_is_over()) return step_rotate;
  // A unit looks for a way once in 60 ticks. Its goal, given anew just then, would end each search as it begins, or
  // drop the way that it has found, so it stays.
  const bool under_way = runtime.goal && host.ground(slot.unit).navigation.goal == runtime.goal.get();
  // The goals are compared by identity: the circle is laid anew when the unit has no goal or its
  // navigation holds a different one, as after assist_on_patrol has dropped it to repair.
  if (!under_way) circle_goal(runtime.position, 16);
  // Set before the checks below, so that their step_keep returns look again after 60 ticks, or
  // sooner on a goal event.
  sleep(60, goal_events);
  const zq::Player* const owner = owner_of(host.match.world, slot.legacy);
  if (!owner) return step_keep;
  const i32 radius = def().sight_distance * 65536;
  const u32 standing = slot.legacy.move_order();
  // The table is read for standings 0 to 2; a higher value takes both instead of reading past its
  // end.
  const u8 option = standing < 3 ? host.match.rules_view()->orders_con_patrol_guard_options.patrol[standing] : u8{both};
  // Repairs are left out while energy is low. With assist_only the builder then does neither and
  // just walks on.
  if (option != reclaim_only && !low(owner->energy, owner->energy_storage)) {
    if (const u32 result = assist_on_patrol(radius); result != step_keep) return result;
  }
  // Here work_count is a tick of the match and not a duration: features are passed by until now()
  // reaches it.
  const bool passes_features = static_cast<i32>(now()) < runtime.work_count;
  return option == assist_only || passes_features ? u32{step_keep} : reclaim_on_patrol(*owner, radius);
}

// --- Features ---

// What every call of a mission on a feature asks first: 0 when the work can go on.
u32 TickHost::GroundMissions::check_site(const ground::FeatureSite& site, const char* message) {
  // A site that is no longer valid is reported with the message, while a feature without the
  // reclaimable flag fails silently. Resurrection asks this too, so a wreck needs that flag to be
  // raised.
  if (!site.valid) return fail_with(message, step_failed);
  return site.definition && (site.definition->flags & feature_flag_reclaimable) ? 0 : u32{step_failed};
}

// The goal encloses the footprint of the feature, and the wait has no time limit: the next phase
// runs on a goal event and must itself ask whether the place was unreachable.
u32 TickHost::GroundMissions::drive_to(const ground::FeatureSite& site, u32 ability) {
  if (!slot.legacy.has_movement || !(def().ability_flags & ability)) return step_give_up;
  if (!drives()) return step_failed;
  outline_goal(site.plot_x, site.plot_z, static_cast<i16>(site.footprint_x), static_cast<i16>(site.footprint_z));
  order.wait_mask = goal_events;
  return step_next;
}

u32 TickHost::GroundMissions::reclaim() {
  enum Phase : u8 { go_there, arrive, unfold, speak_and_work, work_on, finish };
  i32& ticks_left = runtime.parameter;
  // The site is looked up again on each call, so a feature that disappears during the work fails
  // the mission at check_site before its definition is used.
  const ground::FeatureSite site = feature_site(runtime.position);
  if (const u32 result = check_site(site, "Reclamation failed")) return result;
  // One call covers two ticks. From 65 the calls find 65, 63 and so on down to 1, and the one that
  // finds less than 3 moves on without spraying.
  const auto work = [&] {
    const i32 left = ticks_left;
    sleep(2);
    ticks_left -= 2;
    if (left < 3) return u32{step_next};
    slot.legacy.exposed_until = now() + feature_work_visible_ticks;
    // The count does not change in the loop, so a call sprays twice or not at all; spraying ends
    // before the work does.
    for (int i = 0; i < 2 && ticks_left >= 16; ++i) {
      spray_nano_feature(host.match, slot, site.plot_x, site.plot_z, *site.definition, true);
    }
    return u32{step_keep};
  };
  switch (order.phase) {
    case go_there:
      return drive_to(site, unit_ability_reclaim);
    case arrive:
      if (wake & wake::goal_unreachable) return pass_by(step_failed);
      // Half the feature's worth plus 15 ticks: energy 0 and metal 100 give 65. A worthless
      // feature still takes 15 ticks, but is never sprayed.
      ticks_left = static_cast<i32>(trunc_i64((f64{site.definition->energy} + site.definition->metal) * 0.5 + 15, 0));
      start_building_toward(work_point(site));
      return step_next;
    case unfold:
      return wait_for_build_stance(0);
    case speak_and_work:
      // Moving the phase on by hand makes later calls skip the sound. Otherwise it plays on each
      // call until the count runs out, and work_on then finds less than 3 left and passes straight
      // to finish.
      if (host.match.inputs.display_rules.reclaim_voice_once == 1) order.phase = work_on;
      host.play_sound(slot.unit, UnitAnnouncementCategory::working);
      return work();
    case work_on:
      return work();
    case finish:
      reclaim_feature(host.match, slot.legacy, runtime.position);
      return step_done;
    default:
      return step_give_up;
  }
}

u32 TickHost::GroundMissions::find_wrecked_type(const FeatureDef& wreck) {
  const auto types = host.match.inputs.loaded_types;
  const std::string_view name = unit_of_wreck(wreck);
  // Type 0 is skipped because work_type 0 stands for no type found. The smaller of 1 and the
  // list's size keeps the start within an empty list.
  const auto found = std::find_if(types.begin() + std::min<std::ptrdiff_t>(1, std::ssize(types)), types.end(),
                                  [&](const auto& type) { return base::same_letters(type.name, name); });
  if (found == types.end()) {
    runtime.work_type = 0;
    return fail_with("Ressurection failed", step_failed);
  }
  runtime.work_type = static_cast<u16>(found - types.begin());
  // Whole division: a worker_time below ticks_a_second gives 0, which is caught below before it
  // can divide, and the work then takes no ticks.
  const u32 per_tick = static_cast<u32>(def().worker_time) / ticks_a_second;
  const f64 work = host.match.world.unit_defs[runtime.work_type].build_time * 0.3;
  i32& ticks_left = runtime.work_count;
  // A build_time of 9000 leaves 2700 of work after the factor 0.3; at 10 per tick that is 270
  // ticks.
  ticks_left = per_tick == 0 ? 0 : static_cast<i32>(trunc_i64(work / per_tick, 0));
  host.play_sound(slot.unit, UnitAnnouncementCategory::working);
  return step_next;
}

u32 TickHost::GroundMissions::raise_wreck(const ground::FeatureSite& site) {
  Match& match = host.match;
  // Plots are numbered row by row: on a map 100 cells wide, x 5 and z 2 make plot 205.
  const u32 plot =
      static_cast<u32>(site.plot_z) * static_cast<u32>(match.world.width_cells) + static_cast<u32>(site.plot_x);
  if (const auto* const record = record_at(plot)) {
    runtime.build_facing = build_facing_of_heading(match, static_cast<u16>(runtime.work_type), record->angles.heading);
  }
  ConstructionAdapter builder = construction();
  builder.snap_build_height();
  UnitView* const unit = builder.spawn_nanoframe();
  // The wreck is still in place here, so the mission can stay in this phase and try again after
  // 300 ticks. Clearing it before the spawn would make that next call fail at check_site.
  if (!unit) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::cant, "Unable to create any more units");
    sleep(300);
    return step_keep;
  }
  // The orientation is taken from the wreck's plot, so this must come before the plot is cleared.
  copy_wreck_orientation(unit->legacy, plot);
  feature_runtime::clear_plot_feature(match.world, feature_host(match), plot, false);
  if (match.listeners->replication_hooks.feature_changed && locally_simulated(slot.unit)) {
    match.listeners->replication_hooks.feature_changed(match.listeners->replication_hooks.user,
                                                       feature_runtime::FeatureChange::resurrected, site.plot_x,
                                                       site.plot_z, slot.index);
  }
  // Nothing is left to build, yet the unit has a single point of health; the last phase of
  // resurrect orders the repair.
  unit->legacy.build_remaining = 0;
  unit->legacy.health = 1;
  if (def_of(unit->legacy).unit_flags & unit_flag_activate_when_built)
    match.set_activation(host.slot(*unit), activation_bit::active, true);
  report_finished(match, unit->legacy.index, slot.index);
  refresh_selection();
  return step_next;
}

u32 TickHost::GroundMissions::resurrect() {
  enum Phase : u8 { go_there, arrive, unfold, identify, work, raise, finish };
  i32& ticks_left = runtime.work_count;
  // Handled before the site is looked up, because raise_wreck has cleared the wreck and check_site
  // would turn success into failure.
  if (order.phase == finish) {
    host.play_sound(slot.unit, UnitAnnouncementCategory::unit_complete, "Resurrection complete");
    UnitView* const unit = subject();
    const u8 kind = unit ? repair_command_kind(*unit) : u8{0};
    // The repair goes to the front of the queue, ahead of the orders that were waiting. A kind of
    // 0 means there is nothing to order.
    if (kind != 0) push_order_front(*create_order(kind, unit, nullptr));
    return step_done;
  }
  const ground::FeatureSite site = feature_site(runtime.position);
  if (const u32 result = check_site(site, "Resurrection failed")) return result;
  switch (order.phase) {
    case go_there:
      return drive_to(site, unit_ability_resurrect);
    case arrive:
      if (wake & wake::goal_unreachable) return step_failed;
      start_building_toward(work_point(site));
      return step_next;
    case unfold:
      return wait_for_build_stance(0);
    case identify:
      return find_wrecked_type(*site.definition);
    case work:
      // The test comes before the decrement: 270 gives 270 calls that spray, and the next one
      // moves on. The count must start at zero or above, since just zero ends the work.
      if (ticks_left-- == 0) return step_next;
      spray_nano_feature(host.match, slot, site.plot_x, site.plot_z, *site.definition, false);
      slot.legacy.exposed_until = now() + feature_work_visible_ticks;
      sleep(1);
      return step_keep;
    case raise:
      return raise_wreck(site);
    default:
      return step_give_up;
  }
}

// --- Units ---

u32 TickHost::GroundMissions::reclaim_unit() {
  enum Phase : u8 { start, go_there, arrive, unfold, speak, work };
  // The runtime fields are shared between missions: here work_type holds damage and not a type,
  // and work_count counts up.
  i32 &bite = runtime.work_type, &ticks_since_bite = runtime.work_count;
  UnitView* const unit = subject();
  // A missing target counts as done, since the damage dealt below is what removes it when the
  // reclaiming succeeds.
  if (!unit || (wake & work_over)) return step_done;
  const FixedVec3 there = unit->legacy.place();
  switch (order.phase) {
    case start:
      if (!slot.legacy.has_movement || !(def().ability_flags & unit_ability_reclaim)) {
        return fail_with("Reclamation failed", step_give_up);
      }
      if (!can_reclaim(unit->legacy)) {
        host.play_sound(slot.unit, UnitAnnouncementCategory::cant, "That unit cannot be reclaimed");
        return fail_with("Reclamation failed", step_failed);
      }
      announce("Reclaiming");
      occupy_weapons_while_busy(BusyState::reclaim_unit);
      return step_next;
    case go_there:
      if (wake & wake::goal_reached) return step_next;
      if ((wake & wake::goal_unreachable) && !(order.pending_events & wake::goal_reachable)) {
        weapons().reset_weapons();  // it may defend itself until it tries again
        return step_done_when_followed;
      }
      // Repeated every 15 ticks at most, so that the goal keeps up with a target that moves.
      go_beside(unit->legacy);
      sleep(15, work_over | goal_events);
      // Reckoned for 15 ticks, the same span that the work phase waits between bites; change both
      // together.
      bite = static_cast<i32>(reclaim_bite(unit->legacy, 15));
      ticks_since_bite = 0;
      return step_keep;
    case arrive:
      start_building_toward(there);
      return step_next;
    case unfold:
      return wait_for_build_stance(work_over);
    case speak:
      host.play_sound(slot.unit, UnitAnnouncementCategory::working);
      return step_next;
    case work: {
      // Squaring doubles the 16 fraction bits, and the shift drops all 32: 3.5 units give 12. The
      // product needs 64 bits.
      const auto square = [](i64 value) { return static_cast<u32>(value * value >> 32); };
      const i32 reach = (def_of(unit->legacy).box_radius >> 16) + def().build_distance;
      const u32 away = square(i64{slot.legacy.x} - unit->legacy.x) + square(i64{slot.legacy.z} - unit->legacy.z);
      // A radius of 20 and a build distance of 100 reach 120, or 14400 squared; offsets of 72 and
      // 96 make exactly that and still count as near. Beyond it the mission starts over and
      // approaches again.
      if (static_cast<u32>(reach * reach) < away || !can_reclaim(unit->legacy)) {
        sleep(15);
        host.stop_building(slot, runtime);
        return step_restart;
      }
      // The count grows by 2, so it passes 15 at 16: a bite falls on every eighth call, the first
      // after 16 ticks of work.
      if (ticks_since_bite >= 15) {
        host.scaled_damage(&slot, host.slot(*unit), bite, static_cast<u32>(DeathKind::reclaimed));
        ticks_since_bite = 0;
      }
      slot.legacy.exposed_until = now() + unit_work_visible_ticks;
      spray_nano(host.match, slot, *unit, NanoSpray::reclaim);
      sleep(2);
      ticks_since_bite += 2;
      return step_keep;
    }
    default:
      return step_give_up;
  }
}

i32 TickHost::GroundMissions::capture_work(const zq::Unit& unit) {
  const zq::UnitDef& type = def_of(unit);
  constexpr f32 energy_share = 0.0005f, metal_share = 1.0f / 140.0f;
  // The constant 150 gives even a free unit some work, and the cap of 1800 applies before health
  // and experience are reckoned in.
  const f64 cost = f64{type.build_cost_energy} * ticks_a_second * energy_share +
                   f64{type.build_cost_metal} * ticks_a_second * metal_share + 150;
  const auto ticks = static_cast<u32>(std::min<i64>(trunc_i64(cost, 0), 1800));
  const u32 full = std::max(type.max_damage, 1u);
  // Full health takes all the ticks and health near zero half of them: with 600 ticks, 500 of 1000
  // health gives 1500 * 600 / 2000 = 450. The product is 32 bits wide, so health and maximum
  // together must stay below about 2.38 million.
  const auto work = static_cast<i32>((static_cast<u32>(unit.health) + full) * ticks / (2 * full));
  const i32 level = unit_health::veteran_capture_level(host.match.rules_view(), unit.type_index, unit.kill_count);
  // Each veteran level adds a tenth: level 2 turns 450 into 540, which may exceed the cap.
  // Multiplying first keeps the fraction until the end.
  return (level + 10) * work * 10 / 100;
}

u32 TickHost::GroundMissions::capture() {
  enum Phase : u8 { go_there, arrive, unfold, speak, work, take_over };
  i32 &ticks_needed = runtime.work_count, &ticks_worked = runtime.work_type;
  UnitView* const unit = subject();
  if (!unit || (wake & work_over)) return fail_with("Capture failed", step_failed);
  switch (order.phase) {
    case go_there:
      if (!slot.legacy.has_movement || !(def().ability_flags & unit_ability_capture)) return step_give_up;
      if (!drives()) return step_failed;
      // A unit that can itself capture cannot be captured.
      if (def_of(unit->legacy).ability_flags & unit_ability_capture) {
        return fail_with("That unit cannot be captured", step_failed);
      }
      if (unit->legacy.build_remaining != 0) {
        return fail_with("That unit is a cloud of vapor and cannot be captured", step_failed);
      }
      announce("Capturing");
      // Reckoned on setting out, from the health at that moment; damage done on the way counts
      // after a restart, not before.
      ticks_needed = capture_work(unit->legacy);
      occupy_weapons_while_busy(BusyState::capture);
      go_beside(unit->legacy);
      order.wait_mask = work_over | goal_events;
      return step_next;
    case arrive:
      if (wake & wake::goal_unreachable) return step_failed;
      // The target may have left while the builder drove up, so reaching the goal does not prove
      // that it is near enough.
      if (!within_build_distance(unit->legacy)) return step_restart;
      start_building_toward(unit->legacy.place());
      return step_next;
    case unfold:
      return wait_for_build_stance(work_over);
    case speak:
      host.play_sound(slot.unit, UnitAnnouncementCategory::working);
      return step_next;
    case work:
      // A moving target interrupts the capture: the builder folds up its work, waits 30 ticks and
      // starts again with the approach.
      if (unit->legacy.has_movement && unit->legacy.moving()) {
        host.stop_building(slot, runtime);
        sleep(30);
        return step_restart;
      }
      // Two ticks are counted per call, so an odd need is rounded up: 75 takes 38 calls.
      if (ticks_worked >= ticks_needed) return step_next;
      spray_nano(host.match, slot, *unit, NanoSpray::reclaim);
      slot.legacy.exposed_until = now() + unit_work_visible_ticks;
      ticks_worked += 2;
      sleep(2);
      return step_keep;
    case take_over:
      if (!capture_unit(host.match, host.slot(*unit), slot)) return fail_with("Capture failed", step_failed);
      host.play_sound(slot.unit, UnitAnnouncementCategory::capture);
      return step_done;
    default:
      return step_give_up;
  }
}

}  // namespace zq::sim::match_runtime
