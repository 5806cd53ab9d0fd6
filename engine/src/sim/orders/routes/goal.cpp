// Goals on the ground: what is inside them, and how far the way there is.
#include <algorithm>
#include <cstdlib>

#include "base/game-math.h"
#include "base/measures.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::sim::ground_orders {

namespace {

// Gives the first plot of a footprint whose middle is at the position. Goals and units are
// compared by this plot, not by their middles.
i16 origin_cell(i32 position, i16 plots) { return static_cast<i16>(first_plot(position, plots)); }

// The radius is cut to whole plots before it is squared: two and a half plots give 2 * 2 = 4.
// Below one plot the result is 0, which leaves only the centre cell in a disc.
i32 squared_cells(i32 radius) { return radius / plot_size * (radius / plot_size); }

Goal goal_around(simulation_state::Order* order, GoalKind kind, const Unit& unit, const FixedVec3& position,
                 i32 radius) {
  Goal goal;
  goal.order = order;
  goal.kind = kind;
  // The centre depends on this unit's footprint, so the goal doesn't suit a unit of another size.
  goal.centre_x = origin_cell(position.x, unit.footprint_width);
  goal.centre_z = origin_cell(position.z, unit.footprint_depth);
  goal.radius = radius;
  goal.radius_cells_sq = squared_cells(radius);
  return goal;
}

i32 outline_cost(const Goal& goal, i32 x, i32 z) {
  // Positive only outside the rectangle. With both axes running from 10 to 14, the cell (7, 8) has
  // dx 3 and dz 2 and costs 16 * 3 + 6 * 2 = 60. Inside, the nearest side counts: (12, 11) costs
  // 16, and a cell on the outline 0.
  const i32 dx = x < goal.x0 ? goal.x0 - x : x - goal.x1, dz = z < goal.z0 ? goal.z0 - z : z - goal.z1;
  if (dx > 0) return dz > 0 ? 16 * std::max(dx, dz) + 6 * std::min(dx, dz) : 16 * dx;
  if (dz > 0) return 16 * dz;
  return 16 * std::min({x - goal.x0, goal.x1 - x, z - goal.z0, goal.z1 - z});
}

// One axis of a straight way, in parts of 2^-32 of it.
constexpr i64 whole_way = i64{1} << 32;

struct Axis {
  i32 from, to;
  i16 plots;

  i32 at(i64 part) const { return from + static_cast<i32>((i64{to} - from) * part / whole_way); }
  i16 cell(i64 part) const { return origin_cell(at(part), plots); }
  // Where the next plot begins.
  i64 crossing(i64 part) const {
    const i64 length = std::abs(i64{to} - from);
    // An axis that stands still has no crossing, so it leaves the choice to the other one.
    if (length == 0) return whole_way;
    // Going down, the border is one step past the lower edge, because the edge itself still
    // belongs to the current plot.
    const i32 border = middle_of_plots(cell(part), plots) + (to > from ? half_plot : -half_plot - 1);
    const i64 way = std::abs(i64{border} - from);
    // Rounded up so that `at` really reaches the border: for 30 of 100, rounding down would give
    // 29. The lower bound `part + 1` makes every step advance, and requires `part` to be below
    // `whole_way`.
    return std::clamp((way * whole_way + length - 1) / length, part + 1, whole_way);
  }
};

}  // namespace

Goal make_goal(simulation_state::Order* order, const Unit& unit, const FixedVec3& position, i32 radius) {
  return goal_around(order, goal_disc, unit, position, radius);
}

Goal make_ring_goal(simulation_state::Order* order, const Unit& unit, const FixedVec3& position, i32 outer_radius,
                    i32 inner_radius) {
  Goal goal = goal_around(order, goal_ring, unit, position, outer_radius);
  goal.inner_radius = inner_radius;
  goal.inner_cells_sq = squared_cells(inner_radius);
  return goal;
}

Goal make_outline_goal(simulation_state::Order* order, const Unit& unit, i16 origin_x, i16 origin_z, i16 width,
                       i16 depth) {
  Goal goal;
  goal.order = order;
  goal.kind = goal_outline;
  // The outline holds the first plots at which the unit touches the rectangle without overlapping
  // it. For a width of 3 at plot 10 and a unit 2 wide, x0 is 8 (it covers 8 and 9) and x1 is 13.
  goal.x0 = origin_x - unit.footprint_width;
  goal.z0 = origin_z - unit.footprint_depth;
  goal.x1 = origin_x + width;
  goal.z1 = origin_z + depth;
  return goal;
}

// Not called by the engine.
Goal make_build_goal(simulation_state::Order* order, const Unit& unit, const FixedVec3& position, i16 width,
                     i16 depth) {
  return make_outline_goal(order, unit, origin_cell(position.x, width), origin_cell(position.z, depth), width, depth);
}

bool goal_contains(const Goal& goal, i32 x, i32 z) {
  if (goal.kind == goal_outline) {
    // Only the four sides count, corners included; a cell within them is not in the goal.
    const bool in_columns = x >= goal.x0 && x <= goal.x1, in_rows = z >= goal.z0 && z <= goal.z1;
    return (in_rows && (x == goal.x0 || x == goal.x1)) || (in_columns && (z == goal.z0 || z == goal.z1));
  }
  if (goal.kind != goal_disc && goal.kind != goal_ring) return false;
  const i32 dx = x - goal.centre_x, dz = z - goal.centre_z, square = dx * dx + dz * dz;
  return square <= goal.radius_cells_sq && (goal.kind == goal_disc || square >= goal.inner_cells_sq);
}

bool goal_contains_unit(const Goal& goal, const Unit& unit) {
  return goal_contains(goal, unit.footprint_x, unit.footprint_z);
}

i32 goal_cost(const Goal& goal, i32 x, i32 z) {
  if (goal.kind == goal_outline) return outline_cost(goal, x, z);
  if (goal.kind != goal_disc && goal.kind != goal_ring) return 0;
  const i32 dx = std::abs(x - goal.centre_x), dz = std::abs(z - goal.centre_z);
  // An estimate of length without a root, compared with the radii as they are, not in plots. For 3
  // and 2 plots it is 54 + 14 = 68: a disc of radius 48 costs 20, a ring from 80 to 100 costs 12.
  const i32 distance = 18 * std::max(dx, dz) + 7 * std::min(dx, dz);
  if (distance > goal.radius) return distance - goal.radius;
  return goal.kind == goal_ring ? std::max(goal.inner_radius - distance, 0) : 0;
}

FixedVec3 goal_position(const Goal& goal, const Unit& unit) {
  const i16 width = unit.footprint_width, depth = unit.footprint_depth;
  if (goal.kind == goal_outline) {
    // Halfway along the z1 side, so the point is itself on the outline.
    return {middle_of_plots((goal.x0 + goal.x1) / 2, width), 0, middle_of_plots(goal.z1, depth)};
  }
  if (goal.kind != goal_disc && goal.kind != goal_ring) return {};
  FixedVec3 point{middle_of_plots(goal.centre_x, width), 0, middle_of_plots(goal.centre_z, depth)};
  if (goal.kind == goal_ring) {  // on the unit's side
    const auto way = static_cast<u16>(base::game_math::direction(unit.x - point.x, unit.z - point.z));
    // Halfway between the two radii, turned into fixed point: 100 and 60 give 80 units. The mean
    // must stay below 32768 to fit 32 bits.
    const i32 middle = (goal.radius + goal.inner_radius) / 2 * 65536;
    point.x += unit_movement::sine_scaled(way, middle);
    point.z += unit_movement::cosine_scaled(way, middle);
  }
  return point;
}

std::optional<i32> goal_entry_distance(const Goal& goal, const Unit& unit, const FixedVec3& point, i32 step) {
  const Axis x{unit.x, point.x, unit.footprint_width}, z{unit.z, point.z, unit.footprint_depth};
  const auto inside = [&](i64 part) { return goal_contains(goal, x.cell(part), z.cell(part)); };
  // The way is judged only if its end is in the goal. No value means no entry was found, while 0
  // means the unit is already inside.
  if (!goal_contains(goal, origin_cell(point.x, x.plots), origin_cell(point.z, z.plots))) return std::nullopt;
  if (inside(0)) return 0;

  const auto next = [&](i64 part) { return std::min(x.crossing(part), z.crossing(part)); };
  // The factor makes the subtraction run in floating point, where distant positions can't
  // overflow.
  const f64 length = base::game_math::hypotenuse(f64{1} * point.x - unit.x, f64{1} * point.z - unit.z);
  i64 part = 0;
  do {
    // Jumps from one plot border to the next on either axis, since the answer of `inside` can't
    // change between them.
    part = next(part);
    if (part >= whole_way) return std::nullopt;
  } while (!inside(part));
  // A little further in, so that rounding can't stop the unit outside.
  const i64 whole = std::max<i64>(static_cast<i64>(length), 1);
  // Goes `step` further, but at most half of what is left in this plot. If the entry is at 0.3 of
  // a way of 1000, the next border at 0.5 and the step 10, it stops at 0.31, which gives 310.
  part += std::min((next(part) - part) / 2, (step * whole_way + whole - 1) / whole);
  if (!inside(part)) return std::nullopt;
  const f64 distance = length * static_cast<f64>(part) / static_cast<f64>(whole_way);
  return static_cast<i32>(std::clamp(distance, 0.0, 2147483647.0));
}

}  // namespace zq::sim::ground_orders
