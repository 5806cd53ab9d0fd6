/*
 * Checks how the units of a mission enter a match: where they stand, which orders their scripts
 * turn into, how they are found by name, when late ones arrive and who gets which start position.
 * Some tests call the rules directly on small hand-made worlds, with hooks that only record what
 * they are asked to do. Others create the units in a whole match and then read the order queue of
 * the newest unit of a type, or let the match run until the work is done.
 */
#include "sim/match-runtime/units/mission-units.h"

#include <gmock/gmock.h>

#include <array>
#include <cstring>
#include <vector>

#include "data/campaigns/mission-records.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/paying-match.h"
#include "sim/rules/scenario/mission-units.h"

namespace zq::sim::mission_units {
namespace {

namespace kinds = data::mission_types;
using testing::ElementsAre;

// Takes x in whole map units and stores it as 16.16 fixed point. Height 20 and z 300 are the same
// for all; the height matters below, where a unit off the map keeps it.
MissionUnit unit_of(const char* type, const char* script, i32 x = 300, u8 player = 1) {
  MissionUnit unit;
  unit.unit_name = type;
  unit.initial_mission = script;
  unit.x = x << 16;
  unit.y = 20 << 16;
  unit.z = 300 << 16;
  unit.player = player;
  return unit;
}

struct Missions : test::PayingMatch {
  using PayingMatch::PayingMatch;
  // Lists the order kinds of the newest unit of the type, first order first. The visitor is a
  // plain function, so the list reaches it through the user pointer.
  std::vector<u8> orders(u16 type) {
    std::vector<u8> result;
    visit_primary_queue(
        *match, newest(type),
        [](void* user, const match_runtime::QueuedCommandView& order) {
          static_cast<std::vector<u8>*>(user)->push_back(order.kind);
        },
        &result);
    return result;
  }
};

TEST(MissionUnits, StandOnTheGroundAtTheirPlace) {
  std::vector<MapPlot> plots(30 * 30);
  for (MapPlot& plot : plots) plot.height = 90;
  // Cells are 16 wide, so x 400 falls in column 25 and z 300 in row 18, which is 300 / 16 rounded
  // down.
  plots[18 * 30 + 25].height = 70;  // beneath x 400, z 300
  UnitDef def{};
  std::strcpy(def.unit_name, "TANK");
  zq::World world;
  world.plots = plots.data();
  world.width_cells = world.height_cells = 30;
  world.unit_defs = &def;
  world.unit_def_count = 1;
  FixedVec3 place;
  Hooks hooks;
  hooks.user = &place;
  // Notes the place and creates nothing; the position is all that this test needs.
  hooks.create_unit = [](void* user, u8, u16, const FixedVec3& position, bool, u32, u16) -> Unit* {
    *static_cast<FixedVec3*>(user) = position;
    return nullptr;
  };
  // The map is 30 * 16 = 480 wide, so 479 is the last place inside and takes the ground's height.
  // At 480 or -1 there is no ground to ask, and the unit keeps its own height of 20.
  const struct {
    i32 x, z, height;
  } cases[] = {{400, 300, 70}, {0, 0, 90},    {479, 479, 90}, {-1, 300, 20},
               {480, 300, 20}, {400, -1, 20}, {400, 480, 20}};
  for (const auto& c : cases) {
    MissionUnit unit = unit_of("TANK", "", c.x);
    unit.z = c.z * 65536;
    create_map_unit(world, unit, 0, 0, hooks);
    EXPECT_EQ(place.y, c.height << 16) << c.x << " " << c.z;
  }
}

TEST(MissionUnits, ScriptedEndsTakeWhoIsThere) {
  Unit units[4]{};
  units[1].type_index = units[3].type_index = 7;
  units[2].type_index = 9;
  zq::World world;
  world.units = units;
  world.unit_count = 4;
  std::vector<Unit*> killed;
  Hooks hooks;
  hooks.user = &killed;
  // Only records the unit and leaves its type in place, so the later calls still find the units
  // that were already named.
  hooks.kill = [](void* user, Unit& unit, auto) { static_cast<std::vector<Unit*>*>(user)->push_back(&unit); };
  kill_units_of_type(world, 7, hooks);
  EXPECT_THAT(killed, ElementsAre(&units[1], &units[3]));
  killed.clear();
  kill_units_of_type(world, 0, hooks);
  EXPECT_TRUE(killed.empty()) << "a slot without a unit has type 0";
  kill_all_units(world, hooks);
  EXPECT_THAT(killed, ElementsAre(&units[1], &units[2], &units[3]));
}

TEST(MissionUnits, ScriptsBecomeOrders) {
  struct Case {
    const char* script;
    std::vector<u8> orders;
  };
  // Letters count in either case, and an M without a place still gives a move. After most orders
  // the unit is made selectable at the end, once only even if the script says S itself;
  // suppressing and patrolling get no such ending. Unknown names and letters are dropped, which
  // can leave no orders at all.
  const Case cases[] = {
      {"M 100 200, W 2.5, S", {kinds::move_ground, kinds::wait, kinds::make_selectable}},
      {"m 100 200, M", {kinds::move_ground, kinds::move_ground, kinds::make_selectable}},
      {"A BUILDER", {kinds::attack_unit_type, kinds::make_selectable}},
      {"A 500 700", {kinds::suppress}},
      {"P 100 200 3,P 300 400", {kinds::patrol, kinds::patrol}},
      {"G guard", {kinds::follow_ground, kinds::make_selectable}},
      {"A NOBODY, G NOBODY, X", {}},
  };
  for (const Case& c : cases) {
    Missions match;
    // Serves as the builder that one script attacks by type and as the one that another follows by
    // its name, written there in small letters.
    MissionUnit charge = unit_of("BUILDER", "", 500);
    charge.ident = "Guard";
    const MissionUnit units[] = {charge, unit_of("TANK", c.script)};
    ASSERT_TRUE(match_runtime::create_mission_units(*match, units));
    EXPECT_EQ(match.orders(test::type_tank), c.orders) << c.script;
    // A unit with orders from its script starts out not selectable, while one without can be
    // selected at once.
    const bool busy = !c.orders.empty();
    EXPECT_EQ((match.unit(match.newest(test::type_tank)).state_flags & unit_state::selectable) == 0, busy) << c.script;
  }
}

TEST(MissionUnits, WhoShareANameAreFoundOneAfterTheOther) {
  std::vector<MissionUnit> units{unit_of("TANK", ""), unit_of("BUILDER", ""), unit_of("TANK", ""), unit_of("TANK", "")};
  // The builder is found under its own name, the others under that of their type.
  units[1].ident = "Tank";
  std::array<Unit, 5> made;
  // Runs parallel to the list of units, so a unit that was not created leaves a null in its place
  // and the search has to step over it.
  Unit* created[] = {&made[0], &made[1], nullptr, &made[3]};  // there was no room for the third
  const CreatedUnits all{units.data(), created, 4};
  EXPECT_EQ(find_script_unit(all, "tank", nullptr), &made[0]);
  EXPECT_EQ(find_script_unit(all, "tank", &made[0]), &made[1]);
  EXPECT_EQ(find_script_unit(all, "tank", &made[1]), &made[3]);
  EXPECT_EQ(find_script_unit(all, "tank", &made[3]), nullptr);
  // A unit that is not in the list gives no place to go on from, so nothing is found.
  EXPECT_EQ(find_script_unit(all, "tank", &made[4]), nullptr);
  EXPECT_EQ(find_script_unit(all, "", nullptr), nullptr) << "most have no name of their own";
  // With a count of 3 the fourth unit is out of reach, and the third was never made.
  EXPECT_EQ(find_script_unit({units.data(), created, 3}, "tank", &made[1]), nullptr);
}

TEST(MissionUnits, TypesToAttackMayBeginLikeNumbers) {
  // The usual number parsers accept INF and NAN as well as digits, so a name that begins this way
  // could be taken for a place to fire at, as in "A 500 700".
  for (const std::string name : {"INFANTRY", "NANOTANK", "4WHEELER"}) {
    test::MatchSetup setup = test::flat_setup();
    // Types are sorted by name.
    const u16 type = name[0] == '4' ? test::type_aircraft : test::type_factory;
    setup.kinds[type].definition.unit_name = name;
    Missions match(std::move(setup));
    const std::string script = "a " + name;
    const MissionUnit units[] = {unit_of("TANK", script.c_str())};
    ASSERT_TRUE(match_runtime::create_mission_units(*match, units));
    EXPECT_THAT(match.orders(test::type_tank), ElementsAre(kinds::attack_unit_type, kinds::make_selectable)) << name;
  }
}

TEST(MissionUnits, BuildersBuildWhatTheirScriptSays) {
  for (const bool flies : {false, true}) {
    test::MatchSetup setup = test::flat_setup();
    data::unit_definitions::UnitDefinition& builder = setup.kinds[test::type_builder].definition;
    if (flies) builder.unit_flags |= unit_flag_can_fly;
    builder.cruise_alt = 60;
    Missions match(std::move(setup));
    const MissionUnit units[] = {unit_of("BUILDER", "B FACTORY 1 500 500")};
    ASSERT_TRUE(match_runtime::create_mission_units(*match, units));
    EXPECT_TRUE(match.run_until(
        [&] {
          // The newest unit is 0 until the factory has been placed, and that has to be ruled out
          // before its progress is read. It is finished when nothing remains to be built.
          const u16 factory = match.newest(test::type_factory);
          return factory && match.unit(factory).build_remaining == 0;
        },
        2000))
        << flies;
  }
}

TEST(MissionUnits, UnknownPlayersAreReportedOnce) {
  Missions match;
  const MissionUnit units[] = {unit_of("TANK", "", 300, 7), unit_of("TANK", "", 400, 8), unit_of("TANK", "", 500)};
  EXPECT_TRUE(match_runtime::create_mission_units(*match, units));
  // Players 7 and 8 are both unknown, but the first message stays. Creation still succeeds, and
  // the third unit is made.
  EXPECT_STREQ(match->fault.text, "Player number 7 invalid for unit TANK");
  match->fault.clear();
  EXPECT_NE(match.newest(test::type_tank), 0);
}

TEST(MissionUnits, LateUnitsComeInTheirOrder) {
  std::vector<MissionUnit> units(4, unit_of("TANK", ""));
  units[0].creation_countdown = 30;
  units[1].creation_countdown = units[3].creation_countdown = 10;
  i32 indices[4] = {};
  // The unit without a countdown is left out, and those with equal countdowns keep the order of
  // the list: 1 and 3 with 10, then 0 with 30.
  ASSERT_EQ(order_timed_map_units(units, indices), 3u);
  EXPECT_THAT(std::span(indices).first(3), ElementsAre(1, 3, 0));
  // One step of the countdown is 30 ticks, so 10 falls due at tick 300 and not before.
  EXPECT_FALSE(timed_map_unit_due(units[1], 299));
  EXPECT_TRUE(timed_map_unit_due(units[1], 300));
  MapUnitPick picks[4];
  // At the start only the unit without a countdown is picked.
  EXPECT_EQ(pick_start_map_units(units, 0, false, {}, picks), 1u);
  EXPECT_EQ(picks[0].index, 2);
}

TEST(MissionUnits, ComputersStartBehindHumans) {
  i32 positions[player_count] = {3, 1, 2, -1, -1, -1, -1, -1, -1, -1}, current = 3;
  const u8 controllers[player_count] = {1, 2, 2};
  // The human at position 3 changes places with the computer at 2, and the current position
  // follows from 3 to 2.
  EXPECT_EQ(move_computer_last(positions, controllers, current), 0);
  EXPECT_EQ(positions[0], 2);
  EXPECT_EQ(positions[2], 3);
  EXPECT_EQ(current, 2);
  EXPECT_EQ(move_computer_last(positions, controllers, current), 3);
}

TEST(MissionUnits, OnlyTheNeutralPlayersMakeAMapNeedANeutralOne) {
  // Player 10 is still an ordinary one; 11 is the first number here that calls for a neutral
  // player.
  EXPECT_FALSE(has_neutral_map_units(std::array{unit_of("TANK", "", 300, 1), unit_of("TANK", "", 300, 10)}));
  EXPECT_TRUE(has_neutral_map_units(std::array{unit_of("TANK", "", 300, 1), unit_of("TANK", "", 300, 11)}));
}

}  // namespace
}  // namespace zq::sim::mission_units
