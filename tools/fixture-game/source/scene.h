// Scenes: pieces of the battlefield as the game would show them, for pictures behind menus.
#pragma once

#include "game-files.h"

namespace fixture {

// `light` of 1 is noon. The scene of the main menu leaves its middle free for the buttons.
Canvas battle_scene(const Game& game);
Canvas dusk_scene(const Game& game);

}  // namespace fixture
