/*
 * Works out how light each corner of a model is: face_normal gives a face its direction,
 * vertex_normals averages these over the faces that share a corner, and shade_row turns the result
 * into a row of the shade table.
 */
#include "present/model/vertex-normals.h"

#include <algorithm>

namespace zq::present::model {
namespace {

using base::geometry::Vec3f;
using formats::objects3d::FixedVector3;

constexpr Vec3f up{0, 1, 0};

}  // namespace

Vec3f face_normal(const std::vector<u16>& corners, std::span<const FixedVector3> vertices) {
  if (corners.size() < 3) return up;
  const u16 a = corners[0], b = corners[1], c = corners[2];
  if (a == b || b == c || a == c || std::max({a, b, c}) >= vertices.size()) return up;
  // Both edges start at b, and their order decides the side: with b at the origin, a at (0,0,1)
  // and c at (1,0,0), the normal is (0,1,0), which is up. Swapping a and c turns it down.
  const auto from_b = [&](u16 other) {
    const FixedVector3 &p = vertices[other], &q = vertices[b];
    return Vec3f{static_cast<f32>(i64{p.x} - q.x), static_cast<f32>(i64{p.y} - q.y), static_cast<f32>(i64{p.z} - q.z)};
  };
  const Vec3f normal = base::geometry::vec3f_cross(from_b(a), from_b(c));
  // Corners in one line have no normal of their own.
  return base::geometry::vec3f_length(normal) > 0 ? base::geometry::vec3f_normalize(normal) : up;
}

void vertex_normals(const formats::objects3d::Object& object, const PreparedObject& prepared,
                    std::span<const FixedVector3> vertices, std::vector<Vec3f>& normals) {
  // Kept between calls to save allocations, one for each thread, so that threads don't disturb
  // each other.
  thread_local std::vector<u32> counts;
  normals.assign(vertices.size(), {});
  counts.assign(vertices.size(), 0);
  for (const PreparedPrimitive& face : prepared.faces()) {
    if (face.primitive >= object.primitives.size()) continue;
    const std::vector<u16>& corners = object.primitives[face.primitive].vertices;
    const Vec3f normal = face_normal(corners, vertices);
    for (const u16 corner : corners) {
      if (corner >= normals.size()) continue;
      Vec3f& sum = normals[corner];
      sum = {sum.x + normal.x, sum.y + normal.y, sum.z + normal.z};
      ++counts[corner];
    }
  }
  for (std::size_t i = 0; i < normals.size(); ++i) {
    if (!counts[i]) continue;
    const f32 count = static_cast<f32>(counts[i]);
    // The mean isn't brought back to length 1: normals (1,0,0) and (0,1,0) give (0.5,0.5,0), so
    // corners on sharp edges get a weaker light.
    normals[i] = {normals[i].x / count, normals[i].y / count, normals[i].z / count};
  }
}

i32 shade_row(const Vec3f& normal, const std::array<f32, 3>& light, f32 scale) {
  const f32 lit = scale * (normal.x * light[0] + normal.y * light[1] + normal.z * light[2]);
  return static_cast<i32>(trunc_i64(f64{lit}, 0) & 31);
}

}  // namespace zq::present::model
