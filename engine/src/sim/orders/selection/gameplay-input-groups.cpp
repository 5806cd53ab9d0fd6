// Groups: one command for many units, and the unit under the pointer.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

#include "formats/objects3d.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::sim::gameplay_input {

namespace {

// Turns one command into orders for the local player's selected units, and finds the units and the
// ground under a screen point. selection_orders measures the selection once, asks unit_order for
// each unit in turn, and shifts the pointed place by the unit's own offset when the order keeps
// the group's shape. Picking runs the other way: project brings model corners to screen pixels,
// and inside_clockwise tests the pointer against that outline. Positions are 16.16 fixed point,
// while group centres and bounds are whole units.
constexpr i32 whole = 65536;
constexpr i32 origin_x = 128, origin_y = 32;  // screen pixels at which the view begins

std::span<Unit> local_units(const World& world) {
  return world.local_player < player_count ? player_units(world, world.players[world.local_player]) : std::span<Unit>();
}

// The floating-point root may be slightly off for large values, so the loops settle it to the
// exact root, rounded down.
i32 square_root_of(u64 value) {
  auto root = static_cast<u64>(std::sqrt(static_cast<f64>(value)));
  while (root * root > value) --root;
  while ((root + 1) * (root + 1) <= value) ++root;
  return static_cast<i32>(root);
}

// How far the offsets from the centre shrink, 16.16: a group of n units fits into a circle of 3000 n square units.
i32 group_scale(const GroupCentre& centre, i32 x, i32 z) {
  const auto reach = [](i32 middle, i32 low, i32 high) -> u64 {
    const i64 side = std::max(std::abs(i64{high} - middle), std::abs(i64{low} - middle));
    return static_cast<u64>(side * side);
  };
  // Two units at x 0 and 200 with equal z: the centre is 100, extent 10000 and room 6000, so the
  // scale is 50763, about 0.77.
  const u64 extent = reach(x, centre.min_x, centre.max_x) + reach(z, centre.min_z, centre.max_z);
  const u64 room = 3000 * static_cast<u64>(centre.count);
  // The shift by 32 becomes a factor of 65536 after the root. A group of one has extent 0 and
  // takes the first branch, so the divisor is never zero.
  return extent <= room ? whole : square_root_of((room << 32) / extent);
}

}  // namespace

// The first unit sets all four bounds, so no starting value can stretch them.
i32 add_to_group_centre(GroupCentre& centre, const Unit& unit) {
  const i32 x = unit.x >> 16, z = unit.z >> 16;
  const bool first = centre.count == 0;
  centre.min_x = first ? x : std::min(centre.min_x, x);
  centre.max_x = first ? x : std::max(centre.max_x, x);
  centre.min_z = first ? z : std::min(centre.min_z, z);
  centre.max_z = first ? z : std::max(centre.max_z, z);
  centre.sum_x += x;
  centre.sum_z += z;
  return ++centre.count;
}

GroupCentre selection_centre(const World& world, const Unit* left_out) {
  constexpr u32 member = unit_state::in_play | unit_state::selected;
  GroupCentre centre;
  for (const Unit& unit : local_units(world)) {
    if (unit.type_index != 0 && &unit != left_out && (unit.state_flags & member) == member) {
      add_to_group_centre(centre, unit);
    }
  }
  return centre;
}

// Relies on the numeric order of UnitOrder: a value put between patrol and vtol_repair_patrol
// joins the range.
bool order_keeps_group_shape(UnitOrder order) {
  return order == UnitOrder::move_ground || order == UnitOrder::vtol_move ||
         (order >= UnitOrder::patrol && order <= UnitOrder::vtol_repair_patrol);
}

FixedVec3 group_order_point(const GroupCentre& centre, const Unit& unit, const FixedVec3& point) {
  // An empty group has no mean; the divisions below need at least one unit.
  if (centre.count == 0) return point;
  const i32 x = centre.sum_x / centre.count, z = centre.sum_z / centre.count, scale = group_scale(centre, x, z);
  const auto beside = [&](i32 from, i32 place, i32 middle) {
    return static_cast<i32>(from + (i64{place} - i64{middle} * whole) * scale / whole);
  };
  return {beside(point.x, unit.x, x), point.y, beside(point.z, unit.z, z)};
}

u32 selection_orders(World& world, OrderCommand command, const OrderCursorHooks& hooks, std::span<SelectionOrder> out) {
  const bool aims = command_binds_cursor_unit(static_cast<u8>(command));
  const bool hovers = world.hover_unit != 0 && world.hover_unit < world.unit_count;
  Unit* const target = aims && hovers ? &world.units[world.hover_unit] : nullptr;
  const FixedVec3 point = world.pointer_position;
  const GroupCentre centre = selection_centre(world, target);
  u32 count = 0;
  for (Unit& unit : local_units(world)) {
    if (&unit == target || !(unit.state_flags & unit_state::selected)) continue;
    const UnitOrder order = unit_order(world, command, unit, target, &point, hooks);
    if (order == UnitOrder::none) continue;
    if (count == out.size()) break;
    out[count++] = {&unit, order, order_keeps_group_shape(order) ? group_order_point(centre, unit, point) : point};
  }
  return count;
}

bool command_binds_cursor_unit(u8 command) {
  constexpr u32 needs_no_unit =
      1u << u32(OrderCommand::unload) | 1u << u32(OrderCommand::stop) | 1u << u32(OrderCommand::build_site);
  // The test against 15 comes first and keeps the shift below the width of u32.
  return command >= 15 || !(needs_no_unit >> command & 1);
}

// --- Picking ---

ScreenPoint project(const FixedVec3& offset, const FixedVec3& position, const Camera& camera) {
  const auto sum = [](i32 a, i32 b) { return static_cast<i32>(static_cast<u32>(a) + static_cast<u32>(b)); };
  const i32 x = sum(sum(position.x, offset.x), -camera.x * whole), y = sum(position.y, offset.y);
  const i32 z = sum(sum(position.z, -camera.z * whole), -offset.z);
  // Height counts half: a point 20 units up appears 10 pixels higher.
  return {(x >> 16) + origin_x, (z >> 16) - (y >> 17) + origin_y};
}

bool inside_clockwise(std::span<const ScreenPoint> polygon, ScreenPoint point) {
  if (polygon.size() < 3) return false;
  for (std::size_t i = 0; i < polygon.size(); ++i) {
    const ScreenPoint &from = polygon[i], &to = polygon[(i + 1) % polygon.size()];
    // Only one winding passes: corners (0,0), (0,10), (10,10), (10,0) hold (5,5), while the
    // reverse order fails. A point on an edge is outside.
    if ((point.y - from.y) * (to.x - from.x) >= (to.y - from.y) * (point.x - from.x)) return false;
  }
  return true;
}

bool hits_root_bounds(const PickUnit& unit, const Camera& camera, ScreenPoint point) {
  if (!unit.model || unit.model->objects.empty()) return false;
  const auto [left, bottom, front, right, top, back] = formats::objects3d::object_bounds(unit.model->objects.front());
  // The order of the corners sets the winding that inside_clockwise tests, so it can't be reversed
  // here alone.
  const i32 corners[4][2] = {{left, front}, {right, front}, {right, back}, {left, back}};
  std::array<ScreenPoint, 4> outline;
  for (std::size_t i = 0; i < outline.size(); ++i) {
    const auto turned = model_runtime::rotate_vector({corners[i][0], bottom, corners[i][1]}, unit.rotation);
    outline[i] = project({turned.x, turned.y, turned.z}, {unit.x, unit.y, unit.z}, camera);
  }
  return inside_clockwise(outline, point);
}

std::vector<u16> hit_candidates(std::span<const PickUnit> units, const Camera& camera, ScreenPoint point) {
  std::vector<u16> hits;
  for (const PickUnit& unit : units) {
    if (hits_root_bounds(unit, camera, point)) hits.push_back(unit.index);
  }
  return hits;
}

FixedVec3 terrain_intersection(const unit_movement::Terrain& terrain, i32 screen_x, i32 screen_row, i32 width,
                               i32 height) {
  constexpr i32 cell = 16 * whole, farthest = 8;  // the ground is seen at half its height, so no further down
  if (width < 1 || height < 1) return {};
  const i32 x = std::clamp(screen_x, 0, width - 1) * whole, row = std::clamp(screen_row, 0, height - 1);
  const auto surface = [&](i32 z) {
    return std::max(static_cast<i32>(terrain.sea_level()), static_cast<i32>(terrain.height(x, z)));
  };
  const auto seen_at = [&](i32 z) { return (z >> 16) - (surface(z) >> 1); };
  const i32 first = (row & ~15) * whole;
  i32 z = first + farthest * cell;
  while (z > first && seen_at(z) > row) z -= cell;
  const i32 here = seen_at(z);
  if (here <= row) {
    // With row 37 and flat ground at height 20, the walk stops at z 32, seen at 22. The next cell
    // is seen at 38, so z moves on by 15/16 of a cell to 47, which is seen at 37.
    const i32 next = seen_at(z + cell), step = next - here;
    if (step != 0 && (here < next || row <= next)) {
      z += static_cast<i32>(i64{row - here} * (1 << 20) / step);
    }
  }
  return {x, surface(z) * whole, z};
}

}  // namespace zq::sim::gameplay_input
