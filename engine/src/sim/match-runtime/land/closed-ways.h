// Closed ways: buildings, wrecks and trees that stand in the only way to a place, and may go.
#pragma once

#include <optional>

#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::match_runtime {

class Match;

constexpr u32 way_closed = 1u << 17;  // of the pending events of an order that waits for it to open

// The first of them on the way that leads past the fewest. None where not even the land lets the unit come near.
std::optional<FixedVec3> what_closes_way(Match& match, const zq::Unit& unit, const FixedVec3& place);
bool still_closed(const Match& match, const FixedVec3& at);

// What the unit waits for, when its way is closed.
std::optional<FixedVec3> closed_way_of(const Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
