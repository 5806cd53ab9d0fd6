// Prediction: where a unit will be in the next twelve ticks, going on as it does now.
#pragma once

#include <array>

#include "sim/match-runtime/legacy-records.h"

namespace zq::present::unit_playout {

struct RoutePoint {  // whole world units
  i16 x = 0, z = 0;
};

// How the simulation moves a unit at present. Speeds are 16.16 to the tick.
struct Motion {
  bool ground = false, air = false;
  i32 speed = 0;
  FixedVec3 velocity;
  u8 layer = 0;  // 2: in flight
  bool blocked = false;
  u8 waypoint_count = 0;
  std::array<RoutePoint, 3> waypoints;  // the start of this leg, the next corner and the end
  FixedVec3 goal_position, goal_velocity;
  u16 goal_heading = 0;
  bool goal_is_seek = false;
  FixedVec3 seek_velocity;
};

struct PlanPoint {  // world units, and 65,536 to the turn
  f64 x = 0, z = 0, heading = 0;
};
inline constexpr u32 planned_ticks = 12;
using Plan = std::array<PlanPoint, planned_ticks + 1>;  // the first is where the unit is now

// `drift_x` and `drift_z`: world units to the tick by which it last moved, for units without a motion of their own.
Plan plan_ahead(const Unit& unit, const UnitDef* def, const Motion& motion, f64 drift_x, f64 drift_z);

}  // namespace zq::present::unit_playout
