// A duel: the skirmish of the player against one computer.
#pragma once

#include <array>
#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// Makes it the skirmish that is set up, with the resources that the player has chosen. `sides`: the player's first.
void seat_duel(Runtime&, const std::string& map, const std::array<i32, 2>& sides);

}  // namespace zq::app
