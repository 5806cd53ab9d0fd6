// VTOL build missions: aircraft that build, repair and reclaim.
#pragma once

#include "sim/orders/air/air-missions.h"

namespace zq::sim::match_runtime {

// Built for one call. Every mission answers a StepResult.
class TickHost::VtolBuildMissions : public AirMission {
 public:
  using AirMission::AirMission;

  u32 help_build();
  u32 mobile_build();
  u32 reclaim_feature();
  u32 reclaim_unit();
  u32 repair_patrol();
  u32 repair_unit();

 private:
  bool ready_to_work();
  void fly_within_reach(const FixedVec3& point);
  void fly_at_cruise(const FixedVec3& point);
  void fly_over(const FixedVec3& point);
  u32 build_step(UnitView& target);
  u32 wait_for_site();
  bool somebody_comes_out();
  u32 start_frame();
  u32 assist_on_patrol();
};

}  // namespace zq::sim::match_runtime
