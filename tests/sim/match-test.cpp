/*
 * Plays small matches on maps built in memory and checks what becomes of their units, players,
 * stores and trace files. What the match reads while it is built goes into a MatchSetup first;
 * worlds, settings and listener hooks are changed afterwards, before the ticks that depend on
 * them. A dot on the fixture reaches its own helpers, an arrow reaches the Match itself. Helpers
 * such as add take whole world units, while orders and unit positions are 16.16 fixed point, hence
 * the factors of 65536 and the shifts by 16. A plot is 16 world units wide, so a shift by 20 turns
 * a position into a plot.
 */
#include "sim/match-runtime/match.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>
#include <vector>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/scenario/player-setups.h"
#include "support/places.h"

namespace zq::sim::match_runtime {

namespace {

// Units do nothing of their own accord.
test::MatchSetup idle(test::MatchSetup setup) {
  // With no default mission a unit's queue holds just what the test orders, so an empty queue can
  // stand for a finished order.
  for (auto& kind : setup.kinds) kind.definition.default_mission = 0;
  return setup;
}

}  // namespace

// Starts each case from a fresh copy of inputs that a running match has accepted and spoils one
// thing, so that the error can come from that alone. The cases with a null error keep the limits
// exact from the permitted side.
TEST(Match, TellsWhatIsWrongWithItsInputs) {
  test::MatchFixture fixture;
  const OfflineInputs good = fixture->inputs;
  const std::vector<u8> metal(64 * 64);
  // Static, because the spoiling lambdas must capture nothing to become plain function pointers,
  // and because the spans they set still point here when the inputs are checked.
  static const UnitDef one_type;
  static const spatial_state::Plot one_plot;
  static const data::match_rules::UnitTypeRules one_rule;
  const struct {
    const char* error;
    void (*spoil)(OfflineInputs&);
  } cases[] = {
      {nullptr, [](OfflineInputs&) {}},
      {"offline runtime type tables differ", [](OfflineInputs& in) { in.types = in.types.first(2); }},
      {"offline runtime type tables differ", [](OfflineInputs& in) { in.loaded_types = in.loaded_types.first(2); }},
      {"offline runtime type tables differ", [](OfflineInputs& in) { in.type_fields = in.type_fields.first(2); }},
      {"offline runtime type tables differ",
       [](OfflineInputs& in) {
         in.unit_def_overrides = {&one_type, 1};
       }},
      {"unit pool limit would wrap the 16-bit unit count", [](OfflineInputs& in) { in.unit_pool_limit = 6554; }},
      {nullptr, [](OfflineInputs& in) { in.unit_pool_limit = 6553; }},
      {"offline viewpoint outside ten players", [](OfflineInputs& in) { in.viewpoint = 10; }},
      {"runtime terrain values do not match map", [](OfflineInputs& in) { in.metal = in.metal.first(9); }},
      {"sight grid dimensions exceed bounds", [](OfflineInputs& in) { in.sight_width = in.sight_height = 4097; }},
      {nullptr, [](OfflineInputs& in) { in.sight_width = in.sight_height = 4096; }},
      {"sight grid dimensions exceed bounds", [](OfflineInputs& in) { in.sight_width = -1; }},
      {"sight grid dimensions exceed bounds", [](OfflineInputs& in) { in.sight_height = -1; }},
      {nullptr, [](OfflineInputs& in) { in.sight_width = in.sight_height = 0; }},
      {"offline match requires actual scenario definitions", [](OfflineInputs& in) { in.definitions = nullptr; }},
      {"collision terrain does not match map",
       [](OfflineInputs& in) {
         in.collision_terrain = {&one_plot, 1};
       }},
      {"unit type rules do not match the type table",
       [](OfflineInputs& in) {
         in.unit_type_rules = {&one_rule, 1};
       }},
  };
  for (const auto& c : cases) {
    OfflineInputs inputs = good;
    // Gives the map of 64 x 64 plots one metal value per plot, so that the case which keeps only
    // the first nine has something to cut.
    inputs.metal = metal;
    c.spoil(inputs);
    // EXPECT_STREQ takes two null pointers as equal and null as different from any text, so one
    // check serves accepted and refused inputs.
    EXPECT_STREQ(Match::input_error(inputs), c.error);
  }
}

TEST(Match, EveryKindOfUnitComesToLife) {
  test::MatchFixture match(idle(test::flat_setup()));
  for (u16 type : {test::type_builder, test::type_tank, test::type_factory, test::type_aircraft}) {
    // The type number spreads the units along x: the aircraft (1) stands at 250, the builder (2)
    // at 400, the factory (3) at 550 and the tank (4) at 700. Nobody has to share a place with
    // those added before.
    const u16 unit = match.add(0, type, 100 + 150 * type, 300);
    ASSERT_NE(unit, 0) << type;
    match.tick(40);
    EXPECT_EQ(match.unit(unit).health_percent, 100) << type;
  }
  EXPECT_EQ(match->world.players[0].units_owned, 4);
}

// The ridge at column 32 lies at x = 512, between start and goal, and its ford covers z from 480
// to 543. The tank starts at z = 100 and is sent to z = 200, so it has to go far south and come
// back.
TEST(Match, AnOrderTakesAUnitRoundTheRidge) {
  for (bool unknown : {false, true}) {
    test::MatchFixture match(idle(test::ridge_setup()));
    if (unknown) {
      match->world.sight_rules |= sight_flag::mapping;
      // The sight rules change after the match was built, so the buffers are reset under the new
      // rule before any unit is added.
      reset_sight_buffers(*match, true);
    }
    const u16 tank = match.add(0, test::type_tank, 100, 100);
    issue_ground_move(*match, tank, {900 * 65536, 0, 200 * 65536}, false);
    // Waits for the order to leave the queue, not for a position; the checks below then show that
    // it ended at the goal and was not just given up on the way.
    EXPECT_TRUE(match.run_until([&] { return match->unit_views[tank].queue.primary == nullptr; }, 3000));
    EXPECT_NEAR(match.unit(tank).x >> 16, 900, 16);
    EXPECT_NEAR(match.unit(tank).z >> 16, 200, 16);
  }
}

TEST(Match, AskedForNothingItSaysThatItIsNotConfigured) {
  test::MatchFixture match;
  match->contest->outcome_settings.configured = false;
  match->tick();
  EXPECT_STREQ(match->fault.text, "offline tick requires configured outcome identity and alliances");
  // A fault that is still set would fail the test through the fixture, so an expected one is
  // cleared once its text has been compared.
  match->fault.clear();
}

TEST(Match, UnitsAreReportedOnce) {
  test::MatchFixture match;
  struct Heard {
    int created = 0, finished = 0;
  } heard;
  // The hooks hand back a plain user pointer, through which the lambdas find the counters without
  // capturing anything. The counters must outlive every call that may report a unit.
  match->listeners->event_hooks.user = &heard;
  match->listeners->event_hooks.unit_created = [](void* user, zq::World&, u16) {
    ++static_cast<Heard*>(user)->created;
  };
  match->listeners->event_hooks.unit_finished = [](void* user, zq::World&, u16, u16) {
    ++static_cast<Heard*>(user)->finished;
  };
  const u16 frame = match.add(0, test::type_factory, 500, 500, false);
  EXPECT_EQ(heard.finished, 0);
  report_finished(*match, frame, frame);
  // The second report of the same unit must not count: the frame and the tank make two created,
  // but only the frame's first report makes one finished.
  report_finished(*match, frame, frame);
  match.add(0, test::type_tank, 200, 200);
  EXPECT_EQ(heard.created, 2);
  EXPECT_EQ(heard.finished, 1) << "a unit that leaves a factory is reported by whoever builds it";
}

TEST(Match, AReplacedDefinitionKeepsItsCategories) {
  test::MatchFixture match;
  UnitDef replacement = match->state.unit_defs[test::type_tank];
  const u32 category = replacement.category_masks[2];
  // If the tank had no category here, the last comparison would hold even when the replacement's
  // zero was taken over.
  ASSERT_NE(category, 0u);
  replacement.max_damage = 77;
  replacement.category_masks[2] = 0;
  replace_unit_def(*match, test::type_tank, replacement);
  EXPECT_EQ(match->state.unit_defs[test::type_tank].max_damage, 77u);
  EXPECT_EQ(match->state.unit_defs[test::type_tank].category_masks[2], category);
}

// A unit definition holds numbers that count from 1, so the mask is found at the number less one.
// Entries 0 to 2 belong to the weapons and entry 3 to the targets not to chase. Addresses are
// compared, not contents, so two weapons with equal masks are still told apart; they point into
// the fixture's own setup.
TEST(Match, EachWeaponHasTargetsOfItsOwn) {
  test::MatchFixture match;
  const auto& given = match.setup.kinds[test::type_tank].categories;
  const UnitDef& tank = match->state.unit_defs[test::type_tank];
  for (u32 weapon = 0; weapon < 3; ++weapon) {
    EXPECT_EQ(match->state.category_masks[tank.category_masks[weapon] - 1], &given.bad_targets[weapon]) << weapon;
  }
  EXPECT_EQ(match->state.category_masks[tank.category_masks[3] - 1], &given.no_chase);
}

TEST(Match, LongNamesAreCutWhereTheirRoomEnds) {
  test::MatchSetup setup = test::flat_setup();
  setup.kinds[test::type_tank].definition.name = std::string(40, 'x');
  test::MatchFixture match(setup);
  EXPECT_EQ(match->state.unit_defs[test::type_tank].name, std::string(31, 'x'));
}

TEST(Match, WhoComesBackHasTheStoresThatTheHostChose) {
  test::MatchFixture match(idle(test::flat_setup()));
  zq::World& world = match->world;
  const zq::Player& player = world.players[0];
  // Respawning finds the commander's type by this name, so it must match a definition of the
  // fixture.
  std::strcpy(world.sides[0].commander, "TANK");
  // The host is player 1 while player 0 comes back, which shows that the stores come from the
  // host's setup and not from the player's own.
  world.setups[1].flags = setup_flag::host;
  world.setups[1].metal = 15, world.setups[1].energy = 30;
  match.add(1, test::type_factory, 500, 500);  // somebody to play against
  for (u32 life = 1; life <= 20; ++life) {
    respawn_local_commander(*match);
    ASSERT_EQ(player.units_owned, life);
    // The earlier commanders stay alive, so the newest one is the last of the player's units in
    // use.
    const zq::Unit& commander = player_units(world, player)[life - 1];
    EXPECT_EQ(commander.type_index, test::type_tank);
    // Not at the edge of the map, which is 1024 wide.
    EXPECT_TRUE(std::min(commander.x, commander.z) >> 16 >= 102 && std::max(commander.x, commander.z) >> 16 < 922);
  }
  match.tick(60);
  // The host's numbers count in hundreds: 15 gives 1500 metal and 30 gives 3000 energy. Twenty
  // commanders add 100 each, which makes 3500 and 5000.
  EXPECT_EQ(player.metal, 1500 + 20 * 100) << "what the host chose, and what each of them can carry";
  EXPECT_EQ(player.energy, 3000 + 20 * 100);
}

TEST(Match, WhoComesBackToAWorldOfLavaStandsAboveIt) {
  test::MatchSetup setup = idle(test::flat_setup());
  setup.keys["lavaworld"] = "1";
  setup.map.sea_level = 20;
  // Raises the eastern half, from column 32 on, to one above the sea level of 20; the western half
  // keeps the height of the flat map.
  for (u32 plot = 0; plot < setup.map.attributes.size(); ++plot) {
    if (plot % setup.map.width >= 32) setup.map.attributes[plot].height = 21;
  }
  test::MatchFixture match(setup);
  std::strcpy(match->world.sides[0].commander, "TANK");
  // Several lives, since a single one could land on the dry half by luck.
  for (int life = 0; life < 10; ++life) respawn_local_commander(*match);
  for (const zq::Unit& unit : player_units(match->world, match->world.players[0]).first(10)) {
    // Dry land begins at 32 * 16 = 512; the check leaves one plot of tolerance and asks for 496.
    EXPECT_GE(unit.x >> 16, 31 * 16);
  }
}

TEST(Match, WhoComesBackHasRoomToAllSides) {
  constexpr u32 first = 12, last = 44;  // plots of a plain between crags
  test::MatchSetup setup = idle(test::flat_setup());
  for (u32 plot = 0; plot < setup.map.attributes.size(); ++plot) {
    const u32 column = plot % setup.map.width, row = plot / setup.map.width;
    const bool plain = std::min(column, row) >= first && std::max(column, row) <= last;
    // Outside the plain the heights jump between 20 and 200 from one column to the next. The width
    // is even, so the jumps line up as stripes from north to south.
    if (!plain) setup.map.attributes[plot].height = plot % 2 ? 20 : 200;
  }
  test::MatchFixture match(setup);
  std::strcpy(match->world.sides[0].commander, "TANK");
  constexpr u32 lives = 25;
  for (u32 life = 0; life < lives; ++life) respawn_local_commander(*match);
  // Both start beyond what a unit's plot can improve on, so the first unit replaces them. The
  // bounds checked below are exact: the lives must reach both ends of the permitted band, not
  // merely stay inside it.
  i32 least = 64, most = 0;
  for (const zq::Unit& unit : player_units(match->world, match->world.players[0]).first(lives)) {
    least = std::min({least, unit.x >> 20, unit.z >> 20});
    most = std::max({most, unit.x >> 20, unit.z >> 20});
  }
  EXPECT_EQ(least, 15) << "a sixteenth of the map from the crags";
  EXPECT_EQ(most, 39);
}

// Player 0 loses his only unit in both runs. As host he gets one notice and his outcome stays 0;
// when player 1 is host, the outcome becomes 2 and no notice comes. Three players are needed so
// that two opponents remain after the defeat.
TEST(Match, ADefeatedHostStaysSoThatTheOthersCanGoOn) {
  for (const u8 host : {0, 1}) {
    test::MatchSetup setup = idle(test::flat_setup());
    setup.players = 3;
    test::MatchFixture match(setup);
    match->contest->outcome_settings.multiplayer = match->contest->outcome_settings.host_watch = true;
    match->world.setups[host].flags = setup_flag::host;
    std::vector<WatchNotice> heard;
    match->listeners->watcher_hook = {&heard, [](void* user, WatchNotice notice) {
                                        static_cast<std::vector<WatchNotice>*>(user)->push_back(notice);
                                      }};
    const u16 own = match.add(0, test::type_tank, 100, 100);
    match.add(1, test::type_tank, 900, 900);
    match.add(2, test::type_tank, 100, 900);
    match.tick(40);
    kill_unit(*match, own, DeathKind::left_wreck);
    match.tick(300);
    EXPECT_EQ(match->contest->outcome, host == 0 ? 0 : 2);
    // Builds a list of one notice or of none, so a notice that comes twice fails as well.
    EXPECT_EQ(heard, std::vector<WatchNotice>(host == 0 ? 1 : 0, WatchNotice::host_stays));
  }
}

TEST(Match, WhoWatchesHearsWhetherOthersNeedHisMachine) {
  for (const bool others : {false, true}) {
    test::MatchSetup setup = idle(test::flat_setup());
    setup.players = 3;
    test::MatchFixture match(setup);
    match->world.players[1].controller = controller::computer;
    match->world.players[2].active = others;
    // Starts with a notice that neither run expects, so a hook that is never called fails the test
    // too.
    WatchNotice heard = WatchNotice::ask;
    match->listeners->watcher_hook = {
        &heard, [](void* user, WatchNotice notice) { *static_cast<WatchNotice*>(user) = notice; }};
    // Player 1 is a computer in both runs; only whether player 2 is active decides if the computer
    // still needs this machine.
    become_watcher(*match, match->world.setups[0]);
    EXPECT_EQ(heard, others ? WatchNotice::computers_need_this_machine : WatchNotice::quiet);
  }
}

TEST(Match, FramesOnlyHealWhereTheRulesLetThem) {
  for (const bool skips : {false, true}) {
    test::MatchSetup setup = idle(test::flat_setup());
    setup.kinds[test::type_tank].definition.heal_time = 100;
    setup.rules.repair_healtime_self_heal = {.on = true, .skip_under_construction = skips};
    test::MatchFixture match(setup);
    const u16 tank = match.add(0, test::type_tank, 100, 100), frame = match.add(0, test::type_tank, 300, 100);
    // Both units start with the same health, and the finished tank is the control: it heals in
    // both runs, so a frame that stays at 100 was left out by the rule.
    match.unit(tank).health = match.unit(frame).health = 100;
    match.unit(frame).build_remaining = 0.5f;
    match.tick(60);
    EXPECT_GT(match.unit(tank).health, 100);
    EXPECT_EQ(match.unit(frame).health > 100, !skips);
  }
}

TEST(Match, WhoeverAnnouncesAnAllianceIsStillHisOwnFriend) {
  test::MatchFixture match;
  zq::Player& player = match->world.players[0];
  // Clears the player's own entry as well, which an announcement may leave empty; he must still
  // count as allied with himself. The alliance with player 1 holds in one direction only.
  player.allies[0] = 0, player.allies[1] = 1;
  follow_player_alliances(*match, 0);
  EXPECT_TRUE(allied(*match, 0, 0));
  EXPECT_TRUE(allied(*match, 0, 1));
  EXPECT_FALSE(allied(*match, 1, 0)) << "until he is answered";
}

TEST(Match, FramesAreFinishedByWhoIsThere) {
  test::MatchFixture match;
  const u16 frame = match.add(0, test::type_tank, 100, 100, false),
            builder = match.add(0, test::type_builder, 300, 100);
  // Index 0 is what add answers for a refused unit, 20 is a slot in which nobody was placed, and
  // 65535 is the largest index a u16 can hold. Each is tried as the frame and as the builder, and
  // none may change the frame.
  for (const u16 nobody : {u16{0}, u16{20}, u16{65535}}) {
    finish_unit(*match, frame, nobody);
    finish_unit(*match, nobody, builder);
  }
  EXPECT_EQ(match.unit(frame).build_remaining, 1);
  finish_unit(*match, frame, builder);
  EXPECT_EQ(match.unit(frame).build_remaining, 0);
}

TEST(Match, AMovementClassThatNobodyKnowsIsToldByName) {
  test::MatchSetup setup = test::flat_setup();
  setup.kinds[test::type_tank].definition.movement_class_name = "HOVERSH9";
  setup.kinds[test::type_tank].definition.movement_class = 0;
  test::MatchFixture match(setup);
  // Calls the match directly, as the unit is meant to be refused; the place is therefore in fixed
  // point.
  match->create({.player = 0, .type = test::type_tank, .place = {100 << 16, 0, 100 << 16}});
  EXPECT_STREQ(match->fault.text, "movement class pointer has not been resolved");
  match->fault.clear();
}

TEST(Match, HasAMapForEachMovementClass) {
  test::MatchSetup setup = test::flat_setup();
  constexpr u32 classes = 300;
  // Adds 299 copies of the tank with the classes 2 to 300, behind the fixture's own types so that
  // their numbers stay valid.
  for (u32 i = 1; i < classes; ++i) {
    test::FixtureKind kind = setup.kinds[test::type_tank];
    kind.definition.movement_class = i + 1;
    setup.kinds.push_back(std::move(kind));
  }
  test::MatchFixture match(std::move(setup));
  EXPECT_FALSE(match->fault.set) << match->fault.text;
  for (const u32 key : {1u, 32u, 33u, classes}) EXPECT_NE(movement_map(*match, key), nullptr) << key;
  // The last type is the copy with class 300, so the drive below needs the map of the highest
  // class.
  const u16 tank = match.add(0, static_cast<u16>(match->world.unit_def_count - 1), 200, 200);
  issue_ground_move(*match, tank, {500 * 65536, 0, 200 * 65536}, false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(tank).x > 480 * 65536; }, 1000));
}

TEST(Match, ATraceHoldsEveryTick) {
  const test::TemporaryFolder folder;
  const std::string digests = folder.path() / "digests", units = folder.path() / "units";
  {
    test::MatchFixture match(idle(test::flat_setup()));
    ASSERT_TRUE(record_trace(*match, digests, units));
    // Neither a folder that does not exist nor a device on which every write fails, as on Linux's
    // /dev/full, may count as a started trace. The trace begun before must go on: its three ticks
    // are still expected below.
    EXPECT_FALSE(record_trace(*match, folder.path() / "nowhere" / "digests", ""));
    EXPECT_FALSE(record_trace(*match, "/dev/full", ""));
    const u16 tank = match.add(0, test::type_tank, 200, 200);
    issue_ground_move(*match, tank, {500 * 65536, 0, 200 * 65536}, false);
    match.tick(3);
  }
  std::ifstream file(digests, std::ios::binary);
  const std::string bytes((std::istreambuf_iterator<char>(file)), {});
  // A header of 16 bytes and 192 for each tick make 16 + 3 * 192 = 592.
  ASSERT_EQ(bytes.size(), 16 + 3 * 192u);
  EXPECT_EQ(bytes.substr(0, 4), "ZQT1");
  // The second record starts at 16 + 192 = 208, and its tick number lies four bytes further on.
  EXPECT_EQ(bytes[16 + 192 + 4], 2) << "the second tick";
  std::ifstream log(units);
  std::string line;
  ASSERT_TRUE(std::getline(log, line));
  // Searching backwards from position 0 can only match at the start of the line. Type 4 is the
  // tank's place in FixtureType.
  EXPECT_EQ(line.rfind("tick=1 slot=1 type=4 owner=0 ", 0), 0u) << line;
  EXPECT_NE(line.find(" visible_primary_commands=1 primary_command0_kind=26 "), line.npos) << line;
}

}  // namespace zq::sim::match_runtime
