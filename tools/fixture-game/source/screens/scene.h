// Scenes: pieces of the battlefield as the game would show them, for pictures behind menus.
#pragma once

#include "game-files.h"

namespace fixture {

struct Extent {
  int width = 640, height = 480;
};

// The battle leaves its middle free for the buttons of the main menu. Its places are those of a screen of 640 x 480.
Canvas battle_scene(const Game& game, bool firing, Extent extent = {});
Canvas dusk_scene(const Game& game, Extent extent = {});
Canvas ember_scene(const Game& game, Extent extent = {});                         // the same in the light of fires
Canvas planet_scene(const Game& game, const std::string& planet, Extent extent);  // as briefings name it

void draw_beam(Canvas& scene, float x0, float y0, float x1, float y1, Colour colour);

}  // namespace fixture
