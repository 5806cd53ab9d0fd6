// What the tiles of a map's flat picture tell about its ground in 3D.
#pragma once

#include <memory>
#include <vector>

#include "formats/tnt.h"
#include "present/world/viewport.h"
#include "render/scene/scene.h"

namespace zq::app {

using MapPalette = present::world_renderer::PaletteBytes;

// Prepared ground: what most of a map has, and what lies in patches. May be null.
struct GroundLayers {
  std::shared_ptr<const kry::render::Texture> common, patches;
};

// Prepared grounds know nothing of a map's paths and clearings: they take on the hue of its tiles, and keep their own
// brightness. What lies under water, or is as most of the map is, stays white. `w` tells the renderer what it may take
// from here: 2 the hue, from 3 to 4 also how much of the ground is patches.
std::vector<kry::render::Vec4> ground_hues(const formats::tnt::Map& map, const MapPalette& palette,
                                           const GroundLayers& layers);

// The map's own tiles; of a very large map every second pixel, or fewer.
std::shared_ptr<const kry::render::Texture> tile_picture(const formats::tnt::Map& map, const MapPalette& palette);

}  // namespace zq::app
