/*
 * Checks how computer players read build lists and profiles, score what to build, sort units into
 * squads and choose whom to attack. The fixture makes player 1 the computer on a flat map;
 * prepare() configures the match and then prepares the players, after which their types and
 * knowledge can be read. Decision functions are called directly, with a ComputerHost as their way
 * into the match, while the last test runs the whole match and looks at what comes of it.
 */
#include <gtest/gtest.h>

#include <string>
#include <utility>

#include "data/legacy-defs.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::sim::ai {

namespace {

// NOTHING names no type and is skipped without ending the list. The missing canbuild4 does end it,
// so canbuild5 is not reached and TANK is listed once for BUILDER.
constexpr std::string_view build_lists =
    "[CANBUILD] { [BUILDER] { canbuild1=FACTORY; canbuild2=NOTHING; canbuild3=TANK; canbuild5=TANK; }"
    " [FACTORY] { canbuild1=TANK; canbuild2=BUILDER; } }";

struct ComputerPlayersTest : testing::Test {
  ComputerPlayersTest() {
    match->world.players[1].controller = 2;
    match->world.players[1].energy_storage = match->world.players[1].metal_storage = 1000;
  }
  ComputerPlayers& players() { return *match->computer_players; }
  void prepare(std::string_view profile) {
    EXPECT_TRUE(configure_match_computer_players(*match, profile, build_lists, false));
    prepare_match_computer_players(*match);
    ASSERT_TRUE(players().initialized);
  }

  static test::MatchSetup rich_setup() {
    test::MatchSetup setup = test::flat_setup();
    setup.kinds[test::type_factory].definition.energy_make = 300;  // who lacks energy thinks of nothing else
    return setup;
  }

  test::MatchFixture match{rich_setup()};
};

}  // namespace

TEST_F(ComputerPlayersTest, BuildListsEndAtTheFirstGap) {
  prepare("");
  EXPECT_EQ(players().types[test::type_builder].can_build, (std::vector<u16>{test::type_factory, test::type_tank}));
  EXPECT_TRUE(players().players[1].active);
  EXPECT_FALSE(players().players[0].active) << "a human needs no help";
}

// At difficulty 1 the plan "easy medium" applies. TANK's own 0.5 is stored as 50, and neither the
// later "all" nor the second line on it changes that. BUILDER has no line of its own and takes 50
// from "all". Limits work alike: 2 for FACTORY, 7 for TANK.
TEST_F(ComputerPlayersTest, ProfilesSpeakOfOneTypeOrMany) {
  match->world.ai_difficulty = 1;
  prepare(
      "weight TANK 0.1\n"  // before any plan: not heard
      "plan easy medium # the current one\n"
      "weight TANK 0.5\n"
      "weight all 0.5\n"
      "WEIGHT tank 3\n"
      "limit FACTORY 2\n"
      "limit all 7\n"
      "plan hard\n"
      "weight all 0\n");
  const ComputerKnowledge& known = players().players[1].knowledge;
  EXPECT_EQ(known.build_weight[test::type_tank], 50) << "the first word on a type itself counts";
  EXPECT_EQ(known.build_weight[test::type_builder], 50);
  EXPECT_EQ(known.limit[test::type_factory], 2);
  EXPECT_EQ(known.limit[test::type_tank], 7);

  // A reload replaces the old knowledge instead of adding to it: FACTORY's limit of 2 falls back
  // to -1, which means none was given. A weight of 2 would be 200 but is held to 100.
  EXPECT_TRUE(reload_match_computer_profiles(*match, "plan any\nweight all 2"));
  EXPECT_EQ(known.build_weight[test::type_tank], 100);
  EXPECT_EQ(known.limit[test::type_factory], -1);
}

TEST_F(ComputerPlayersTest, PoorPlayersBuildNothing) {
  prepare("");
  const ComputerHost host = match_computer_host(*match);
  Player& player = match->world.players[1];
  player.energy = player.metal = 1000;
  player.energy_produced = player.metal_produced = 300;
  EXPECT_GT(computer_build_score(players(), host, 1, test::type_tank), 0);
  player.energy = 49;
  EXPECT_EQ(computer_build_score(players(), host, 1, test::type_tank), 0);
  // Energy is restored first, so that only the limit of 0 can explain the next zero.
  player.energy = 1000;
  players().players[1].knowledge.limit[test::type_tank] = 0;
  EXPECT_EQ(computer_build_score(players(), host, 1, test::type_tank), 0) << "no more of these";
}

TEST_F(ComputerPlayersTest, ThereIsNoMetalBeyondTheMap) {
  // With metal on every plot, a 0 can come only from the bounds check. Plots lie row by row, so an
  // unchecked (64, 5) would be index 5 * 64 + 64 = 384, which is plot (0, 6), and give 9.
  for (auto& plot : match->land->spatial_world.plots) plot.plot_metal = 9;
  const ComputerHost host = match_computer_host(*match);
  const struct {
    i32 column, row;
    u8 metal;
  } cases[] = {{0, 0, 9}, {63, 63, 9}, {-1, 5, 0}, {64, 5, 0}, {5, -1, 0}, {5, 64, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(host.host_cell_metal(host.user, c.column, c.row), c.metal) << c.column << " " << c.row;
  }
}

TEST_F(ComputerPlayersTest, UnitsFindTheirSquads) {
  const auto type = [](u32 flags, f32 energy, i16 least_depth, bool builds) {
    ComputerType made;
    made.unit_flags = flags;
    made.energy_use = energy;
    made.min_water_depth = least_depth;
    made.builder = builds;
    return made;
  };
  const ComputerType generator = type(0, 60, 0, false), yard = type(0, 0, 0, true), tank = type(0, 0, -10, false),
                     ship = type(0, 0, 5, false), plane = type(unit_flag_can_fly, 0, 0, false);
  using unit_state::armed, unit_state::structure;
  // The last two columns are the squads expected with the final argument false and true. It
  // matters for the armed generator (5 or 1), the tank as a structure (1 or 5) and the unarmed
  // tank (0 or 3). Armed tank, ship and plane differ only in least depth and the flying flag, yet
  // go to 3, 7 and 8.
  const struct {
    const ComputerType& type;
    u32 state, plain, assigned;
  } cases[] = {{generator, structure, 1, 1}, {generator, structure | armed, 5, 1},
               {tank, structure, 1, 5},      {yard, 0, 4, 4},
               {tank, armed, 3, 3},          {tank, 0, 0, 3},
               {ship, armed, 7, 7},          {plane, armed, 8, 8}};
  for (const auto& c : cases) {
    Unit unit;
    unit.state_flags = c.state;
    EXPECT_EQ(computer_sort_squad(unit, c.type, false), c.plain) << &c - cases;
    EXPECT_EQ(computer_sort_squad(unit, c.type, true), c.assigned) << &c - cases;
  }
}

TEST_F(ComputerPlayersTest, TheStrongestWeaponsCountMost) {
  i32 weak = 0;
  for (const u16 damage : {50, 50'000}) {
    test::MatchSetup setup = test::flat_setup();
    setup.weapons[0].default_damage = damage;
    test::MatchFixture other{std::move(setup)};
    other->world.players[1].controller = controller::computer;
    prepare_match_computer_players(*other);
    const i32 worth = other->arms->strategic_refresh[1].classes[test::type_tank];
    // std::exchange returns the previous worth while storing the new one: the first round asks for
    // more than 0, the second for more than the first.
    EXPECT_GT(worth, std::exchange(weak, worth));
  }
}

TEST_F(ComputerPlayersTest, AnArmyGoesForWhomItCanReachThenForTheNearest) {
  prepare("");
  auto& map = match->land->spatial_world;
  for (u32 row = 0; row < 24; ++row) {  // an island in the corner, out of range
    for (u32 column = 38; column < 64; ++column) {
      const bool island = row > 2 && row < 11 && column > 50 && column < 63;
      if (!island) map.plots[row * map.width + column].height_high = 200;
    }
  }
  const ComputerHost host = match_computer_host(*match);
  ComputerTask attack;
  attack.kind = TaskKind::attack_group;
  attack.squad = 2;
  const u16 tank = match.add(1, test::type_tank, 560, 100);
  host.host_set_squad(host.user, tank, attack.squad);
  u16 island[24];  // many
  // Six columns of four. From the tank at (560, 100), island[1] at (832, 96) is nearest, 272
  // across and 4 down; far_off is about 920 away, so distance alone would never choose it.
  for (i32 i = 0; i < 24; ++i) island[i] = match.add(0, test::type_tank, 832 + 32 * (i / 4), 64 + 32 * (i % 4));
  const u16 on_island = island[1];
  const u16 far_off = match.add(0, test::type_tank, 100, 900);
  const auto target = [&] {
    return nearest_enemy(players(), host, players().players[1], attack, match.unit(tank).place())->index;
  };
  EXPECT_EQ(target(), far_off);
  // Without in_play the unit drops out of the search. No reachable enemy is left, so the nearest
  // unreachable one is taken.
  match.unit(far_off).state_flags &= ~unit_state::in_play;
  EXPECT_EQ(target(), on_island);
}

TEST_F(ComputerPlayersTest, AComputerPlayerBuildsAnArmyAndAttacks) {
  EXPECT_TRUE(configure_match_computer_players(*match, "plan any", build_lists, false));
  const u16 builder = match.add(1, test::type_builder, 700, 700);
  const u16 victim = match.add(0, test::type_factory, 250, 250);
  match.add(1, test::type_factory, 800, 800);
  const auto owned = [&](u16 type) {
    i32 count = 0;
    for (const Unit& unit : player_units(match->world, match->world.players[1])) count += unit.type_index == type;
    return count;
  };
  const i16 whole = match.unit(victim).health;
  // The condition refills the stores before it looks, so a lack of resources cannot stall the
  // player. Player 1 begins without tanks, so all three must be built.
  EXPECT_TRUE(match.run_until(
      [&] {
        match->world.players[1].energy = match->world.players[1].metal = 1000;
        return owned(test::type_tank) >= 3;
      },
      20000))
      << "it builds";
  EXPECT_TRUE(match.run_until(
      [&] {
        match->world.players[1].energy = match->world.players[1].metal = 1000;
        return match.unit(victim).health < whole;
      },
      40000))
      << "it attacks; tanks: " << owned(test::type_tank);
  EXPECT_NE(match.unit(builder).squad, 0);
}

}  // namespace zq::sim::ai
