// Ground missions: what all of them share.
#include "sim/orders/ground-missions.h"

#include "base/unwritten.h"

namespace zq::sim::match_runtime {

// Binds a mission object to the host, slot and order of one call, and passes the names of the
// other shared helpers to unwritten. The constructor gets the RuntimeOrder for the given Order
// from host.owned, so missions can use either form. Everything but wake is kept by reference, so
// the object must not outlive what it was built from. Members are initialised in the order the
// class declares them, whatever the order of this list.
TickHost::GroundMissions::GroundMissions(TickHost& host, Slot& slot, Order& order, u32 wake)
    : host(host), slot(slot), order(order), runtime(host.owned(order)), wake(wake) {}
// The last three parameters default to 0 in the class declaration, so a call with kind, target and
// position gets 0, 0, 0. Repeating the defaults here would not compile.
auto TickHost::GroundMissions::create_order(u8, UnitView*, const FixedVec3*, i32, i32, i32) -> RuntimeOrder* {
  unwritten("TickHost::GroundMissions::create_order");
}
// The position defaults to null in the class declaration, so a caller can queue a kind alone.
auto TickHost::GroundMissions::queue_order(u8, const FixedVec3*) -> RuntimeOrder* {
  unwritten("TickHost::GroundMissions::queue_order");
}
void TickHost::GroundMissions::push_order_front(RuntimeOrder&) {
  unwritten("TickHost::GroundMissions::push_order_front");
}
void TickHost::GroundMissions::announce(const char*) { unwritten("TickHost::GroundMissions::announce"); }
auto TickHost::GroundMissions::def() -> zq::UnitDef& { unwritten("TickHost::GroundMissions::def"); }
auto TickHost::GroundMissions::def_of(const zq::Unit&) -> zq::UnitDef& {
  unwritten("TickHost::GroundMissions::def_of");
}
bool TickHost::GroundMissions::allied(u8, u8) const { unwritten("TickHost::GroundMissions::allied"); }
auto TickHost::GroundMissions::known_units_near(const FixedVec3&, i32) -> std::vector<UnitView*> {
  unwritten("TickHost::GroundMissions::known_units_near");
}
auto TickHost::GroundMissions::weapon_target(u32) -> UnitView* { unwritten("TickHost::GroundMissions::weapon_target"); }
void TickHost::GroundMissions::occupy_weapons_while_busy(BusyState) {
  unwritten("TickHost::GroundMissions::occupy_weapons_while_busy");
}
void TickHost::GroundMissions::refresh_selection() { unwritten("TickHost::GroundMissions::refresh_selection"); }
// Takes ownership of the goal: the caller must move its pointer in and cannot use the goal through
// it afterwards.
void TickHost::GroundMissions::install_goal(std::unique_ptr<ground_orders::Goal>) {
  unwritten("TickHost::GroundMissions::install_goal");
}
void TickHost::GroundMissions::circle_goal(const FixedVec3&, i32) {
  unwritten("TickHost::GroundMissions::circle_goal");
}
// The outer radius comes before the inner one: 100, 40 means outer 100 and inner 40. Both are i32,
// so the reverse order compiles too.
void TickHost::GroundMissions::ring_goal(const FixedVec3&, i32, i32) {
  unwritten("TickHost::GroundMissions::ring_goal");
}
// Origin and size are i16, so larger values wrap: 70000 arrives as 4464.
void TickHost::GroundMissions::outline_goal(i16, i16, i16, i16) { unwritten("TickHost::GroundMissions::outline_goal"); }
auto TickHost::GroundMissions::feature_site(const FixedVec3&) -> ground::FeatureSite {
  unwritten("TickHost::GroundMissions::feature_site");
}
auto TickHost::GroundMissions::work_point(const ground::FeatureSite&) -> FixedVec3 {
  unwritten("TickHost::GroundMissions::work_point");
}
void TickHost::GroundMissions::copy_wreck_orientation(zq::Unit&, u32) {
  unwritten("TickHost::GroundMissions::copy_wreck_orientation");
}
void TickHost::GroundMissions::start_building_toward(const FixedVec3&) {
  unwritten("TickHost::GroundMissions::start_building_toward");
}

// The target is a pointer, so the signature can also express an order without one.
void TickHost::retarget(RuntimeOrder&, UnitView*) { unwritten("TickHost::retarget"); }
// Two results fit this signature: the bool, and a u32 written through the last reference. This
// body leaves that u32 as the caller set it, so give it a value first.
bool TickHost::dispatch_ground_mission(Slot&, Order&, u32, u32&) { unwritten("TickHost::dispatch_ground_mission"); }

}  // namespace zq::sim::match_runtime

namespace zq::sim::match_runtime::tick_detail {

// Lives in tick_detail as a free function, so it reaches the missions object through its argument
// and sees only public members.
void insert_after_queue_tail(simulation_state::Unit&, RuntimeOrder&, TickHost::GroundMissions&) {
  unwritten("insert_after_queue_tail");
}

}  // namespace zq::sim::match_runtime::tick_detail
