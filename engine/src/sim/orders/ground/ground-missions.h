// Ground missions: what each order makes of a unit on the ground, from one wake to the next. A new one is declared here
// and has its line in the table at the end.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "data/mission-types.h"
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
  void clear_build_site(i16 width, i16 depth, const FixedVec3& site);
  FixedVec3 work_point(const ground::FeatureSite& site);
  const feature_runtime::PlacedFeature* record_at(u32 plot);
  void copy_wreck_orientation(zq::Unit& unit, u32 plot);
  void start_building_toward(const FixedVec3& position);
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

 private:
  bool leg_is_over();  // of a patrol or a transport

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
  u32 help_with(UnitView& frame);

  u32 check_site(const ground::FeatureSite& site, const char* message);
  u32 drive_to(const ground::FeatureSite& site, u32 ability);
  u32 find_wrecked_type(const zq::FeatureDef& wreck);
  u32 raise_wreck(const ground::FeatureSite& site);
  u32 assist_on_patrol(i32 radius);
  u32 reclaim_on_patrol(const zq::Player& owner, i32 radius);
  i32 capture_work(const zq::Unit& unit);

  // --- Steps of transports ---
  bool can_transport();
  bool call_passenger(const UnitView& cargo);
  std::optional<FixedVec3> place_to_unload(const zq::Unit& cargo) const;
  u32 wait_for_script(u32 events);

  // --- Steps of factories and of what they build ---
  bool somebody_leaves_yard();
  u32 start_frame();
  u32 abandon_frame();
  u32 be_worked_on();
  bool copy_rally_orders(UnitView& factory);
  void take_after(UnitView& factory);
};

inline constexpr auto ground_missions = [] {
  namespace kinds = data::mission_types;
  using Missions = TickHost::GroundMissions;
  MissionTable<Missions> table{};
  table[kinds::activate] = &Missions::activate;
  table[kinds::attack_chase] = &Missions::attack_chase;
  table[kinds::attack_kamikaze] = &Missions::attack_kamikaze;
  table[kinds::attack_no_move] = &Missions::attack_no_move;
  table[kinds::attack_special] = &Missions::attack_special;
  table[kinds::attack_unit_type] = &Missions::attack_unit_type;
  table[kinds::be_carried] = &Missions::be_carried;
  table[kinds::building_build] = &Missions::building_build;
  table[kinds::build_weapon] = &Missions::build_weapon;
  table[kinds::capture] = &Missions::capture;
  table[kinds::cloak_off] = &Missions::cloak_off;
  table[kinds::cloak_on] = &Missions::cloak_on;
  table[kinds::deactivate] = &Missions::deactivate;
  table[kinds::follow_ground] = &Missions::follow;
  table[kinds::get_built] = &Missions::get_built;
  table[kinds::ground_pickup] = &Missions::pickup;
  table[kinds::ground_unload] = &Missions::unload;
  table[kinds::guard_no_move] = &Missions::guard_no_move;
  table[kinds::help_build] = &Missions::help_build;
  table[kinds::make_selectable] = &Missions::make_selectable;
  table[kinds::mobile_build] = &Missions::mobile_build;
  table[kinds::park] = &Missions::park;
  table[kinds::patrol] = &Missions::patrol;
  table[kinds::queued_move] = table[kinds::queued_patrol] = &Missions::queued_move;
  table[kinds::reclaim] = &Missions::reclaim;
  table[kinds::reclaim_unit] = &Missions::reclaim_unit;
  table[kinds::repair_patrol] = &Missions::repair_patrol;
  table[kinds::repair_unit] = &Missions::repair_unit;
  table[kinds::repair_unit_no_move] = &Missions::repair_unit_no_move;
  table[kinds::resurrect] = &Missions::resurrect;
  table[kinds::self_destruct] = table[kinds::self_destruct_fg] = &Missions::self_destruct;
  table[kinds::self_repair] = &Missions::self_repair;
  table[kinds::standby_mine] = &Missions::standby_mine;
  table[kinds::standing_fire_order] = &Missions::standing_fire_order;
  table[kinds::standing_move_order] = &Missions::standing_move_order;
  table[kinds::stop] = &Missions::stop;
  table[kinds::suppress] = &Missions::suppress;
  table[kinds::teleport] = &Missions::teleport;
  table[kinds::wait] = &Missions::wait;
  table[kinds::wait_for_attack] = &Missions::wait_for_attack;
  return table;
}();

}  // namespace zq::sim::match_runtime
