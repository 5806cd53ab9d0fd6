// Allied sight: what allies see for each other, and what happens when alliances change.
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

void Match::add_allied_sight_state() {}
void Match::follow_alliances_in_sight() {}
bool Match::owner_allies(const zq::Unit&, u8) const { unwritten("owner_allies"); }

}  // namespace zq::sim::match_runtime
