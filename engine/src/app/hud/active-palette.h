// The palette of the game: what the colours of its pictures, units and maps stand for.
#pragma once

#include "present/surface.h"

namespace zq {
class AssetStore;
}

namespace zq::app {

Palette load_active_palette(const AssetStore& assets);  // throws std::runtime_error when the game has none

}  // namespace zq::app
