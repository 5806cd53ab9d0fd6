// Closed ways: buildings, wrecks and trees that stand in the only way to a place, and may go.
#pragma once

#include <functional>

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// Whether an order to move has to wait for something on the way: the first thing on the way that leads past the fewest.
// There may be none, say because not even the land lets the unit come near.
bool finds_way_closed(const Match& match, const zq::Unit& unit, RuntimeOrder& order);
bool waits_for_way(const Match& match, const RuntimeOrder& order);  // and what it waits for still stands
// Tells of one enemy after the other whether land ever lets the unit come near enough. In doubt it does, but when much
// land has been looked over, nobody is reached any more.
std::function<bool(const zq::Unit&)> whom_it_reaches(const Match& match, const zq::Unit& unit);
u32 closed_until(const RuntimeOrder& order);  // the last tick at which it was known to be closed; 0 when it never was

}  // namespace zq::sim::match_runtime
