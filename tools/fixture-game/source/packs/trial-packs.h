// Trial packs: unit packs that are made to be objected to, for the tests of the tools.
#pragma once

#include "game-files.h"

namespace fixture {

// Each in a folder of its name:
//   heavy   three times the triangles
//   flawed  ARMFLASH made for another model, ARMSOLAR with a triangle without area, ARMPW without its surfaces
Files trial_packs(const Game& game);

}  // namespace fixture
