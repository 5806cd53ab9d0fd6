#include "base/unwritten.h"
#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::simulation_state {

StepFault remove_order(OrderQueue&, zq::Unit&, Order&, Host&) { unwritten("remove_order"); }
StepFault rotate_primary(OrderQueue&, Order&) { unwritten("rotate_primary"); }
StepFault clear_orders(OrderQueue&, zq::Unit&, bool, Host&) { unwritten("clear_orders"); }
StepFault primary_orders(World&, OrderQueue&, zq::Unit&, Host&, u64) { unwritten("primary_orders"); }
StepFault secondary_orders(World&, OrderQueue&, zq::Unit&, Host&, u64) { unwritten("secondary_orders"); }

}  // namespace zq::sim::simulation_state
