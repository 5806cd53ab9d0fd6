// Air attack missions: aircraft that strike, chase, hover over their target, and seek the next one.
#pragma once

#include <optional>
#include <vector>

#include "sim/orders/air/air-missions.h"
#include "sim/orders/ground/attack-adapter.h"

namespace zq::sim::match_runtime {

// Built for one call. Every mission answers a StepResult.
class TickHost::AirAttackMissions : public AirMission {
 public:
  AirAttackMissions(TickHost& host, Slot& slot, Order& order, u32 wake);

  u32 air_strike();
  u32 air_to_air();
  u32 air_to_ground();
  u32 hover_over_ground();
  u32 air_to_ground_hover();
  u32 evade();
  u32 seek_attack();
  u32 seek_guard();

 private:
  // Of one bomb. Places are 16.16 world units along the aircraft's way, and 0 is the target.
  struct Release {
    i32 from = 0, lands = 0;
    f64 damage = 0;  // of what a direct hit does
  };

  // --- The target ---
  UnitView* target() const { return subject(); }
  void refresh_target_point();
  bool outside_leash() const;
  bool target_outside_leash() const;        // a run over it leads far beyond
  bool lost_target() const;                 // it is gone, or spared now that its player has made peace
  void seek_next();                         // what the aircraft does then
  bool seek_after_target_lost(u32 events);  // true when the order is to end
  bool aligned_with(const UnitView& unit);
  u8 guard_kind(const UnitView& unit);
  UnitView* first_guard_candidate(i32 radius);
  FixedVec3 velocity_of(const UnitView& unit);

  // --- Goals ---
  void point_goal(const FixedVec3& point, i32 radius);
  void seek_goal(const FixedVec3& point, const FixedVec3& velocity);
  void facing_goal(const FixedVec3& point, i16 radius);
  void approach(const FixedVec3& point, i32 radius);
  FixedVec3 stand_off(const FixedVec3& point);

  // --- Steps ---
  void attack_run(const FixedVec3& point);
  u32 start();
  i32 fall_ticks(i32 height);
  i32 run_way();
  i32 way_of_turn();
  std::vector<Release> releases_ahead();
  std::optional<u32> ticks_to_run();
  u32 fly_to_run(const FixedVec3& there);
  u32 begin_run(const FixedVec3& there);
  void fly_on_across(const FixedVec3& there);
  i32& ticks_astray() { return runtime.work_counter; }  // since it last had its prey ahead
  u32 chase(UnitView& prey);
  u32 break_away();
  bool place_is_done();
  bool retreats();  // damaged, and on its way to a pad
  bool start_orbit();
  void orbit_origin(u32 turn);

  AttackAdapter attack;
};

}  // namespace zq::sim::match_runtime
