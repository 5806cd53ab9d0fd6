/*
 * Checks the arithmetic beneath ground movement piece by piece, with small inputs and figures
 * known beforehand: sines and speeds, terrain heights and leaning, depth in the sea, and the
 * shapes of goals. No unit is driven here; the functions are called directly on units, poses and
 * maps made for the case. Places and speeds are fixed point, where whole is one unit, and angles
 * divide the full circle into 65536.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "formats/tnt.h"
#include "sim/match-runtime/dynamics/drive-controller.h"
#include "sim/orders/routes/ground-runtime.h"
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
  // This angle is 32 short of a full circle. The exact sine would give about -25, but the nearest
  // table entry is the one for zero, so rounding has to wrap around the end of the table.
  EXPECT_EQ(sine_scaled(65504, 8192), 0);
  // The table has 512 entries, 128 apart. At each of them the result is the true sine, rounded to
  // the nearest whole number.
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
    // The third argument below puts the sea at 20, so a height of 10 is under water and halves the
    // speed unless the unit hovers or floats. A single step of pitch between -8192 and -8193
    // changes 55 percent into 25.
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
  // In whole numbers 65536 / 1000 is 65, so 65 still counts as walking and 64 does not. Going
  // backwards gives 0 at any speed tried here.
  for (const auto& [speed, scale] : {std::pair{64, 0}, {65, 65}, {whole / 2, whole / 2}, {whole, whole}, {-whole, 0}}) {
    unit_movement::Movement movement;
    movement.velocity.z = -speed;  // north
    EXPECT_EQ(unit_movement::travel_gait_scale(movement, 0, whole), scale);
  }
}

TEST(Kinematics, TellsBrakingDistances) {
  // Speed squared over twice the braking: 4 / 0.5 = 8.
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, whole / 4), 8 * whole);
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, 0), std::nullopt);
  // The smallest integer has no positive counterpart, so code that simply negates it would
  // overflow.
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, INT32_MIN), std::nullopt);
}

TEST(Kinematics, KnowsWhoComesNearer) {
  EXPECT_TRUE(unit_movement::facing_toward(0, 0, 0, 100 * whole, 0));  // the other is south and heads north
  EXPECT_FALSE(unit_movement::facing_toward(0, 0, 0, 100 * whole, 32768));
  // The heading may be off by 8000, just under an eighth of a circle, and still count as coming
  // nearer.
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
  // Halfway between row 3 at height 30 and row 4 at height 40.
  EXPECT_EQ(terrain.height(8 * 16 * whole, (3 * 16 + 8) * whole), 35u);
  // The last column has no neighbour to interpolate with, so it already lies outside, which is
  // told by a value with all bits set.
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
    // A fraction that must come through unchanged: fitting replaces the whole part of the height
    // only.
    pose.y = 7;
    pose.heading = heading;
    EXPECT_TRUE(unit_movement::fit_ground(terrain, quad, pose, {}, {}));
    EXPECT_EQ(pose.y & 0xFFFF, 7);
    // At z = 100 the slope stands at 100 / 16 * 10 = 62.5.
    EXPECT_NEAR(pose.y >> 16, 62, 1);
    return std::pair(pose.pitch, pose.roll);
  };
  const auto north = fit(0), west = fit(16384), south = fit(32768);
  // The quad is 32 units long, which is two cells, and the ground rises by 20 over that length.
  EXPECT_NEAR(std::abs(north.first), base::game_math::direction(20, 32), 200);
  EXPECT_NEAR(north.first, -south.first, 200);
  EXPECT_EQ(north.second, 0);
  // Turned by a quarter, the unit has the slope at its side, so what was pitch becomes roll.
  EXPECT_NEAR(std::abs(west.second), std::abs(north.first), 200);

  // The pose stays at the origin, so three corners of the quad have negative coordinates.
  unit_movement::GroundPose edge;  // a corner hangs over
  EXPECT_FALSE(unit_movement::fit_ground(terrain, quad, edge, {}, {}));
}

// A map that lies about its size is none.
TEST(GroundFit, NeedsASoundMap) {
  // Each side must measure 2 to 4096 cells, the attributes must number width times height, and the
  // sea may be no higher than 255. Each unsound row breaks just one of these, so 4097 by 2 does
  // come with its 8194 cells.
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
    // A waterline replaces the depth the model's height would give. At height 15 a waterline of 5
    // reaches the sea at 20 and gives 2, while 6 stays above it and gives 1.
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
    // The callback counts its calls, as it may be told only when the depth has changed.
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
  // The middle of cell 50 on both axes, so the offsets in the table count cells from a footprint
  // of one cell.
  const FixedVec3 at{(50 * 16 + 8) * whole, 0, (50 * 16 + 8) * whole};
  using namespace ground_orders;
  // A radius of 20 takes in the next cell, 16 away, but not the diagonal one at about 22.6. The
  // ring leaves out its middle, and the build goal leaves out the site, so that the builder stands
  // around it.
  const Goal disc = make_goal(nullptr, unit, at, 20), ring = make_ring_goal(nullptr, unit, at, 80, 48),
             outline = make_build_goal(nullptr, unit, {51 * 16 * whole, 0, 51 * 16 * whole}, 2, 2);
  const struct {
    // Held by reference, so the three goals must outlive the table.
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
  // The radius of 64 is 4 cells, and the goal's middle is 20 cells from the unit.
  const Goal goal = make_goal(nullptr, unit, there, 64);
  // The origin is inside from 4 plots before the middle, where it begins half a plot earlier; then one unit more.
  EXPECT_NEAR(*goal_entry_distance(goal, unit, there, whole), (16 * 16 - 8 + 1) * whole, 16);
  // A way that runs through the disc but ends beyond it has no entry distance.
  EXPECT_EQ(goal_entry_distance(goal, unit, {50 * 16 * whole, 0, there.z}, whole), std::nullopt);
  unit.x = there.x;
  // A unit that is already inside has nothing left to go.
  EXPECT_EQ(goal_entry_distance(goal, unit, there, whole), 0);
}

}  // namespace
}  // namespace zq::sim
