// Tick host: how one tick reaches the match. It is built on the stack, lives for one call and owns nothing.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/routes/ground-orders.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::sim::air {
struct AirGoal;
struct AirHost;
}  // namespace zq::sim::air
namespace zq::sim::ground_orders {
struct GroundRuntime;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;
struct RuntimeOrder;

struct TickHost : simulation_state::Host, ground_orders::Host, unit_movement::Host {
  using Slot = unit_spawn::Slot;
  using UnitView = simulation_state::Unit;
  using Order = simulation_state::Order;

  // Each is defined by its own header.
  class AirAttackMissions;
  class AirMission;
  class AttackAdapter;
  class ConstructionAdapter;
  class GroundMissions;
  class HealthHost;
  class Mission;
  class VtolBuildMissions;
  class VtolMissions;

  explicit TickHost(Match& match);

  using simulation_state::Host::rules;
  Match& match;

  // --- simulation_state::Host ---
  u32 dispatch_mission(simulation_state::World*, zq::Unit&, Order&, u32 events) override;
  u32 random_bounded(u32 bound) override;
  void queue_default_mission(simulation_state::World&, zq::Unit&) override;
  void clear_weapon_target(zq::Unit&, u32 weapon) override;
  void destroy_order(zq::Unit&, Order&) override;
  void tick_script(zq::Unit&, u32 ticks) override;
  void apply_scaled_damage(zq::Unit&, i32 amount, u32 kind) override;
  i16 regenerate_health(zq::Unit&) override;
  void movement_tick(zq::Unit&) override;
  i32 terrain_height_under(zq::Unit&) override;
  void settle_on_ground(zq::Unit&) override;
  void kill_unit(zq::Unit&, u8 kind) override;
  void update_wind_generator(zq::Unit&) override;
  u16 tick_weapon_aim(zq::Unit&) override;
  void local_player_ticked(zq::Player&) override;
  bool is_key_down(u32 key) override;
  void select_next_viewpoint_unit() override;
  void follow_next_selected(bool backward) override;

  // --- ground_orders::Host ---
  void cancel_search(ground_orders::Navigation&) override;
  void wake_weapon(ground_orders::UnitView&, u32 weapon) override;
  UnitView* find_target(ground_orders::UnitView&) override;
  bool issue_attack(ground_orders::UnitView&, UnitView& target) override;
  u32 random(u32 bound) override;

  // --- unit_movement::Host ---
  bool can_occupy(zq::Unit&, i16 origin_x, i16 origin_z, u8 layer) override;
  void remove_occupancy(zq::Unit&) override;
  void insert_occupancy(zq::Unit&) override;
  void update_spatial_membership(zq::Unit&) override;

  // --- Lookups ---
  Slot& slot(const UnitView&);
  UnitView& unit_view(const zq::Unit&);
  ground_orders::GroundRuntime& ground(const UnitView&);  // a spare one, and a fault, for a unit without
  Slot& movement_slot(const zq::Unit&);
  RuntimeOrder& owned(Order&);
  u32 unit_abilities(const zq::Unit&) const;
  ground_orders::UnitView view(Slot&, ground_orders::GroundRuntime&);
  void script(Slot&, const char* name);

  // --- Orders ---
  void play_sound(UnitView&, data::UnitAnnouncementCategory event);
  void play_sound(UnitView&, data::UnitAnnouncementCategory event, const char* message);
  void wake_weapon(UnitView&, u32 weapon);
  void stop_building(Slot&, RuntimeOrder&);
  void take_off(Slot&, RuntimeOrder&);
  void retarget(RuntimeOrder&, UnitView* target);
  void install_order_goal(Slot&, RuntimeOrder&);
  void send_ahead(Slot&, const FixedVec3& point);
  bool room_at(zq::Unit&, const FixedVec3& point);
  bool place_taken(zq::Unit&, const FixedVec3& point);  // by others, all the way to the unit

  // --- Missions: nothing when the kind is another's ---
  std::optional<u32> dispatch_ground_mission(Slot&, Order&, u32 wake);
  std::optional<u32> dispatch_air_attack_mission(Slot&, Order&, u32 wake);
  std::optional<u32> dispatch_vtol_mission(Slot&, Order&, u32 wake);
  std::optional<u32> dispatch_vtol_build_mission(Slot&, Order&, u32 wake);

  // --- Movement ---
  static u16 carrier_of(const zq::Unit&);  // its slot, 0 for a unit that nothing carries
  // Puts a carried unit where its carrier has it, with the carrier's motion.
  void ride(Slot&, ground_orders::GroundRuntime&, u16 carrier);
  u32 plain_move_rate(Slot&, const unit_movement::Movement&);  // from 0, standing still, to 3
  void tell_movement(Slot&, u32 rate);                         // tells the unit's script
  air::AirHost air_host();
  void install_air_goal(Slot&, RuntimeOrder&, const air::AirGoal* goal);
  void set_aircraft_goal(Slot&, RuntimeOrder&, const FixedVec3* point, i32 radius);

  // --- Health ---
  void scaled_damage(Slot* source, Slot& target, i32 amount, u32 kind);
  bool nano_repair(Slot& builder, UnitView& target);
  void destroy_player_units(u8 player);
};

// The unit's definition; definition 0, and a fault, when it has none.
zq::UnitDef& match_unit_def(Match&, const zq::Unit&);

}  // namespace zq::sim::match_runtime
