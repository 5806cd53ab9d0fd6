// Ground missions: repairs.
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/ground-missions.h"

namespace zq::sim::match_runtime {

namespace {

using namespace simulation_state;

using data::UnitAnnouncementCategory;
using simulation_state::wake::goal_events;
// Runs repair orders as phase machines: a call does the work of the current phase, and the
// returned step tells whether to keep that phase, go on, restart or end. In one order the subject
// mends the order's own unit, in another the unit goes to the subject and mends it, and in the
// last it mends the subject without going anywhere. The subject is looked up anew on each call, so
// one that is gone ends the order at once. The mending itself goes through repair_step, one tick
// at a time.
constexpr u32 visible_after_repair = 150;  // for which a repairer cannot cloak

// The cast makes a negative health wrap to a huge number, so a unit at -5 is not taken as damaged
// and gets no repair.
bool damaged(const zq::Unit& unit, const zq::UnitDef& def) { return static_cast<u32>(unit.health) < def.max_damage; }

}  // namespace

// One tick of work on a unit that stays where it is.
u32 TickHost::GroundMissions::repair_step(Slot& repairer, UnitView& unit) {
  // Each tick of work moves the end on: work at tick 1000 sets 1150, work at 1001 sets 1151.
  slot.legacy.exposed_until = now() + visible_after_repair;
  host.nano_repair(repairer, unit);
  // Keeping the phase with a sleep of one tick brings the caller back to its own checks before
  // more health is given.
  sleep(1, wake::work_stopped);
  return step_keep;
}

u32 TickHost::GroundMissions::report_repaired() {
  host.play_sound(slot.unit, UnitAnnouncementCategory::repair, "Unit repaired");
  return step_done;
}

u32 TickHost::GroundMissions::self_repair() {
  UnitView* const repairer = subject();
  if (!repairer) return fail_with("Repair aborted.", step_failed);
  switch (order.phase) {
    case 0: {
      if (!(def_of(repairer->legacy).unit_flags & unit_flag_builder)) return step_give_up;
      // The rule picks whose on/off state must be active: the repairer's when it is on, otherwise
      // that of the unit under repair.
      const bool repairer_counts = host.match.rules_view()->orders_repairing_state_target_activity.on;
      const u8 activity = repairer_counts ? repairer->legacy.activation : slot.legacy.activation;
      if (repairer->legacy.build_remaining != 0 || !(activity & activation_bit::active)) return step_failed;
      weapons().release_weapon_targets(all_weapons);
      return step_next;
    }
    case 1:
      return damaged(slot.legacy, def()) ? repair_step(host.slot(*repairer), slot.unit) : u32{step_next};
    case 2:
      return report_repaired();
    default:
      return step_give_up;
  }
}

u32 TickHost::GroundMissions::repair_unit() {
  enum Phase : u8 { start, go_there, unfold, repair, report };
  UnitView* const unit = subject();
  if (!unit) return fail_with("Repairs unsuccessful.", step_done);
  // Tested ahead of the phases, so straying too far from the anchor ends the order even in the
  // middle of the work.
  if (outside_leash(place(), runtime.anchor_x, runtime.anchor_z)) return pass_by(step_done);
  if (!unit->legacy.on_ground()) return fail_with("Repairs unsuccessful.", step_done);
  switch (order.phase) {
    case start:
      if (!slot.legacy.has_movement || !(def().unit_flags & unit_flag_builder) || unit->legacy.build_remaining != 0) {
        return step_give_up;
      }
      announce("Repairing");
      return step_next;
    case go_there:
      if (wake & wake::goal_unreachable) return pass_by(step_failed);
      if (within_build_distance(unit->legacy)) {
        install_goal(nullptr);  // near enough, it stays
        occupy_weapons_while_busy(BusyState::repair);
        start_building_toward(unit->legacy.place());
        return step_next;
      }
      go_beside(unit->legacy);
      // The random part keeps units that got the order together from all choosing a new way on the
      // same tick. Keeping the phase repeats the distance test, which follows a subject that has
      // moved.
      sleep(30 + host.random_bounded(30), wake::work_stopped | goal_events);
      return step_keep;
    case unfold:
      return wait_for_build_stance(wake::work_stopped);
    case repair:
      // Health is tested before movement, so a subject that is whole and drives off is reported as
      // repaired and not chased.
      if (!damaged(unit->legacy, def_of(unit->legacy))) return step_next;
      if (!unit->legacy.moving()) return repair_step(slot, *unit);
      host.stop_building(slot, runtime);
      sleep(15);
      // Starting over runs the checks and the approach again, since the subject may by now be out
      // of reach.
      return step_restart;
    case report:
      return report_repaired();
    default:
      return step_give_up;
  }
}

u32 TickHost::GroundMissions::repair_unit_no_move() {
  UnitView* const unit = subject();
  if (!unit) return fail_with("Repairs unsuccessful.", step_done);
  switch (order.phase) {
    case 0:
      if (!(def().unit_flags & unit_flag_builder)) return step_give_up;
      if (unit->legacy.build_remaining != 0 || !(slot.legacy.activation & activation_bit::active)) return step_failed;
      weapons().release_weapon_targets(all_weapons);
      return step_next;
    case 1:
      // There is no approach to fall back on, so a subject that starts to move ends the work just
      // as a healed one does.
      return damaged(unit->legacy, def_of(unit->legacy)) && !unit->legacy.moving() ? repair_step(slot, *unit)
                                                                                   : u32{step_next};
    case 2:
      return report_repaired();
    default:
      return step_give_up;
  }
}

}  // namespace zq::sim::match_runtime
