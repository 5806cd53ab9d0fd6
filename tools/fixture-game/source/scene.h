// Scenes: pieces of the battlefield as the game would show them, for pictures behind menus.
#pragma once

#include "game-files.h"

namespace fixture {

// The battle leaves its middle free for the buttons of the main menu.
Canvas battle_scene(const Game& game, bool firing);
Canvas dusk_scene(const Game& game);
Canvas ember_scene(const Game& game);  // the same in the light of fires

void draw_beam(Canvas& scene, float x0, float y0, float x1, float y1, Colour colour);

}  // namespace fixture
