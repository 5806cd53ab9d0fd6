// Attack adapter: the weapons and the goal of one unit, as its attack missions handle them.
#pragma once

#include <memory>

#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

// Weapon slots: 0 primary, 1 secondary, 2 special; 3 means all where a call says so.
struct AttackOrderHost {
  virtual ~AttackOrderHost() = default;
  virtual void announce(const char* message) = 0;
  virtual u8 selected_weapon() = 0;
  virtual void release_weapon_targets(u32 slot) = 0;  // 3: all. Takes them under the order's control
  virtual void assign_target(simulation_state::Unit& target, u32 slot) = 0;
  virtual void reset_weapons() = 0;
  virtual bool can_reach(simulation_state::Unit& target, u32 slot) = 0;
  virtual i32 range(u32 slot) = 0;
  virtual void clear_goal() = 0;
  virtual void circle_goal(const FixedVec3& centre, i32 radius) = 0;
  virtual u32 random(u32 bound) = 0;
  virtual u8 morph_attack_command(simulation_state::Unit* target) = 0;  // the new order kind
  virtual void assign_ground(const FixedVec3& point, u32 slot) = 0;
};

class TickHost::AttackAdapter final : public AttackOrderHost {
 public:
  AttackAdapter(TickHost& host, Slot& slot, RuntimeOrder& order) : host(host), slot(slot), order(order) {}

  void announce(const char* message) override;
  u8 selected_weapon() override;
  void release_weapon_targets(u32 slot) override;
  void assign_target(UnitView& target, u32 slot) override;
  bool needs_turning(u32 slot) const;  // a gun without a turret
  void reset_weapons() override;
  bool can_reach(UnitView& target, u32 slot) override;
  i32 range(u32 slot) override;
  void clear_goal() override;
  void circle_goal(const FixedVec3& centre, i32 radius) override;
  u32 random(u32 bound) override;
  u8 morph_attack_command(UnitView* target) override;
  void assign_ground(const FixedVec3& point, u32 slot) override;
  void set_goal(std::unique_ptr<ground_orders::Goal> goal);

  TickHost& host;
  Slot& slot;
  RuntimeOrder& order;
};

}  // namespace zq::sim::match_runtime
