// Units that a check needs at once: the player's own, and finished.
#pragma once

#include "base/numbers.h"

namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::app {

class Runtime;

// Each answers null when there is no place for it, or no such type or unit.

sim::unit_spawn::Slot* place_finished_structure_at(Runtime&, u16 type, i32 column, i32 row);  // its first plot
// On the first free site of squares around a unit, which leave it room to walk.
sim::unit_spawn::Slot* place_finished_structure(Runtime&, u16 type, u16 beside);
// The same for what needs special ground: every plot of the map is tried, the nearest first.
sim::unit_spawn::Slot* place_finished_structure_anywhere(Runtime&, u16 type, u16 beside);

sim::unit_spawn::Slot* spawn_finished_unit(Runtime&, u16 type, i32 x, i32 z);  // 16.16, on the ground

}  // namespace zq::app
