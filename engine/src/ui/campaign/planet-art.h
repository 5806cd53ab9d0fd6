// Planet art: which pictures of a mission's planet its briefing shows.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::ui::campaign {

struct PlanetArt {
  const char* planet;  // as missions name it
  const char* file;    // of sprites
  const char* panorama;
  const char* rotation;
};

// Planets that aren't known look like the green one. The second side sees the moon from its other side.
const PlanetArt& planet_art(std::string_view planet, i32 side);

}  // namespace zq::ui::campaign
