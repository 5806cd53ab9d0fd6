// Units that carry others, stand where they are put, and buildings that find their ground.
#include "sim/match-runtime/land/placement.h"

#include <gtest/gtest.h>

#include <vector>

#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

// Follows the carrier's list from its first passenger through next_carried to no_unit. The newest
// passenger comes first, and a link back into the list would keep this loop from ending.
std::vector<u16> passengers(Match& match, u16 carrier) {
  std::vector<u16> units;
  for (UnitRef next = match.state.units[carrier].first_carried; next != no_unit;
       next = match.state.units[next.index].next_carried) {
    units.push_back(next.index);
  }
  return units;
}

// Takes whole map units, 16 to a plot, and reads the plots row by row: 200, 200 is plot 12 of row
// 12. Nothing checks the range, so x and z must lie on the map.
u16 ground_occupant(Match& match, i32 x, i32 z) {
  return match.land->spatial_world.plots[static_cast<std::size_t>(z / 16) * match.land->spatial_world.width + x / 16]
      .ground_occupant.index;
}

}  // namespace

// A carrier's passengers form a linked list, so taking one out has to mend both the list and the
// passenger's own link. The middle part asks which links are refused: those to oneself, to or from
// a unit already in another role, and to numbers that name no unit.
TEST(Carrying, PassengersLeaveInAnyOrder) {
  test::MatchFixture match;
  const u16 carrier = match.add(0, test::type_builder, 100, 100), first = match.add(0, test::type_tank, 200, 200),
            second = match.add(0, test::type_tank, 300, 300);
  set_carry_link(*match, first, carrier, 0, 1);
  // The new passenger goes in front, hence the order second, first below. With -1 instead of a
  // piece to hang on, it is carried inside.
  set_carry_link(*match, second, carrier, -1, 1);
  EXPECT_EQ(passengers(*match, carrier), (std::vector<u16>{second, first}));
  EXPECT_EQ(loaded_child_count(*match, match.unit(carrier)), 2u);
  EXPECT_TRUE(match.unit(second).state_flags & unit_state::carried_inside);
  EXPECT_EQ(match->unit_views[first].queue.primary->kind, data::mission_types::be_carried);

  EXPECT_FALSE(carry_link_accepted(*match, carrier, first)) << "who carries can't be carried";
  const u16 free = match.add(0, test::type_tank, 500, 500);
  EXPECT_FALSE(carry_link_accepted(*match, free, free)) << "nobody carries itself";
  EXPECT_FALSE(carry_link_accepted(*match, free, 65535)) << "a number that another machine may name";
  EXPECT_TRUE(carry_link_accepted(*match, free, carrier));
  // Here the would-be carrier is itself a passenger, so passengers can't carry others in turn.
  EXPECT_FALSE(carry_link_accepted(*match, match.add(0, test::type_tank, 400, 400), first));
  EXPECT_FALSE(carry_link_accepted(*match, match.add(0, test::type_factory, 600, 600), carrier)) << "buildings stay";

  // The first passenger is now the last of the list, so this takes out the tail while the head
  // stays.
  set_down(*match, first);
  EXPECT_EQ(passengers(*match, carrier), std::vector<u16>{second});
  EXPECT_EQ(match.unit(first).carried_by, no_unit);
}

TEST(Carrying, WhoIsSetDownElsewhereMovesOnFromThere) {
  test::MatchFixture match;
  const u16 carrier = match.add(0, test::type_builder, 100, 100), tank = match.add(0, test::type_tank, 120, 200);
  set_carry_link(*match, tank, carrier, 0, 1);
  // Written straight into the unit, past place_unit, as happens to a load that moves with its
  // carrier. 120 and 136 lie on either side of 128, so set_down must enter the tank where it is
  // now and not where it was picked up.
  match.unit(tank).x = 136 * 65536;  // over a border of the map's buckets
  set_down(*match, tank);
  // One short move and one long one. If set_down had left the tank in its old bucket, taking it
  // out of there would show here as a fault.
  for (const i32 x : {152, 408}) {
    place_unit(*match, match->slots[tank], x * 65536, 20 * 65536, 200 * 65536, 1);
    EXPECT_EQ(ground_occupant(*match, x, 200), tank);
    EXPECT_FALSE(match->fault.set);
  }
}

// Outside the map there are no plots to enter a unit in, so linking, moving back in and dying each
// have to work from x = -40 without a fault.
TEST(Carrying, AnAircraftIsTakenInBeyondTheEdgeOfTheMap) {
  test::MatchFixture match;
  const u16 pad = match.add(0, test::type_builder, 40, 100), plane = match.add(0, test::type_aircraft, 100, 100);
  unit_spawn::Slot& slot = match->slots[plane];
  place_unit(*match, slot, -40 * 65536, 60 * 65536, 100 * 65536, 2);
  set_carry_link(*match, plane, pad, 0, 2);
  place_unit(*match, slot, 40 * 65536, 60 * 65536, 100 * 65536, 2);
  EXPECT_EQ(match.unit(plane).x, 40 * 65536);
  EXPECT_FALSE(match->fault.set);

  // Carrier 0 is no unit, so this undoes the link. The plane can then be put outside and be taken
  // in once more, this time to die there.
  set_carry_link(*match, plane, 0, -1, 2);
  place_unit(*match, slot, -40 * 65536, 60 * 65536, 100 * 65536, 2);
  set_carry_link(*match, plane, pad, 0, 2);
  kill_unit(*match, plane, DeathKind::self_destruction);
  // A type_index of 0 marks the slot as empty, which shows that the death has gone through to the
  // removal.
  EXPECT_EQ(match.unit(plane).type_index, 0) << "it dies there, too";
  EXPECT_FALSE(match->fault.set);
}

TEST(Carrying, ASecondWordStopsTheSelfDestruction) {
  test::MatchFixture match;
  const u16 units[] = {match.add(0, test::type_tank, 100, 100), match.add(0, test::type_tank, 200, 200)};
  // The span holds the first tank only, so that one counts down from 5 and the other does not.
  toggle_self_destruct(*match, {units, 1});
  EXPECT_EQ(self_destruct_remaining(*match, units[0]), 5u);
  // Now both are named and one already counts. The call must not treat them one by one, or the
  // first would stop and the second start.
  toggle_self_destruct(*match, units);
  EXPECT_EQ(self_destruct_remaining(*match, units[0]), 0u);
  EXPECT_EQ(self_destruct_remaining(*match, units[1]), 0u) << "one that counts down stops them all";
}

// At 208 the tank stands on the border of plots 12 and 13, and covers the plot at 200, which is
// number 12. After the move the old plot must read 0 again, or the ground would stay taken by a
// unit that has left.
TEST(Placement, AUnitTakesItsPlotsAlong) {
  test::MatchFixture match;
  const u16 tank = match.add(0, test::type_tank, 208, 208);
  ASSERT_EQ(ground_occupant(*match, 200, 200), tank);
  place_unit(*match, match->slots[tank], 408 * 65536, 20 * 65536, 208 * 65536, 1);
  EXPECT_EQ(ground_occupant(*match, 200, 200), 0);
  EXPECT_EQ(ground_occupant(*match, 400, 200), tank);
}

TEST(Placement, TheCommanderIsPutOnTheMapOnly) {
  test::MatchFixture match;
  const u16 commander = match.add(0, test::type_builder, 208, 208);
  // Placement is open only between begin_commander_placement and finish_commander_placement; the
  // same call is refused before and after.
  EXPECT_FALSE(place_commander(*match, 300, 300)) << "not yet asked for";
  begin_commander_placement(*match);
  // scroll_width is the first x beyond the map, so the bound itself is already refused.
  EXPECT_FALSE(place_commander(*match, match->world.scroll_width, 300));
  // A quarter of a map unit in 16.16 fixed point. Placing sets the whole part and keeps this
  // fraction, as the sums below show.
  match.unit(commander).x += 0x4000, match.unit(commander).z += 0x4000;
  EXPECT_TRUE(place_commander(*match, 304, 300));
  EXPECT_EQ(match.unit(commander).x, 304 * 65536 + 0x4000);
  EXPECT_EQ(match.unit(commander).z, 300 * 65536 + 0x4000);
  finish_commander_placement(*match);
  EXPECT_FALSE(place_commander(*match, 400, 300));
}

// building_site answers 0 for a refusal, otherwise 0x100 with the ground's height of 20 added, 276
// here. The tank in plot 10 stands inside a factory begun at 8, the other player's in plot 20
// inside one begun at 18.
TEST(BuildSites, TheGroundDecides) {
  test::MatchSetup setup = test::ridge_setup();
  setup.kinds[test::type_factory].metadata.max_slope = 30;
  setup.rules.orders_build_site_kickout = {.on = true, .place_over_own_units = true};
  test::MatchFixture match(std::move(setup));
  // All ground is made known and in sight, so that no row is refused for what the player hasn't
  // seen.
  for (u16& cell : match->knowledge->sight_grid.mapped) cell = 0xFFFF;
  for (auto& coverage : match->knowledge->coverage_grids) std::fill(coverage.begin(), coverage.end(), u16{1});
  const u16 own = match.add(0, test::type_tank, 10 * 16 + 8, 10 * 16 + 8);
  match.add(1, test::type_tank, 20 * 16 + 8, 10 * 16 + 8);
  const struct {
    i32 column, row;
    u16 site;
    const char* why;
  } cases[] = {
      {5, 20, 0x100 + 20, "free ground"}, {0, 20, 0, "the edge of the map"},  {58, 20, 0, "the far edge"},
      {28, 40, 0, "too steep"},           {8, 8, 0x100 + 20, "own units go"}, {18, 8, 0, "others don't"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(building_site(*match, test::type_factory, c.column, c.row, 0, 0, {}), c.site) << c.why;
  }
  bool stands = false;
  // Asks once more for the site with the own tank on it. The site is still granted, and the flag
  // tells the caller that units have to move first.
  building_site(*match, test::type_factory, 8, 8, 0, 0, {.own_unit_stands = &stands});
  EXPECT_TRUE(stands);
  EXPECT_NE(own, 0);
}

// Yard letters decide per plot: G wants a vent, f refuses indestructible rock, o takes it. The
// whole yard is filled with one letter, yet a single vent under it is enough for G.
TEST(BuildSites, SomeBuildingsAskForMoreThanFreeGround) {
  const struct {
    char yard;
    bool vent, rock, free;
  } cases[] = {{'G', false, false, false},
               {'G', true, false, true},
               {'f', false, false, true},
               {'f', false, true, false},
               {'o', false, true, true}};
  for (const auto& c : cases) {
    test::MatchSetup setup = test::flat_setup();
    setup.kinds[test::type_factory].metadata.yard_map.assign(36, data::unit_definitions::yard_byte(c.yard));
    test::MatchFixture match(std::move(setup));
    // Row 22, column 21 on a map 64 plots wide. For a yard begun at 20, 20 that is two rows down
    // and one column in, so a check of the corners alone would miss it.
    spatial_state::Plot& plot = match->land->spatial_world.plots[std::size_t{22} * 64 + 21];  // neither first nor last
    plot.geothermal = c.vent;
    plot.indestructible = c.rock;
    EXPECT_EQ(building_site(*match, test::type_factory, 20, 20, 0, 255, {}) != 0, c.free) << c.yard << c.vent << c.rock;
  }
}

// The wall leaves rows and columns 15 to 27 free. The factory fits in both rounds; only the gate,
// at rows 19 to 23 of the eastern wall, lets the tank it builds get out.
TEST(BuildSites, AFactoryNeedsAWayOutForWhatItBuilds) {
  constexpr u32 wall = 14, far_wall = 28;  // around a valley in which a factory and little else has room
  constexpr u8 nobody = 255;
  // The definition below only points at this array and keeps its length apart, so it has to
  // outlive both matches.
  u16 built[] = {test::type_tank};
  for (const bool gate : {false, true}) {
    test::MatchSetup setup = test::flat_setup();
    for (u32 row = wall; row <= far_wall; ++row) {
      for (u32 column = wall; column <= far_wall; ++column) {
        const bool inside = row > wall && row < far_wall && column > wall && column < far_wall;
        const bool open = gate && row > 18 && row < 24 && column == far_wall;
        if (!inside && !open) setup.map.attributes[row * setup.map.width + column].height = 200;
      }
    }
    test::MatchFixture match(std::move(setup));
    match->state.unit_defs[test::type_factory].build_list = built;
    match->state.unit_defs[test::type_factory].build_list_count = 1;
    EXPECT_EQ(building_site(*match, test::type_factory, 18, 18, 0, nobody, {}) != 0, gate);
  }
}

// The yard is two wide and three deep, in rows 1 2, 3 4, 5 6. A quarter turn makes it three wide:
// the right column 2 4 6 comes first, then 1 3 5. Half a turn reads it backwards.
TEST(BuildSites, ATurnedBuildingTurnsItsYard) {
  test::MatchSetup setup = test::flat_setup();
  setup.rules.units_build_rotation.on = true;
  auto& factory = setup.kinds[test::type_factory];
  factory.definition.footprint_x = 2;
  factory.definition.footprint_z = 3;
  factory.metadata.yard_map = {1, 2, 3, 4, 5, 6};
  setup.unit_type_rules.resize(setup.kinds.size());
  // Bit n allows facing n, here 1 and 2. Facing 0 works without its bit, and a facing that isn't
  // allowed falls back to it.
  setup.unit_type_rules[test::type_factory].build_facings = 0b0110;  // east and north
  test::MatchFixture match(std::move(setup));
  const auto yard = [&](u8 facing) {
    const auto bytes = build_yard(*match, test::type_factory, facing);
    return std::vector<u8>(bytes.begin(), bytes.end());
  };
  EXPECT_EQ(yard(1), (std::vector<u8>{2, 4, 6, 1, 3, 5}));
  EXPECT_EQ(yard(2), (std::vector<u8>{6, 5, 4, 3, 2, 1}));
  EXPECT_EQ(yard(3), yard(0)) << "not allowed";
  // A full circle is 0x10000, so a facing spans 0x4000 and reaches 0x2000 to either side of its
  // middle. 0x1FFF still belongs to the facing around 0, which is 2, and 0xDFFF to the one around
  // 0xC000. 0x4000 would be facing 3 and falls back to 0.
  const struct {
    u16 heading;
    u8 facing;
  } headings[] = {{0x8000, 0}, {0xC000, 1}, {0x0000, 2}, {0x4000, 0}, {0x1FFF, 2}, {0xDFFF, 1}};
  for (const auto& c : headings) {
    EXPECT_EQ(build_facing_of_heading(*match, test::type_factory, c.heading), c.facing) << c.heading;
  }
}

}  // namespace zq::sim::match_runtime
