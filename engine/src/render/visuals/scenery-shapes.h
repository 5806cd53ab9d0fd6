// The shapes of rocks, plants and ruins, grown from a seed.
#pragma once

#include <compare>

#include "render/scene/scene.h"

namespace kry::render {

// The numbers seed the shapes: add new ones at the end.
enum class SceneryFamily : std::uint8_t {
  rock,
  ore,
  plant,
  burnt,
  shrub,
  tree,
  palm,
  frond,
  ruin,
  crater,
  spire,
  vent,
  metal_tower,
  pipe,
  wreckage,
  barrier,
  coral,
  kelp,
  crystal,
  ice_chunk,
  node,
  glyph
};

struct SceneryIdentity {
  SceneryFamily family = SceneryFamily::rock;
  std::uint32_t variant = 0;
  auto operator<=>(const SceneryIdentity&) const = default;
};

struct SceneryDimensions {
  float width = 0, height = 0, depth = 0;
  auto operator<=>(const SceneryDimensions&) const = default;
};

inline constexpr float scenery_texture_repeat = 24;  // world units

// Stands on y = 0, centred on x and z, and fills its dimensions. `level` is 0 (finest) to 2.
Mesh scenery_mesh(SceneryIdentity identity, std::uint64_t seed, SceneryDimensions dimensions, unsigned level);

}  // namespace kry::render
