// Where a ray meets a triangle, a mesh or the ground.
#include "render/scene/ray-hits.h"

#include <algorithm>
#include <limits>

#include "render/scene/terrain.h"

namespace kry::render {
namespace {

constexpr double least_slant = 1e-7;
constexpr double edge_slack = 0.000001;  // neighbouring triangles overlap by this, so no ray slips between them
constexpr double endless = std::numeric_limits<double>::infinity();

// A cheap test that spares the walk over all triangles. A mesh without bounds cannot be ruled out
// and is always walked.
bool misses_bounds(const Mesh& mesh, Vec3 origin, Vec3 direction, const Mat4& model) {
  if (!(mesh.bounds_radius >= 0)) return false;
  double stretch = 0;
  for (unsigned axis = 0; axis < 3; ++axis) stretch = std::max(stretch, length(widen(column(model, axis))));
  const double radius = mesh.bounds_radius * stretch;
  const Vec3d way = widen(direction), center = widen(transform_point(model, mesh.bounds_center)) - widen(origin);
  const Vec3d aside = cross(center, way);
  // First, the whole sphere lies behind the origin; the radius is multiplied by the length of
  // `way` because the dot product carries that factor too. Second, the squared distance from the
  // centre to the ray's line exceeds the squared radius.
  return dot(way, center) + radius * length(way) < 0 || dot(aside, aside) / dot(way, way) > radius * radius;
}

// A stretch of the ray, in lengths of its direction.
struct Range {
  double start, end;
};

// The ray's way over the grid along x or along z.
struct AxisWalk {
  double origin, direction, cell_size;
  int cells;
  int cell = 0;
  double next = endless;  // where the ray crosses into the next cell

  bool still() const { return std::abs(direction) < least_length; }

  // Cuts the range to the stretch over the grid on this axis. For an extent of 160, origin -20 and
  // direction 2, the ray enters at 10 and leaves at 90. A still axis has no crossings, so it only
  // tells whether the ray lies within.
  bool clip(Range& range) const {
    const double extent = cells * cell_size;
    if (still()) return origin >= 0 && origin <= extent;
    const double enter = -origin / direction, leave = (extent - origin) / direction;
    range = {std::max(range.start, std::min(enter, leave)), std::min(range.end, std::max(enter, leave))};
    return range.start <= range.end;
  }

  void begin(double at) {
    // The clamp keeps a start on the far border, or just outside by rounding, in a real cell.
    cell = static_cast<int>(std::clamp((origin + direction * at) / cell_size, 0.0, cells - 1.0));
    // With cells of 16, origin 40 and direction -2, a start at 0 lies in cell 2, whose lower
    // border at 32 is crossed at 4. Each step then adds 8.
    if (!still()) next = ((direction >= 0 ? cell + 1 : cell) * cell_size - origin) / direction;
  }

  bool step() {
    cell += direction >= 0 ? 1 : -1;
    next += cell_size / std::abs(direction);
    return cell >= 0 && cell < cells;
  }
};

// Near and far are depths, but the range counts lengths of `direction`. Dividing by the depth
// gained in one length converts them: a near depth of 1 at a gain of 0.5 starts the range at 2.
std::optional<Range> visible_range(const Camera& camera, Vec3 direction) {
  if (!camera.is_perspective()) return Range{0, camera.far - camera.near};
  const double ahead = dot(camera.ray_direction(), direction);
  if (ahead <= 0) return std::nullopt;
  const Lens optics = lens(camera);
  return Range{optics.near / ahead, optics.far / ahead};
}

std::optional<float> cell_hit(const Terrain& terrain, int column, int row, Vec3 origin, Vec3 direction, Range range) {
  const auto corner = [&](int c, int r) {
    return Vec3{c * terrain.cell_size, terrain.heights[std::size_t{terrain.width} * r + c], r * terrain.cell_size};
  };
  // The cell is split along the diagonal between these two corners, which both triangles share.
  const Vec3 east = corner(column + 1, row), south = corner(column, row + 1);
  std::optional<float> nearest;
  for (const auto hit : {triangle_hit(corner(column, row), south, east, origin, direction),
                         triangle_hit(east, south, corner(column + 1, row + 1), origin, direction)})
    if (hit && *hit >= range.start && *hit <= range.end && (!nearest || *hit < *nearest)) nearest = hit;
  return nearest;
}

}  // namespace

// Solves origin + t * direction = a + u * edge1 + v * edge2 by the Möller-Trumbore method. The
// point lies inside when u, v and 1 - u - v are not negative, within the slack.
std::optional<float> triangle_hit(Vec3 a, Vec3 b, Vec3 c, Vec3 origin, Vec3 direction) {
  const Vec3d way = widen(direction), edge1 = widen(b) - widen(a), edge2 = widen(c) - widen(a);
  const Vec3d p = cross(way, edge2);
  const double det = dot(edge1, p);
  // Near 0 the ray runs along the triangle's plane or the triangle has almost no area, and the
  // divisions below would be meaningless. The absolute value lets both faces through.
  if (std::abs(det) < least_slant) return std::nullopt;
  const Vec3d from_a = widen(origin) - widen(a);
  const double u = dot(from_a, p) / det;
  if (u < -edge_slack || u > 1 + edge_slack) return std::nullopt;
  const Vec3d q = cross(from_a, edge1);
  const double v = dot(way, q) / det;
  if (v < -edge_slack || u + v > 1 + edge_slack) return std::nullopt;
  const double t = dot(edge2, q) / det;
  if (!(t >= 0 && t <= std::numeric_limits<float>::max())) return std::nullopt;
  return static_cast<float>(t);
}

std::optional<MeshHit> intersect_mesh(const Mesh& mesh, Vec3 origin, Vec3 direction, const Mat4& model) {
  if (misses_bounds(mesh, origin, direction, model)) return std::nullopt;
  std::optional<MeshHit> nearest;
  for (std::size_t first = 0; first + 2 < mesh.indices.size(); first += 3) {
    const std::uint32_t* corners = &mesh.indices[first];
    // A triangle with an index beyond the vertices is skipped, and the rest of the mesh can still
    // be hit.
    if (std::max({corners[0], corners[1], corners[2]}) >= mesh.vertices.size()) continue;
    const auto placed = [&](int k) { return transform_point(model, mesh.vertices[corners[k]].position); };
    const auto t = triangle_hit(placed(0), placed(1), placed(2), origin, direction);
    // Of equally near triangles the first one stays.
    if (t && (!nearest || *t < nearest->distance))
      nearest = MeshHit{origin + direction * *t, *t, static_cast<std::uint32_t>(first / 3)};
  }
  return nearest;
}

// Walks the grid cell by cell along the ray and tests the two triangles of each. Cells come in the
// order the ray crosses them, so the first hit ends the search.
std::optional<Vec3> pick_terrain(const Terrain& terrain, const Camera& camera, float x, float y) {
  if (!valid_terrain(terrain) || !finite(Vec2{x, y})) return std::nullopt;
  const Vec3 origin = camera.ray_origin(x, y), direction = camera.ray_direction(x, y);
  if (!finite(origin) || !finite(direction)) return std::nullopt;
  auto range = visible_range(camera, direction);
  // There is one cell fewer than samples: 5 samples make 4 cells. Both walks then shorten the same
  // range, so what is left lies over the grid on both axes.
  AxisWalk columns{origin.x, direction.x, terrain.cell_size, static_cast<int>(terrain.width) - 1};
  AxisWalk rows{origin.z, direction.z, terrain.cell_size, static_cast<int>(terrain.height) - 1};
  if (!range || !columns.clip(*range) || !rows.clip(*range)) return std::nullopt;
  constexpr double inside = 0.0001;
  // Starts slightly past the entry, because a point exactly on a border could be counted to the
  // neighbouring cell.
  columns.begin(range->start + inside);
  rows.begin(range->start + inside);
  for (;;) {
    if (const auto t = cell_hit(terrain, columns.cell, rows.cell, origin, direction, *range))
      return origin + direction * *t;
    // The nearer border decides which axis moves on. A still axis keeps an endless `next`, so a
    // vertical ray tests its one cell and stops at the end of its range.
    AxisWalk& sooner = rows.next <= columns.next ? rows : columns;
    if (sooner.next > range->end || !sooner.step()) return std::nullopt;
  }
}

}  // namespace kry::render
