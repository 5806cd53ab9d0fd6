// The surfaces of what flies off a breaking unit.
#include "render/scene/fragment-surfaces.h"

#include <algorithm>

namespace kry::render {
namespace {

constexpr std::size_t max_quads = 6;
// Each plane adds at most one corner to a convex polygon, so a triangle cut by 64 planes has at
// most 67, within `max_corners`.
constexpr std::size_t max_planes = 64, max_source_vertices = 262144, max_triangles = 16384, max_corners = 72;
// Compared with the squared length of a cross product: 1e-12 stands for a doubled area of 1e-6.
constexpr double least_face_area = 1e-16, least_clipped_area = 1e-12;  // doubled and squared
constexpr double least_determinant = 1e-10;

bool all_finite(const Quad& quad) {
  return std::ranges::all_of(quad, [](Vec3 corner) { return finite(corner); });
}

Vec3d area_vector(Vec3 a, Vec3 b, Vec3 c) { return cross(widen(b) - widen(a), widen(c) - widen(a)); }

// Along the first edge, out of the face, and across both.
std::optional<std::array<Vec3d, 3>> quad_axes(const Quad& quad) {
  const auto along = direction_of(widen(quad[1]) - widen(quad[0]));
  const auto normal = along ? direction_of(cross(*along, widen(quad[2]) - widen(quad[0]))) : std::nullopt;
  if (!normal) return std::nullopt;
  // Lies in the face at right angles to the first edge, which makes the three an orthonormal set.
  return std::array{*along, *normal, cross(*normal, *along)};
}

Vec2 planar_uv(Vec3 p, Vec3 normal, float texel_size) {
  const float x = std::abs(normal.x), y = std::abs(normal.y), z = std::abs(normal.z);
  p = p / texel_size;
  // Drops the axis the normal follows most, so the texture is stretched least. On a tie x goes
  // first, then y. Point (8, 3, 4) with normal +x and texel size 2 gives (1.5, 2).
  return x >= y && x >= z ? Vec2{p.y, p.z} : z > y ? Vec2{p.x, p.y} : Vec2{p.x, p.z};
}

void append_face(Mesh& mesh, const Quad& quad, Vec4 color, float texel_size) {
  constexpr Vec2 whole_texture[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  // The quad is split along the diagonal from corner 0 to corner 2. Each half is judged alone, so
  // a quad collapsed into a triangle still yields a face.
  const Vec3d first = area_vector(quad[0], quad[1], quad[2]), second = area_vector(quad[0], quad[2], quad[3]);
  const bool has_first = dot(first, first) > least_face_area, has_second = dot(second, second) > least_face_area;
  if (!has_first && !has_second) return;
  // One normal serves all four corners, taken from the first half that has an area.
  const Vec3 normal = finite_unit(has_first ? first : second).value_or(Vec3{0, 1, 0});
  const auto k = static_cast<std::uint32_t>(mesh.vertices.size());
  for (unsigned corner = 0; corner < 4; ++corner)
    mesh.vertices.push_back({quad[corner], normal, color,
                             texel_size > 0 ? planar_uv(quad[corner], normal, texel_size) : whole_texture[corner]});
  if (has_first) mesh.indices.insert(mesh.indices.end(), {k, k + 1, k + 2});
  if (has_second) mesh.indices.insert(mesh.indices.end(), {k, k + 2, k + 3});
}

struct UnitPlane {
  Vec3d normal;
  double offset = 0;
  bool keep_on_plane = false;

  double distance(const Vertex& vertex) const { return dot(normal, widen(vertex.position)) - offset; }
  // The side the normal points to is cut away. A polygon lying exactly in the plane stays or goes
  // by the flag alone.
  bool keeps(double distance) const { return distance < 0 || (distance == 0 && keep_on_plane); }
};

struct Polygon {
  std::array<Vertex, max_corners> corners;
  std::size_t count = 0;

  bool add(const Vertex& vertex) {
    if (count == max_corners) return false;
    corners[count++] = vertex;
    return true;
  }
};

std::optional<UnitPlane> unit_plane(const MeshClipPlane& plane) {
  const auto normal = direction_of(widen(plane.normal));
  if (!normal || !std::isfinite(plane.offset)) return std::nullopt;
  // The offset is scaled with the normal, so the plane stays put: normal (0, 2, 0) with offset 6
  // becomes y = 3.
  return UnitPlane{*normal, plane.offset / length(widen(plane.normal)), plane.keep_on_plane};
}

std::optional<std::vector<Vertex>> world_vertices(const Mesh& mesh, const Mat4& model) {
  const double det = determinant(model);
  if (!std::isfinite(det) || std::abs(det) < least_determinant) return std::nullopt;
  const Vec3d x = widen(column(model, 0)), y = widen(column(model, 1)), z = widen(column(model, 2));
  // The columns of the inverse transpose, which keep normals perpendicular under uneven scaling. A
  // scale of 2 along x halves the normal's x part before it is made unit length again.
  const Vec3d normal_x = cross(y, z) / det, normal_y = cross(z, x) / det, normal_z = cross(x, y) / det;
  std::vector<Vertex> world;
  world.reserve(mesh.vertices.size());
  for (const Vertex& vertex : mesh.vertices) {
    const Vec3 position = transform_point(model, vertex.position);
    const auto normal =
        finite_unit(normal_x * vertex.normal.x + normal_y * vertex.normal.y + normal_z * vertex.normal.z);
    // One bad vertex rejects the mesh, even if no triangle uses it.
    if (!finite(position) || !normal || !finite(vertex.color) || !finite(vertex.uv)) return std::nullopt;
    world.push_back({position, *normal, vertex.color, vertex.uv});
  }
  return world;
}

// The mixed normal is in general shorter than 1; `append_fan` restores its length after all planes
// have cut.
Vertex between(const Vertex& from, const Vertex& to, double t) {
  const auto mix = [t](double a, double b) { return static_cast<float>(a + (b - a) * t); };
  const auto mix3 = [&](Vec3 a, Vec3 b) { return Vec3{mix(a.x, b.x), mix(a.y, b.y), mix(a.z, b.z)}; };
  const Vec4 a = from.color, b = to.color;
  return {mix3(from.position, to.position),
          mix3(from.normal, to.normal),
          {mix(a.x, b.x), mix(a.y, b.y), mix(a.z, b.z), mix(a.w, b.w)},
          {mix(from.uv.x, to.uv.x), mix(from.uv.y, to.uv.y)}};
}

// Walks the edges in order, writing each start that is kept and the crossing point of each edge
// whose ends differ. The winding is thus preserved. `kept` must not be the same object as
// `polygon`, since it is emptied first.
bool clip_polygon(const Polygon& polygon, const UnitPlane& plane, Polygon& kept) {
  kept.count = 0;
  for (std::size_t k = 0; k < polygon.count; ++k) {
    const Vertex &from = polygon.corners[k], &to = polygon.corners[(k + 1) % polygon.count];
    const double d_from = plane.distance(from), d_to = plane.distance(to);
    if (plane.keeps(d_from) && !kept.add(from)) return false;
    if (plane.keeps(d_from) == plane.keeps(d_to)) continue;
    // The ends differ in side, so their distances differ and the divisor is not zero. Distances of
    // -1 and 3 give t = -1 / -4 = 0.25. NaN can still come from infinite distances, and fails the
    // clip.
    const double t = d_from / (d_from - d_to);
    if (std::isnan(t) || !kept.add(between(from, to, std::clamp(t, 0.0, 1.0)))) return false;
  }
  return true;
}

bool append_fan(Mesh& mesh, const Polygon& polygon, std::uint64_t triangle_cap) {
  // A triangle cut by planes stays convex, so a fan from corner 0 covers it: five corners give
  // three triangles. Fewer than three give none.
  for (std::size_t k = 2; k < polygon.count; ++k) {
    const Vertex &a = polygon.corners[0], &b = polygon.corners[k - 1], &c = polygon.corners[k];
    const Vec3d area = area_vector(a.position, b.position, c.position);
    // Slivers are skipped before the cap is checked, so they do not count towards it.
    if (dot(area, area) < least_clipped_area) continue;
    if (mesh.indices.size() / 3 >= triangle_cap) return false;
    // Corners are copied: the polygon keeps its normals as they are, and triangles share no
    // vertices.
    for (Vertex corner : {a, b, c}) {
      corner.normal = normalize(corner.normal);
      mesh.indices.push_back(static_cast<std::uint32_t>(mesh.vertices.size()));
      mesh.vertices.push_back(corner);
    }
  }
  return true;
}

}  // namespace

std::optional<Mat4> fragment_quad_frame(const Quad& rest, const Quad& current) {
  if (!all_finite(rest) || !all_finite(current)) return std::nullopt;
  const auto from = quad_axes(rest), to = quad_axes(current);
  if (!from || !to) return std::nullopt;
  // Reads the coordinates of `v` along the rest axes and rebuilds it along the current ones: a
  // rotation without scaling.
  const auto turned = [&](Vec3d v) {
    return (*to)[0] * dot((*from)[0], v) + (*to)[1] * dot((*from)[1], v) + (*to)[2] * dot((*from)[2], v);
  };
  // Chosen so that corner 0 of the rest quad lands on corner 0 of the current one.
  const Vec3d origin = widen(current[0]) - turned(widen(rest[0]));
  double size = 1;
  for (const Vec3 corner : rest) size = std::max(size, length(widen(corner) - widen(rest[0])));
  // A rigid motion cannot follow a quad that was stretched or bent, so the corners must agree
  // within 0.2 for a size of 100, and within 0.03 for sizes up to 15.
  const double tolerance = std::max(0.002 * size, 0.03);
  for (unsigned k = 0; k < 4; ++k)
    if (!(length(turned(widen(rest[k])) + origin - widen(current[k])) <= tolerance)) return std::nullopt;
  return from_columns(narrow(turned({1, 0, 0})), narrow(turned({0, 1, 0})), narrow(turned({0, 0, 1})), narrow(origin));
}

std::optional<Mesh> fragment_surface_mesh(std::span<const Quad> quads, Vec4 color, float texel_size) {
  if (quads.size() > max_quads || !finite(color) || !std::isfinite(texel_size) || texel_size < 0) return std::nullopt;
  Mesh mesh;
  for (const Quad& quad : quads) {
    if (!all_finite(quad)) return std::nullopt;
    append_face(mesh, quad, color, texel_size);
  }
  // Quads without area add nothing, and if none is left there is no mesh to answer.
  if (mesh.indices.empty()) return std::nullopt;
  return mesh;
}

std::optional<Mesh> clip_fragment_surface(const Mesh& mesh, const Mat4& model, std::span<const MeshClipPlane> planes,
                                          std::uint64_t triangle_cap) {
  if (!finite_affine(model) || triangle_cap < 1 || triangle_cap > max_triangles || planes.size() > max_planes ||
      mesh.vertices.size() > max_source_vertices || mesh.indices.size() % 3 || mesh.indices.size() > 3 * max_triangles)
    return std::nullopt;
  // Made unit length once here rather than for each triangle; one unusable plane refuses the whole
  // call.
  std::array<UnitPlane, max_planes> units;
  for (std::size_t k = 0; k < planes.size(); ++k) {
    const auto unit = unit_plane(planes[k]);
    if (!unit) return std::nullopt;
    units[k] = *unit;
  }
  const auto world = world_vertices(mesh, model);
  if (!world) return std::nullopt;

  Mesh result;
  // Each cut reads one buffer and writes the other, then the two change roles.
  Polygon buffers[2];
  for (std::size_t first = 0; first < mesh.indices.size(); first += 3) {
    Polygon *polygon = &buffers[0], *spare = &buffers[1];
    polygon->count = 0;
    for (const std::uint32_t index : std::span{mesh.indices}.subspan(first, 3)) {
      if (index >= world->size()) return std::nullopt;
      polygon->add((*world)[index]);
    }
    // Stops early once nothing is left of the triangle.
    for (std::size_t k = 0; k < planes.size() && polygon->count > 0; ++k) {
      if (!clip_polygon(*polygon, units[k], *spare)) return std::nullopt;
      std::swap(polygon, spare);
    }
    if (!append_fan(result, *polygon, triangle_cap)) return std::nullopt;
  }
  // A mesh cut away entirely comes back empty rather than as nothing, which is kept for refused
  // input and exceeded limits. Positions are in world space, with `model` already applied.
  fit_bounds(result);
  return result;
}

}  // namespace kry::render
