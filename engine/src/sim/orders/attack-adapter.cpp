// Attack adapter: weapons under orders.
#include "sim/orders/attack-adapter.h"

#include "base/unwritten.h"

namespace zq::sim::match_runtime {

// Passes the called member's own qualified name to unwritten in each body and does no other work,
// so no weapon, target or goal is touched here. The members that declare a result have no return
// statement and depend on unwritten not coming back, since running off the end of such a function
// is undefined behaviour. The names are plain strings which the compiler does not check, so
// renaming a member means changing its string by hand.
void TickHost::AttackAdapter::announce(const char*) { unwritten("TickHost::AttackAdapter::announce"); }
u8 TickHost::AttackAdapter::selected_weapon() { unwritten("TickHost::AttackAdapter::selected_weapon"); }
void TickHost::AttackAdapter::release_weapon_targets(u32) {
  unwritten("TickHost::AttackAdapter::release_weapon_targets");
}
void TickHost::AttackAdapter::assign_target(UnitView&, u32) { unwritten("TickHost::AttackAdapter::assign_target"); }
void TickHost::AttackAdapter::reset_weapons() { unwritten("TickHost::AttackAdapter::reset_weapons"); }
bool TickHost::AttackAdapter::can_reach(UnitView&, u32) { unwritten("TickHost::AttackAdapter::can_reach"); }
i32 TickHost::AttackAdapter::range(u32) { unwritten("TickHost::AttackAdapter::range"); }
void TickHost::AttackAdapter::clear_goal() { unwritten("TickHost::AttackAdapter::clear_goal"); }
void TickHost::AttackAdapter::circle_goal(const FixedVec3&, i32) { unwritten("TickHost::AttackAdapter::circle_goal"); }
u32 TickHost::AttackAdapter::random(u32) { unwritten("TickHost::AttackAdapter::random"); }
u8 TickHost::AttackAdapter::morph_attack_command(UnitView*) {
  unwritten("TickHost::AttackAdapter::morph_attack_command");
}
void TickHost::AttackAdapter::assign_ground(const FixedVec3&, u32) {
  unwritten("TickHost::AttackAdapter::assign_ground");
}
// The goal comes in by value, so a caller with a named pointer must move it in and is left holding
// null.
void TickHost::AttackAdapter::set_goal(std::unique_ptr<ground_orders::Goal>) {
  unwritten("TickHost::AttackAdapter::set_goal");
}

}  // namespace zq::sim::match_runtime
