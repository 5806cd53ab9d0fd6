/*
 * Holds the kick-out bodies of Match and TickHost: keep_build_site_kickout does nothing, and both
 * send-ahead calls go to unwritten.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

void Match::keep_build_site_kickout() {}
bool Match::send_ahead_of_orders(u16, const FixedVec3&) { unwritten("send_ahead_of_orders"); }
void TickHost::send_ahead(Slot&, const FixedVec3&) { unwritten("send_ahead"); }

}  // namespace zq::sim::match_runtime
