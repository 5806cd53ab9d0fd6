// Closed ways: buildings, wrecks and trees that stand in the only way to a place, and may go.
#pragma once

#include <optional>

#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

constexpr u32 way_closed = 1u << 17;  // of the pending events of an order that waits for it to open

// Lets the order wait for the first of them on the way that leads past the fewest. False where there is none, say
// because not even the land lets the unit come near.
bool wait_for_way(const Match& match, const zq::Unit& unit, RuntimeOrder& order);
bool waits_for_way(const Match& match, const RuntimeOrder& order);  // and it hasn't opened yet

// What the unit waits for, when its way is closed.
std::optional<FixedVec3> closed_way_of(const Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
