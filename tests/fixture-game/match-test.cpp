// Plays with the fixture game's own units on one of its maps.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>

#include "base/measures.h"
#include "formats/ota.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

// Googletest makes a new Battle for each test, so match starts fresh every time. Tests that need
// another map, or several matches in a row, make fixtures of their own and use only the helpers
// from here.
struct Battle : testing::Test {
  MatchFixture match{small_game().setup("knoll")};

  static u16 type(const char* name) { return small_game().type(name); }
  void fill_stores() {
    for (auto& player : match->world.players) player.energy = player.metal = 1000;
  }
  static f64 distance(const zq::Unit& at, i32 x, i32 z) {
    // Positions are fixed-point numbers with whole as one unit. Converting before the division
    // keeps the fraction, and height is left out.
    return std::hypot(static_cast<f64>(at.x) / whole - x, static_cast<f64>(at.z) / whole - z);
  }
};

}  // namespace

TEST_F(Battle, EveryUnitComesToLife) {
  const auto& units = small_game().definitions.units;
  i32 place = 0;
  // Record 0 is no unit, so kinds count from 1.
  for (u32 i = 1; i < units.count; ++i) {
    const auto& record = units.records[i];
    if (record.min_water_depth > 0) continue;
    // Seven to a row, 120 apart: place 9 stands at x 120 + 2 * 120 = 360 and z 120 + 1 * 120 =
    // 240. Kinds that need water are skipped before place grows, so they leave no gaps.
    EXPECT_NE(match.add(0, static_cast<u16>(i), 120 + place % 7 * 120, 120 + place / 7 * 120), 0) << record.unit_name;
    ++place;
  }
  match.tick(600);
}

// Each kind of unit against its like, as they come, under each of the orders to move that they can stand under.
TEST_F(Battle, EveryUnitMeetsItsEnemyWithoutAFault) {
  const auto& units = small_game().definitions.units;
  for (u32 move_order = 0; move_order < 3; ++move_order) {
    // Each move order gets a new match, so losses of one round do not thin out the next.
    MatchFixture meeting{small_game().setup("knoll")};
    i32 place = 0;
    for (u32 i = 1; i < units.count; ++i) {
      if (units.records[i].min_water_depth > 0) continue;
      // place advances for both players, even when a unit could not be added. With ten to a row
      // the two of a kind are never split: places 8 and 9 stand side by side at x 820 and 910.
      for (u8 player = 0; player < 2; ++player, ++place) {
        const u16 unit = meeting.add(player, static_cast<u16>(i), 100 + place % 10 * 90, 100 + place / 10 * 90);
        if (!unit) continue;
        u32& state = meeting.unit(unit).state_flags;
        // The two bits are cleared first; otherwise order 1 laid over an old 2 would read as 3.
        state = (state & ~(3u << unit_state::move_order_shift)) | move_order << unit_state::move_order_shift;
      }
    }
    meeting.tick(600);
  }
}

// From the first start of the map that everyone sees first, over its open ground.
TEST_F(Battle, WalkersWalkAndTanksDrive) {
  MatchFixture plateau{small_game().setup("embar plateau")};
  i32 lane = 900;
  for (const char* name : {"ARMPW", "ARMCOM", "ARMFAV", "ARMFLASH", "CORMIST"}) {
    // lane grows inside the call, so the first unit stands at 960 and the order and checks below
    // use the same value. Each unit has its own lane, clear of those that arrived before it.
    const u16 unit = plateau.add(0, type(name), 1024, lane += 60);
    ASSERT_NE(unit, 0) << name;
    issue_ground_move(*plateau, unit, {1500 * whole, 0, lane * whole}, false);
    EXPECT_TRUE(plateau.run_until([&] { return distance(plateau.unit(unit), 1500, lane) < 24; }, 900))
        << name << " is still " << distance(plateau.unit(unit), 1500, lane) << " away";
  }
}

TEST_F(Battle, TheLakeOfTheFirstMapCarriesShips) {
  MatchFixture plateau{small_game().setup("embar plateau")};
  i32 lane = 240;
  for (const char* name : {"ARMTSHIP", "FXASUB", "FXAHOVR"}) {
    const u16 unit = plateau.add(0, type(name), 3660, lane += 80);
    ASSERT_NE(unit, 0) << name;
    // Only 200 units to go, against 476 for the walkers, and arrival is judged more loosely,
    // within 32 instead of 24.
    issue_ground_move(*plateau, unit, {3860 * whole, 0, lane * whole}, false);
    EXPECT_TRUE(plateau.run_until([&] { return distance(plateau.unit(unit), 3860, lane) < 32; }, 900))
        << name << " is still " << distance(plateau.unit(unit), 3860, lane) << " away";
  }
}

// Nobody can see how deep the water is, so it takes a yard nearly wherever it is wide enough.
TEST(SmallGame, ShipyardsFindRoomOffTheCoastsOfIslandMissions) {
  constexpr i32 yard = 6, reach = 600;
  for (const char* map : {"ac06", "ac07", "ac08"}) {
    MatchFixture mission{small_game().whole_setup(map)};
    const auto description = formats::ota::parse(small_game().text("maps/" + std::string(map) + ".ota"));
    const auto start = description.value->schemas.at(0).starts.at(0);
    const auto& land = mission.setup.map;
    i32 wide_enough = 0, allowed = 0;
    for (i32 row = 2; row < static_cast<i32>(land.height) - yard - 2; ++row) {
      for (i32 column = 2; column < static_cast<i32>(land.width) - yard - 2; ++column) {
        // Measured from the middle of the yard, three squares in: column 10 gives 13 * 16 = 208.
        if (std::hypot((column + yard / 2) * 16 - start.x, (row + yard / 2) * 16 - start.z) > reach) continue;
        bool wet = true;
        // Looks at 7 by 7 plots, one more each way than the yard has squares. The index is split
        // into row and column: 10 becomes one row down and three columns across. A single plot at
        // or above sea level spoils the place.
        for (i32 i = 0; i < (yard + 1) * (yard + 1); ++i) {
          const i32 plot = (row + i / (yard + 1)) * static_cast<i32>(land.width) + column + i % (yard + 1);
          wet = wet && land.attributes[static_cast<std::size_t>(plot)].height < land.sea_level;
        }
        wide_enough += wet;
        // Sites are asked for only where it is wet, so allowed can never exceed wide_enough.
        allowed += wet && site_clear_for(*mission, small_game().type("FXAYARD"), column, row, 0, 1, 0);
      }
    }
    // Without this a map with no water near the start would pass the next check with 0 against 0.
    EXPECT_GT(wide_enough, 100) << map;
    // At least three quarters, reckoned in whole numbers: 200 wide places need 150 allowed ones.
    EXPECT_GE(4 * allowed, 3 * wide_enough) << map << ": " << allowed << " of " << wide_enough;
  }
}

TEST_F(Battle, TransportsCarryAWalkerAndSetItDown) {
  const u16 porter = match.add(0, type("ARMATLAS"), 300, 560), walker = match.add(0, type("ARMPW"), 360, 500);
  issue_load(*match, porter, walker, false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(walker).carried_by != no_unit; }, 1200));
  issue_unload(*match, porter, {560 * whole, 0, 520 * whole}, false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(walker).carried_by == no_unit; }, 1800));
  // Also catches a walker that was never picked up: it would still stand about 201 away, though
  // the wait above would end at once.
  EXPECT_LT(distance(match.unit(walker), 560, 520), 60);
}

// Players wait for these, and so do the program's own checks.
TEST_F(Battle, BuildersBuildInReasonableTime) {
  const u16 commander = match.add(0, type("ARMCOM"), 300, 500), works = match.add(0, type("ARMLAB"), 470, 480);
  ASSERT_NE(works, 0);
  auto finished = [&](const char* name) {
    int count = 0;
    for (u16 i = 1; i < match->state.units.size(); ++i) {
      const zq::Unit& unit = match.unit(i);
      count += unit.type_index == type(name) && unit.build_remaining == 0;
    }
    return count;
  };
  // count is the total that must stand finished, not the number of new ones, which is why one and
  // then two more ARMPW wait for 1 and then 3. Stores are refilled at every check, so the limits
  // measure building time and not income.
  auto wait = [&](const char* name, int count, u32 limit) {
    const bool done = match.run_until(
        [&] {
          fill_stores();
          return finished(name) >= count;
        },
        limit);
    EXPECT_TRUE(done) << name;
  };
  queue_factory_build(*match, works, type("ARMPW"), 1);
  wait("ARMPW", 1, 1200);
  queue_factory_build(*match, works, type("ARMPW"), 2);
  wait("ARMPW", 3, 2400);
  queue_factory_build(*match, works, type("ARMFLEA"), 1);
  wait("ARMFLEA", 1, 1600);
  issue_mobile_build(*match, commander, type("ARMSOLAR"), {260 * whole, 0, 560 * whole}, false, 0);
  wait("ARMSOLAR", 1, 1800);
}

TEST_F(Battle, EveryWorksSendsOutWhatItBuilds) {
  // The yards stand at 3760, 272, on the lake where the ships sail in the test above; the other
  // works stand on land.
  const struct {
    const char *works, *product;
    i32 x, z;
  } cases[] = {{"ARMLAB", "FXAWRIT", 1024, 1024},  {"FXAVEHW", "FXAHOVR", 1024, 1024},
               {"FXCVEHW", "FXCTANK", 1024, 1024}, {"FXAAIRW", "FXABOMB", 1024, 1024},
               {"FXAYARD", "ARMTSHIP", 3760, 272}, {"FXCYARD", "FXCSUB", 3760, 272}};
  for (const auto& c : cases) {
    MatchFixture plateau{small_game().setup("embar plateau")};
    const u16 works = plateau.add(0, type(c.works), c.x, c.z);
    ASSERT_NE(works, 0) << c.works;
    queue_factory_build(*plateau, works, type(c.product), 2);  // the second needs the place of the first
    const auto both_are_built = [&] {
      plateau->world.players[0].energy = plateau->world.players[0].metal = 1000;
      return std::ranges::count_if(plateau->state.units, [&](const zq::Unit& unit) {
               // Unfinished units are left out, so a second one stuck in the works keeps the count
               // at 1 and the wait runs out.
               return unit.type_index == type(c.product) && unit.build_remaining == 0;
             }) == 2;
    };
    EXPECT_TRUE(plateau.run_until(both_are_built, 3000)) << c.works;
  }
}

TEST_F(Battle, WalkersFireAtTowersAndWorksByThemselves) {
  for (const char* name : {"FXCTOWR", "FXCLAB"}) {
    MatchFixture duel{small_game().setup("knoll")};
    const u16 target = duel.add(1, type(name), 440, 500);
    // No order is given to the walkers: they have to choose the target themselves, from about 140
    // away.
    ASSERT_TRUE(target && duel.add(0, type("ARMPW"), 300, 480) && duel.add(0, type("ARMPW"), 300, 520));
    EXPECT_TRUE(duel.run_until([&] { return duel.unit(target).health_percent < 100; }, 600)) << name;
  }
}

// One after the other against a building that does not shoot back.
TEST_F(Battle, WeaponsHurtWhatTheyAreAimedAt) {
  const auto& units = small_game().definitions.units;
  for (u32 i = 1; i < units.count; ++i) {
    const UnitDef& record = units.records[i];
    if (!(record.ability_flags & unit_ability_attack) || record.min_water_depth > 0 || !record.bmcode) continue;
    // A new match for each kind, so the damage seen can only come from the attacker at hand.
    MatchFixture duel{small_game().setup("knoll")};
    const u16 attacker = duel.add(0, static_cast<u16>(i), 300, 500), target = duel.add(1, type("CORMSTOR"), 420, 500);
    ASSERT_TRUE(attacker && target) << record.unit_name;
    issue_attack_command(*duel, attacker, target, false);
    EXPECT_TRUE(duel.run_until([&] { return duel.unit(target).health_percent < 100; }, 1200)) << record.unit_name;
  }
}

TEST_F(Battle, NobodyAttacksAnAllyOfHisOwnAccord) {
  // The run without peace is the control: it shows that the walker would fire from there, so that
  // holding fire under peace means something.
  for (const u8 peace : {0, 1}) {
    MatchFixture plateau{small_game().setup("embar plateau")};
    plateau.add(0, type("ARMPW"), 900, 900);
    const u16 collector = plateau.add(1, type("CORSOLAR"), 1050, 900);
    for (const u8 player : {0, 1}) {
      // Set in both directions, since each player keeps his own list: player 0 marks 1 and player
      // 1 marks 0.
      plateau->world.players[player].allies[1 - player] = peace;
      follow_player_alliances(*plateau, player);
    }
    const i16 whole_health = plateau.unit(collector).health;
    // Passes when exactly one of the two holds: damage without peace, or peace without damage.
    EXPECT_NE(plateau.run_until([&] { return plateau.unit(collector).health < whole_health; }, 600), peace != 0);
  }
}

TEST_F(Battle, BombersObeyAlsoWithTheirSpecialWeapon) {
  std::vector<FixedVec3> places;
  for (const bool special : {false, true}) {
    MatchSetup setup = small_game().setup("embar plateau");
    setup.kinds[type("FXABOMB")].definition.turn_rate /= 2;  // it would fly out farther after missed runs
    MatchFixture plateau{setup};
    const u16 bomber = plateau.add(0, type("FXABOMB"), 900, 900), own = plateau.add(0, type("FXCLAB"), 1050, 900);
    // So much health lets the building outlast the bombing and stay a target for the whole run;
    // 30'000 still fits into the i16. Bomber and building both belong to player 0, so the attack
    // comes from the order.
    const i16 hard = plateau.unit(own).health = 30'000;
    if (special) {
      issue_attack_special(*plateau, bomber, plateau.unit(own).place(), false, own);
    } else {
      issue_attack_command(*plateau, bomber, own, false);
    }
    plateau.tick(40 * ticks_a_second);
    EXPECT_LT(plateau.unit(own).health, hard);
    places.push_back(plateau.unit(bomber).place());
  }
  // Compares exact positions, so both orders must lead to the same flight, tick for tick; this
  // relies on equal matches running equally.
  EXPECT_EQ(places[0], places[1]);
}

}  // namespace zq::test
