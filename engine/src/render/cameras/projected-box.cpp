/*
 * Projects an axis-aligned box to its bounds on the screen and intersects such boxes with rays.
 * `BoxProjector` takes the matrix and the six planes of the view from a camera once; `project_box`
 * first rejects boxes beyond a plane, then projects the corners, and clips the edges if a corner
 * lies outside the depth range. `box_entry` works on its own in world space and needs no camera.
 */
#include "render/cameras/projected-box.h"

namespace kry::render {
namespace {

constexpr unsigned corner_count = 8;

Vec3d absolute(Vec3d v) { return {std::abs(v.x), std::abs(v.y), std::abs(v.z)}; }

Vec4 to_clip(const Mat4& m, Vec3 p) {
  // The matrix is stored column by column, so the elements of a row are four apart.
  const auto row = [&](unsigned r) { return m[r] * p.x + m[r + 4] * p.y + m[r + 8] * p.z + m[r + 12]; };
  return {row(0), row(1), row(2), row(3)};
}

void widen_bounds(ProjectedBox& box, Vec4 clip) {
  const Vec2 point{clip.x / clip.w, clip.y / clip.w};
  // A point with w at 0 divides to infinity or NaN and would spoil the bounds. An infinite w would
  // give a false 0, hence the second test.
  if (!finite(point) || !std::isfinite(clip.w)) return;
  box.minimum = {std::min(box.minimum.x, point.x), std::min(box.minimum.y, point.y)};
  box.maximum = {std::max(box.maximum.x, point.x), std::max(box.maximum.y, point.y)};
}

// Cuts the edge to where `side` is not negative. False when nothing remains.
bool clip_edge(Vec4& a, Vec4& b, float (*side)(Vec4)) {
  const float at_a = side(a), at_b = side(b);
  if (at_a >= 0 && at_b >= 0) return true;
  if (!(at_a >= 0) && !(at_b >= 0)) return false;
  // The share of the way from `a` to where `side` is 0: values of -1 and 3 give 0.25. Just the end
  // on the negative side moves.
  const float t = at_a / (at_a - at_b);
  (at_a < 0 ? a : b) =
      Vec4{std::lerp(a.x, b.x, t), std::lerp(a.y, b.y, t), std::lerp(a.z, b.z, t), std::lerp(a.w, b.w, t)};
  return true;
}

void add_clipped_edges(ProjectedBox& box, const std::array<Vec4, corner_count>& corners) {
  for (unsigned corner = 0; corner < corner_count; ++corner) {
    for (const unsigned axis : {1u, 2u, 4u}) {
      // Corners whose numbers differ in one bit share an edge. Starting from the end without the
      // bit visits each of the 12 edges once: corner 2 leads to 3 and 6.
      if (corner & axis) continue;
      Vec4 a = corners[corner], b = corners[corner | axis];
      // Clipping by depth alone is enough for the bounds, which may go beyond the screen.
      // Afterwards w is at least z and z at least 0, up to rounding, so no point is mirrored by a
      // negative w.
      if (!clip_edge(a, b, [](Vec4 p) { return p.z; }) || !clip_edge(a, b, [](Vec4 p) { return p.w - p.z; })) continue;
      widen_bounds(box, a);
      widen_bounds(box, b);
    }
  }
}

}  // namespace

BoxProjector::BoxProjector(const Camera& camera) : matrix_(camera.view_projection()) {
  if (camera.is_perspective()) eye_ = camera.eye;
  // Adds or subtracts row `r` of the matrix and the w row, so that a point is inside where the
  // result is not negative. The fifth plane is z >= 0 by itself, as depth runs from 0 to w.
  const auto plane = [&](double of_w, unsigned r, double sign) {
    const auto term = [&](unsigned c) { return of_w * matrix_[4 * c + 3] + sign * matrix_[4 * c + r]; };
    return Plane{{term(0), term(1), term(2)}, term(3)};
  };
  planes_ = {plane(1, 0, -1), plane(1, 0, 1), plane(1, 1, -1), plane(1, 1, 1), plane(0, 2, 1), plane(1, 2, -1)};
}

bool BoxProjector::outside_view(const CombatSubject& subject) const {
  constexpr double rounding = 0x1p-19;
  const Vec3d centre = widen(subject.centre), half = widen(subject.half_extents);
  return std::ranges::any_of(planes_, [&](const Plane& plane) {
    const Vec3d size = absolute(plane.normal);
    const double magnitude = dot(size, absolute(centre) + half) + std::abs(plane.offset);
    // The left side is the value at the corner farthest into the view; if even that is negative,
    // the whole box is outside. The tolerance scales with the terms, so a box that touches a plane
    // is not lost to rounding.
    return dot(plane.normal, centre) + plane.offset + dot(size, half) < -rounding * std::max(1.0, magnitude);
  });
}

ProjectedBox BoxProjector::project_box(const CombatSubject& subject) const {
  const Vec3 half = subject.half_extents;
  ProjectedBox box;
  if (eye_) {
    const Vec3d apart = absolute(widen(*eye_ - subject.centre));
    box.eye_inside = apart.x <= half.x && apart.y <= half.y && apart.z <= half.z;
  }
  // The early return leaves the bounds infinite and both flags false, so readers must check
  // `overlaps` before using the bounds.
  if (!box.eye_inside && outside_view(subject)) return box;

  std::array<Vec4, corner_count> corners;
  bool all_in_front = true;
  box.inside = !box.eye_inside;
  for (unsigned i = 0; i < corner_count; ++i) {
    // Bits 1, 2 and 4 choose the side in x, y and z. `add_clipped_edges` depends on this
    // numbering.
    const Vec3 offset{i & 1 ? half.x : -half.x, i & 2 ? half.y : -half.y, i & 4 ? half.z : -half.z};
    const Vec4 clip = corners[i] = to_clip(matrix_, subject.centre + offset);
    const bool in_front = clip.w > 0 && clip.z >= 0 && clip.z <= clip.w;
    all_in_front &= in_front;
    box.inside &= in_front && std::abs(clip.x) <= clip.w && std::abs(clip.y) <= clip.w;
    // A corner behind the eye would land mirrored on the screen, so it is left out here and the
    // clipped edges supply the bounds instead.
    if (in_front) widen_bounds(box, clip);
  }
  if (!all_in_front) add_clipped_edges(box, corners);
  box.overlaps = box.minimum.x <= 1 && box.minimum.y <= 1 && box.maximum.x >= -1 && box.maximum.y >= -1;
  return box;
}

// Narrows the stretch of the ray that lies between the two faces of one axis after another; the
// box is hit if something remains. Distances are in lengths of `direction`, so callers pass a unit
// vector to get world units.
std::optional<double> box_entry(Vec3 origin, Vec3 direction, const CombatSubject& subject, double farthest) {
  double enters = 0, leaves = farthest;
  for (const auto axis : {&Vec3::x, &Vec3::y, &Vec3::z}) {
    const double apart = double{subject.centre.*axis} - origin.*axis;
    const double half = subject.half_extents.*axis, step = direction.*axis;
    if (std::abs(step) < least_length) {
      // A ray parallel to these faces stays between them or misses the box altogether, and
      // dividing by its step would be useless.
      if (std::abs(apart) > half) return std::nullopt;
      continue;
    }
    // With the centre 10 ahead, a half size of 2 and a step of 0.5, the faces are met at 16 and
    // 24. A negative step swaps the two, which the minimum and maximum below undo.
    const double one = (apart - half) / step, other = (apart + half) / step;
    enters = std::max(enters, std::min(one, other));
    leaves = std::min(leaves, std::max(one, other));
  }
  return enters <= leaves ? std::optional{enters} : std::nullopt;
}

}  // namespace kry::render
