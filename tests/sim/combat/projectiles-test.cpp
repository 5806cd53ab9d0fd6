/*
 * Checks the life of a projectile from its place in the table to what it touches. Records sit in
 * one packed array, and links to them, such as intercept and followed_projectile, are one-based so
 * that 0 can mean none. Retiring a shot leaves the others in place; compact_projectiles then
 * closes the gaps and must rewrite those links. The later cases ask where a guided shot steers and
 * what a shot at a given height would hit, with the heights chosen right at the limits.
 */
#include <gtest/gtest.h>

#include "sim/combat-world.h"
#include "sim/rules/weapons/weapon-execution.h"
#include "view/world-view.h"

namespace zq::sim::weapon_execution {
namespace {

using test::CombatWorld;

TEST(Projectiles, TheTableClosesUpAndChasersKeepTheirQuarry) {
  CombatWorld combat;
  World& world = combat.world;
  for (i32 i = 0; i < 6; ++i) ASSERT_TRUE(spawn_free_projectile(world, 2, {i, 0, 0}, {}));
  // Links are one-based, so 6 means index 5. With the first two records gone, survivors move down
  // by two: 6 becomes 4, 3 becomes 1 and the followed 4 becomes 2. A link to a retired record
  // becomes 0.
  world.projectiles[3].intercept = 6;  // the last
  world.projectiles[4].intercept = 3;  // the third
  world.projectiles[5].intercept = 2;  // the second
  world.followed_projectile = 4;
  retire_projectile(world, world.projectiles[0]);
  retire_projectile(world, world.projectiles[1]);
  compact_projectiles(world);
  ASSERT_EQ(world.projectile_count, 4);
  EXPECT_EQ(world.projectiles[0].position.x, 2);
  EXPECT_EQ(world.projectiles[1].intercept, 4);
  EXPECT_EQ(world.projectiles[2].intercept, 1);
  EXPECT_EQ(world.projectiles[3].intercept, 0);  // its quarry is gone
  EXPECT_EQ(world.projectiles[3].number, 5);     // where it was
  EXPECT_EQ(world.followed_projectile, 2u);
}

TEST(Projectiles, AFullTableKeepsPlacesForBurstsAndThenTakesNoMore) {
  CombatWorld combat;
  for (i32 i = 0; i < 300; ++i) {
    // New shots are refused once 200 of the 300 places are taken, which leaves 100 for the bursts
    // already under way.
    EXPECT_EQ(may_begin_shot(combat.world), i < 200) << i;
    ASSERT_TRUE(allocate_projectile(combat.world));
  }
  EXPECT_FALSE(allocate_projectile(combat.world));
  EXPECT_GE(projectile_capacity(1500), 3 * 15000);
}

TEST(Projectiles, TheCameraStaysWhereAFollowedShotEnds) {
  CombatWorld combat;
  World& world = combat.world;
  combat.weapon.hold_time_ticks = 45;
  zq::Unit& tower = combat.unit(1);
  tower.state_flags |= unit_state::structure;
  world.followed_unit = {1};
  world.game_tick = 100;
  Projectile* shot = allocate_projectile(world);
  // The shot is followed because its shooter is the followed unit, and the tower stays exposed for
  // 600 ticks from tick 100. Retiring the shot ends the following but keeps its last position and
  // the weapon's hold time for the camera.
  init_projectile_record(world, *shot, 2, {1, 2, 3}, nullptr, 100, &tower, 4);
  EXPECT_EQ(world.followed_projectile, 1u);
  EXPECT_EQ(tower.exposed_until, 700u);
  EXPECT_EQ(shot->source_unit, UnitRef{1});
  retire_projectile(world, *shot);
  EXPECT_EQ(world.followed_projectile, 0u);
  EXPECT_EQ(world.followed_end, (FixedVec3{1, 2, 3}));
  EXPECT_EQ(world.followed_hold_ticks, 45);
}

TEST(Projectiles, BurstsEndWithTheirShooter) {
  CombatWorld combat;
  World& world = combat.world;
  for (const UnitRef source : {UnitRef{1}, {2}, {1}, {1}}) {
    Projectile* shot = allocate_projectile(world);
    shot->source_unit = source;
    shot->burst_left = 3;
  }
  // With no burst left this record is a shot in flight, so it must survive the loss of its
  // shooter, while that unit's two records with shots still to come are removed.
  world.projectiles[3].burst_left = 0;  // flies already
  cancel_burst_spawners(world, {1});
  compact_projectiles(world);
  ASSERT_EQ(world.projectile_count, 2);
  EXPECT_EQ(world.projectiles[0].source_unit, UnitRef{2});
  EXPECT_EQ(world.projectiles[1].burst_left, 0);
}

TEST(Projectiles, GuidedShotsAimAtWhatTheyChase) {
  CombatWorld combat;
  World& world = combat.world;
  const SurfaceHeight surface{nullptr, [](void*, i32, i32) { return 33; }};
  Projectile* quarry = spawn_free_projectile(world, 2, {7, 8, 9}, {});
  Projectile& shot = *spawn_free_projectile(world, 2, {}, {});
  shot.target = {5000 * whole, 0, 0};
  // An aim at a bare point is lowered by a quarter unit. The same point serves when the target
  // unit is no longer live or the intercept link lies beyond the table.
  const FixedVec3 into_the_ground{5000 * whole, -whole / 4, 0};
  EXPECT_EQ(projectile_aim_point(world, shot, surface), into_the_ground);
  shot.target_unit = {3};
  EXPECT_EQ(projectile_aim_point(world, shot, surface), (FixedVec3{300 * whole, 10 * whole, 0}));  // its middle
  combat.unit(3).state_flags = 0;
  EXPECT_EQ(projectile_aim_point(world, shot, surface), into_the_ground);
  shot.intercept = 1;
  EXPECT_EQ(projectile_aim_point(world, shot, surface), quarry->position);
  shot.intercept = world.projectile_count + 1;
  EXPECT_EQ(projectile_aim_point(world, shot, surface), into_the_ground);
  combat.weapon.flags = weapon_flag_cruise;
  // Far out, a cruising shot aims at height 700 but keeps the fraction of its starting height,
  // here 5. At 1025 units from the target it still does; at 1024 it aims at the surface there, 33,
  // less the quarter unit.
  shot.origin.y = 3 * whole + 5;
  EXPECT_EQ(projectile_aim_point(world, shot, surface), (FixedVec3{5000 * whole, 700 * whole + 5, 0}));
  shot.position.x = (5000 - 1025) * whole;
  EXPECT_EQ(projectile_aim_point(world, shot, surface).y, 700 * whole + 5);
  shot.position.x += whole;
  EXPECT_EQ(projectile_aim_point(world, shot, surface), (FixedVec3{5000 * whole, 33 * whole - whole / 4, 0}));
}

TEST(Contact, IsWithWhateverStandsInTheWay) {
  CombatWorld combat;
  World& world = combat.world;
  world.sea_level = 40;
  combat.def.box_min_y = -5 * whole;
  const ContactPlot ground{.top = 30, .bottom = 20}, taken{.unit_a = {3}, .unit_b = {4}, .top = 50, .bottom = 50};
  const ContactPlot tree{.top = 50, .bottom = 50, .has_feature = true, .feature_height = 30};
  combat.unit(3).y = 50 * whole;
  combat.unit(4).y = 150 * whole;
  // The units stand at 50 and 150. The lower one is hit below 70, the aircraft from 145, its box
  // bottom of -5, up to and including 170. The tree reaches from 50 to just under 80. A bounce
  // turns a fall of 400 into a rise of 100.
  const struct {
    const char* what;
    const ContactPlot& plot;
    i32 height;
    u8 owner;
    u32 flags;
    ContactKind kind;
    u16 unit;
  } cases[] = {
      {"above all", taken, 180, 0, 0, ContactKind::none, 0},
      {"unit on the ground", taken, 69, 0, 0, ContactKind::unit, 3},
      {"just above it", taken, 70, 0, 0, ContactKind::none, 0},
      {"between both", taken, 100, 0, 0, ContactKind::none, 0},
      {"just below an aircraft", taken, 144, 0, 0, ContactKind::none, 0},
      {"an aircraft's back", taken, 170, 0, 0, ContactKind::unit, 4},
      {"just above it", taken, 171, 0, 0, ContactKind::none, 0},
      {"aircraft from below", taken, 145, 0, 0, ContactKind::unit, 4},
      {"own units", taken, 60, 1, 0, ContactKind::none, 0},
      {"tree", tree, 79, 0, 0, ContactKind::feature, 0},
      {"just above it", tree, 80, 0, 0, ContactKind::none, 0},
      {"tree and a weapon for units", tree, 79, 0, weapon_flag_units_only, ContactKind::none, 0},
      {"water", ground, 39, 0, 0, ContactKind::water, 0},
      {"torpedo in water", ground, 39, 0, weapon_flag_water_weapon, ContactKind::none, 0},
      {"sea floor", ground, 19, 0, weapon_flag_water_weapon, ContactKind::ground, 0},
      {"bouncing", ground, 19, 0, weapon_flag_ground_bounce, ContactKind::bounce, 0},
  };
  for (const auto& c : cases) {
    combat.weapon.flags = c.flags;
    Projectile shot{.weapon = 2, .position = {100 * whole, c.height * whole, 0}, .velocity = {0, -400, 0}};
    shot.owner = c.owner;
    const Contact contact = projectile_plot_contact(world, shot, &c.plot, false);
    EXPECT_EQ(contact.kind, c.kind) << c.what;
    EXPECT_EQ(contact.unit.index, c.unit) << c.what;
    EXPECT_EQ(shot.velocity.y, c.kind == ContactKind::bounce ? 100 : -400) << c.what;
    if (c.kind == ContactKind::feature) {
      // The same shot asks again at the same place: a feature it has met once must not stop it a
      // second time.
      EXPECT_EQ(projectile_plot_contact(world, shot, &c.plot, false).kind, ContactKind::none) << "a second time";
    }
  }
  Projectile shot{.weapon = 2};
  EXPECT_EQ(projectile_plot_contact(world, shot, nullptr, false).kind, ContactKind::unusable);
}

TEST(Contact, InterceptorsGoOffWhereTheirBlastReaches) {
  CombatWorld combat;
  combat.weapon.area_of_effect = 50;
  const ContactPlot ground{};
  for (const auto& [x, goes_off] : {std::pair{50, false}, {49, true}, {-49, true}}) {
    spawn_free_projectile(combat.world, 2, {x * whole, 90 * whole, 0}, {});
    // Each round adds another missile, and the count taken after spawning is the one-based number
    // of the newest. The reach is strict: 49 sets the interceptor off, 50 does not.
    Projectile shot{.weapon = 2, .position = {0, 90 * whole, 0}, .intercept = combat.world.projectile_count};
    EXPECT_EQ(projectile_plot_contact(combat.world, shot, &ground, false).hit_intercept, goes_off) << x;
  }
}

TEST(Contact, BlastsReachTheNearestSide) {
  // The point is 3 short of the box on x, level with it on y and 4 beyond it on z, so the distance
  // is 5, returned in whole units.
  EXPECT_EQ(blast_reach_to_box({0, 5 * whole, 10 * whole}, {3 * whole, 0, 0}, {9 * whole, 9 * whole, 6 * whole}), 5);
}

}  // namespace
}  // namespace zq::sim::weapon_execution
