// The look of each planet in the 3D view: its three grounds, its scenery, and the maps that lie on it.
#pragma once

#include "game-files.h"

namespace fixture {

// The folder "world". After all maps have been added.
void add_world_packs(Files& files, const Game& game);

}  // namespace fixture
