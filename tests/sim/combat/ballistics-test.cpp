/*
 * Checks the arithmetic of aiming without a match. The pitch that launch_pitch chooses is flown
 * again along an independently computed parabola, and the height where it ends is compared with
 * the wanted one. A table then runs weapon_can_reach on pairs of units around a sea level, and the
 * last test covers the gravity that shots fall with. The flight tests start from the same mortar
 * and change a copy where they need another arc or barrel limit.
 */
#include "sim/rules/weapons/ballistics.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

#include "base/measures.h"
#include "data/legacy-defs.h"

namespace zq::sim::ballistics {
namespace {

// On level ground this shell carries speed * speed / gravity, which is 64 * 65536 / 8155 or about
// 514 world units. So 400 can be hit below and 600 cannot.
constexpr BallisticParameters mortar{.speed = 8 * whole, .min_barrel_angle = -0.196f, .gravity = 8155};

// Where a shell of that pitch is when it has flown the distance.
f64 height_at(const BallisticParameters& shot, u16 pitch, f64 distance) {
  // 32768 steps make a half turn, so 8192 is 45 degrees, and a pitch above 32767 is a negative
  // angle that points down.
  const f64 angle = static_cast<i16>(pitch) * std::numbers::pi / 32768;
  const f64 time = distance / (shot.speed * std::cos(angle));
  return shot.speed * std::sin(angle) * time - 0.5 * shot.gravity * time * time;
}

TEST(Ballistics, ShellsArriveWhereTheyAreAimed) {
  const struct {
    i32 distance, rise;
    bool high;
  } cases[] = {{100, 0, false},  {300, 0, false},   {400, 0, false},
               {300, 60, false}, {300, -80, false}, {60, -13, false}};
  for (const auto& c : cases) {
    BallisticParameters shot = mortar;
    shot.high_arc = c.high;
    // The height argument counts downwards: a target 60 higher is passed as -60.
    const u16 pitch = launch_pitch(shot, c.distance * whole, -c.rise * whole, 0);
    ASSERT_NE(pitch, no_pitch) << c.distance << " " << c.rise;
    EXPECT_NEAR(height_at(shot, pitch, c.distance * f64{whole}) / whole, c.rise, 0.5) << c.distance << " " << c.rise;
    EXPECT_LT(static_cast<i16>(pitch), 8192) << c.distance << " " << c.rise;
  }
  EXPECT_EQ(launch_pitch(mortar, 600 * whole, 0, 0), no_pitch);
  // The target is 30 away and 20 lower, a steeper dive than the barrel allows. The answer is then
  // the barrel's limit, -0.196 * 32768 / pi = -2044, and not no_pitch.
  EXPECT_EQ(static_cast<i16>(launch_pitch(mortar, 30 * whole, 20 * whole, 0)), -2044);  // as low as its barrel goes
}

TEST(Ballistics, HighArcsTakeOverWhereTheFlatShotIsRefused) {
  BallisticParameters shot = mortar;
  shot.min_barrel_angle = 0.7f;                                // 40 degrees
  // 200 units need sin(2 * angle) = 200 / 514, so 11.4 or 78.6 degrees. The first lies under the
  // barrel limit, and the second counts once high_arc is set.
  EXPECT_EQ(launch_pitch(shot, 200 * whole, 0, 0), no_pitch);  // its lob is steeper than 45 degrees
  shot.high_arc = true;
  const u16 pitch = launch_pitch(shot, 200 * whole, 0, 0);
  ASSERT_NE(pitch, no_pitch);
  EXPECT_GT(static_cast<i16>(pitch), 8192);
  EXPECT_NEAR(height_at(shot, pitch, 200.0 * whole) / whole, 0, 0.5);
}

struct ReachCase {
  const char* what;
  u32 flags;
  i32 distance, height;  // of the target's foot
  u32 state, type_flags;
  bool reaches;
  u8 surface_fire = 0, not_to_air = 0;
};

TEST(Ballistics, WeaponsReachWhatTheyCanEngage) {
  constexpr u8 sea = 50;
  constexpr u32 air = unit_state::in_air, ground = unit_state::on_ground;
  // The targets are 10 high. For an ordinary weapon the top must rise above the sea: a foot at 40
  // ends at 50 and is refused, 41 passes. A torpedo without surface_fire takes a foot at 50, but
  // on a hovercraft the middle counts, 45 + 5 against 46 + 5. Range to an aircraft ignores height,
  // as 200 across and 190 up would be 276.
  const ReachCase cases[] = {
      {"at the limit", 0, 200, 60, ground, 0, true},
      {"beyond it", 0, 201, 60, ground, 0, false},
      {"submerged", 0, 100, 30, ground, 0, false},
      {"just submerged", 0, 100, 40, ground, 0, false},
      {"just above the water", 0, 100, 41, ground, 0, true},
      {"an aircraft at the limit, however high", 0, 200, 250, air, 0, true},
      {"an aircraft beyond it", 0, 201, 250, air, 0, false},
      {"flak on a tank", weapon_flag_to_air_weapon, 100, 60, ground, 0, false},
      {"flak on an aircraft", weapon_flag_to_air_weapon, 100, 120, air, 0, true},
      {"torpedo on land", weapon_flag_water_weapon, 100, 60, ground, 0, false},
      {"torpedo on a ship", weapon_flag_water_weapon, 100, 51, ground, unit_flag_floater, true},
      {"torpedo on a submarine", weapon_flag_water_weapon, 100, 20, ground, 0, true},
      {"torpedo on what stands at the water's edge", weapon_flag_water_weapon, 100, 50, ground, 0, true},
      {"torpedo on a hovercraft half in the water", weapon_flag_water_weapon, 100, 45, ground, unit_flag_can_hover,
       true},
      {"torpedo on one that rides higher", weapon_flag_water_weapon, 100, 46, ground, unit_flag_can_hover, false},
      {"torpedo that leaves the water", weapon_flag_water_weapon, 100, 60, ground, 0, true, 1, 1},
      {"the same on an aircraft", weapon_flag_water_weapon, 100, 60, air, 0, false, 1, 1},
      {"one for aircraft, too", weapon_flag_water_weapon, 100, 60, air, 0, true, 1, 0},
  };
  for (const ReachCase& c : cases) {
    const WeaponReachParameters weapon{.flags = c.flags,
                                       .range = 200,
                                       .ballistics = mortar,
                                       .not_to_air = c.not_to_air,
                                       .surface_fire = c.surface_fire};
    const ReachUnitGeometry source{{0, 60 * whole, 0}, 10, ground, 0};
    const ReachUnitGeometry target{{c.distance * whole, c.height * whole, 0}, 10, c.state, c.type_flags};
    EXPECT_EQ(weapon_can_reach(weapon, source, target, sea), c.reaches) << c.what;
  }
}

TEST(Ballistics, GravityComesFromTheMapUnlessOverridden) {
  EXPECT_EQ(simulation_gravity(false, 0, 0), 8155);
  EXPECT_EQ(simulation_gravity(false, 50, 112), 8155);
  // With the override on, the second argument wins, even when it is 0. At -1 the third one
  // decides, and 56 gives half of 8155, rounded down.
  EXPECT_EQ(simulation_gravity(true, 0, 112), 0);
  EXPECT_EQ(simulation_gravity(true, -1, 56), 4077);
}

}  // namespace
}  // namespace zq::sim::ballistics
