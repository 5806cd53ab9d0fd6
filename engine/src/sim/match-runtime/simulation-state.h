// Simulation state: the views of units, players and world that one tick works on, and the orders of a unit.
#pragma once

#include <array>
#include <functional>
#include <optional>
#include <span>

#include "data/match-rules-view.h"
#include "data/order-flags.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::data::match_rules {
struct RepairHealtimeSelfHeal;
}
namespace zq::formats::objects3d {
struct Model;
}
namespace zq::formats::cob {
struct CobProgram;
}

namespace zq::sim::simulation_state {

// A unit type as the match runs it.
struct UnitType {
  u32 max_damage = 0;
  u16 heal_time = 0;
  u8 waterline = 0;
  u8 default_mission = 0;  // order kind
  u32 unit_flags = 0, ability_flags = 0;
  u32 footprint = 0;    // plots: width in the low half, depth in the high one
  i32 unit_limit = -1;  // of one player, -1 none
  const formats::objects3d::Model* model = nullptr;
  const formats::cob::CobProgram* script = nullptr;
  u16 build_angle = 0;
  u8 gui_page_count = 0;
  u8 bmcode = 0;  // 1 moves, 0 a structure

  i16 footprint_width() const { return static_cast<i16>(footprint); }
  i16 footprint_depth() const { return static_cast<i16>(footprint >> 16); }
};

constexpr u32 no_wake_tick = 0xFFFFFFFF;

// Bits of an order's `wait_mask` and `pending_events`, and of a unit's `work_flags`.
namespace wake {
constexpr u32 timer = 1u << 0, cancelled = 1u << 1, script_value = 1u << 2, work_stopped = 1u << 3, replan = 1u << 4;
constexpr u32 goal_reached = 1u << 5, goal_unreachable = 1u << 6, goal_ended = 1u << 7, goal_reachable = 1u << 8;
constexpr u32 goal_partly_reachable = 1u << 9, goal_events = goal_reached | goal_unreachable | goal_ended;
constexpr u32 known_of_goal = goal_events | goal_reachable | goal_partly_reachable;
// What a unit's weapons report. `weapon_fired` is a shot that was commanded. One has missed when it hurt nobody, or its
// own side too much.
constexpr u32 shot_fired = 1u << 10, weapon_fired = 1u << 11, out_of_reach = 1u << 12, shot_missed = 1u << 13;
constexpr u32 shot_hit = 1u << 14, guard_events = out_of_reach | shot_missed | shot_hit;
constexpr u32 weapon_events = shot_fired | weapon_fired | guard_events;
constexpr u32 worked_on = 1u << 15, target_cloaked = 1u << 16;
}  // namespace wake

// Bits of an order's flags.
namespace queue_flag = data::mission_types::queue_flag;
namespace class_flag = data::mission_types::class_flag;
namespace order_flag = data::mission_types::order_flag;

struct Order {
  u8 kind = 0;   // as in `data/mission-types.h`
  u8 phase = 0;  // stage of the mission
  u32 wait_mask = 0;
  u32 wake_tick = no_wake_tick;
  i16 sighting_x = 0, sighting_z = 0;
  u8 queue_flags = 0, class_flags = 0;
  u32 issue_tick = 0;
  Order* next = nullptr;
  u32 pending_events = 0;
  u32 owned_place = 0;  // place + 1 among the orders of the match, 0 for one that no match owns
};

struct OrderQueue {
  Order* primary = nullptr;
  Order* secondary = nullptr;
};

// What a mission answers when its step is done. `step_restart` sets the order's phase to 0, and `step_next` counts it
// on: so each mission names its phases in the order in which they come.
enum StepResult : u32 {
  step_restart = 0,
  step_next = 1,
  step_keep = 2,
  step_rest = 3,
  step_wait = 4,
  step_done = 5,
  step_rotate = 6,
  step_give_up = 7,
  step_failed = 8,
  step_done_when_followed = 9,
};

enum class StepFault : u8 {
  none,
  budget,
  rotated_order_missing,
  unit_without_type,
  zero_maximum_health,
  queues_do_not_cover_pool,
  shared_physics_failed,
};

}  // namespace zq::sim::simulation_state

namespace zq::sim::unit_spawn::legacy {

// A word that holds the place + 1 of a type among the types of the match.
class TypeField {
 public:
  TypeField(u32& word, std::span<const simulation_state::UnitType> types) : word_(word), types_(types) {}
  TypeField(const TypeField&) = default;
  TypeField& operator=(const TypeField&) = delete;
  TypeField& operator=(const simulation_state::UnitType* type);
  operator const simulation_state::UnitType*() const {
    return word_ - 1 < types_.size() ? &types_[word_ - 1] : nullptr;
  }
  const simulation_state::UnitType* operator->() const { return *this; }
  u32 word() const { return word_; }

 private:
  u32& word_;
  std::span<const simulation_state::UnitType> types_;
};

}  // namespace zq::sim::unit_spawn::legacy

namespace zq::sim::simulation_state {

struct Unit;

struct Player {
  explicit Player(zq::Player& player);

  zq::Player& legacy;
  std::span<Unit> units;  // empty until bound
};

// A word that holds a player's number + 1.
class OwnerField {
 public:
  OwnerField(u32& word, std::span<Player> players) : word_(word), players_(players) {}
  OwnerField(const OwnerField&) = default;
  OwnerField& operator=(const OwnerField&) = delete;
  OwnerField& operator=(const Player* player);
  operator Player*() const { return word_ - 1 < players_.size() ? &players_[word_ - 1] : nullptr; }
  Player* operator->() const { return *this; }
  u32 word() const { return word_; }

 private:
  u32& word_;
  std::span<Player> players_;
};

// A unit with its orders, its type and its owner. Its address stands for the unit in orders and goals.
struct Unit {
  Unit(zq::Unit& unit, OrderQueue& queue, std::span<const UnitType> types, std::span<Player> players);

  zq::Unit& legacy;
  OrderQueue& queue;
  unit_spawn::legacy::TypeField definition;
  OwnerField owner;
};

// One bit of a byte.
struct FlagField {
  u8& byte;
  u8 mask;
  operator bool() const { return (byte & mask) != 0; }
};

struct World {
  explicit World(zq::World& world);

  zq::World& legacy;
  std::array<Player, player_count> players;
  FlagField report_local_players;
  FlagField observer_camera;
};

// What a tick needs of the match for each unit.
struct Host {
  explicit Host(data::match_rules::MatchRulesView rules_view = {}) : rules(rules_view) {}
  virtual ~Host() = default;

  data::match_rules::MatchRulesView rules;

  // `world` is null when an order that is about to go is told to clean up. Returns a StepResult.
  virtual u32 dispatch_mission(World* world, zq::Unit&, Order&, u32 events) = 0;
  virtual u32 random_bounded(u32 bound) = 0;
  virtual void queue_default_mission(World&, zq::Unit&) = 0;
  virtual void clear_weapon_target(zq::Unit&, u32 weapon) = 0;
  virtual void destroy_order(zq::Unit&, Order&) = 0;
  virtual void tick_script(zq::Unit&, u32 ticks) = 0;
  virtual void apply_scaled_damage(zq::Unit&, i32 amount, u32 kind) = 0;
  virtual i16 regenerate_health(zq::Unit&) = 0;  // the new health
  virtual void movement_tick(zq::Unit&) = 0;
  virtual i32 terrain_height_under(zq::Unit&) = 0;  // whole world units
  virtual void settle_on_ground(zq::Unit&) = 0;
  virtual void kill_unit(zq::Unit&, u8 kind) = 0;
  virtual void update_wind_generator(zq::Unit&) = 0;
  virtual u16 tick_weapon_aim(zq::Unit&) = 0;
  // Only where units move as bodies in one physical world: each tick asks once whether they do.
  virtual bool shared_physics_enabled() { return false; }
  virtual bool complete_shared_physics() { return true; }
  virtual bool physical_height(zq::Unit&) { return false; }
  virtual void local_player_ticked(zq::Player&) = 0;
  virtual bool is_key_down(u32 key) = 0;
  virtual void select_next_viewpoint_unit() = 0;
  virtual void follow_next_selected(bool backward) = 0;
};

// --- Orders ---

StepFault remove_order(OrderQueue&, zq::Unit&, Order&, Host&);
StepFault rotate_primary(OrderQueue&, Order&);
// Without `all`, orders that survive a replacing order stay, and so does the secondary queue.
StepFault clear_orders(OrderQueue&, zq::Unit&, bool all, Host&);
StepFault primary_orders(World&, OrderQueue&, zq::Unit&, Host&, u64 budget);
StepFault secondary_orders(World&, OrderQueue&, zq::Unit&, Host&, u64 budget);

// --- The unit pass of a tick ---

StepFault update_units(World&, std::span<OrderQueue> queues, Host&);
StepFault update_unit(World&, OrderQueue&, zq::Unit&, Host&, bool shared_physics);
StepFault update_height(World&, zq::Unit&, Host&);

// Work that one self-repair does.
f32 self_heal_rate(const data::match_rules::RepairHealtimeSelfHeal& rule, u16 heal_time);

// Plays, here or on another machine.
bool takes_part(const zq::Player& player);
// The owner's units are moved and repaired on this machine.
bool locally_simulated(const zq::World&, const zq::Unit&);
bool locally_simulated(const Unit&);
bool unit_selectable(const zq::World&, const zq::Unit&);

struct CandidateFilter {
  bool ground_targets = false;
  bool skip_submerged = false;
  std::function<bool(const zq::Unit&)> wanted = {};
};
// The nearest unit that computer players may go for. `excluded` holds one byte for each player.
zq::Unit* nearest_candidate_unit(zq::World&, std::span<const u8> excluded, i32 x, i32 z, CandidateFilter filter);

}  // namespace zq::sim::simulation_state
