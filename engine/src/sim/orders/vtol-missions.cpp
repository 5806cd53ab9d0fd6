// VTOL missions: moving, following, carrying and landing.
#include "sim/orders/vtol-missions.h"

#include "base/unwritten.h"
#include "sim/orders/air.h"

namespace zq::sim::match_runtime {

// Ties one order to the host's runtime record for it: the constructor passes the order to
// host.owned and keeps the RuntimeOrder it gets back beside the host, slot and wake value. The
// mission and helper methods take little else as arguments because these fields are there for
// them. Each of their bodies is a single call that hands the method's own qualified name to
// unwritten, so none of them reads the fields or changes the order. The dispatcher at the end
// builds no mission object and turns every order down.
TickHost::VtolMissions::VtolMissions(TickHost& host, Slot& slot, Order& order, u32 wake)
    : host(host), slot(slot), order(order), runtime(host.owned(order)), wake(wake) {}
// No return statement follows the call, so this method relies on unwritten never coming back:
// running off the end of a function that answers a value is undefined in C++. The same holds for
// the other methods here that answer a value.
u32 TickHost::VtolMissions::move() { unwritten("TickHost::VtolMissions::move"); }
u32 TickHost::VtolMissions::patrol() { unwritten("TickHost::VtolMissions::patrol"); }
u32 TickHost::VtolMissions::follow() { unwritten("TickHost::VtolMissions::follow"); }
u32 TickHost::VtolMissions::pickup() { unwritten("TickHost::VtolMissions::pickup"); }
u32 TickHost::VtolMissions::unload() { unwritten("TickHost::VtolMissions::unload"); }
u32 TickHost::VtolMissions::landing() { unwritten("TickHost::VtolMissions::landing"); }
u32 TickHost::VtolMissions::land_if_can() { unwritten("TickHost::VtolMissions::land_if_can"); }
bool TickHost::VtolMissions::ready_to_fly() { unwritten("TickHost::VtolMissions::ready_to_fly"); }
void TickHost::VtolMissions::announce(const char*) { unwritten("TickHost::VtolMissions::announce"); }
auto TickHost::VtolMissions::def_of(const zq::Unit&) -> zq::UnitDef& { unwritten("TickHost::VtolMissions::def_of"); }
i16 TickHost::VtolMissions::cruise_altitude() { unwritten("TickHost::VtolMissions::cruise_altitude"); }
void TickHost::VtolMissions::install_with_altitude(air::AirGoal, i16) {
  unwritten("TickHost::VtolMissions::install_with_altitude");
}
void TickHost::VtolMissions::approach_pad(zq::Unit&, i32, i16) { unwritten("TickHost::VtolMissions::approach_pad"); }
auto TickHost::VtolMissions::piece_offset(i32) -> FixedVec3 { unwritten("TickHost::VtolMissions::piece_offset"); }
void TickHost::VtolMissions::run_script(const char*, bool) { unwritten("TickHost::VtolMissions::run_script"); }
i32 TickHost::VtolMissions::free_pad_piece(zq::Unit&, i32) { unwritten("TickHost::VtolMissions::free_pad_piece"); }
void TickHost::VtolMissions::push_front(u8, UnitView*, const FixedVec3*) {
  unwritten("TickHost::VtolMissions::push_front");
}
void TickHost::VtolMissions::append(u8, UnitView*, const FixedVec3&) { unwritten("TickHost::VtolMissions::append"); }
bool TickHost::VtolMissions::return_to_map() { unwritten("TickHost::VtolMissions::return_to_map"); }
bool TickHost::VtolMissions::land_on_nearby_pad() { unwritten("TickHost::VtolMissions::land_on_nearby_pad"); }
bool TickHost::VtolMissions::defend(zq::Unit&) { unwritten("TickHost::VtolMissions::defend"); }
bool TickHost::VtolMissions::can_repair(const zq::Unit&) { unwritten("TickHost::VtolMissions::can_repair"); }
u8 TickHost::VtolMissions::assist_kind(const zq::Unit&) { unwritten("TickHost::VtolMissions::assist_kind"); }
bool TickHost::VtolMissions::assist_builder(zq::Unit&) { unwritten("TickHost::VtolMissions::assist_builder"); }
bool TickHost::VtolMissions::engage_in_reach() { unwritten("TickHost::VtolMissions::engage_in_reach"); }
u32 TickHost::VtolMissions::orbit(zq::Unit&) { unwritten("TickHost::VtolMissions::orbit"); }
u32 TickHost::VtolMissions::seek_landing_site() { unwritten("TickHost::VtolMissions::seek_landing_site"); }
bool TickHost::VtolMissions::can_land_at(const spatial_state::Unit&, i32, i32) {
  unwritten("TickHost::VtolMissions::can_land_at");
}

// False for every order, and the last reference is left as the caller set it. A caller must
// therefore give that variable a value first, or read it only after a true answer.
bool TickHost::dispatch_vtol_mission(Slot&, Order&, u32, u32&) { return false; }

}  // namespace zq::sim::match_runtime
