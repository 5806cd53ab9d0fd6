// VTOL build missions: aircraft that build, repair and reclaim.
#pragma once

#include <vector>

#include "sim/match-runtime/runtime-order.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

// Built for one call. Every mission answers a StepResult.
class TickHost::VtolBuildMissions {
 public:
  // Keeps references to all three arguments, so the host, the slot and the order must outlive the
  // object.
  VtolBuildMissions(TickHost& host, Slot& slot, Order& order);

  u32 help_build(u32 wake);
  u32 mobile_build(u32 wake);
  u32 reclaim_feature(u32 wake);
  u32 reclaim_unit(u32 wake);
  u32 repair_patrol(u32 wake);
  u32 repair_unit(u32 wake);

  void acknowledge(const char* message);
  zq::UnitDef& def();
  void fly_within_reach(const FixedVec3& point);
  void fly_at_cruise(const FixedVec3& point);
  u32 build_step(UnitView& target);
  bool can_assist(const zq::Unit& unit);
  void apply_reclaim_damage(UnitView& target, i32 amount);
  void clone_patrol_leg();
  bool land_at_repair_pad();
  std::vector<UnitView*> repair_candidates(i32 radius);
  bool issue_assist(UnitView& unit);
  void push_order(u8 kind, UnitView* unit, const FixedVec3* position);
  bool select_reclaim_features(const FixedVec3& centre, FixedVec3& energy, FixedVec3& metal);

  // Reference members are bound once and can't be pointed elsewhere, so the object can't be
  // assigned to; another slot or order needs a new one.
  TickHost& host;
  Match& match;
  Slot& slot;
  // The same record as slot.legacy, so changes through either name are seen through the other.
  zq::Unit& unit;
  // What the host's owned() answers for the order below, so the two must stay a pair.
  RuntimeOrder& runtime;
  Order& order;
};

}  // namespace zq::sim::match_runtime
