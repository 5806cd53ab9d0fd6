// Closed ways: buildings, wrecks and trees that stand in the only way to a place, and may go.
#pragma once

#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

// What a unit knows of the way that it was told to go. Saved games keep it among the events of its order.
enum class WayAhead : u32 {
  open = 0,                                             // nothing is known against it
  ends_short = simulation_state::wake::way_ends_short,  // say on the shore of its island
  opened = simulation_state::wake::way_opened,          // it was closed, and others who waited may go first
  closed = ends_short | opened,
};
WayAhead way_ahead(const RuntimeOrder& order);
u32 open_since(const RuntimeOrder& order);  // the tick at which it opened; 0 when it was never closed

// Lets the order wait for the first thing on the way that leads past the fewest. False where there is none, say because
// not even the land lets the unit come near.
bool wait_for_way(const Match& match, const zq::Unit& unit, RuntimeOrder& order);
bool waits_for_way(const Match& match, const RuntimeOrder& order);  // and what it waits for still stands

// After each search for the unit's way.
void look_ahead(Match& match, u16 unit);

}  // namespace zq::sim::match_runtime
