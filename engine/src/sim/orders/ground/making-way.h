// Making way: who rests steps aside for one of his own side who has no other way.
#pragma once

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// After a search that found no route, or only another way far round. True when somebody steps aside, so that another
// search is worth it. He comes back when the unit has passed.
bool make_way(Match& match, u16 unit, bool another_way);

// Who has stood for long before others on his way there asks nobody any more, or a crowd would never come to rest.
bool is_patient(const Match& match, const zq::Unit& unit, const RuntimeOrder& order, const FixedVec3& there);

// Who stands idle in a yard leaves it.
void park_if_idle(Match& match, u16 unit);

// Who stands idle comes as near to the point as he gets. False when he has something else to do.
bool call_to(Match& match, u16 unit, const FixedVec3& point);

}  // namespace zq::sim::match_runtime
