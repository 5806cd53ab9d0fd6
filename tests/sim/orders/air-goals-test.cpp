// What aircraft fly to, and when they are there.
#include <gtest/gtest.h>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/orders/air/air.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim::air {
namespace {

using base::game_math::direction;

// Both aircraft share one definition, as def_index 2 reads definitions[1]. The world keeps a bare
// pointer to the weapons, so that vector must not be resized.
struct Sky : testing::Test {
  Sky() {
    records.world->weapon_defs = weapons.data();
    records.definitions[1].unit_flags = unit_flag_can_fly;
    records.definitions[1].cruise_alt = 80;
    records.definitions[1].turn_rate = 800;
    plane.def_index = other.def_index = 2;
    host.world = records.world.get();
  }
  // Heading 0 flies towards negative z, so the velocity is negated before its direction is taken.
  u16 course(const AirGoal& goal) { return static_cast<u16>(direction(-goal.velocity_x, -goal.velocity_z)); }

  unit_spawn::LegacyWorld records{4, 2};
  std::vector<WeaponDef> weapons{256};
  zq::Unit &plane = records.units[1], &other = records.units[2];
  AirHost host;
};

// The goals are at the origin and the plane is moved along x. A plain point still counts as
// reached at exactly half a unit, while the other two end just short of their distance of 10 or
// 48.
TEST_F(Sky, GoalsAreReachedWithinTheirDistance) {
  AirGoal point = air_goal_at_point(nullptr, &plane, {}), wide = point, seek = air_goal_seek(nullptr, &plane, {}, {});
  air_goal_set_arrival_radius(wide, 10);
  const struct {
    const char* what;
    AirGoal& goal;
    i32 near, far;
  } cases[] = {{"a point", point, whole / 2, whole / 2 + 1},
               {"a wide one", wide, 10 * whole - 1, 10 * whole},
               {"a moving one", seek, 48 * whole - 1, 48 * whole}};
  for (const auto& c : cases) {
    plane.x = c.near;
    EXPECT_TRUE(air_goal_arrived(c.goal, host, plane)) << c.what;
    plane.x = c.far;
    EXPECT_FALSE(air_goal_arrived(c.goal, host, plane)) << c.what;
  }
}

// Asking for the position also turns the goal's course, by 100 for each call at a turn rate of
// 800, so an extra call would change the path. Courses are compared within 2 because they are
// worked out again from a rounded velocity.
TEST_F(Sky, MovingPointsTurnAsFastAsTheAircraft) {
  AirGoal goal = air_goal_seek(nullptr, &plane, {}, {0, 0, -whole});
  FixedVec3 point;
  plane.x = 1000 * whole;
  air_goal_position(goal, host, point);
  EXPECT_EQ(course(goal), 0) << "straight on, unless it is told to turn";
  goal.goal_flags |= track_unit;
  goal.seek_heading = 16384;
  for (const i32 heading : {100, 200, 300}) {
    EXPECT_FALSE(air_goal_arrived(goal, host, plane));
    air_goal_position(goal, host, point);
    EXPECT_NEAR(course(goal), heading, 2);
  }
  goal.seek_heading = 250;
  air_goal_position(goal, host, point);
  EXPECT_NEAR(course(goal), 250, 2) << "back, and no further";
  // Arrival needs the exact course, which may be off by up to 2, so the wanted heading is set to
  // the one reached.
  goal.seek_heading = course(goal);
  EXPECT_TRUE(air_goal_arrived(goal, host, plane)) << "far away, but on its new course";
  air_goal_position(goal, host, point);
  EXPECT_EQ(course(goal), goal.seek_heading);
}

// Weapon types count from one: 8 reads weapons[7] and 256 reads weapons[255]. Types 0 and 1 keep a
// distance of 100 instead of using the 32767 of weapons[0]. The other aircraft faces positive z,
// so the point behind it has a negative z.
TEST_F(Sky, OtherAircraftAreFollowedAtTheRangeOfTheGun) {
  weapons[0].range = 32767;  // the weapon of those who have none
  weapons[7].range = weapons[255].range = 300;
  other.heading = 32768;
  for (const auto& [weapon, range] : {std::pair{8, 300}, {256, 300}, {0, 100}, {1, 100}}) {
    plane.weapons[0].weapon_type = static_cast<u32>(weapon);
    AirGoal goal = air_goal_follow_unit(host, nullptr, &plane, &other);
    FixedVec3 point;
    EXPECT_TRUE(air_goal_position(goal, host, point));
    EXPECT_EQ(point.z, -range * whole) << weapon;
    air_goal_set_bearing(goal, 16384);
    air_goal_position(goal, host, point);
    EXPECT_EQ(point.x, -range * whole) << weapon << " to the side";
  }
  AirGoal goal = air_goal_follow_unit(host, nullptr, &plane, &other);
  EXPECT_TRUE(air_goal_is_tracking(goal));
  // Has to happen when the followed unit dies, so that the goal no longer tracks it.
  air_goal_unlink(goal, other);
  EXPECT_FALSE(air_goal_is_tracking(goal)) << "it is dead";
}

// Three distances matter. At 320 and nearer, a bearing replaces the heading towards the goal. At
// 160 and nearer, the target height drops from the cruising 80 to the goal's 20. At 16 and nearer,
// a plane without a bearing keeps the heading it has. The cases lie on both sides of each limit.
TEST_F(Sky, AircraftComeDownAndTurnNearTheirGoal) {
  const i32 cruise = 80 * whole, low = 20 * whole;
  const u16 before = 1234, ahead = static_cast<u16>(direction(whole, 0)), wanted = 5000;
  const struct {
    i32 away;
    i32 height;
    u16 heading, heading_with_bearing;
  } cases[] = {{321, cruise, ahead, ahead}, {320, cruise, ahead, wanted}, {161, cruise, ahead, wanted},
               {160, low, ahead, wanted},   {17, low, ahead, wanted},     {16, low, before, wanted}};
  for (const auto& c : cases) {
    for (const bool bearing : {false, true}) {
      AirGoal goal = air_goal_at_point(nullptr, &plane, {});
      air_goal_set_altitude(goal, host, 20);
      if (bearing) air_goal_set_bearing(goal, wanted);
      plane.x = c.away * whole;
      plane.heading = before;
      AirDriver driver;
      air_driver_init_local(driver, plane);
      EXPECT_FALSE(air_driver_has_goal(driver));
      air_driver_set_goal(driver, &goal);
      air_driver_track_goal(driver, host);
      EXPECT_TRUE(air_driver_has_goal(driver)) << c.away;
      EXPECT_EQ(driver.target_y, c.height) << c.away;
      EXPECT_EQ(driver.target_heading, bearing ? c.heading_with_bearing : c.heading) << c.away;
    }
  }
}

}  // namespace
}  // namespace zq::sim::air
