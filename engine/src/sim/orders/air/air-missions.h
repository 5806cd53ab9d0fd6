// Air missions: what the missions of aircraft share.
#pragma once

#include "sim/orders/air/air.h"
#include "sim/orders/missions.h"

namespace zq::sim::match_runtime {

class TickHost::AirMission : public Mission {
 public:
  using Mission::Mission;

  // --- Goals. Distances and radii in whole world units ---
  void fly_to(const FixedVec3& point, i32 radius = 0);
  void install(const air::AirGoal& goal);
  void install_with_altitude(air::AirGoal goal, i16 altitude);
  i16 cruise_altitude();
  i32 reach();         // of the first weapon, 0 without one
  i32 draw_bearing();  // at which it begins to circle

  // --- What turns an aircraft back ---
  bool off_map() const;
  bool return_to_map();  // true when it was outside, and now flies back
  bool health_low();
  bool land_on_nearby_pad();  // true when it now goes to a pad of its owner to be repaired
};

// Where a unit that starts at `point` arrives after `distance` (16.16), with and against its heading.
FixedVec3 forward(const FixedVec3& point, u16 angle, i32 distance);
FixedVec3 backward(const FixedVec3& point, u16 angle, i32 distance);
// The heading that leads from one point to the other.
u16 heading_to(const FixedVec3& from, const FixedVec3& to);

}  // namespace zq::sim::match_runtime
