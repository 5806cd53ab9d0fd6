// Unit picking: which unit of the flat battlefield lies under a point of the game's own screen.
#pragma once

#include "base/numbers.h"

namespace zq {
struct Unit;
}

namespace zq::app {

class Runtime;

bool unit_stands_at(Runtime&, const Unit& unit, i32 x, i32 y);  // on the ground below it

}  // namespace zq::app
