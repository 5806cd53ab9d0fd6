// The portrait of a unit before its homeland.
#pragma once

#include "game-files.h"

namespace fixture {

Canvas unit_picture(const Game& game, const Block& unit, int side);

}  // namespace fixture
