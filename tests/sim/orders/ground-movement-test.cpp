#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "formats/tnt.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/units/legacy-views.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::sim {
namespace {

// --- Kinematics ---

TEST(Kinematics, ScalesSinesByOneTable) {
  using unit_movement::cosine_scaled, unit_movement::sine_scaled;
  EXPECT_EQ(sine_scaled(0, 1000), 0);
  EXPECT_EQ(sine_scaled(16384, 1000), 1000);
  EXPECT_EQ(sine_scaled(49152, 1000), -1000);
  EXPECT_EQ(cosine_scaled(32768, 1000), -1000);
  EXPECT_EQ(sine_scaled(65504, 8192), 0);
  for (u32 step = 0; step < 512; ++step) {
    EXPECT_EQ(sine_scaled(static_cast<u16>(128 * step), 8192),
              std::lround(8192 * std::sin(step * std::numbers::pi / 256)))
        << step;
  }
}

TEST(Kinematics, LimitsSpeedBySlopeAndWater) {
  const struct {
    i32 pitch;
    i32 height;
    u32 type_flags;
    i32 percent;
  } cases[] = {{0, 30, 0, 100},
               {-8193, 30, 0, 25},
               {-8192, 30, 0, 55},
               {10240, 30, 0, 15},
               {0, 10, 0, 50},
               {0, 10, unit_flag_can_hover, 100},
               {0, 10, unit_flag_floater, 100}};
  for (const auto& c : cases) {
    zq::Unit unit;
    unit_movement::Movement movement;
    unit.pitch = static_cast<i16>(c.pitch);
    unit.y = c.height * whole;
    movement.type_flags = c.type_flags;
    movement.max_speed = 1000;
    EXPECT_EQ(unit_movement::speed_limit(unit, movement, 20), c.percent * 10) << c.pitch << " at " << c.height;
  }
}

TEST(Kinematics, WalkersStandBelowAThousandthOfTheirSpeed) {
  for (const auto& [speed, scale] : {std::pair{64, 0}, {65, 65}, {whole / 2, whole / 2}, {whole, whole}, {-whole, 0}}) {
    unit_movement::Movement movement;
    movement.velocity.z = -speed;  // north
    EXPECT_EQ(unit_movement::travel_gait_scale(movement, 0, whole), scale);
  }
}

TEST(Kinematics, TellsBrakingDistances) {
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, whole / 4), 8 * whole);
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, 0), std::nullopt);
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, INT32_MIN), std::nullopt);
}

TEST(Kinematics, KnowsWhoComesNearer) {
  EXPECT_TRUE(unit_movement::facing_toward(0, 0, 0, 100 * whole, 0));  // the other is south and heads north
  EXPECT_FALSE(unit_movement::facing_toward(0, 0, 0, 100 * whole, 32768));
  EXPECT_TRUE(unit_movement::facing_toward(0, 0, 100 * whole, 0, 16384 + 8000));
  EXPECT_FALSE(unit_movement::facing_toward(0, 0, 100 * whole, 0, 49152));
}

// --- Standing on the ground ---

TEST(GroundFit, LeansWithTheSlope) {
  formats::tnt::Map map;
  map.width = map.height = 16;
  for (u32 z = 0; z < 16; ++z) {
    for (u32 x = 0; x < 16; ++x) map.attributes.push_back({.height = static_cast<u8>(10 * z)});  // falls to the north
  }
  const unit_movement::Terrain terrain(&map);
  EXPECT_EQ(terrain.height(8 * 16 * whole, (3 * 16 + 8) * whole), 35u);
  EXPECT_EQ(terrain.height(15 * 16 * whole, 0), 0xFFFFFFFF);

  formats::objects3d::Model model;
  auto& root = model.objects.emplace_back();
  root.selection_primitive = 0;
  const i32 half = 16 * whole;
  root.vertices = {{-half, 0, -half}, {half, 0, -half}, {half, 0, half}, {-half, 0, half}};
  root.primitives.emplace_back().vertices = {0, 1, 2, 3};
  const auto quad = unit_movement::ground_quad(model);
  ASSERT_TRUE(quad);

  const auto fit = [&](u16 heading) {
    unit_movement::GroundPose pose;
    pose.x = pose.z = 100 * whole;
    pose.y = 7;
    pose.heading = heading;
    EXPECT_TRUE(unit_movement::fit_ground(terrain, quad, pose, {}, {}));
    EXPECT_EQ(pose.y & 0xFFFF, 7);
    EXPECT_NEAR(pose.y >> 16, 62, 1);
    return std::pair(pose.pitch, pose.roll);
  };
  const auto north = fit(0), west = fit(16384), south = fit(32768);
  EXPECT_NEAR(std::abs(north.first), base::game_math::direction(20, 32), 200);
  EXPECT_NEAR(north.first, -south.first, 200);
  EXPECT_EQ(north.second, 0);
  EXPECT_NEAR(std::abs(west.second), std::abs(north.first), 200);

  unit_movement::GroundPose edge;  // a corner hangs over
  EXPECT_FALSE(unit_movement::fit_ground(terrain, quad, edge, {}, {}));
}

// A map that lies about its size is none.
TEST(GroundFit, NeedsASoundMap) {
  const struct {
    u32 width, height, attributes, sea_level;
    bool sound;
  } cases[] = {{2, 2, 4, 255, true},      {4096, 2, 8192, 0, true}, {2, 4096, 8192, 0, true},
               {1, 4, 4, 0, false},       {4, 1, 4, 0, false},      {4097, 2, 8194, 0, false},
               {2, 4097, 8194, 0, false}, {4, 4, 15, 0, false},     {4, 4, 16, 256, false}};
  for (const auto& c : cases) {
    formats::tnt::Map map;
    map.width = c.width;
    map.height = c.height;
    map.attributes.resize(c.attributes);
    map.sea_level = c.sea_level;
    EXPECT_EQ(unit_movement::terrain_grid_valid(map), c.sound) << c.width << " x " << c.height;
    EXPECT_EQ(unit_movement::Terrain(&map).map, c.sound ? &map : nullptr) << c.width << " x " << c.height;
  }
  EXPECT_EQ(unit_movement::Terrain(nullptr).sea_level(), 0u);
}

TEST(Sea, TellsDepthsApart) {
  const struct {
    i32 height, before;
    bool revised;
    i32 depth;
    i32 waterline = 0;
  } cases[] = {{21, 0, false, 4}, {20, 0, false, 2}, {20, 0, true, 1}, {17, 0, false, 1},   {15, 2, false, 2},
               {15, 1, true, 2},  {9, 1, false, 3},  {9, 1, true, 3},  {15, 1, true, 2, 5}, {15, 1, true, 1, 6}};
  for (const auto& c : cases) {
    zq::Unit unit;
    unit.state_flags = unit_state::on_ground;
    unit.y = c.height * whole;
    unit.sea_occupy = c.before;
    UnitDef def;
    def.model_height = 10 * whole;
    def.waterline = static_cast<decltype(def.waterline)>(c.waterline);
    int told = 0;
    world_environment::SeaOccupyHost host{&told, [](void* user, zq::Unit&, i32) { ++*static_cast<int*>(user); },
                                          c.revised};
    world_environment::update_sea_occupy(unit, def, 20, host);
    EXPECT_EQ(unit.sea_occupy, c.depth) << c.height << (c.revised ? " revised" : "");
    EXPECT_EQ(told, c.depth != c.before) << c.height;
  }
}

// --- Goals ---

TEST(Goals, KnowWhatLiesInside) {
  zq::Unit unit;
  unit.footprint_width = unit.footprint_depth = 1;
  const FixedVec3 at{(50 * 16 + 8) * whole, 0, (50 * 16 + 8) * whole};
  using namespace ground_orders;
  const Goal disc = make_goal(nullptr, unit, at, 20), ring = make_ring_goal(nullptr, unit, at, 80, 48),
             outline = make_build_goal(nullptr, unit, {51 * 16 * whole, 0, 51 * 16 * whole}, 2, 2);
  const struct {
    const Goal& goal;
    i32 dx, dz;
    bool inside;
    i32 cost;
  } cases[] = {{disc, 0, 0, true, 0},      {disc, 1, 0, true, 0},      {disc, 1, 1, false, 5},
               {disc, 10, 3, false, 181},  {ring, 0, 0, false, 48},    {ring, 4, 0, true, 0},
               {ring, 0, 6, false, 28},    {outline, -1, -1, true, 0}, {outline, 2, 0, true, 0},
               {outline, 0, 0, false, 16}, {outline, 5, 4, false, 60}};
  for (const auto& c : cases) {
    EXPECT_EQ(goal_contains(c.goal, 50 + c.dx, 50 + c.dz), c.inside)
        << int{c.goal.kind} << ": " << c.dx << ", " << c.dz;
    EXPECT_EQ(goal_cost(c.goal, 50 + c.dx, 50 + c.dz), c.cost) << int{c.goal.kind} << ": " << c.dx << ", " << c.dz;
  }
}

TEST(Goals, TellWhereAStraightWayEnters) {
  zq::Unit unit;
  unit.footprint_width = unit.footprint_depth = 2;
  unit.x = 10 * 16 * whole;
  unit.z = 20 * 16 * whole;
  const FixedVec3 there{30 * 16 * whole, 0, 20 * 16 * whole};
  using namespace ground_orders;
  const Goal goal = make_goal(nullptr, unit, there, 64);
  // The origin is inside from 4 plots before the middle, where it begins half a plot earlier; then one unit more.
  EXPECT_NEAR(*goal_entry_distance(goal, unit, there, whole), (16 * 16 - 8 + 1) * whole, 16);
  EXPECT_EQ(goal_entry_distance(goal, unit, {50 * 16 * whole, 0, there.z}, whole), std::nullopt);
  unit.x = there.x;
  EXPECT_EQ(goal_entry_distance(goal, unit, there, whole), 0);
}

// --- Driving ---

struct OpenGround final : ground_orders::Host, unit_movement::Host {
  void cancel_search(ground_orders::Navigation&) override {}
  void play_sound(ground_orders::UnitView&, u32) override {}
  void wake_weapon(ground_orders::UnitView&, u32) override {}
  simulation_state::Unit* find_target(ground_orders::UnitView&) override { return nullptr; }
  bool issue_attack(ground_orders::UnitView&, simulation_state::Unit&) override { return false; }
  u32 random(u32) override { return 0; }
  bool place_taken(const ground_orders::UnitView&, const FixedVec3&) override { return false; }
  bool can_occupy(zq::Unit&, i16 x, i16, u8) override { return x < closed_from; }
  void remove_occupancy(zq::Unit&) override {}
  void insert_occupancy(zq::Unit&) override {}
  void update_spatial_membership(zq::Unit&) override {}
  i32 closed_from = 1000;
};

struct Drive {
  unit_spawn::LegacyWorld legacy{4, 2};
  UnitDef definition;
  OpenGround host;
  std::unique_ptr<ground_orders::GroundRuntime> runtime;
  simulation_state::Order order;
  std::unique_ptr<ground_orders::Goal> goal;
  u32 tick = 100;

  Drive() {
    definition.max_velocity = 2 * whole;
    definition.acceleration = definition.brake_rate = whole / 8;
    definition.turn_rate = 600;
    zq::Unit& unit = legacy.units[1];
    unit.def_index = 2;
    unit.state_flags = unit_state::on_ground;
    unit.footprint_width = unit.footprint_depth = 2;
    unit.x = unit.z = 20 * 16 * whole;
    unit.footprint_x = unit.footprint_z = 19;
    unit.has_movement = 1;
    runtime = std::make_unique<ground_orders::GroundRuntime>(legacy.views->slots[1], definition, 1);
    legacy.queues[1].primary = &order;
  }

  void step() {
    runtime->drive(legacy.views->units[1], ++tick, 0, host);
    unit_movement::integrate_unattached(runtime->unit, runtime->motion, tick, true, host);
  }

  void send_to(i32 x, i32 z) {
    ground_orders::UnitView view{legacy.views->units[1], runtime->unit, runtime->motion, runtime->navigation};
    goal = std::make_unique<ground_orders::Goal>(
        ground_orders::make_goal(&order, runtime->unit, {x * whole, 0, z * whole}, 4));
    ground_orders::install_goal(view, goal.get(), tick, host);
  }
};

TEST(Driving, ArrivesAndStops) {
  for (const auto& [x, z] : {std::pair{600, 320}, {320, 80}, {100, 100}, {340, 620}}) {
    Drive drive;
    drive.send_to(x, z);
    i32 fastest = 0;
    for (int i = 0; i < 600 && !(drive.order.pending_events & ground_orders::goal_arrived); ++i) {
      drive.step();
      fastest = std::max(fastest, drive.runtime->motion.speed);
    }
    EXPECT_TRUE(drive.order.pending_events & ground_orders::goal_arrived) << x << ", " << z;
    EXPECT_EQ(fastest, 2 * whole);
    for (int i = 0; i < 20; ++i) drive.step();
    EXPECT_EQ(drive.runtime->motion.speed, 0);
    EXPECT_NEAR(drive.legacy.units[1].x >> 16, x, 24);
    EXPECT_NEAR(drive.legacy.units[1].z >> 16, z, 24);
  }
}

TEST(Driving, AsksForANewWayWhenBlocked) {
  Drive drive;
  drive.host.closed_from = 25;
  drive.send_to(800, 320);
  drive.runtime->navigation.nav_flags &= static_cast<u8>(~ground_orders::search_wanted);
  for (int i = 0; i < 200; ++i) drive.step();
  EXPECT_TRUE(drive.runtime->motion.flags & unit_movement::movement_blocked);
  EXPECT_TRUE(drive.runtime->navigation.nav_flags & ground_orders::search_wanted);
  EXPECT_EQ(drive.legacy.units[1].footprint_x, 24);
  EXPECT_TRUE(ground_orders::search_ready(drive.runtime->navigation, 1000));
  EXPECT_FALSE(ground_orders::search_ready(drive.runtime->navigation, 1059));
}

TEST(Driving, UnitsOfOtherMachinesNeedTwoPointsForAWay) {
  const Drive drive;
  ground_orders::MirroredNavigation told;
  told.points = {{{320, 320}, {600, 320}, {600, 320}}};
  for (told.count = 0; told.count < 4; ++told.count) {
    const auto intent = steering_intent(drive.legacy.units[1], drive.runtime->motion, told, whole / 8);
    EXPECT_EQ(intent.valid, told.count > 1) << told.count;
  }
}

TEST(Driving, OnlyWhoCanMoveStandsBy) {
  for (const auto& [phase, moves, gives_up] :
       {std::tuple{0, true, false}, {0, false, true}, {1, true, false}, {2, true, true}}) {
    Drive drive;
    ground_orders::UnitView view{drive.legacy.views->units[1], drive.runtime->unit, drive.runtime->motion,
                                 drive.runtime->navigation};
    drive.legacy.units[1].has_movement = moves;
    drive.order.phase = static_cast<u8>(phase);
    const u32 result = ground_orders::standby(view, drive.order, drive.tick, drive.host);
    EXPECT_EQ(result == simulation_state::step_give_up, gives_up) << phase << moves;
  }
}

TEST(Driving, AWayIsDroppedPointByPoint) {
  ground_orders::Navigation navigation;
  zq::Unit body;
  ground_orders::Goal goal = ground_orders::make_goal(nullptr, body, {}, 4);
  navigation.goal = &goal;
  navigation.point_count = 3;
  for (const auto& [count, left] : {std::pair{0, 0}, {4, 0}, {2, 1}, {1, 0}}) {
    EXPECT_EQ(ground_orders::advance_path(navigation, static_cast<u32>(count)), static_cast<u32>(left)) << count;
  }
}

TEST(GroundRuntime, KeepsItsMobility) {
  Drive drive;
  drive.send_to(600, 320);
  for (int i = 0; i < 50; ++i) drive.step();
  drive.runtime->flight_words = {1, -2, 3};
  const auto saved = drive.runtime->save_mobility();
  Drive other;
  EXPECT_EQ(other.runtime->save_mobility().back(), 1);
  other.runtime->motion.flags = 0xF8;
  other.runtime->load_mobility(saved);
  EXPECT_EQ(other.runtime->motion.velocity, drive.runtime->motion.velocity);
  EXPECT_EQ(other.runtime->motion.speed, drive.runtime->motion.speed);
  EXPECT_EQ(other.runtime->motion.flags, 0xF8 | drive.runtime->motion.flags);
  EXPECT_EQ(other.runtime->save_mobility(), saved);
}

}  // namespace
}  // namespace zq::sim
