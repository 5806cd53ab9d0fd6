// Ground missions: what each order makes of a unit on the ground, from one wake to the next.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "data/match-rules.h"
#include "sim/match-runtime/runtime-order.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

namespace ground {

struct FeatureSite {
  u16 definition_number = 0;
  i16 plot_x = 0, plot_z = 0;  // of the feature's first plot
  u16 footprint_x = 0, footprint_z = 0;
  const zq::FeatureDef* definition = nullptr;  // null: the number is outside the table
  bool valid = false;
};

struct ReclaimPick {
  FixedVec3 position;
  bool valid = false;
  f32 value = 0;
};

struct ReclaimChoice {
  bool any = false;
  ReclaimPick energy, metal;
};

}  // namespace ground

// When a builder is busy, its weapons may be free to pick targets of their own.
enum class BusyState : u8 { nanolathe, help_build, capture, reclaim_unit, repair };

// Built for one call. Every mission answers a StepResult.
class TickHost::GroundMissions {
 public:
  GroundMissions(TickHost& host, Slot& slot, Order& order, u32 wake);

  // --- Orders and queues ---
  RuntimeOrder* create_order(u8 kind, UnitView* target, const FixedVec3* position, i32 parameter = 0,
                             i32 parameter2 = 0, i32 parameter3 = 0);
  RuntimeOrder* queue_order(u8 kind, const FixedVec3* position = nullptr);
  void push_order_front(RuntimeOrder& order);
  void clone_patrol();
  bool queue_repair(UnitView& unit);
  u8 move_command_kind();
  u8 patrol_command_kind();
  u8 repair_command_kind(UnitView& unit);

  // --- The unit and its neighbours ---
  void announce(const char* message);
  zq::UnitDef& def();
  zq::UnitDef& def_of(const zq::Unit& unit);
  bool allied(u8 player, u8 other) const;
  bool can_fly();
  bool can_reclaim(const zq::Unit& unit);
  u32 reclaim_bite(const zq::Unit& unit, u32 ticks);
  bool within_build_distance(const zq::Unit& unit);
  std::vector<UnitView*> known_units_near(const FixedVec3& centre, i32 radius);
  std::vector<UnitView*> repair_candidates(i32 radius);
  UnitView* weapon_target(u32 weapon);
  void occupy_weapons_while_busy(BusyState state);
  void refresh_selection();

  // --- Goals ---
  void install_goal(std::unique_ptr<ground_orders::Goal> goal);
  void circle_goal(const FixedVec3& centre, i32 radius);
  void ring_goal(const FixedVec3& centre, i32 outer_radius, i32 inner_radius);
  void outline_goal(i16 origin_x, i16 origin_z, i16 width, i16 depth);

  // --- Work ---
  ground::FeatureSite feature_site(const FixedVec3& position);
  FixedVec3 work_point(const ground::FeatureSite& site);
  void copy_wreck_orientation(zq::Unit& unit, u32 plot);
  void start_building_toward(const FixedVec3& position);
  ground::ReclaimChoice choose_reclaim_features(const FixedVec3& centre, i32 size);
  void start_transport_script(const char* name, const std::array<i32, 4>& values);

  // --- Move, patrol, guard and wait ---
  u32 stop();
  u32 make_selectable();
  u32 wait_for_attack();
  u32 standing_move_order();
  u32 standing_fire_order();
  u32 queued_move();
  u32 patrol();
  u32 guard_no_move();
  u32 follow();
  u32 wait();
  u32 park();
  u32 standby_mine();

  // --- Attack ---
  u32 attack_chase();
  u32 attack_no_move();
  u32 suppress();
  u32 attack_kamikaze();
  u32 attack_unit_type();
  u32 attack_special();

  // --- Build and repair ---
  u32 building_build();
  u32 mobile_build();
  u32 help_build();
  u32 get_built();
  u32 build_weapon();
  u32 repair_unit();
  u32 repair_unit_no_move();
  u32 self_repair();

  // --- Transport and switches ---
  u32 activate();
  u32 deactivate();
  u32 cloak_on();
  u32 cloak_off();
  u32 be_carried();
  u32 pickup();
  u32 unload();
  u32 self_destruct();
  u32 teleport();

  // --- Reclaim, resurrect and capture ---
  u32 reclaim();
  u32 reclaim_unit();
  u32 repair_patrol();
  u32 resurrect();
  u32 capture();

  TickHost& host;
  Slot& slot;
  Order& order;
  RuntimeOrder& runtime;
  u32 wake;
};

// Lends the patrol of ground units to aircraft.
class PatrolAdapter {
 public:
  PatrolAdapter(TickHost& host, unit_spawn::Slot& slot, RuntimeOrder& order) : host(host), slot(slot), order(order) {}
  void clone_patrol();

  TickHost& host;
  unit_spawn::Slot& slot;
  RuntimeOrder& order;
};

namespace tick_detail {
// Links a new order behind the last one that a mission appended.
void insert_after_queue_tail(simulation_state::Unit& unit, RuntimeOrder& order, TickHost::GroundMissions& missions);
}  // namespace tick_detail

}  // namespace zq::sim::match_runtime
