// Unit picking: which unit of the flat battlefield lies under a point of the game's own screen.
#pragma once

#include "base/numbers.h"

namespace zq {
struct Unit;
}

namespace zq::app {

class Runtime;

bool unit_stands_at(Runtime&, const Unit& unit, i32 x, i32 y);  // on the ground below it
// The one whose picture lies on top there, else `standing`. Through the gaps in the picture of a unit one sees what is
// built behind it, and still means the unit.
u16 unit_drawn_at(Runtime&, i32 x, i32 y, u16 standing);

}  // namespace zq::app
