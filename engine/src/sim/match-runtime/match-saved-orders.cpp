/*
 * Each function here hands its own name to unwritten and does nothing else. Those that return a
 * value have no return statement, so they rely on that call not coming back. The state hash calls
 * visit_saved_orders for each unit in play.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

void Match::visit_saved_orders(u16, SavedOrderVisitor, void*) const { unwritten("visit_saved_orders"); }
Match::SavedOrderTails Match::saved_order_tails(u16) { unwritten("saved_order_tails"); }
RuntimeOrder& Match::restore_saved_order(u16, const data::persist::SavedOrder&, const data::persist::SavedGoal&,
                                         SavedOrderTails&) {
  unwritten("restore_saved_order");
}
void Match::install_head_goal(u16) { unwritten("install_head_goal"); }
void TickHost::install_order_goal(Slot&, RuntimeOrder&) { unwritten("install_order_goal"); }
bool side_commander(const zq::World&, const zq::Unit&) { unwritten("side_commander"); }

}  // namespace zq::sim::match_runtime
