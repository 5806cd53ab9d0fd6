// Textures of the models: plates, panels, lamps, glass and the colours of the players.
#pragma once

#include <string>

#include "paint/canvas.h"

namespace fixture {

// The first picture of a texture; of the player's own for the team texture.
const Canvas& texture(const std::string& name, int player);

}  // namespace fixture
