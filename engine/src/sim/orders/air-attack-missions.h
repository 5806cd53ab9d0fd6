// Air attack missions: aircraft that strike, chase, hover over their target, and seek the next one.
#pragma once

#include "sim/orders/attack-adapter.h"

namespace zq::sim::match_runtime {

// Built for one call. Every mission answers a StepResult.
class TickHost::AirAttackMissions {
 public:
  AirAttackMissions(TickHost& host, Slot& slot, Order& order, zq::World& world);

  u32 air_strike(u32 wake);
  u32 air_to_air(u32 wake);
  u32 air_to_ground(u32 wake);
  u32 hover_over_ground(u32 wake);
  u32 air_to_ground_hover(u32 wake);
  u32 evade(u32 wake);
  u32 seek_attack(u32 wake);
  u32 seek_guard(u32 wake);

  RuntimeOrder* new_order(u8 kind, UnitView* target, const FixedVec3* point);
  void push_front(RuntimeOrder& order);
  void append(RuntimeOrder& order);
  bool seek_after_target_lost(u32 wake, u32 mask);
  bool off_map();
  bool return_to_map();
  bool seek_repair_pad();
  bool health_low();
  bool aligned_with(const zq::Unit& unit);
  u8 guard_kind(const zq::Unit& unit);
  zq::Unit* first_guard_candidate(i32 radius);
  i16 speed_high();
  FixedVec3 velocity_of(const zq::Unit& unit);

  void point_goal(const FixedVec3& point, i32 radius);
  void follow_goal(zq::Unit& unit, i32 radius);
  void seek_goal(const FixedVec3& point, const FixedVec3& velocity);
  void facing_goal(const FixedVec3& point, i16 radius);
  void install_goal(const air::AirGoal& goal);
  void clear_goal();

  TickHost& host;
  Slot& slot;
  RuntimeOrder& runtime;
  Order& order;
  AttackAdapter attack;
  zq::World& world;
  zq::Unit& unit;
};

// Where a unit starting at `point` arrives after `distance`, with and against its heading.
FixedVec3 forward(const FixedVec3& point, u16 angle, i32 distance);
FixedVec3 backward(const FixedVec3& point, u16 angle, i32 distance);

}  // namespace zq::sim::match_runtime
