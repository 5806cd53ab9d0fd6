// Trial packs: unit packs that are made for the tests of the tools and of the motion check.
#pragma once

#include "game-files.h"

namespace fixture {

// Each in a folder of its name:
//   heavy   three times the triangles
//   flawed  ARMFLASH made for another model, ARMSOLAR with a triangle without area, ARMPW without its surfaces
//   clear   ARMFLASH and ARMSOLAR as boxes that touch only where the barrel sits in the turret
Files trial_packs(const Game& game);

}  // namespace fixture
