// The shares of rock, dust and gravel at a place of the ground: the twin of what shaders/terrain.hlsl computes.
#pragma once

#include "render/scene/scene.h"

namespace kry::render::d3d11 {

Vec3 terrain_layer_weights(Vec3 position, Vec3 unit_normal, const TerrainLayers& layers);

}  // namespace kry::render::d3d11
