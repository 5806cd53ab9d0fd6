// The ground's material: three materials of a pack, which the shaders blend by slope and height.
#pragma once

#include "render/packs/material-pack.h"

namespace kry::render {

// For rock, dust and gravel, where the pack says nothing.
struct TerrainMaterialOptions {
  std::array<float, 3> repeat_length{64, 96, 40};      // 1 to 4096
  std::array<float, 3> roughness{0.82f, 0.96f, 0.9f};  // 0.2 to 1
  float slope_sharpness = 4;                           // 1 to 16
};

// Null without an error when the pack has none of the three: the ground then keeps its classic look.
std::shared_ptr<const Material> build_terrain_material(const Terrain& terrain, const WorldMaterialPack& pack,
                                                       const std::array<std::string, 3>& keys, std::string& error,
                                                       const TerrainMaterialOptions& options = {});
// With "texture:terrain-rock", "texture:terrain-dust" and "texture:terrain-gravel".
std::shared_ptr<const Material> build_terrain_material(const Terrain& terrain, const WorldMaterialPack& pack,
                                                       std::string& error, const TerrainMaterialOptions& options = {});

}  // namespace kry::render
