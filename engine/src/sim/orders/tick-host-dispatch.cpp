// Tick host: which mission carries out an order, and how an order ends.
#include "base/unwritten.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

u32 TickHost::dispatch_mission(simulation_state::World*, zq::Unit&, Order&, u32) {
  unwritten("TickHost::dispatch_mission");
}
void TickHost::queue_default_mission(simulation_state::World&, zq::Unit&) {
  unwritten("TickHost::queue_default_mission");
}
void TickHost::destroy_order(zq::Unit&, Order&) { unwritten("TickHost::destroy_order"); }
void TickHost::stop_building(Slot&, RuntimeOrder&) { unwritten("TickHost::stop_building"); }
void TickHost::take_off(Slot&, RuntimeOrder&) { unwritten("TickHost::take_off"); }

}  // namespace zq::sim::match_runtime
