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
void resume_map_units(Runtime&, StartPositions starts);

// Gives a seat the units of its start position. False when the map has none for it. A computer player may first change
// places with a human, so that it comes last and leads the units that belong to nobody.
bool place_map_units(Runtime&, u8 seat, StartPositions& starts);

// Those whose time has come.
void step_timed_map_units(Runtime&);

}  // namespace zq::app
