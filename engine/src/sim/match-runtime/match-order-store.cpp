/*
 * Gives the order-storage calls of Match their bodies: finding, storing, refusing and freeing an
 * order each pass their own name to unwritten and touch no order.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

RuntimeOrder* Match::owned_extra(simulation_state::Order&) { unwritten("owned_extra"); }
RuntimeOrder* Match::runtime_order(simulation_state::Order*) { unwritten("runtime_order"); }
RuntimeOrder& Match::refused_order() { unwritten("refused_order"); }
RuntimeOrder& Match::store_order(std::unique_ptr<RuntimeOrder>) { unwritten("store_order"); }
void Match::free_order(simulation_state::Order&) { unwritten("free_order"); }

}  // namespace zq::sim::match_runtime
