// Air attack missions: strikes, chases and the search for targets.
#include "sim/orders/air-attack-missions.h"

#include "base/unwritten.h"
#include "sim/orders/legacy-views.h"

namespace zq::sim::match_runtime {

// Sets up the object that carries an air attack order: it binds the host, the unit's slot, the
// order and the world by reference, takes the runtime state the host gives for that order, and
// builds an attack adapter from them. The slot, order and world must therefore outlive it. Members
// are initialised in the order the class declares them, and the adapter is built from the runtime
// member, so runtime has to stay declared before attack. The missions and helpers hand their own
// names to unwritten, and the dispatcher answers false for any order.
TickHost::AirAttackMissions::AirAttackMissions(TickHost& host, Slot& slot, Order& order, zq::World& world)
    : host(host),
      slot(slot),
      runtime(host.owned(order)),
      order(order),
      attack(host, slot, runtime),
      world(world),
      unit(slot.legacy) {}
// The wake argument stays unnamed because the body does not use it. No value is returned after the
// call, so control must not come back from unwritten: running off the end of a function with a
// result is undefined in C++. The same holds for the other members here that return something.
u32 TickHost::AirAttackMissions::air_strike(u32) { unwritten("TickHost::AirAttackMissions::air_strike"); }
u32 TickHost::AirAttackMissions::air_to_air(u32) { unwritten("TickHost::AirAttackMissions::air_to_air"); }
u32 TickHost::AirAttackMissions::air_to_ground(u32) { unwritten("TickHost::AirAttackMissions::air_to_ground"); }
u32 TickHost::AirAttackMissions::hover_over_ground(u32) { unwritten("TickHost::AirAttackMissions::hover_over_ground"); }
u32 TickHost::AirAttackMissions::air_to_ground_hover(u32) {
  unwritten("TickHost::AirAttackMissions::air_to_ground_hover");
}
u32 TickHost::AirAttackMissions::evade(u32) { unwritten("TickHost::AirAttackMissions::evade"); }
u32 TickHost::AirAttackMissions::seek_attack(u32) { unwritten("TickHost::AirAttackMissions::seek_attack"); }
u32 TickHost::AirAttackMissions::seek_guard(u32) { unwritten("TickHost::AirAttackMissions::seek_guard"); }
// The result type stands behind the parameters because names there are looked up in the scope of
// the class, so a type nested in it needs no qualification.
auto TickHost::AirAttackMissions::new_order(u8, UnitView*, const FixedVec3*) -> RuntimeOrder* {
  unwritten("TickHost::AirAttackMissions::new_order");
}
void TickHost::AirAttackMissions::push_front(RuntimeOrder&) { unwritten("TickHost::AirAttackMissions::push_front"); }
void TickHost::AirAttackMissions::append(RuntimeOrder&) { unwritten("TickHost::AirAttackMissions::append"); }
bool TickHost::AirAttackMissions::seek_after_target_lost(u32, u32) {
  unwritten("TickHost::AirAttackMissions::seek_after_target_lost");
}
bool TickHost::AirAttackMissions::off_map() { unwritten("TickHost::AirAttackMissions::off_map"); }
bool TickHost::AirAttackMissions::return_to_map() { unwritten("TickHost::AirAttackMissions::return_to_map"); }
bool TickHost::AirAttackMissions::seek_repair_pad() { unwritten("TickHost::AirAttackMissions::seek_repair_pad"); }
bool TickHost::AirAttackMissions::health_low() { unwritten("TickHost::AirAttackMissions::health_low"); }
bool TickHost::AirAttackMissions::aligned_with(const zq::Unit&) {
  unwritten("TickHost::AirAttackMissions::aligned_with");
}
u8 TickHost::AirAttackMissions::guard_kind(const zq::Unit&) { unwritten("TickHost::AirAttackMissions::guard_kind"); }
auto TickHost::AirAttackMissions::first_guard_candidate(i32) -> zq::Unit* {
  unwritten("TickHost::AirAttackMissions::first_guard_candidate");
}
i16 TickHost::AirAttackMissions::speed_high() { unwritten("TickHost::AirAttackMissions::speed_high"); }
auto TickHost::AirAttackMissions::velocity_of(const zq::Unit&) -> FixedVec3 {
  unwritten("TickHost::AirAttackMissions::velocity_of");
}
void TickHost::AirAttackMissions::point_goal(const FixedVec3&, i32) {
  unwritten("TickHost::AirAttackMissions::point_goal");
}
void TickHost::AirAttackMissions::follow_goal(zq::Unit&, i32) { unwritten("TickHost::AirAttackMissions::follow_goal"); }
void TickHost::AirAttackMissions::seek_goal(const FixedVec3&, const FixedVec3&) {
  unwritten("TickHost::AirAttackMissions::seek_goal");
}
void TickHost::AirAttackMissions::facing_goal(const FixedVec3&, i16) {
  unwritten("TickHost::AirAttackMissions::facing_goal");
}
void TickHost::AirAttackMissions::install_goal(const air::AirGoal&) {
  unwritten("TickHost::AirAttackMissions::install_goal");
}
void TickHost::AirAttackMissions::clear_goal() { unwritten("TickHost::AirAttackMissions::clear_goal"); }
FixedVec3 forward(const FixedVec3&, u16, i32) { unwritten("forward"); }
FixedVec3 backward(const FixedVec3&, u16, i32) { unwritten("backward"); }

// Answers false whatever the order is and leaves the u32 reference untouched, so a caller may read
// that variable afterwards only if it gave it a value first.
bool TickHost::dispatch_air_attack_mission(Slot&, Order&, u32, u32&) { return false; }

}  // namespace zq::sim::match_runtime
