/*
 * Finds the units whose outline on the screen lies under a point. hits_root_bounds takes the box
 * around a model's first object, turns the four corners of its lower side with the unit, sends
 * them through project and lets inside_clockwise judge the outline. No state is kept between
 * calls.
 */
#include "view/picking.h"

#include <array>

#include "base/measures.h"
#include "formats/objects3d.h"

namespace zq::sim::gameplay_input {

namespace {

constexpr i32 origin_x = 128, origin_y = 32;  // screen pixels at which the view begins

}  // namespace

ScreenPoint project(const FixedVec3& offset, const FixedVec3& position, const Camera& camera) {
  // Adds as unsigned numbers, so a sum beyond the range wraps round instead of being undefined.
  const auto sum = [](i32 a, i32 b) { return static_cast<i32>(static_cast<u32>(a) + static_cast<u32>(b)); };
  const i32 x = sum(sum(position.x, offset.x), -camera.x * whole), y = sum(position.y, offset.y);
  const i32 z = sum(sum(position.z, -camera.z * whole), -offset.z);
  // Height counts half: a point 40 units up appears 20 pixels higher.
  return {(x >> 16) + origin_x, (z >> 16) - (y >> 17) + origin_y};
}

bool inside_clockwise(std::span<const ScreenPoint> polygon, ScreenPoint point) {
  if (polygon.size() < 3) return false;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const ScreenPoint &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
    // As y grows downwards, corners must run like (0,0), (0,10), (10,10), (10,0) for (5,5) to be
    // inside. The reverse order contains nothing, and a point on an edge is outside.
    if ((point.y - from.y) * (to.x - from.x) >= (to.y - from.y) * (point.x - from.x)) return false;
  }
  return true;
}

bool hits_root_bounds(const PickUnit& unit, const Camera& camera, ScreenPoint point) {
  if (!unit.model || unit.model->objects.empty()) return false;
  const auto [left, bottom, front, right, top, back] = formats::objects3d::object_bounds(unit.model->objects.front());
  const i32 corners[4][2] = {{left, front}, {right, front}, {right, back}, {left, back}};
  std::array<ScreenPoint, 4> outline;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const auto turned = model_runtime::rotate_vector({corners[i][0], bottom, corners[i][1]}, unit.rotation);
    outline[i] = project({turned.x, turned.y, turned.z}, {unit.x, unit.y, unit.z}, camera);
  }
  return inside_clockwise(outline, point);
}

// Not called by the engine.
std::vector<u16> hit_candidates(std::span<const PickUnit> units, const Camera& camera, ScreenPoint point) {
  std::vector<u16> hits;
  for (const PickUnit& unit : units) {
    if (hits_root_bounds(unit, camera, point)) hits.push_back(unit.index);
  }
  return hits;
}

}  // namespace zq::sim::gameplay_input
