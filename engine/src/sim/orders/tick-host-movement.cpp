// Tick host: one movement step of a unit.
#include "base/unwritten.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/air.h"

namespace zq::sim::match_runtime {

// Each member here hands its qualified name to `unwritten` and touches neither its arguments nor
// the host. The class prefix tells can_occupy and remove_occupancy apart from the functions of the
// same names in spatial_state.
void TickHost::movement_tick(zq::Unit&) { unwritten("TickHost::movement_tick"); }
bool TickHost::can_occupy(unit_movement::Unit&, i16, i16, u8) { unwritten("TickHost::can_occupy"); }
void TickHost::remove_occupancy(unit_movement::Unit&) { unwritten("TickHost::remove_occupancy"); }
void TickHost::insert_occupancy(unit_movement::Unit&) { unwritten("TickHost::insert_occupancy"); }
void TickHost::update_spatial_membership(unit_movement::Unit&) { unwritten("TickHost::update_spatial_membership"); }
void TickHost::signal_move_rate(Slot&, const unit_movement::Movement&) { unwritten("TickHost::signal_move_rate"); }
bool TickHost::publish_modern_movement(zq::Unit&) { unwritten("TickHost::publish_modern_movement"); }
bool TickHost::publish_restored_movement(zq::Unit&) { unwritten("TickHost::publish_restored_movement"); }
// There is no AirHost to return, so this too depends on the call not coming back.
auto TickHost::air_host() -> air::AirHost { unwritten("TickHost::air_host"); }

}  // namespace zq::sim::match_runtime
