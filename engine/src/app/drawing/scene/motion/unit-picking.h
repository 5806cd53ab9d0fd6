// Unit picking: whether a unit of the flat battlefield lies under a point.
#pragma once

#include "base/numbers.h"

namespace zq {
struct Unit;
}

namespace zq::app {

class Runtime;

// On the ground that it stands on, or on what is drawn of it. The point is one of the game's own screen.
bool unit_lies_at(Runtime&, const Unit& unit, i32 x, i32 y);

}  // namespace zq::app
