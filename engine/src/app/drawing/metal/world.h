// The metal view's world: ground, water and sky of a map, built once for a match.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "render/scene/scene.h"

namespace zq::app {

class Runtime;
struct MetalState;

struct MetalWorld {
  std::shared_ptr<const kry::render::Terrain> terrain;                                  // also the scene's
  std::array<std::vector<std::shared_ptr<const kry::render::Mesh>>, 3> terrain_chunks;  // by level of detail
  std::shared_ptr<const kry::render::Mesh> water_mesh;                                  // null on a dry map
  float sea_level = 0;
};

// After `prepare_materials`. Throws `UnitVisualFailure`.
void build_metal_world(Runtime&, MetalState& state);

}  // namespace zq::app
