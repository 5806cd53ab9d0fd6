// The palette of the game: what the colours of its pictures, units and maps stand for.
#pragma once

#include "present/surface.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

Palette load_active_palette(const AssetStore& assets);  // throws std::runtime_error when the game has none

struct GameColours {
  std::array<u8, 1024> palette{};    // red, green, blue and a byte that is not used
  std::array<u8, 256> interface {};  // the interface's colours in it
};
// Says on the error stream what it can't read, and leaves that black.
GameColours load_game_colours(const AssetStore& assets);

}  // namespace zq::app
