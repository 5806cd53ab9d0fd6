// Kickout: units that stand where something is to be built make room.
#pragma once

#include "base/numbers.h"

namespace zq {
struct FixedVec3;
}

namespace zq::sim::match_runtime {

class Match;

void keep_build_site_kickout(Match& match);
bool send_ahead_of_orders(Match& match, u16 unit, const FixedVec3& point);

}  // namespace zq::sim::match_runtime
