// Closed ways: buildings, wrecks and trees that stand in the only way to a place, and may go.
#pragma once

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// Whether an order to move has to wait for something on the way: the first thing on the way that leads past the fewest.
// There may be none, say because not even the land lets the unit come near.
bool finds_way_closed(const Match& match, const zq::Unit& unit, RuntimeOrder& order);
bool waits_for_way(const Match& match, const RuntimeOrder& order);  // and what it waits for still stands
// Whether land ever lets the unit come near enough to an enemy. In doubt it does.
bool can_attack(const Match& match, const zq::Unit& unit, const zq::Unit& enemy);
u32 closed_until(const RuntimeOrder& order);  // the last tick at which it was known to be closed; 0 when it never was

}  // namespace zq::sim::match_runtime
