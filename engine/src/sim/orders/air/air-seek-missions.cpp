// Air attack missions: what aircraft do between two targets.
#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/air/air-attack-missions.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using simulation_state::wake::goal_events;

}  // namespace

// --- Circling ---

// Draws the bearing at which the aircraft begins to circle its origin.
bool TickHost::AirAttackMissions::start_orbit() {
  if (!slot.legacy.has_movement || !can_fly()) return false;
  // An origin of all zeros means none is set yet. Later calls keep the first one, so the aircraft
  // goes on circling the same place.
  if (runtime.origin == FixedVec3{}) runtime.origin = runtime.position = place();
  // orbit_origin keeps its bearing in this counter between wakes.
  runtime.work_counter = draw_bearing();
  return true;
}

void TickHost::AirAttackMissions::orbit_origin(u32 turn) {
  i32& bearing = runtime.work_counter;
  // The bearing moves on when the last place was reached or given up. Other wakes ask for the same
  // place again.
  if (wake & (wake::goal_reached | wake::goal_ended)) {
    // The step is `turn` plus up to an eighth of a turn, so the circle does not repeat exactly. A
    // bearing below zero comes round in the cast to u16: -1,000 becomes 64,536.
    bearing -= static_cast<i32>(host.random_bounded(8192) + turn);
  }
  // The circle lies 160 units outside the reach of the first weapon; an unarmed aircraft circles
  // at 160.
  point_goal(forward(runtime.origin, static_cast<u16>(bearing), (reach() + 160) * whole), 128);
}

// --- Looking for somebody to attack ---

u32 TickHost::AirAttackMissions::seek_attack() {
  if (wake & wake::goal_unreachable) return step_done;
  // Asked before the phases, so an aircraft outside the map turns back whatever it was doing.
  if (return_to_map()) return step_keep;
  if (order.phase == 0) {
    if (!slot.legacy.has_movement || !can_fly()) return step_give_up;
    // A target named in the order is tried once, before any search of its own.
    if (target()) {
      if (!issue_automatic_attack(host.match, slot.unit, *target())) return step_next;
      order.wait_mask = 0;
      return step_restart;
    }
    // The result can be ignored, as the same conditions were checked at the start of this phase.
    start_orbit();
    host.take_off(slot, runtime);
    return step_next;
  }
  if (order.phase != 1) return step_give_up;
  attack.reset_weapons();
  if (retreats()) return step_restart;
  UnitView* const found = find_automatic_target(host.match, slot.unit);
  // Once an attack is issued this search is done; if issuing fails, the aircraft circles on and
  // looks again.
  if (found && issue_automatic_attack(host.match, slot.unit, *found)) return step_done;
  orbit_origin(third_of_turn);
  // The pause is drawn from 30 to 59, which keeps aircraft that started together from searching in
  // step.
  sleep(30 + host.random_bounded(30), goal_events);
  return step_keep;
}

// --- Looking for somebody to guard ---

u8 TickHost::AirAttackMissions::guard_kind(const UnitView& unit) {
  // 0 means that the unit is not to be guarded, and seek_guard relies on it.
  if (!(unit.legacy.state_flags & unit_state::in_play) || !(def().ability_flags & unit_ability_guard)) return 0;
  if (!allied(slot.legacy.player_id, unit.legacy.player_id)) return 0;
  return can_fly() ? kinds::vtol_follow : kinds::follow_ground;
}

// Takes the first match in the order of the visits, not the nearest.
auto TickHost::AirAttackMissions::first_guard_candidate(i32 radius) -> UnitView* {
  struct Search {
    AirAttackMissions& missions;
    UnitView* found;
  } search{*this, nullptr};
  // The visitor captures nothing and gets its state through `user`, so `search` must live until
  // the walk ends.
  const auto visit = [](void* user, Slot& other, i32) {
    auto& [missions, found] = *static_cast<Search*>(user);
    // The walk is not cut short; after a find the remaining visits return at once.
    if (found || &other == &missions.slot || !missions.allied(other.legacy.player_id, missions.slot.legacy.player_id))
      return;
    // Units that can fly are passed over, so what it guards is on the ground or at sea.
    if (!(missions.def_of(other.legacy).unit_flags & unit_flag_can_fly)) found = &other.unit;
  };
  for_each_unit_in_radius(host.match, place(), radius, visit, &search);
  return search.found;
}

u32 TickHost::AirAttackMissions::seek_guard() {
  if (wake & wake::goal_unreachable) return step_done;
  if (return_to_map()) return step_keep;
  if (order.phase == 0) return start_orbit() ? u32{step_next} : u32{step_give_up};
  if (order.phase != 1) return step_give_up;
  if (retreats()) return step_restart;
  UnitView* const unit = first_guard_candidate(def().sight_distance * whole);
  // guard_kind is asked about this one candidate. If it refuses, no second one is tried before the
  // next wake.
  if (const u8 kind = unit ? guard_kind(*unit) : u8{0}) {
    run_first(*create_order(kind, unit, nullptr));
    return step_rest;
  }
  orbit_origin(quarter_turn);
  sleep(30, goal_events | wake::work_stopped | wake::replan);
  return step_keep;
}

}  // namespace zq::sim::match_runtime
