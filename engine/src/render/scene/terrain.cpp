// The ground as a surface.
#include "render/scene/terrain.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

namespace kry::render {
namespace {

// Turns a grid of ground heights into triangle meshes, whole or in chunks, and answers height
// queries on the same surface. Both builders check the grid first, then pass inclusive sample
// ranges to build_patch, which makes one vertex per picked sample and two triangles per cell.
// terrain_height splits cells along the same diagonal, so it follows a mesh of stride 1, while
// coarser chunks may lie above or below it. terrain_safe_eye rests on that query.
constexpr unsigned max_chunk_cells = 128, max_stride = 16;
constexpr Vec4 plain_ground{0.28f, 0.4f, 0.19f, 1};

// Every `stride`th sample along one side, and always the last.
struct Samples {
  unsigned first, last, stride;

  // Rounds up so that a short last step still counts: 0 to 10 by 4 gives 13 / 4 + 1 = 4 samples,
  // at 0, 4, 8 and 10.
  unsigned count() const { return (last - first + stride - 1) / stride + 1; }
  unsigned at(unsigned index) const { return std::min(first + index * stride, last); }
};

float sample(const Terrain& terrain, unsigned column, unsigned row) {
  return terrain.heights[std::size_t{row} * terrain.width + column];
}

Vertex ground_vertex(const Terrain& terrain, unsigned column, unsigned row) {
  const unsigned last_column = terrain.width - 1, last_row = terrain.height - 1;
  const float y = sample(terrain, column, row);
  if (!std::isfinite(y)) throw std::invalid_argument("terrain contains non-finite height");
  // The slope comes from the direct neighbours in the full grid, whatever the stride, so chunks
  // that share a border sample give it the same normal. On the map's edge the sample stands in for
  // its missing neighbour.
  const float dx =
      sample(terrain, column ? column - 1 : 0, row) - sample(terrain, std::min(column + 1, last_column), row);
  const float dz = sample(terrain, column, row ? row - 1 : 0) - sample(terrain, column, std::min(row + 1, last_row));
  const bool coloured = terrain.colors.size() == terrain.heights.size();
  return {{column * terrain.cell_size, y, row * terrain.cell_size},
          normalize({dx, 2 * terrain.cell_size, dz}),
          coloured ? terrain.colors[std::size_t{row} * terrain.width + column] : plain_ground,
          {static_cast<float>(column) / last_column, static_cast<float>(row) / last_row}};
}

std::shared_ptr<const Mesh> build_patch(const Terrain& terrain, Samples columns, Samples rows) {
  const unsigned across = columns.count(), down = rows.count();
  auto mesh = std::make_shared<Mesh>();
  mesh->vertices.reserve(std::size_t{across} * down);
  mesh->indices.reserve(std::size_t{6} * (across - 1) * (down - 1));
  float lowest = std::numeric_limits<float>::max(), highest = -lowest;
  for (unsigned r = 0; r < down; ++r) {
    for (unsigned c = 0; c < across; ++c) {
      const float y = mesh->vertices.emplace_back(ground_vertex(terrain, columns.at(c), rows.at(r))).position.y;
      lowest = std::min(lowest, y);
      highest = std::max(highest, y);
      if (r + 1 == down || c + 1 == across) continue;
      const std::uint32_t here = r * across + c, below = here + across;
      // Both triangles share the edge from here + 1 to below, the diagonal terrain_height assumes.
      // With 3 samples across, the first cell gives 0, 3, 1 and 1, 3, 4.
      mesh->indices.insert(mesh->indices.end(), {here, below, here + 1, here + 1, below, below + 1});
    }
  }
  const float half_cell = terrain.cell_size * 0.5f;
  mesh->bounds_center = {(columns.first + columns.last) * half_cell, (lowest + highest) * 0.5f,
                         (rows.first + rows.last) * half_cell};
  // Counts a short last cell as a full one, so the sphere may be larger than needed: 0 to 10 by 4
  // is taken as 12 wide.
  mesh->bounds_radius = length(
      {(across - 1) * columns.stride * half_cell, (highest - lowest) * 0.5f, (down - 1) * rows.stride * half_cell});
  return mesh;
}

}  // namespace

bool valid_terrain(const Terrain& terrain) {
  const auto fits = [](std::uint32_t side) { return side >= 2 && side <= max_terrain_samples; };
  return fits(terrain.width) && fits(terrain.height) && std::isfinite(terrain.cell_size) && terrain.cell_size > 0 &&
         terrain.heights.size() == std::size_t{terrain.width} * terrain.height;
}

std::shared_ptr<const Mesh> build_terrain(const Terrain& terrain) {
  if (!valid_terrain(terrain)) throw std::invalid_argument("invalid terrain dimensions or height count");
  return build_patch(terrain, {0, terrain.width - 1, 1}, {0, terrain.height - 1, 1});
}

std::vector<std::shared_ptr<const Mesh>> build_terrain_chunks(const Terrain& terrain, unsigned chunk_cells,
                                                              unsigned stride) {
  if (!valid_terrain(terrain) || chunk_cells < 1 || chunk_cells > max_chunk_cells || stride < 1 || stride > max_stride)
    throw std::invalid_argument("invalid terrain chunk configuration");
  const unsigned span = chunk_cells * stride, last_column = terrain.width - 1, last_row = terrain.height - 1;
  std::vector<std::shared_ptr<const Mesh>> chunks;
  // Neighbours share their border samples: with last_column 10 and a span of 8, the chunks cover 0
  // to 8 and 8 to 10.
  for (unsigned row = 0; row < last_row; row += span)
    for (unsigned column = 0; column < last_column; column += span)
      chunks.push_back(build_patch(terrain, {column, std::min(column + span, last_column), stride},
                                   {row, std::min(row + span, last_row), stride}));
  return chunks;
}

std::optional<float> terrain_height(const Terrain& terrain, float x, float z) {
  if (!valid_terrain(terrain) || !finite(Vec2{x, z}) || x < 0 || z < 0) return std::nullopt;
  if (x > (terrain.width - 1) * terrain.cell_size || z > (terrain.height - 1) * terrain.cell_size) return std::nullopt;
  const float u = x / terrain.cell_size, v = z / terrain.cell_size;
  // A point on the far edge belongs to the last cell: with 5 samples, u = 4 gives c = 3 and fu =
  // 1, which keeps c + 1 inside the grid.
  const unsigned c = std::min(static_cast<unsigned>(u), terrain.width - 2);
  const unsigned r = std::min(static_cast<unsigned>(v), terrain.height - 2);
  const float fu = u - c, fv = v - r;
  const float h00 = sample(terrain, c, r), h10 = sample(terrain, c + 1, r);
  const float h01 = sample(terrain, c, r + 1), h11 = sample(terrain, c + 1, r + 1);
  // Near (0, 0) the plane is built from h00, otherwise from h11. With h00 0, h10 2, h01 4 and h11
  // 10, both give 3 at the middle of the cell, so the height does not jump at the diagonal.
  if (fu + fv <= 1) return h00 + fu * (h10 - h00) + fv * (h01 - h00);
  return h11 + (1 - fu) * (h01 - h11) + (1 - fv) * (h10 - h11);
}

std::optional<Vec3> terrain_safe_eye(const Terrain& terrain, Vec3 eye, float clearance) {
  if (!valid_terrain(terrain) || !finite(eye) || !std::isfinite(clearance) || clearance < 0) return std::nullopt;
  const float x = std::clamp(eye.x, 0.0f, (terrain.width - 1) * terrain.cell_size);
  const float z = std::clamp(eye.z, 0.0f, (terrain.height - 1) * terrain.cell_size);
  const auto ground = terrain_height(terrain, x, z);
  // Also catches non-finite heights, which valid_terrain does not look for.
  if (!ground || !std::isfinite(*ground + clearance)) return std::nullopt;
  return Vec3{x, std::max(eye.y, *ground + clearance), z};
}

}  // namespace kry::render
