// Map units: what a skirmish's map itself places for its players, at the start or later.
#pragma once

#include <array>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

class Runtime;

// By seat, from 0; -1 for an empty one.
using StartPositions = std::array<i32, player_count>;

// Only mods ask for them, and only in matches that are no missions.
void begin_map_units(Runtime&);
// The same in a match that goes on from a saved game: what has come already does not come again.
void resume_map_units(Runtime&, const StartPositions& starts);

// Where the map has units that belong to nobody, a computer player changes places with a human to lead them.
void let_a_computer_start_last(Runtime&, StartPositions& starts);
// Gives a seat the units of its start position. False when the map has none for it.
bool place_map_units(Runtime&, u8 seat, const StartPositions& starts);

// Those whose time has come.
void step_timed_map_units(Runtime&);

}  // namespace zq::app
