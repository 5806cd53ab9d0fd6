// Making way: who rests steps aside for one of his own side who has no other way.
#pragma once

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::match_runtime {

class Match;

// After a search without a route. True when somebody steps aside, so that another search is worth it.
bool make_way(Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
