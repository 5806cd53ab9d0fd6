// How units on the ground follow their way.
#include <gtest/gtest.h>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim {
namespace {

// An empty plain for the driving code: no targets, no occupants, and a random number that is
// always 0, so runs repeat exactly. The only obstacle is a wall across the map at closed_from.
struct OpenGround : ground_orders::Host, unit_movement::Host {
  void cancel_search(ground_orders::Navigation&) override {}
  void wake_weapon(ground_orders::UnitView&, u32) override {}
  simulation_state::Unit* find_target(ground_orders::UnitView&) override { return nullptr; }
  bool issue_attack(ground_orders::UnitView&, simulation_state::Unit&) override { return false; }
  u32 random(u32) override { return 0; }
  // Compares the footprint's first column alone. With a wall at 25, a footprint may begin at
  // column 24 but no further.
  bool can_occupy(zq::Unit&, i16 x, i16, u8) override { return x < closed_from; }
  void remove_occupancy(zq::Unit&) override {}
  void insert_occupancy(zq::Unit&) override {}
  void update_spatial_membership(zq::Unit&) override {}
  i32 closed_from = 1000;
};

// One unit with its runtime, order and goal, driven without a match. The order is at the head of
// the unit's queue, so events such as reaching the goal can be read from it.
struct Drive {
  unit_spawn::LegacyWorld legacy{4, 2};
  UnitDef definition;
  OpenGround host;
  std::unique_ptr<ground_orders::GroundRuntime> runtime;
  simulation_state::Order order;
  // Owned here because the navigation works with a plain pointer to it. The goal has to live on
  // while the unit drives.
  std::unique_ptr<ground_orders::Goal> goal;
  u32 tick = 100;

  Drive() {
    definition.max_velocity = 2 * whole;
    // From rest to full speed takes 16 steps of an eighth, and braking takes as many.
    definition.acceleration = definition.brake_rate = whole / 8;
    definition.turn_rate = 600;
    zq::Unit& unit = legacy.units[1];
    unit.def_index = 2;
    unit.state_flags = unit_state::on_ground;
    unit.footprint_width = unit.footprint_depth = 2;
    unit.x = unit.z = 20 * 16 * whole;
    // Must agree with the place: 20 cells of 16 units, less half of a footprint that is 2 wide,
    // gives 19.
    unit.footprint_x = unit.footprint_z = 19;
    unit.has_movement = 1;
    runtime = std::make_unique<ground_orders::GroundRuntime>(legacy.views->slots[1], definition, 1);
    legacy.queues[1].primary = &order;
  }

  // Driving comes first, as it sets the motion that the second call turns into a new place. Both
  // see the same tick, which is advanced once.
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
    // Stops at the event rather than at a distance, so arriving without telling the order fails
    // the test.
    for (int i = 0; i < 600 && !(drive.order.pending_events & simulation_state::wake::goal_reached); ++i) {
      drive.step();
      fastest = std::max(fastest, drive.runtime->motion.speed);
    }
    EXPECT_TRUE(drive.order.pending_events & simulation_state::wake::goal_reached) << x << ", " << z;
    // Equality covers both sides: full speed is reached on each of the ways and is not exceeded.
    EXPECT_EQ(fastest, 2 * whole);
    // A few steps more than the 16 that braking from full speed needs.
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
  // The wish for a search is cleared after the goal is installed, so finding it set later means
  // that the blocked way raised it again.
  drive.runtime->navigation.nav_flags &= static_cast<u8>(~ground_orders::search_wanted);
  for (int i = 0; i < 200; ++i) drive.step();
  EXPECT_TRUE(drive.runtime->motion.flags & unit_movement::movement_blocked);
  EXPECT_TRUE(drive.runtime->navigation.nav_flags & ground_orders::search_wanted);
  EXPECT_EQ(drive.legacy.units[1].footprint_x, 24);
  EXPECT_TRUE(ground_orders::search_ready(drive.runtime->navigation, 1000));
  // The call above has an effect: after it, a search is refused even at a later tick. The two
  // checks can't change places.
  EXPECT_FALSE(ground_orders::search_ready(drive.runtime->navigation, 1059));
}

TEST(Driving, UnitsOfOtherMachinesNeedTwoPointsForAWay) {
  const Drive drive;
  ground_orders::MirroredNavigation told;
  // The last two points are equal, so a way with a segment of no length must be valid as well.
  told.points = {{{320, 320}, {600, 320}, {600, 320}}};
  for (told.count = 0; told.count < 4; ++told.count) {
    const auto intent = steering_intent(drive.legacy.units[1], drive.runtime->motion, told, whole / 8);
    EXPECT_EQ(intent.valid, told.count > 1) << told.count;
  }
}

TEST(Driving, WhoCanNeitherBrakeNorTurnDoesNotSpeedUp) {
  Drive drive;
  zq::Unit& unit = drive.legacy.units[1];
  unit_movement::Movement& motion = drive.runtime->motion;
  ground_orders::MirroredNavigation way;
  way.points = {{{320, 320}, {600, 320}, {900, 320}}};
  way.count = 3;
  // The turn is relative to the heading, so from a heading of zero it is the direction of the way
  // itself. The unit then faces along it, and each case expects no turn.
  unit.heading = static_cast<u16>(steering_intent(unit, motion, way, whole / 8).turn);
  // Half of full speed leaves room to speed up, so a refusal comes from the case and not from the
  // limit.
  motion.speed = whole;
  const struct {
    i32 braking;
    u16 turn_rate;
    bool speeds_up;
  } cases[] = {{whole / 8, 600, true}, {0, 600, false}, {whole / 8, 0, false}};
  for (const auto& c : cases) {
    motion.turn_rate = c.turn_rate;
    const auto intent = steering_intent(unit, motion, way, c.braking);
    EXPECT_EQ(intent.turn, 0);
    EXPECT_EQ(intent.accelerate != 0, c.speeds_up) << c.braking << ", " << c.turn_rate;
  }
}

TEST(Driving, AWayIsDroppedPointByPoint) {
  ground_orders::Navigation navigation;
  zq::Unit body;
  ground_orders::Goal goal = ground_orders::make_goal(nullptr, body, {}, 4);
  navigation.goal = &goal;
  navigation.point_count = 3;
  // One navigation goes through all calls. Asking for 0 or for 4 points returns 0 and drops
  // nothing, since dropping 2 of the 3 afterwards still leaves 1.
  for (const auto& [count, left] : {std::pair{0, 0}, {4, 0}, {2, 1}, {1, 0}}) {
    EXPECT_EQ(ground_orders::advance_path(navigation, static_cast<u32>(count)), static_cast<u32>(left)) << count;
  }
}

TEST(GroundRuntime, KeepsItsMobility) {
  Drive drive;
  drive.send_to(600, 320);
  // Saved in the middle of a drive, so that speed and velocity have something to carry over.
  for (int i = 0; i < 50; ++i) drive.step();
  drive.runtime->flight_words = {1, -2, 3};
  const auto saved = drive.runtime->save_mobility();
  Drive other;
  EXPECT_EQ(other.runtime->save_mobility().back(), 1);
  // Set before loading to show that the saved flags are joined to those already there and don't
  // replace them.
  other.runtime->motion.flags = 0xF8;
  other.runtime->load_mobility(saved);
  EXPECT_EQ(other.runtime->motion.velocity, drive.runtime->motion.velocity);
  EXPECT_EQ(other.runtime->motion.speed, drive.runtime->motion.speed);
  EXPECT_EQ(other.runtime->motion.flags, 0xF8 | drive.runtime->motion.flags);
  // Saving again must give the same words, which covers the flight words as well.
  EXPECT_EQ(other.runtime->save_mobility(), saved);
}

}  // namespace
}  // namespace zq::sim
