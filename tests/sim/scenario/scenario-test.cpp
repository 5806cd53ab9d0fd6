/*
 * Follows win and loss conditions from the keys of a map header to the end of a match. The first
 * tests call the parts directly: registered() turns keys into a Controller, evaluate_condition and
 * victory_check judge a hand-made world, and advance_outcome delays the verdict. The later ones
 * run a real match, remove or transfer units, and tick until contest->outcome is no longer 0.
 * Where nothing may happen, they tick on for long enough that a wrong verdict would have shown.
 */
#include "sim/rules/scenario/scenario.h"

#include <gtest/gtest.h>

#include <cstring>
#include <map>

#include "data/mission-types.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/paying-match.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::sim::scenario {
namespace {

using Keys = std::map<std::string, std::string, std::less<>>;

// Answers from a plain map. A key that is absent gives the fallback or nullopt, which differs from
// a key with empty text: no KillUnitType at all is fine, while KillUnitType with "" is an error.
// Numbers go through std::stoi, which throws on text that does not begin with one.
struct Header final : DefinitionHost {
  Keys keys;
  i32 integer(std::string_view key, i32 fallback) override {
    const auto found = keys.find(key);
    return found != keys.end() ? std::stoi(found->second) : fallback;
  }
  std::optional<std::string> text(std::string_view key) override {
    const auto found = keys.find(key);
    return found != keys.end() ? std::optional(found->second) : std::nullopt;
  }
};

// Constructs the controller before registering, checks the error against the expected one, and
// returns the controller even after a failure, so that a test can look at its registered flag.
Controller registered(Keys keys, DefinitionError expected = {}) {
  Header header;
  header.keys = std::move(keys);
  Controller controller;
  construct(controller);
  EXPECT_EQ(register_conditions(controller, header), expected);
  return controller;
}

TEST(Scenario, MapsWithoutConditionsAskForTheLastUnit) {
  const Controller controller = registered({});
  ASSERT_EQ(controller.victory_count, 1);
  EXPECT_EQ(controller.victory[0]->kind, Kind::destroy_all_units);
  ASSERT_EQ(controller.defeat_count, 1);
  EXPECT_EQ(controller.defeat[0]->kind, Kind::all_units_killed);
}

TEST(Scenario, ConditionsAreListedInTheirOrder) {
  u32 kind = 0;
  // The loop ends at the first null entry. Entry n must describe the kind with the value n,
  // because a kind's number is its index here; 18 entries means kinds 0 to 17.
  for (; const Descriptor* const entry = descriptor(kind); ++kind) EXPECT_EQ(entry->kind, static_cast<Kind>(kind));
  EXPECT_EQ(kind, 18u);
}

TEST(Scenario, ValuesHaveNamesAndNumbers) {
  struct Case {
    const char* text;
    DefinitionError error;
    i32 count;
  };
  using enum DefinitionError;
  const std::string long_name(32, 'A');
  // Numbers follow C notation: 0x starts hexadecimal, a leading 0 octal, and reading stops at the
  // first character that is no digit of that base. So 0778 reads 077, which is 63, and 0xFag reads
  // 0xFa, which is 250. With no digit after the prefix, as in 0xgroup, there is no integer at all,
  // and 3000000000 is beyond the i32 maximum of 2147483647.
  const Case cases[] = {{"TANK,3", none, 3},
                        {"TANK, -0x10", none, -16},
                        {"TANK,\t010 more", none, 8},
                        {"TANK,-2147483648", none, INT32_MIN},
                        {"FX2,2", none, 2},
                        {"T_9,2", none, 2},
                        {"TANK,0778", none, 63},
                        {"TANK,12a", none, 12},
                        {"TANK,0xFag", none, 250},
                        {"3,TANK", needs_unit_type, 0},
                        {"", needs_unit_type, 0},
                        {"TANK", missing_comma, 0},
                        {"TANK,", missing_integer, 0},
                        {"TANK,  ", missing_integer, 0},
                        {"TANK,0x", missing_integer, 0},
                        {"TANK,a few", missing_integer, 0},
                        {"TANK,0xgroup", missing_integer, 0},
                        {"TANK,3000000000", integer_range, 0}};
  for (const Case& c : cases) {
    const Controller controller = registered({{"KillUnitType", c.text}}, c.error);
    EXPECT_EQ(controller.registered, c.error == none) << c.text;
    // A refused definition need not leave a condition in victory[0], so it is read only after
    // success.
    if (c.error == none) {
      EXPECT_EQ(controller.victory[0]->num_left_to_kill, c.count) << c.text;
    }
  }
  registered({{"BuildUnitType", long_name}}, name_too_long);
  registered({{"CampaignObjectiveRules", "3"}}, rules_version);
  // The length of 5 is given because a string built from the bare literal would end at the NUL and
  // hold just "TA".
  registered({{"BuildUnitType", std::string("TA\0NK", 5)}}, embedded_nul);

  const Controller circle = registered({{"MoveUnitToRadius", "AnyType,100,200,50"}, {"AnyUnitPassesX", "165"}});
  EXPECT_STREQ(circle.victory[0]->unit_type, "");
  EXPECT_EQ(circle.victory[0]->radius, 50 << 16);
  EXPECT_EQ(circle.defeat[0]->line, 10);
  // A line of -1 counts as not given, while 0 is a real line, so only the Z condition is
  // registered.
  const Controller edge = registered({{"AnyUnitPassesX", "-1"}, {"AnyUnitPassesZ", "0"}});
  // One unit of the header's time is 30 ticks.
  EXPECT_EQ(registered({{"VictoryTimerRunsOut", "1"}}).victory[0]->timer_ticks, 30u);
  EXPECT_EQ(edge.defeat_count, 1);
  EXPECT_EQ(edge.defeat[0]->kind, Kind::any_unit_passes_z);
}

TEST(Scenario, KindsHaveTheirNames) {
  EXPECT_EQ(descriptor(0)->name, "KillEnemyCommander");
  EXPECT_EQ(descriptor(17)->name, "AnyUnitPassesZ");
  EXPECT_EQ(descriptor(18), nullptr);
}

TEST(Scenario, OutcomesTakeSixEvaluations) {
  // The default state needs six evaluations that report a result: five return none and the sixth
  // returns the victory. The calls in between report neither victory nor defeat, and they neither
  // advance nor restart the count.
  OutcomeState state;
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(advance_outcome(state, false, true, false, true, false, false), Outcome::none) << i;
    advance_outcome(state, false, false, false, true, false, false);  // nothing to report: the countdown stands
  }
  EXPECT_EQ(advance_outcome(state, false, true, false, true, false, false), Outcome::victory);

  const auto decide = [](bool campaign, bool victory, bool defeat, bool respawn) {
    // With the countdown already at 0, a single call decides.
    OutcomeState fresh{.countdown = 0, .flags = 0};
    return advance_outcome(fresh, campaign, victory, defeat, true, respawn, false);
  };
  // When victory and defeat arrive together, a campaign counts the victory and other games the
  // defeat. Where respawning is allowed, a defeat turns into a respawn.
  EXPECT_EQ(decide(false, true, true, false), Outcome::defeat);
  EXPECT_EQ(decide(true, true, true, false), Outcome::victory);
  EXPECT_EQ(decide(false, false, true, true), Outcome::respawn);
}

TEST(Scenario, AMatchIsAbandonedWhenNobodyIsLeft) {
  // Nobody connected means defeat, except in a deathmatch, which goes on.
  const auto decide = [](bool deathmatch, i32 connected) {
    OutcomeState state{.countdown = 0, .flags = 0};
    return advance_abandoned_outcome(state, deathmatch, connected);
  };
  EXPECT_EQ(decide(false, 0), Outcome::defeat);
  EXPECT_EQ(decide(false, 1), Outcome::none);
  EXPECT_EQ(decide(true, 0), Outcome::none);
}

TEST(Scenario, APlayerStaysAsLongAsAUnitObeysIt) {
  // carrier_state has only 8 bits, so the air_base flag is moved down from the top byte of the
  // 32-bit state.
  constexpr u8 selectable = unit_state::selectable, air_base = unit_state::air_base >> 24;
  const struct {
    const char* what;
    UnitStatus unit;
    bool stays;
  } cases[] = {
      {"a unit", {.type = 1, .state = selectable}, true},
      {"none", {.type = 0, .state = selectable}, false},
      {"one that obeys nobody", {.type = 1}, false},
      {"a building site", {.type = 1, .state = selectable, .build_remaining = 0.1f}, false},
      {"a gift under way", {.type = 1, .state = selectable, .action_timer = 1}, false},
      {"a passenger", {.type = 1, .state = selectable, .has_carrier = true}, false},
      {"an aircraft on its pad",
       {.type = 1, .state = selectable, .has_carrier = true, .carrier_state = air_base},
       true},
  };
  World world;
  for (const auto& c : cases) {
    Condition condition{.kind = Kind::all_units_killed};
    // The view holds a single unit, so all_units_killed is true exactly when that unit does not
    // count. Being carried rules a unit out unless its carrier is an air base.
    OutcomeView view;
    view.units = {c.unit};
    EXPECT_EQ(evaluate_condition(condition, {world, view, 0, {}}), !c.stays) << c.what;
  }
}

TEST(Scenario, TimeIsUpAtItsTick) {
  World world;
  Condition timer{.kind = Kind::victory_timer_runs_out, .timer_ticks = 30};
  // The limit is inclusive: tick 29 is too early for a timer of 30, and tick 30 is enough.
  EXPECT_FALSE(evaluate_condition(timer, {world, {}, 29, {}}));
  EXPECT_TRUE(evaluate_condition(timer, {world, {}, 30, {}}));
}

// Player 0 asks whether the match is won.
TEST(Scenario, OnlyWhoIsAlliedWithAllThatAreLeftSharesAVictory) {
  // Player 0 wins only if everybody still in the match is allied with everybody else and wants a
  // shared victory. In the last row 0 is allied with both 1 and 2, but these two are enemies of
  // each other, so nobody has won yet.
  const struct {
    const char* what;
    std::vector<std::pair<u8, u8>> friends;
    std::vector<u8> fallen, watching;
    bool won;
    std::vector<u8> for_themselves{};
  } cases[] = {
      {"two allies", {{0, 1}}, {2}, {}, true},
      {"one ally and a watcher", {{0, 1}}, {}, {2}, true},
      {"an enemy is left", {{0, 1}}, {}, {}, false},
      {"all are allies", {{0, 1}, {0, 2}, {1, 2}}, {}, {}, true},
      {"an ally wants it alone", {{0, 1}}, {2}, {}, false, {1}},
      {"one wants it alone", {{0, 1}}, {2}, {}, false, {0}},
      {"one's allies are enemies", {{0, 1}, {0, 2}}, {}, {}, false},
  };
  for (const auto& c : cases) {
    World world;
    for (u8 p = 0; p < 3; ++p) {
      Player& player = world.players[p];
      player.active = player.controller = 1;
      player.player_id = p;
      // Having created units matters as well as owning them: a fallen player below keeps
      // units_created at 5 and drops units_owned to 0, and so has lost its units rather than never
      // had them.
      player.units_owned = player.units_created = 5;
      // setup_index counts from one: player p uses setups[p].
      player.setup_index = p + 1u;
      player.allies[p] = 1;
      world.setups[p].flags2 = setup_flag2::allied_victory;
    }
    for (const auto& [a, b] : c.friends) {
      // An alliance is entered four times, in allies and allied_by of both players, so that both
      // directions agree.
      world.players[a].allies[b] = world.players[b].allies[a] = 1;
      world.players[a].allied_by[b] = world.players[b].allied_by[a] = 1;
    }
    for (const u8 p : c.fallen) world.players[p].units_owned = 0;
    for (const u8 p : c.watching) world.setups[p].options = setup_option::watching;
    // Clearing flags2 takes away allied_victory, which every player was given above.
    for (const u8 p : c.for_themselves) world.setups[p].flags2 = 0;
    Controller controller;
    controller.enabled = 1;
    EXPECT_EQ(victory_check(controller, GameKind::multiplayer, {world, {}, 0, {}}), c.won) << c.what;
  }
}

// --- In a match ---

struct Campaign : test::PayingMatch {
  // merge adds only keys that flat_setup does not have yet; a key present in both keeps the value
  // of flat_setup.
  static test::MatchSetup mission(Keys keys) {
    test::MatchSetup setup = test::flat_setup();
    setup.keys.merge(keys);
    return setup;
  }
  // Player 0 gets its tank and two ticks pass before the test adds any other unit. Tests that need
  // an enemy therefore add one right after construction.
  explicit Campaign(Keys keys) : PayingMatch(mission(std::move(keys))) {
    match->contest->outcome_settings.campaign = true;
    own = add(0, test::type_tank, 200, 200);
    tick(2);
  }
  // Kills a unit without any attacker and gives the match two ticks to deal with it. Goals such as
  // KillUnitType still count such a death, so a test needs no fight.
  void destroy(u16 index) {
    unit(index).death_cause = static_cast<u8>(match_runtime::DeathKind::self_destruction);
    unit(index).state_flags |= unit_state::dying;
    tick(2);
  }
  // Waits up to 400 ticks for any verdict and then compares it, so the wrong verdict fails at once
  // instead of running out of time.
  bool ends_with(Outcome outcome) {
    return run_until([&] { return match->contest->outcome != 0; }, 400) &&
           match->contest->outcome == static_cast<i32>(outcome);
  }
  u16 own = 0;
};

TEST(Scenario, MissionsAreWonAndLost) {
  {
    Campaign match(Keys{{"KillUnitType", "TANK,2"}});
    const u16 first = match.add(1, test::type_tank, 800, 800), second = match.add(1, test::type_tank, 700, 800);
    const u16 other = match.add(1, test::type_builder, 600, 800);
    match.destroy(first);
    match.destroy(other);
    // One tank and a builder are gone, but the goal is two tanks. The 400 ticks are as long as
    // ends_with would wait, so an outcome of 0 here means that the builder was not counted.
    match.tick(400);
    EXPECT_EQ(match->contest->outcome, 0);
    match.destroy(second);
    EXPECT_TRUE(match.ends_with(Outcome::victory));
  }
  {
    Campaign match(Keys{{"MoveUnitToRadius", "TANK,500,490,60"}});
    match.add(1, test::type_tank, 800, 800);
    match.tick(400);
    EXPECT_EQ(match->contest->outcome, 0);
    // The order ends 10 away from the centre at 500,490, well within the radius of 60. The way
    // from 200,200 is about 424 long, hence the longer limit of 1500 ticks.
    issue_ground_move(*match, match.own, test::at(500, 500), false);
    EXPECT_TRUE(match.run_until([&] { return match->contest->outcome == 1; }, 1500));
  }
  {
    Campaign match(Keys{{"UnitTypeKilled", "TANK,1"}});
    // A second tank keeps player 0 in the match, so the defeat can come only from the lost tank
    // that the condition names.
    match.add(0, test::type_tank, 400, 400);
    match.add(1, test::type_tank, 800, 800);
    match.destroy(match.own);
    EXPECT_TRUE(match.ends_with(Outcome::defeat));
  }
}

TEST(Scenario, MissionsWaitForUnitsThatBeginWithAnOrder) {
  Campaign match({});
  match.add(1, test::type_tank, 800, 800);
  // A unit that cannot be selected does not normally keep its player in the match. This one has
  // orders that will make it selectable after a wait, and that must hold off the defeat until it
  // is destroyed.
  match.unit(match.own).state_flags &= ~unit_state::selectable;
  issue_order(*match, match.own, data::mission_types::wait, false, 0, nullptr, 600, 0);
  issue_order(*match, match.own, data::mission_types::make_selectable, true, 0, nullptr, 0, 0);
  match.tick(400);
  EXPECT_EQ(match->contest->outcome, 0);
  match.destroy(match.own);
  EXPECT_TRUE(match.ends_with(Outcome::defeat));
}

TEST(Scenario, OwnLossesWinNoMission) {
  for (const auto& [goal, of] :
       {std::pair{"KillAllOfType", "TANK"}, {"KillUnitType", "TANK,1"}, {"KillAllMobileUnits", "1"}}) {
    Campaign match(Keys{{goal, of}});
    const u16 enemy = match.add(1, test::type_tank, 800, 800);
    // Keeps player 0 alive when its first tank goes. That loss matches every goal in the list by
    // type, yet only the enemy's tank may fulfil it.
    match.add(0, test::type_tank, 400, 400);
    match.destroy(match.own);
    match.tick(400);
    EXPECT_EQ(match->contest->outcome, 0) << goal;
    match.destroy(enemy);
    EXPECT_TRUE(match.ends_with(Outcome::victory)) << goal;
  }
}

TEST(Scenario, LossesOfOneKindEndMissions) {
  for (const auto& [goal, of] : {std::pair{"CommanderKilled", "1"}, {"AllUnitsKilledOfType", "TANK"}}) {
    Campaign match(Keys{{goal, of}});
    // Makes the tank the commander of the first side, so both goals are about the same unit,
    // match.own.
    std::strcpy(match->world.sides[0].commander, "TANK");
    match->world.side_count = 1;
    match->world.players[1].setup_index = 2;
    const u16 other = match.add(0, test::type_builder, 400, 400), enemy = match.add(1, test::type_tank, 800, 800);
    match.add(1, test::type_builder, 700, 800);  // fights on
    // Neither loss may end the mission: the builder has the wrong type, and the enemy's tank has
    // the wrong owner.
    match.destroy(other);
    match.destroy(enemy);
    match.tick(400);
    EXPECT_EQ(match->contest->outcome, 0) << goal;
    match.destroy(match.own);
    EXPECT_TRUE(match.ends_with(Outcome::defeat)) << goal;
  }
}

TEST(Scenario, OnlyTheWantedPrizeWins) {
  Campaign match(Keys{{"CaptureUnitType", "TANK"}});
  // This tank stays with player 1, so the victory below comes from capturing one tank and not from
  // an enemy without units.
  match.add(1, test::type_tank, 700, 700);
  const u16 other = match.add(1, test::type_builder, 600, 800), prize = match.add(1, test::type_tank, 800, 800);
  transfer_unit(*match, other, 0, nullptr);
  match.tick(400);
  EXPECT_EQ(match->contest->outcome, 0);
  transfer_unit(*match, prize, 0, nullptr);
  EXPECT_TRUE(match.ends_with(Outcome::victory));
}

TEST(Scenario, SkirmishesEndWithTheLastUnit) {
  test::PayingMatch match;
  const u16 own = match.add(0, test::type_tank, 200, 200), enemy = match.add(1, test::type_tank, 800, 800);
  match.tick(400);
  EXPECT_EQ(match->contest->outcome, 0);
  match.unit(enemy).state_flags |= unit_state::dying;
  EXPECT_TRUE(match.run_until([&] { return match->contest->outcome != 0; }, 300));
  EXPECT_EQ(match->contest->outcome, 1);
  EXPECT_NE(match.unit(own).type_index, 0);
}

TEST(Scenario, IncomeGoesOnForWhoHasAUnitAgain) {
  test::PayingMatch match;
  const u16 last = match.add(0, test::type_tank, 200, 200);
  match.add(1, test::type_factory, 800, 800);
  // Subtracts two readings of a running total. Each call moves the match forward, so two calls in
  // a row measure different stretches of time, not the same one.
  const auto earned_in = [&](u8 player, u32 ticks) {
    const auto before = match->world.players[player].energy_produced_total;
    match.tick(ticks);
    return match->world.players[player].energy_produced_total - before;
  };
  EXPECT_GT(earned_in(1, 90), 0);
  match.unit(last).state_flags |= unit_state::dying;
  match.tick(31);
  // Player 0 has no unit left, and player 1 stops earning even before a verdict is reached.
  EXPECT_EQ(earned_in(1, 60), 0) << "the match seems to be decided";
  // A new unit for player 0, 91 ticks after the loss, undoes that: both players earn again.
  match.add(0, test::type_factory, 200, 400);
  match.tick(30);
  EXPECT_GT(earned_in(0, 90), 0);
  EXPECT_GT(earned_in(1, 90), 0);
}

TEST(Scenario, AMatchBetweenMachinesEndsWithItsLastPerson) {
  test::PayingMatch match;
  match->contest->outcome_settings.multiplayer = true;
  // Player 0 is now the only person. Once its last unit dies, the match is lost within 10 ticks,
  // although the computer's factory still stands.
  match->world.players[1].controller = controller::computer;
  const u16 last = match.add(0, test::type_tank, 200, 200);
  match.add(1, test::type_factory, 800, 800);
  match.tick(60);
  EXPECT_EQ(match->contest->outcome, 0);
  match.unit(last).state_flags |= unit_state::dying;
  match.tick(10);
  EXPECT_EQ(match->contest->outcome, static_cast<i32>(Outcome::defeat));
}

// --- Participants ---

TEST(Scenario, TheKillBoardMovesEveryoneBetweenDown) {
  World world;
  for (u8 p = 0; p < 4; ++p) {
    world.players[p].controller = 1;
    world.players[p].board_rank = p;
    // Kills are 40, 30, 20 and 10 for ranks 0 to 3, so the board starts in order.
    world.players[p].kills = static_cast<u16>(40 - 10 * p);
  }
  world.players[3].kills = 35;
  // With 35 kills player 3 passes those with 30 and 20 and takes rank 1, and each of them moves
  // down by one. The result is true only when the top is reached, as with 41 kills below.
  EXPECT_FALSE(promote_on_kill_board(world, world.players[3]));
  EXPECT_EQ(world.players[3].board_rank, 1);
  EXPECT_EQ(world.players[1].board_rank, 2);
  EXPECT_EQ(world.players[2].board_rank, 3);
  world.players[3].kills = 41;
  EXPECT_TRUE(promote_on_kill_board(world, world.players[3]));
  EXPECT_EQ(world.players[0].board_rank, 1);
}

}  // namespace
}  // namespace zq::sim::scenario
