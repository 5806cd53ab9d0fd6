// Fire, smoke and splashes: clouds of chance that grow, cool and tear.
#pragma once

#include <cstdint>
#include <vector>

#include "paint/canvas.h"

namespace fixture {

Colour heat(float warmth);  // 0 smoke, 1 white glow

struct Burst {
  int side = 32, frames = 10;
  std::uint32_t seed = 1;
  std::vector<Colour> ramp;  // from cold to hot; empty: fire
  float smoke = 0.5f;        // how long the cooled rest stays, 0 to 1
  float rise = 0;            // part of the side that it climbs
};
std::vector<Canvas> burst(const Burst& of);

std::vector<Canvas> puff(int side, int frames, Colour light, Colour dark, std::uint32_t seed);

// Flames that stand on the lower edge; the frames repeat without a jump.
std::vector<Canvas> flames(int width, int height, int frames, std::uint32_t seed);

}  // namespace fixture
