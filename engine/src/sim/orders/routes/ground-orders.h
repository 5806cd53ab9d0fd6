// Ground orders: goals on the ground, the routes towards them, and the steering along those routes.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "data/match-rules-view.h"
#include "data/unit-announcements.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::sim::simulation_state {
struct Order;
struct Unit;
}  // namespace zq::sim::simulation_state

namespace zq::sim::ground_orders {

enum GoalKind : u8 { goal_disc = 4, goal_ring = 5, goal_outline = 6 };

// Where a ground unit wants to end up, in cells of its footprint's top-left plot.
struct Goal {
  simulation_state::Order* order = nullptr;
  u8 kind = 0;
  i16 centre_x = 0, centre_z = 0;
  i32 radius = 0, radius_cells_sq = 0;       // disc and ring: outer radius in world units
  i32 inner_radius = 0, inner_cells_sq = 0;  // ring
  i32 x0 = 0, x1 = 0, z0 = 0, z1 = 0;        // outline
};

Goal make_goal(simulation_state::Order* order, const zq::Unit& unit, const FixedVec3& position, i32 radius);
Goal make_ring_goal(simulation_state::Order* order, const zq::Unit& unit, const FixedVec3& position, i32 outer_radius,
                    i32 inner_radius);
Goal make_outline_goal(simulation_state::Order* order, const zq::Unit& unit, i16 origin_x, i16 origin_z, i16 width,
                       i16 depth);
Goal make_build_goal(simulation_state::Order* order, const zq::Unit& unit, const FixedVec3& position, i16 width,
                     i16 depth);
bool goal_contains(const Goal& goal, i32 x, i32 z);
bool goal_contains_unit(const Goal& goal, const zq::Unit& unit);
i32 goal_cost(const Goal& goal, i32 x, i32 z);
// Who can't come nearer than that is not there, in world units. A place beside the others of a group may lie 180 from
// where the player pointed.
inline constexpr i32 far_off = 250;
FixedVec3 goal_position(const Goal& goal, const zq::Unit& unit);
std::optional<i32> goal_entry_distance(const Goal& goal, const zq::Unit& unit, const FixedVec3& point, i32 step);

struct Waypoint {  // whole world units
  i16 x = 0, z = 0;
  bool operator==(const Waypoint&) const = default;
};

enum NavigationFlag : u8 { route_valid = 1, search_wanted = 2, navigation_changed = 8 };

struct Navigation {
  Goal* goal = nullptr;  // owned by its order
  std::array<Waypoint, 20> points{};
  u32 point_count = 0;  // above 20: the navigation is disabled
  u32 search_tick = 0;
  u8 nav_flags = navigation_changed;
};

// What the machine that simulates the unit told of its way.
struct MirroredNavigation {
  Goal* goal = nullptr;
  std::array<Waypoint, 3> points{};
  i32 count = 0;
};

// One unit as missions and navigation see it.
struct UnitView {
  simulation_state::Unit& unit;
  zq::Unit& record;
  unit_movement::Movement& motion;
  Navigation& navigation;
};

struct OrderState {
  FixedVec3 position{};
  i32 parameter = 0;
  u8 order_flags = 0;
  std::unique_ptr<Goal> goal;
};

struct SteeringIntent {
  u8 valid = 0;
  i16 turn = 0;  // heading change wanted
  u8 accelerate = 0;
  std::optional<i32> stopping_distance;
};

struct Host {
  virtual ~Host() = default;
  data::match_rules::MatchRulesView rules;
  virtual void cancel_search(Navigation&) = 0;
  virtual void wake_weapon(UnitView&, u32 weapon) = 0;
  virtual simulation_state::Unit* find_target(UnitView&) = 0;
  virtual bool issue_attack(UnitView&, simulation_state::Unit&) = 0;
  virtual u32 random(u32 bound) = 0;
};

void install_goal(UnitView& view, Goal* goal, u32 tick, Host& host);
u8 accept_path(UnitView& view, std::span<const Waypoint> route);
u32 advance_path(Navigation& navigation, u32 count);
void tick_navigation(UnitView& view, u32 tick, Host& host);
// Turns a unit that has no goal, without moving it.
void turn_in_place(Navigation& navigation, const zq::Unit& body, u16 heading);
// Counts as the start of a search when it answers true.
bool search_ready(Navigation& navigation, u32 tick);
std::array<FixedVec3, 3> steering_points(const Navigation& navigation);
std::array<FixedVec3, 3> mirrored_steering_points(const MirroredNavigation& navigation);
void snap_to_footprint_centre(FixedVec3& position, i16 footprint_width, i16 footprint_depth);
SteeringIntent steering_intent(const zq::Unit& unit, const unit_movement::Movement& motion,
                               const Navigation& navigation, i32 braking);
SteeringIntent steering_intent(const zq::Unit& unit, const unit_movement::Movement& motion,
                               const MirroredNavigation& navigation, i32 braking);
void steer_ground(zq::Unit& unit, unit_movement::Movement& motion, const Navigation& navigation, i32 acceleration,
                  i32 brake_rate, u8 water_level);
void steer_ground(zq::Unit& unit, unit_movement::Movement& motion, const MirroredNavigation& navigation,
                  i32 acceleration, i32 brake_rate, u8 water_level);
void set_mirrored_goal(MirroredNavigation& navigation, Goal* goal);
std::vector<u32> future_navigation_words(const Navigation& navigation, const MirroredNavigation& mirrored_navigation,
                                         bool mirrored);

struct OccupancyRectangle {  // in plots
  i16 x = 0, z = 0, width = 0, depth = 0;
};
OccupancyRectangle occupancy_rectangle(const zq::Unit& unit);

struct OccupancyChange {
  OccupancyRectangle rectangle;
  u32 stamp = 0;
  u8 valid = 0;  // 1 when the unit is in play
};

struct MovementMapSampler {
  virtual ~MovementMapSampler() = default;
  virtual u8 classify_cell(i32 x, i32 z) const = 0;  // a whole footprint with its ring
  virtual u8 classify_plot(i32 x, i32 z) const = 0;
};

// How good each place is for one movement class: `spatial_state::passage`, two bits a plot.
struct MovementMap {
  MovementMap(u32 width, u32 height, i16 footprint_width, i16 footprint_depth, const MovementMapSampler& sampler);
  u8 cell(i32 x, i32 z) const;  // closed outside the map
  void store(i32 x, i32 z, u8 value);
  void refresh(const OccupancyRectangle& rectangle);
  void rebuild();
  // Brings the map up to date before a search. `stamp` is changed only for the time of the call.
  void prepare_search(const OccupancyRectangle& unit, u32& stamp, std::span<const OccupancyChange> changes, u32 now);
  void release_unit(const OccupancyRectangle& unit, u32 stamp);
  bool is_prepared(u32 now) const;              // a search needs to hear of no changes any more
  std::vector<u32> future_state_words() const;  // for comparing two runs

  u32 width, height;
  u32 threshold = 0;  // occupants stamped at or after it are on the move and don't count
  i16 footprint_width, footprint_depth;
  const MovementMapSampler* sampler;
  std::vector<u32> cells;
};

}  // namespace zq::sim::ground_orders
