// VTOL build missions: building, repairing and reclaiming from the air.
#include "sim/orders/vtol-build-missions.h"

#include "base/unwritten.h"
#include "sim/orders/legacy-views.h"

namespace zq::sim::match_runtime {

// Looks up the unit and the runtime order once, so that all missions of this object work on the
// same records. Nothing is copied: a write through unit lands in slot.legacy itself. The names
// inside the parentheses are the parameters, so the list doesn't depend on members that are bound
// earlier.
TickHost::VtolBuildMissions::VtolBuildMissions(TickHost& host, Slot& slot, Order& order)
    : host(host), match(host.match), slot(slot), unit(slot.legacy), runtime(host.owned(order)), order(order) {}
u32 TickHost::VtolBuildMissions::help_build(u32) { unwritten("TickHost::VtolBuildMissions::help_build"); }
u32 TickHost::VtolBuildMissions::mobile_build(u32) { unwritten("TickHost::VtolBuildMissions::mobile_build"); }
u32 TickHost::VtolBuildMissions::reclaim_feature(u32) { unwritten("TickHost::VtolBuildMissions::reclaim_feature"); }
u32 TickHost::VtolBuildMissions::reclaim_unit(u32) { unwritten("TickHost::VtolBuildMissions::reclaim_unit"); }
u32 TickHost::VtolBuildMissions::repair_patrol(u32) { unwritten("TickHost::VtolBuildMissions::repair_patrol"); }
u32 TickHost::VtolBuildMissions::repair_unit(u32) { unwritten("TickHost::VtolBuildMissions::repair_unit"); }
void TickHost::VtolBuildMissions::acknowledge(const char*) { unwritten("TickHost::VtolBuildMissions::acknowledge"); }
auto TickHost::VtolBuildMissions::def() -> zq::UnitDef& { unwritten("TickHost::VtolBuildMissions::def"); }
void TickHost::VtolBuildMissions::fly_within_reach(const FixedVec3&) {
  unwritten("TickHost::VtolBuildMissions::fly_within_reach");
}
void TickHost::VtolBuildMissions::fly_at_cruise(const FixedVec3&) {
  unwritten("TickHost::VtolBuildMissions::fly_at_cruise");
}
u32 TickHost::VtolBuildMissions::build_step(UnitView&) { unwritten("TickHost::VtolBuildMissions::build_step"); }
bool TickHost::VtolBuildMissions::can_assist(const zq::Unit&) { unwritten("TickHost::VtolBuildMissions::can_assist"); }
void TickHost::VtolBuildMissions::apply_reclaim_damage(UnitView&, i32) {
  unwritten("TickHost::VtolBuildMissions::apply_reclaim_damage");
}
void TickHost::VtolBuildMissions::clone_patrol_leg() { unwritten("TickHost::VtolBuildMissions::clone_patrol_leg"); }
bool TickHost::VtolBuildMissions::land_at_repair_pad() { unwritten("TickHost::VtolBuildMissions::land_at_repair_pad"); }
auto TickHost::VtolBuildMissions::repair_candidates(i32) -> std::vector<UnitView*> {
  unwritten("TickHost::VtolBuildMissions::repair_candidates");
}
bool TickHost::VtolBuildMissions::issue_assist(UnitView&) { unwritten("TickHost::VtolBuildMissions::issue_assist"); }
void TickHost::VtolBuildMissions::push_order(u8, UnitView*, const FixedVec3*) {
  unwritten("TickHost::VtolBuildMissions::push_order");
}
bool TickHost::VtolBuildMissions::select_reclaim_features(const FixedVec3&, FixedVec3&, FixedVec3&) {
  unwritten("TickHost::VtolBuildMissions::select_reclaim_features");
}

// Answers false for every slot and order and leaves the last argument as it was, so a caller must
// not take a result from it after false.
bool TickHost::dispatch_vtol_build_mission(Slot&, Order&, u32, u32&) { return false; }

}  // namespace zq::sim::match_runtime
