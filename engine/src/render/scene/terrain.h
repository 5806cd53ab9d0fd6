// The ground as a surface: its meshes, and its height at a point.
// Every cell is split along the diagonal from its corner (1, 0) to (0, 1), here and in picking alike.
#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "render/scene/scene.h"

namespace kry::render {

inline constexpr std::uint32_t max_terrain_samples = 4097;  // along one side

bool valid_terrain(const Terrain& terrain);

// Both throw `std::invalid_argument`.
std::shared_ptr<const Mesh> build_terrain(const Terrain& terrain);
// Row by row, in world coordinates: chunks of 1 to 128 cells a side, each cell `stride` (1 to 16) samples wide.
std::vector<std::shared_ptr<const Mesh>> build_terrain_chunks(const Terrain& terrain, unsigned chunk_cells,
                                                              unsigned stride);

// Nothing beyond the edge.
std::optional<float> terrain_height(const Terrain& terrain, float x, float z);

// The nearest point over the map that is at least `clearance` above the ground.
std::optional<Vec3> terrain_safe_eye(const Terrain& terrain, Vec3 eye, float clearance);

}  // namespace kry::render
