// Ground missions: transport, switches and self-destruction.
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "formats/objects3d.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/selection/selection-units.h"
#include "sim/rules/effects/particles.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;
namespace kinds = data::mission_types;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
// Carries out switch, self-destruct, carrying, loading, unloading and teleport orders. The
// switches finish in one call, while the longer orders go through phases and keep their counters
// in the runtime's parameters, where they outlast a single call. Loading and unloading leave the
// handling of cargo to the transport's script: they start it, wait until its busy mark is gone,
// look at who carries the cargo, and if nothing came of it move nearer and try again. The limit
// here is compared with "greater than", so a counter that starts at 0 allows three script calls: 1
// and 2 pass, 3 ends the order.
constexpr i32 most_script_calls = 2;

// What is said this many seconds before the end.
constexpr UnitAnnouncementCategory counted[] = {UnitAnnouncementCategory::count0, UnitAnnouncementCategory::count1,
                                                UnitAnnouncementCategory::count2, UnitAnnouncementCategory::count3,
                                                UnitAnnouncementCategory::count4, UnitAnnouncementCategory::count5};

}  // namespace

// --- Switches ---

u32 TickHost::GroundMissions::activate() {
  // A unit without the ability is left as it is, and the order still counts as done, so the orders
  // behind it are not held up.
  if (def().ability_flags & unit_ability_on_off) host.match.set_activation(slot, activation_bit::active, true);
  return step_done;
}

u32 TickHost::GroundMissions::deactivate() {
  if (def().ability_flags & unit_ability_on_off) host.match.set_activation(slot, activation_bit::active, false);
  return step_done;
}

u32 TickHost::GroundMissions::cloak_on() {
  // This sets just the wish to be cloaked; no cloak is raised here.
  if (def().ability_flags & unit_ability_cloak) slot.legacy.state_flags |= unit_state::cloak_wanted;
  return step_done;
}

u32 TickHost::GroundMissions::cloak_off() {
  if (def().ability_flags & unit_ability_cloak) slot.legacy.state_flags &= ~unit_state::cloak_wanted;
  return step_done;
}

// Counts down one second per call and then deals lethal damage. The parameters hold the state, not
// the phase: parameter2 has the seconds left plus a started mark, and parameter says that the next
// call must destroy the unit. A countdown of 5 gives calls with 5, 4, 3, 2, 1 and 0 seconds, then
// a short random pause, then the damage.
u32 TickHost::GroundMissions::self_destruct() {
  i32& at_once = runtime.parameter;
  const u32 countdown = (def().ability_flags & unit_ability_countdown) >> unit_ability_countdown_shift;
  auto word = static_cast<u32>(runtime.parameter2);
  // The mark tells a countdown that has reached 0 from one not yet begun; without it the count
  // would start again from the top.
  if (!(word & countdown_started)) word = countdown | countdown_started;
  runtime.parameter2 = static_cast<i32>(word);
  // This stands before the test for cancelling, so once the count has reached 0 a cancel no longer
  // helps. A unit with no countdown blows up on the first call.
  if (at_once != 0 || countdown == 0) {
    host.scaled_damage(&slot, slot, lethal, static_cast<u32>(DeathKind::self_destruction));
    return step_done;
  }
  if (wake & wake::cancelled) {
    if (!(slot.legacy.state_flags & unit_state::dying))
      host.play_sound(slot.unit, UnitAnnouncementCategory::cancel_destruct);
    return step_done;
  }
  const u32 seconds = word & countdown_seconds;
  if (seconds == 0) {
    at_once = 1;
  } else {
    // Seconds are at least 1 here, so taking one off does not borrow from the mark.
    runtime.parameter2 = static_cast<i32>((word - 1) | countdown_started);
  }
  // Just the last numbers have a sound: of a countdown from 7, the seconds 7 and 6 pass in
  // silence.
  if (seconds < std::size(counted)) host.play_sound(slot.unit, counted[seconds]);
  sleep(seconds == 0 ? host.random_bounded(15) : u32{ticks_a_second}, wake::cancelled);
  return step_next;
}

// --- Carrying ---

// On a landing pad aircraft are free to go. Others get off it once they have something to do.
bool TickHost::GroundMissions::leaves_pad() {
  if (!selection::free_of_carrier(host.match.world, slot.legacy)) return false;
  if (can_fly()) return true;
  // The call to get_off_pad acts as well as answers, so the order of the tests matters: it is
  // skipped when nothing follows or when the next order is to be carried again. With nothing to
  // follow, a unit that cannot fly stays on the pad.
  return order.next && (order.next->kind == kinds::be_carried || get_off_pad(host.match, slot.index));
}

u32 TickHost::GroundMissions::be_carried() {
  // Tested on every call, so a unit that was set down, or that got a new order on a pad, is let go
  // at the next wake, about 10 ticks later at most.
  if (slot.legacy.carried_by == no_unit || leaves_pad()) return step_done;
  switch (order.phase) {
    case 0:
      weapons().release_weapon_targets(all_weapons);
      return step_next;
    case 1:
      sleep(10);
      return step_keep;
    default:
      return step_give_up;
  }
}

void TickHost::GroundMissions::start_transport_script(const char* name, const std::array<i32, 4>& values) {
  // A unit without a script starts nothing. Values left out by the caller reach the script call as
  // zeros.
  if (ScriptInstance* const script = script_of(host.match, slot.index)) script->call_with_locals(name, values, 1, true);
}

bool TickHost::GroundMissions::can_transport() {
  return slot.legacy.has_movement && (def().ability_flags & unit_ability_load);
}

// The script of a transport says when it has done what it was told.
u32 TickHost::GroundMissions::wait_for_script(u32 events) {
  // Reads the mark as it stands now, so callers that have just started a script sleep first to let
  // it run and set the mark.
  if (!(slot.legacy.activation_extra & script_mark::busy)) return step_next;
  order.wait_mask = wake::script_value | events;
  return step_keep;
}

u32 TickHost::GroundMissions::pickup() {
  enum Phase : u8 { start, finish_last_job, load, finish_loading, go_nearer, try_again };
  i32& calls = runtime.parameter;
  UnitView* const cargo = subject();
  // Comes before the phases, so losing the cargo or being stopped ends the order at any point,
  // also while the script is at work.
  if (!cargo || (wake & wake::work_stopped)) return fail_with("Transport mission failed", step_failed);
  switch (order.phase) {
    case start:
      if (!can_transport()) return step_give_up;
      if (cargo->legacy.footprint_width > def().transport_size) {
        return fail_with("Unit is too large to transport", step_failed);
      }
      // With room for 1 and 1 aboard the order fails before any script is started.
      if (loaded_child_count(host.match, slot.legacy) >= def().transport_capacity) return step_failed;
      announce("Loading unit");
      return step_next;
    case finish_last_job:
    case finish_loading:
      return wait_for_script(wake::work_stopped);
    case load:
      start_transport_script("TransportPickup", {cargo->legacy.index});
      host.play_sound(slot.unit, UnitAnnouncementCategory::load);
      ++calls;
      sleep(15);
      return step_next;
    case go_nearer:
      // Any carrier will do: the order is also done when another transport has taken the cargo.
      if (cargo->legacy.carried_by != no_unit) return step_done;
      if (calls > most_script_calls) return step_done_when_followed;
      circle_goal(cargo->legacy.place(), 0);
      order.wait_mask = wake::work_stopped | goal_events;
      return step_next;
    case try_again:
      install_goal(nullptr);
      // The restart goes through the checks again, as the transport may have been filled in the
      // meantime. The calls made so far must survive it, or the limit would never be reached.
      return step_restart;
    default:
      return step_give_up;
  }
}

u32 TickHost::GroundMissions::unload() {
  enum Phase : u8 { set_down, finish_setting_down, go_nearer, try_again };
  i32& calls = runtime.parameter;
  if (wake & wake::work_stopped) {
    return fail_with("Unloading process is proceeding non-optimally", step_failed);
  }
  const auto is_on_board = [&](const UnitView* cargo) { return cargo && cargo->legacy.carried_by.index == slot.index; };
  switch (order.phase) {
    case set_down: {
      if (!can_transport()) return step_give_up;
      const u16 first = slot.legacy.first_carried.index;
      // The cargo is chosen here from the head of the carried list, not by whoever gave the order.
      // Index 0 stands for an empty list; the subject is then cleared and the order is done.
      host.retarget(runtime, first != 0 ? base::find_at(host.match.unit_views, first) : nullptr);
      const UnitView* const cargo = subject();
      if (!cargo) return step_done;
      announce("Unloading");
      // Who finds the place taken is set down beside it.
      const FixedVec3 site = place_to_set_down(host.match, cargo->legacy, runtime.position).value_or(runtime.position);
      // Packs the whole parts of both coordinates into one number, x in the upper half and z in
      // the lower. For x 100 and z 200 it is 100 * 65536 + 200 = 6553800. A negative z takes one
      // from the upper half: z -1 gives 6553599.
      const i32 point = (site.x >> 16) * 65536 + static_cast<i16>(site.z >> 16);
      start_transport_script("TransportDrop", {cargo->legacy.index, point});
      ++calls;
      sleep(15);
      return step_next;
    }
    case finish_setting_down:
      return wait_for_script(wake::work_stopped);
    case go_nearer: {
      if (!is_on_board(subject())) {
        host.play_sound(slot.unit, UnitAnnouncementCategory::unload);
        return step_done;
      }
      if (calls > most_script_calls) return step_done_when_followed;
      i32 radius = 0;
      if (const auto* const box = bounds_for(host.match, slot.unit); box && (def().unit_flags & unit_flag_can_hover)) {
        // One and a half times the length of the unit in whole units, rounded down: a length of 40
        // gives 60, a length of 5 gives 7.
        radius = (box->size.z >> 16) * 3 / 2;
      }
      circle_goal(runtime.position, radius);
      order.wait_mask = wake::work_stopped | goal_events;
      return step_next;
    }
    case try_again:
      return step_restart;
    default:
      return step_give_up;
  }
}

// Moves the units whose centre lies within this unit's bounds, edges included, by the offset
// between here and the target, so they keep their places relative to each other. With here at x
// 100 and the target at x 500, a unit at 110 lands at 510. Each slot is visited once, so nobody is
// moved twice even if the target lies within the bounds.
u32 TickHost::GroundMissions::teleport() {
  constexpr u32 trail_ticks = 30, trail_layer = 5;
  Match& match = host.match;
  const auto* const box = bounds_for(match, slot.unit);
  if (!box) {
    match.fault.raise("teleporter without type bounds");
    return step_failed;
  }
  const FixedVec3 here = place(), there = runtime.position;
  const auto within = [](i32 value, i32 middle, i32 least, i32 greatest) {
    return value >= middle + least && value <= middle + greatest;
  };
  for (Slot& other : match.slots) {
    const zq::Unit& unit = other.legacy;
    // The teleporter itself stays behind, and slots with type 0 hold no unit.
    if (&other == &slot || unit.type_index == 0 || !within(unit.x, here.x, box->minimum.x, box->maximum.x) ||
        !within(unit.z, here.z, box->minimum.z, box->maximum.z) ||
        !within(unit.y, here.y, box->minimum.y, box->maximum.y)) {
      continue;
    }
    // Start and end are worked out before place_unit changes the unit, because the trail needs
    // both.
    const FixedVec3 from = unit.place();
    const FixedVec3 to{from.x + there.x - here.x, from.y + there.y - here.y, from.z + there.z - here.z};
    effect_particles::spawn_teleport_trail(*match.scenery->effects, match.world, effect_host(match), from, to,
                                           trail_ticks, trail_layer);
    place_unit(match, other, to.x, to.y, to.z, 1);
  }
  return step_done;
}

}  // namespace zq::sim::match_runtime
