/*
 * Steps a unit forward tick by tick and notes its place and heading after each step. plan_ahead
 * chooses the kind of step: none, a straight drift, driving along the route or flying to a goal.
 * Walker holds the moving state and fills the plan, while the step function changes that state.
 * All of it runs in floating point world units, with headings wrapped to one turn.
 */
#include "present/unit-playout/prediction.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/measures.h"
#include "data/legacy-defs.h"

namespace zq::present::unit_playout {
namespace {

constexpr f64 whole = zq::whole;
constexpr f64 corner_reached = 26;  // squared world units
constexpr f64 look_ahead = 80;      // world units along the leg

struct Vector {
  f64 x = 0, z = 0;
  Vector operator+(const Vector& v) const { return {x + v.x, z + v.z}; }
  Vector operator-(const Vector& v) const { return {x - v.x, z - v.z}; }
  Vector operator*(f64 by) const { return {x * by, z * by}; }
  f64 length() const { return std::hypot(x, z); }
};
Vector vector_of(const FixedVec3& v) { return {v.x / whole, v.z / whole}; }
Vector vector_of(const RoutePoint& p) { return {static_cast<f64>(p.x), static_cast<f64>(p.z)}; }

f64 radians(f64 heading) { return heading * 2 * std::numbers::pi / whole; }
// Heading 0 looks towards -z and a quarter turn, 16,384, towards -x; heading_towards is the
// inverse.
Vector forward(f64 heading) { return {-std::sin(radians(heading)), -std::cos(radians(heading))}; }
f64 within_turn(f64 heading) {
  const f64 rest = std::fmod(heading, whole);
  return rest < 0 ? rest + whole : rest;
}
f64 heading_towards(const Vector& from, const Vector& to) {
  return within_turn(std::atan2(from.x - to.x, from.z - to.z) * whole / (2 * std::numbers::pi));
}

// `turn` is at least 1 because drive divides by it and turned needs a range that is not negative.
struct Limits {
  f64 speed, acceleration, brakes, turn;
  explicit Limits(const UnitDef& def)
      : speed(def.max_velocity / whole),
        acceleration(def.acceleration / whole),
        brakes(def.brake_rate / whole),
        turn(std::max<f64>(1, static_cast<i16>(def.turn_rate))) {}
};

// The 16-bit cast gives the shorter way: from 1000 to 65000 is -1536.
f64 way_to_turn(f64 heading, f64 wanted) { return static_cast<i16>(trunc_i64(wanted - heading)); }
f64 turned(f64 heading, f64 way, f64 most) { return within_turn(heading + std::clamp(way, -most, most)); }

struct Walker {
  Plan plan;
  Vector at;
  f64 heading;

  explicit Walker(const Unit& unit) : at{unit.x / whole, unit.z / whole}, heading(unit.heading) {
    // Each point starts as the present place, so the plan is complete even without a walk.
    plan.fill({at.x, at.z, heading});
  }
  template <class Step>
  Plan walk(Step&& step) {
    for (u32 tick = 1; tick <= planned_ticks; ++tick) {
      step();
      plan[tick] = {at.x, at.z, heading};
    }
    return plan;
  }
};

Plan fly(Walker walker, const Motion& motion, const Limits& limits) {
  Vector goal = vector_of(motion.goal_position), velocity = vector_of(motion.velocity);
  const Vector goal_step = vector_of(motion.goal_is_seek ? motion.seek_velocity : motion.goal_velocity);
  // At top speed drag takes off as much as full acceleration adds: speed 10 and acceleration 0.5
  // give 0.95, a loss of 0.5 at 10.
  const f64 drag = limits.speed > 0 ? 1 - limits.acceleration / limits.speed : 1;
  f64 wanted = motion.goal_heading;
  return walker.walk([&] {
    goal = goal + goal_step;
    const Vector away = walker.at - goal;
    const f64 distance = away.length();
    if (distance > 20) wanted = heading_towards(walker.at, goal);
    velocity = velocity * drag;
    // What is faster than the brakes can hold goes where the nose points.
    if (const f64 speed = velocity.length(); speed > limits.brakes)
      velocity = velocity * (limits.brakes / speed) + forward(walker.heading) * (speed - limits.brakes);
    const f64 next = turned(walker.heading, way_to_turn(walker.heading, wanted), limits.turn);
    // The wanted speed is the one from which the unit can still stop at the goal: acceleration 0.5
    // at distance 100 gives a pull of 0.1, so 10. Nearer than 8 the divisor stays, and the speed
    // falls evenly to zero.
    const f64 pull = std::sqrt(2 * std::max(limits.acceleration, 0.0) / std::max(8.0, distance));
    Vector push = away * -pull - (velocity - goal_step);
    if (const f64 force = push.length(); force > 0 && force > limits.acceleration)
      push = push * (limits.acceleration / force);
    walker.heading = next;
    velocity = velocity + push;
    walker.at = walker.at + velocity;
  });
}

Plan drive(Walker walker, const Motion& motion, const Limits& limits) {
  const u32 count = std::min<u32>(motion.waypoint_count, 3);
  const auto waypoint = [&](u32 index) { return vector_of(motion.waypoints[index]); };
  // With fewer than two waypoints no route is followed and the unit only brakes; the array still
  // has an entry 0 to read.
  Vector from = waypoint(0), target = waypoint(count == 1 ? 0 : 1);
  const Vector last = count ? waypoint(count - 1) : Vector{};
  f64 speed = motion.speed / whole;
  const f64 fastest = std::max(speed, limits.speed);
  bool following = motion.waypoint_count >= 2;
  return walker.walk([&] {
    if (following) {
      Vector aim = target;
      const f64 left = (target - walker.at).length(), leg = (target - from).length();
      // Far from the corner it steers for a point on the leg about 80 units ahead: with a leg of
      // 200 and 180 left, the aim lies 100 before the corner.
      if (left > look_ahead && leg >= 1) aim = target + (from - target) * (std::min(left - look_ahead, leg) / leg);
      const f64 way = way_to_turn(walker.heading, heading_towards(walker.at, aim));
      const f64 turning = std::abs(way) * speed / limits.turn;
      const f64 braking = limits.brakes > 0 ? speed * speed / (2 * limits.brakes) : 0;
      // Speeds up only while the aim is farther than twice the way covered in turning and the end
      // is beyond the braking way, which is 4 units at speed 2 and brakes 0.5.
      const bool faster = (aim - walker.at).length() > 2 * turning && (last - walker.at).length() > braking;
      speed = std::clamp(speed + (faster ? limits.acceleration : -limits.brakes), 0.0, fastest);
      walker.heading = turned(walker.heading, way, limits.turn);
    } else {
      speed = std::max(0.0, speed - limits.brakes);
    }
    walker.at = walker.at + forward(walker.heading) * speed;
    const Vector rest = walker.at - target;
    // The limit is a square, so a corner counts as reached within about 5.1 units.
    if (!following || rest.x * rest.x + rest.z * rest.z >= corner_reached) return;
    // On to the end of the route, unless this was it.
    following = (last - target).length() >= 1;
    from = target;
    target = last;
  });
}

}  // namespace

Plan plan_ahead(const Unit& unit, const UnitDef* def, const Motion& motion, f64 drift_x, f64 drift_z) {
  Walker walker{unit};
  // A carried unit, or one without a def, keeps its present place in every point.
  if (!def || unit.carried_by != no_unit) return walker.plan;
  const Limits limits{*def};
  const auto go_on = [&](const Vector& step) { return walker.walk([&] { walker.at = walker.at + step; }); };
  if (!motion.air && (!motion.ground || motion.blocked)) {
    Vector drift{drift_x, drift_z};
    const f64 length = drift.length(), most = std::max(0.0, limits.speed);
    if (length > most) drift = drift * (most / length);
    return go_on(drift);
  }
  if (!motion.air) return drive(walker, motion, limits);
  // Air units on another layer go straight on at their velocity and keep their heading.
  return motion.layer == 2 ? fly(walker, motion, limits) : go_on(vector_of(motion.velocity));
}

}  // namespace zq::present::unit_playout
