/*
 * Checks what players learn of each other's units through radar, sonar and plain sight, and how
 * jammers and cloaks prevent it. Most radar tests place units, change a tower, an alliance or a
 * rule, and read the result with marks(); two call stamp_contact directly to set one source
 * against one unit. Sight tests ask about points and units at once, or run ticks first where
 * knowledge is gathered or fades with time.
 */
#include <gtest/gtest.h>

#include "sim/combat-world.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::test {
namespace {

constexpr u32 radar = unit_state::on_radar, sonar = unit_state::on_sonar, jammed = unit_state::jammed;

MatchSetup with_radar() {
  MatchSetup setup = flat_setup(128);
  auto& tower = setup.kinds[type_factory].definition;
  tower.radar_distance = 1000;
  tower.sight_distance = 160;
  setup.kinds[type_tank].definition.sight_distance = 160;
  return setup;
}

// Scans before each reading, so a change made between two calls takes effect. The mask leaves out
// the unit's other state flags.
u32 marks(MatchFixture& match, u16 unit) {
  scan_contacts(*match);
  return match.unit(unit).state_flags & (radar | sonar | jammed);
}

TEST(Detection, RadarShowsWhatStandsInItsRange) {
  MatchFixture match(with_radar());
  const u16 tower = match.add(0, type_factory, 400, 400);
  // 900 and 1100 from the tower, on either side of its 1000, and both well beyond its sight of
  // 160, so only radar can mark them.
  const u16 near = match.add(1, type_tank, 1300, 400), far = match.add(1, type_tank, 1500, 400);
  match.unit(tower).activation = 1;
  EXPECT_EQ(marks(match, near), radar);
  EXPECT_EQ(marks(match, far), 0u);
  match.unit(tower).activation = 0;
  EXPECT_EQ(marks(match, near), 0u);
  match->world.players[1].allies[0] = 1;
  match->world.setups[1].flags = setup_flag::shares_radar;
  // The tower is off and far was out of its range anyway: the alliance with shared radar is what
  // marks the ally's unit, and it sets both marks.
  EXPECT_EQ(marks(match, far), radar | sonar);
  match->world.viewing_player = no_player;
  // With the alliance ended, a real scan would give 0. The marks can survive only if a scan
  // without a viewer changes nothing.
  match->world.players[1].allies[0] = 0;
  EXPECT_EQ(marks(match, far), radar | sonar) << "without a viewer the picture stays";
}

// A unit 20 high, 200 away, where the sea stands at 50.
TEST(Detection, RadarSeesWhatShowsAboveTheWaterAndSonarWhatTouchesIt) {
  // 200 squared is 40,000 and the range must exceed it: 40,001 reaches, 40,000 does not. Height is
  // left out of the distance, or 50 squared would add 2,500. Radar needs the top, y + 20, to be at
  // 50 or higher, so 30 just passes; sonar needs y to be 50 or lower.
  const struct {
    const char* what;
    i32 y, radar, sonar;  // ranges squared
    u32 marks;
  } cases[] = {{"afloat", 50 * whole, 40001, 40001, radar | sonar},
               {"above the water", 50 * whole + 1, 40001, 40001, radar},
               {"with its top at the surface", 30 * whole, 40001, 40001, radar | sonar},
               {"under water", 30 * whole - 1, 40001, 40001, sonar},
               {"at the end of the radar's range", 50 * whole, 40000, 40001, sonar},
               {"at the end of the sonar's range", 50 * whole, 40001, 40000, radar}};
  for (const auto& c : cases) {
    CombatWorld combat;
    combat.world.sea_level = 50;
    zq::Unit& unit = combat.unit(3);
    unit.y = c.y;
    sim::detection::stamp_contact({c.radar, c.sonar, {100 * whole, 0, 0}}, unit, combat.world);
    EXPECT_EQ(unit.state_flags & (radar | sonar), c.marks) << c.what;
  }
}

TEST(Detection, RadarMarksNeitherOwnUnitsNorStealthyOnes) {
  for (const bool stealthy : {false, true}) {
    CombatWorld combat;
    if (stealthy) combat.def.unit_flags |= unit_flag_stealth;
    // Unit 2 is the own one, which stamp_contact leaves unmarked. Own units do carry marks after a
    // full scan_contacts, as the jammer test shows.
    for (const u16 unit : {2, 3}) {
      sim::detection::stamp_contact({1 << 20, 0, {}}, combat.unit(unit), combat.world);
      EXPECT_EQ((combat.unit(unit).state_flags & radar) != 0, unit == 3 && !stealthy) << unit;
    }
  }
}

TEST(Detection, AnAlliesRadarServesWhoSharesItsSight) {
  for (const bool shared : {false, true}) {
    MatchSetup setup = with_radar();
    setup.rules.intel_allied_los_sharing.on = shared;
    MatchFixture match(std::move(setup));
    match.add(0, type_tank, 400, 1500);
    match.unit(match.add(1, type_factory, 400, 400)).activation = 1;
    // 900 from the ally's tower and far from the viewer's own tank, so the mark can come only
    // through the ally.
    const u16 enemy = match.add(2, type_tank, 1300, 400);
    match->world.players[0].allies[1] = match->world.players[1].allies[0] = 1;
    EXPECT_EQ(marks(match, enemy), shared ? radar : 0);
  }
}

TEST(Detection, JammersBlankEverythingAroundThem) {
  MatchSetup setup = with_radar();
  setup.kinds[type_builder].definition.radar_distance_jam = 200;
  setup.rules.intel_allied_jammers_ignored.on = true;
  MatchFixture match(std::move(setup));
  match.unit(match.add(0, type_factory, 400, 400)).activation = 1;
  // Both stand 100 from the jammer, inside its 200, and within the tower's 1000.
  const u16 hidden = match.add(1, type_tank, 1100, 400), own = match.add(0, type_tank, 1000, 500);
  const u16 jammer = match.add(1, type_builder, 1000, 400);
  match.unit(jammer).activation = 1;
  EXPECT_EQ(marks(match, hidden) & jammed, jammed);
  // Own units stay in sight: only the picture of the radar is blank.
  EXPECT_EQ(marks(match, own), radar | sonar | jammed);
  // Because the rule on allied jammers is on, the jammer stops counting once the viewer has its
  // owner as an ally.
  match->world.players[0].allies[1] = 1;
  EXPECT_EQ(marks(match, hidden) & jammed, 0u);
}

TEST(Detection, EnemiesNearbyBreakACloak) {
  MatchSetup setup = with_radar();
  setup.kinds[type_builder].definition.ability_flags |= unit_ability_cloak;
  setup.kinds[type_builder].definition.min_cloak_distance = 100;
  MatchFixture match(std::move(setup));
  // 101 apart, one more than min_cloak_distance. Moving the guard to 500 makes it exactly 100,
  // which already exposes the spy.
  const u16 spy = match.add(1, type_builder, 400, 400), guard = match.add(0, type_tank, 501, 400);
  match.tick(30);
  EXPECT_EQ(match.unit(spy).exposed_until, 0u);
  place_unit(*match, match->slots[guard], 500 << 16, match.unit(guard).y, 400 << 16, unit_state::on_ground);
  match.tick(31);
  EXPECT_GT(match.unit(spy).exposed_until, 90u);
}

TEST(Detection, PlayersKnowTheEnemiesTheySee) {
  MatchFixture match(with_radar());
  match.add(0, type_tank, 400, 400);
  const u16 seen = match.add(1, type_tank, 480, 400);
  match.add(1, type_tank, 1500, 1500);
  const u16 hidden = match.add(1, type_tank, 400, 480);
  match.unit(hidden).activation = 4;  // cloaked
  match.unit(hidden).state_flags |= unit_state::cloak_wanted;
  match.tick(31);
  const auto known = match->knowledge->sightings[0].sighted_units();
  // An assertion, because known[0] below must not be read from an empty list.
  ASSERT_EQ(known.size(), 1u);
  EXPECT_EQ(known[0], seen);
}

// --- Sight of the match ---

TEST(MatchSight, FollowsUnitsAndForgetsThem) {
  MatchFixture match(with_radar());
  const FixedVec3 here{400 << 16, 20 << 16, 400 << 16}, there{1000 << 16, 20 << 16, 1000 << 16};
  const u16 scout = match.add(0, type_tank, 400, 400);
  EXPECT_TRUE(point_visible(*match, 0, here));
  EXPECT_FALSE(point_visible(*match, 1, here));
  EXPECT_FALSE(point_visible(*match, 0, there));
  // A move changes sight at once, without a tick: the old place goes dark as the new one is seen.
  // After a death, sight lingers and needs ticks to fade.
  place_unit(*match, match->slots[scout], there.x, there.y, there.z, unit_state::on_ground);
  EXPECT_FALSE(point_visible(*match, 0, here));
  EXPECT_TRUE(point_visible(*match, 0, there));
  kill_unit(*match, scout, sim::match_runtime::DeathKind::reclaimed);
  match.tick(2);
  EXPECT_TRUE(point_visible(*match, 0, there));  // for two seconds
  match.tick(60);
  EXPECT_FALSE(point_visible(*match, 0, there));
  EXPECT_FALSE(point_visible(*match, 0, {-1, 0, 0}));
  EXPECT_FALSE(point_visible(*match, 0, {0, 200 << 16, 0}));
}

TEST(MatchSight, CanBeCountedAfresh) {
  MatchFixture match(with_radar());
  for (i32 i = 0; i < 5; ++i) match.add(i % 2, type_tank, 200 + i * 300, 300 + i * 200);
  match.tick(3);
  // This is a copy, not a reference, or the grids would be compared with themselves. Counts kept
  // up while units were added must equal a recount from nothing.
  const auto before = match->knowledge->coverage_grids;
  reset_sight_buffers(*match, false);
  EXPECT_EQ(match->knowledge->coverage_grids, before);
}

TEST(MatchSight, UnitsAreSeenFromTheirCorners) {
  MatchFixture match(with_radar());
  match.add(0, type_tank, 400, 400);
  const u16 enemy = match.add(1, type_tank, 480, 400), own = match.add(0, type_tank, 1500, 400);
  EXPECT_TRUE(unit_visible(*match, 0, match.unit(enemy)));
  EXPECT_FALSE(unit_visible(*match, 1, match.unit(own)));
  // No tick runs here, so the activation bit alone decides. It hides a unit from other players but
  // not from its owner.
  match.unit(enemy).activation = match.unit(own).activation = 4;  // cloaked
  EXPECT_FALSE(unit_visible(*match, 0, match.unit(enemy)));
  EXPECT_TRUE(unit_visible(*match, 0, match.unit(own)));
}

}  // namespace
}  // namespace zq::test
