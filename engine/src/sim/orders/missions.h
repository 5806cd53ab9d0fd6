// Missions: what the missions of all units, on the ground and in the air, have at hand.
#pragma once

#include <vector>

#include "data/legacy-defs.h"
#include "sim/match-runtime/orders/runtime-order.h"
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

// Built for one call. Every mission answers a StepResult.
class TickHost::Mission {
 public:
  Mission(TickHost& host, Slot& slot, Order& order, u32 wake);

  // --- The order ---
  u32 now() const;                              // the tick
  void sleep(u32 ticks, u32 other_events = 0);  // adds to what the order waits for
  UnitView* subject() const;                    // the unit that the order is about, or none
  FixedVec3 place() const;                      // where the unit stands
  AttackAdapter weapons();
  ConstructionAdapter construction();
  void drop_goal();
  bool outside_leash(const FixedVec3& point, i32 centre_x, i32 centre_z) const;  // whole world units

  // --- Further orders ---
  RuntimeOrder* create_order(u8 kind, UnitView* target, const FixedVec3* position, i32 parameter = 0,
                             i32 parameter2 = 0, i32 parameter3 = 0);
  void push_order_front(RuntimeOrder& order);
  void push_order_back(RuntimeOrder& order);
  void run_first(RuntimeOrder& order);  // this order goes on afterwards
  void clone_patrol();
  bool queue_repair(UnitView& unit);
  u8 move_command_kind();
  u8 repair_command_kind(UnitView& unit);

  // --- The unit and its neighbours ---
  void announce(const char* message);
  u32 fail_with(const char* message, u32 result);
  zq::UnitDef& def();
  zq::UnitDef& def_of(const zq::Unit& unit);
  bool allied(u8 player, u8 other) const;
  bool nobody_ordered_it() const;
  bool can_fly();
  bool can_repair(const UnitView& unit);
  UnitView* weapon_target(u32 weapon);
  void refresh_selection();
  // Strikes back at who attacked the guarded unit. True when the unit goes after it.
  bool defend(const zq::Unit& guarded);

  // --- Work for builders ---
  std::vector<UnitView*> repair_candidates(i32 radius);
  bool can_reclaim(const zq::Unit& unit);
  u32 reclaim_bite(const zq::Unit& unit, u32 ticks);
  ground::FeatureSite feature_site(const FixedVec3& position);
  ground::ReclaimChoice choose_reclaim_features(const FixedVec3& centre, i32 size);
  // Goes for what the owner needs most, or can store: step_rest when there is such a feature, else step_keep.
  u32 reclaim_needed(const ground::ReclaimChoice& choice, const zq::Player& owner, u8 kind);
  static bool low(f32 stored, f32 storage);  // so low that a patrol looks for more

  TickHost& host;
  Slot& slot;
  Order& order;
  RuntimeOrder& runtime;
  u32 wake;
};

// Orders that missions give.
namespace tick_detail {

// In no queue yet.
RuntimeOrder& make_order(TickHost& host, unit_spawn::Slot& slot, u8 kind, simulation_state::Unit* target,
                         const FixedVec3* position, i32 parameter, i32 parameter2, i32 parameter3);

}  // namespace tick_detail

}  // namespace zq::sim::match_runtime
