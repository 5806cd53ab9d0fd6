// Ground missions: what each order makes of a unit on the ground, from one wake to the next. A new one is declared here
// and has its line in `tick-host-dispatch.cpp`.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "sim/orders/missions.h"

namespace zq::sim::feature_runtime {
struct PlacedFeature;
}

namespace zq::sim::match_runtime {

// When a builder is busy, its weapons may be free to pick targets of their own.
enum class BusyState : u8 { nanolathe, help_build, capture, reclaim_unit, repair };

// Built for one call. Every mission answers a StepResult.
class TickHost::GroundMissions : public Mission {
 public:
  using Mission::Mission;

  RuntimeOrder* queue_order(u8 kind, const FixedVec3* position = nullptr);
  u8 patrol_command_kind();

  // --- The unit and its neighbours ---
  bool within_build_distance(const zq::Unit& unit);
  std::vector<UnitView*> known_units_near(const FixedVec3& centre, i32 radius);
  void occupy_weapons_while_busy(BusyState state);

  // --- Goals ---
  bool drives();  // has goals on the ground
  void install_goal(std::unique_ptr<ground_orders::Goal> goal);
  void circle_goal(const FixedVec3& centre, i32 radius);
  void ring_goal(const FixedVec3& centre, i32 outer_radius, i32 inner_radius);
  void outline_goal(i16 origin_x, i16 origin_z, i16 width, i16 depth);
  void go_beside(const zq::Unit& unit);

  // --- Work ---
  u32 wait_for_site(i16 width, i16 depth);  // until nobody stands there
  bool somebody_comes_out(i16 width, i16 depth);
  bool clear_build_site(i16 width, i16 depth, const FixedVec3& site);  // true while all who stand there leave
  FixedVec3 work_point(const ground::FeatureSite& site);
  const feature_runtime::PlacedFeature* record_at(u32 plot);
  void copy_wreck_orientation(zq::Unit& unit, u32 plot);
  void start_building_toward(const FixedVec3& position);
  void start_transport_script(const char* name, const std::array<i32, 4>& values);

  // --- Move, patrol, guard and wait: move.cpp ---
  u32 move_ground();
  u32 standby();
  u32 paralyze();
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

 private:
  u32 end_move();
  bool leg_is_over();  // of a patrol
  // Answers `result`. If the unit patrols, it passes for a while whomever land hides from it, and who needs help off
  // its way. If this order is about a feature, it passes features instead.
  u32 pass_by(u32 result);
  bool passes_by() const;

  // --- Steps of guarding and attacking ---
  bool assist(UnitView& guarded);
  bool crowded();
  bool has_room(const FixedVec3& at);
  std::optional<FixedVec3> parking_place(const FixedVec3& centre, i32 size);
  FixedVec3 guard_place(const UnitView& guarded);
  void choose_guard_place(const UnitView& guarded);
  void aim_at(UnitView& target, u8 weapon, bool first_stage);
  std::optional<FixedVec3> place_in_view(const UnitView& target, i32 range, u8 weapon);
  u32 approach(const UnitView& target, i32 range, u8 weapon);
  bool has_left(const UnitView& target, i32 range);
  bool still_there(const UnitView& target);
  bool lay_fixed_gun(const FixedVec3& target, u8 weapon);

  // --- Steps of work ---
  bool reaches(i32 x, i32 z, i32 width, i32 depth);
  u32 wait_for_build_stance(u32 events);
  f32 work_per_tick();
  u32 construct(UnitView& frame);
  u32 repair_step(Slot& repairer, UnitView& unit);
  u32 report_repaired();
  u32 approach_site(i16 width, i16 depth);
  UnitView* begun_on_site();
  bool waits_in_vain();
  u32 help_with(UnitView& frame);

  u32 check_site(const ground::FeatureSite& site, const char* message);
  u32 drive_to(const ground::FeatureSite& site, u32 ability);
  u32 find_wrecked_type(const zq::FeatureDef& wreck);
  u32 raise_wreck(const ground::FeatureSite& site);
  u32 assist_on_patrol(i32 radius);
  u32 reclaim_on_patrol(const zq::Player& owner, i32 radius);
  i32 capture_work(const zq::Unit& unit);

  // --- Steps of transports ---
  bool leaves_pad();
  bool can_transport();
  u32 wait_for_script(u32 events);

  // --- Steps of factories and of what they build ---
  bool somebody_leaves_yard();
  u32 start_frame();
  u32 abandon_frame();
  u32 be_worked_on();
  bool copy_rally_orders(UnitView& factory);
  void take_after(UnitView& factory);
};

}  // namespace zq::sim::match_runtime
