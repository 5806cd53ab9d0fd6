// Whether what a works builds could drive away from its yard.
#include "sim/match-runtime/land/yard-exits.h"

#include <gtest/gtest.h>

#include <vector>

#include "data/legacy-defs.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::sim::match_runtime {
namespace {

// Plots of the whole rectangle; a fence goes round it.
struct Area {
  // The bounds are inclusive, so an area with left equal to right is a single column and is fenced
  // throughout.
  i32 left, top, right, bottom;
};
// A works added at plot 23, 23 therefore covers plots 20 to 25 both ways.
constexpr i32 works_size = 6;

// A works whose yard opens to the south, and which builds tanks of two by two plots.
class YardExits : public testing::Test {
 protected:
  YardExits() { builds({test::type_tank}); }

  // The definition holds a bare pointer to the list, so the fixture keeps the list itself, and
  // pointer and count are set anew whenever it is replaced.
  void builds(std::vector<u16> types) {
    built_ = std::move(types);
    UnitDef& works = match->state.unit_defs[test::type_factory];
    works.build_list = built_.data();
    works.build_list_count = static_cast<i32>(built_.size());
  }
  spatial_state::Plot& plot(i32 column, i32 row) {
    return match->land->spatial_world.plots[static_cast<std::size_t>(row * 64 + column)];
  }
  // Raises the border alone and leaves the inside as it was; open below lowers the whole
  // rectangle, inside included.
  void fence(Area area) {
    for (i32 row = area.top; row <= area.bottom; ++row) {
      for (i32 column = area.left; column <= area.right; ++column) {
        const bool inside = row > area.top && row < area.bottom && column > area.left && column < area.right;
        if (!inside) plot(column, row).height_high = 200;
      }
    }
  }
  void open(Area area) {
    for (i32 row = area.top; row <= area.bottom; ++row) {
      for (i32 column = area.left; column <= area.right; ++column) plot(column, row).height_high = 20;
    }
  }
  // Describes a site without putting a unit on the map, so the works itself blocks no plots.
  YardSite works_at(i32 column, i32 row) {
    return {column, row, works_size, works_size, build_yard(*match, test::type_factory, 0)};
  }
  bool has_exit(i32 column = 20, i32 row = 20) {
    return yard_has_exit(*match, test::type_factory, works_at(column, row));
  }

  test::MatchFixture match;

 private:
  std::vector<u16> built_;
};

TEST_F(YardExits, WhoGetsEightPlotsAwayIsOut) {
  EXPECT_TRUE(has_exit());
  // The works covers 20 to 25, and a tank is placed by its upper left plot. A fence at 11 lets it
  // reach column 12, which is 20 - 8; one at 12 stops it a plot short. To the right it must reach
  // 34, which is 20 + 6 + 8, and as it also covers 35, the fence has to stand at 36.
  const struct {
    Area fence;
    bool out;
  } cases[] = {{{12, 12, 35, 35}, false},
               {{11, 12, 35, 35}, true},
               {{12, 11, 35, 35}, true},
               {{12, 12, 36, 35}, true},
               {{12, 12, 35, 36}, true}};
  for (const auto& c : cases) {
    fence(c.fence);
    EXPECT_EQ(has_exit(), c.out) << c.fence.left << " " << c.fence.top << " " << c.fence.right << " " << c.fence.bottom;
    open(c.fence);
  }
}

TEST_F(YardExits, AGapIsAsWideAsTheUnit) {
  fence({16, 16, 30, 30});
  open({22, 30, 22, 30});
  EXPECT_FALSE(has_exit());
  open({22, 30, 23, 30});
  EXPECT_TRUE(has_exit());
  spatial_state::Plot& there = plot(23, 30);
  there.blocking = 1;
  EXPECT_TRUE(has_exit()) << "a tree may go";
  there.indestructible = 1;
  EXPECT_FALSE(has_exit()) << "a rock stays";
  there.indestructible = 0, there.feature = feature_word::blocked;
  EXPECT_FALSE(has_exit()) << "so does what the map says is closed";
  // The feature word is still set here; it closes a plot only together with blocking.
  there.blocking = 0;
  EXPECT_TRUE(has_exit());
}

TEST_F(YardExits, WhoIsShutInByATreeIsLeftOutWhereOthersGetOut) {
  fence({16, 16, 30, 30});
  open({22, 30, 23, 30});
  const u16 works = match.add(0, test::type_factory, 23 * 16, 23 * 16);
  const auto leaves = [&](u16 type) { return leaves_yard(*match, type, match.unit(works)); };
  builds({test::type_tank, test::type_aircraft});
  EXPECT_TRUE(leaves(test::type_tank));
  // Trees do count for a unit that is about to leave, unlike for yard_has_exit. This one stands
  // beyond the gap and can be passed; the one at 23, 30 narrows the gap to a single plot.
  plot(22, 32).blocking = 1;
  EXPECT_TRUE(leaves(test::type_tank)) << "diagonally";
  plot(23, 30).blocking = 1;
  EXPECT_FALSE(leaves(test::type_tank));
  EXPECT_TRUE(leaves(test::type_aircraft));
  builds({test::type_tank});
  // With tanks alone on the list nobody else would get out, so the tank is not left out.
  EXPECT_TRUE(leaves(test::type_tank));
}

TEST_F(YardExits, TheMapsEdgeIsAWall) {
  fence({0, 16, 63, 30});
  // Column 0 stays fenced for now, while the right edge is open. From column 46 the tank has to
  // reach 46 + 14 = 60 and covers 60 and 61, just short of the hidden columns 62 and 63; from 47
  // it would need 62.
  open({1, 17, 63, 29});
  EXPECT_TRUE(has_exit(46)) << "two columns are hidden";
  open({0, 17, 0, 29});
  EXPECT_TRUE(has_exit(8));
  fence({34, 16, 34, 30});
  EXPECT_TRUE(has_exit(8));
  // This closes the way to the right, where column 22 would be needed. To the left, 8 - 8 is
  // column 0, while a works at 7 would need a column off the map.
  fence({20, 16, 20, 30});
  EXPECT_TRUE(has_exit(8)) << "eight plots to the left";
  EXPECT_FALSE(has_exit(7));
  fence({40, 16, 40, 30});
  EXPECT_TRUE(has_exit(46));
  EXPECT_FALSE(has_exit(47));
}

TEST_F(YardExits, TheGateIsWhereTheYardIsOpen) {
  const YardSite works = works_at(20, 20);
  const std::vector<u8> walls(works_size * works_size, data::unit_definitions::yard_byte('o'));
  std::vector<u8> turned(works.yard.size());
  // Swaps rows and columns, so the opening in the south comes to lie in the east: entry 5, at the
  // end of the first row, is read from entry 30, at the start of the last.
  for (std::size_t i = 0; i < turned.size(); ++i) turned[i] = works.yard[i % works_size * works_size + i / works_size];
  const struct {
    std::span<const u8> yard;
    i16 x, z;
  } cases[] = {{works.yard, 0, 1}, {turned, 1, 0}, {walls, 0, 0}};
  for (const auto& c : cases) {
    const auto gate = gate_side({20, 20, works_size, works_size, c.yard});
    EXPECT_EQ(gate.x, c.x);
    EXPECT_EQ(gate.z, c.z);
  }
}

TEST_F(YardExits, OneKindThatGetsOutIsEnough) {
  fence({16, 16, 30, 30});
  // The fence has no gap, so a tank cannot get out. Nothing to build counts as no obstacle, and a
  // type index past the last one does no harm to the answer.
  const struct {
    std::vector<u16> built;
    bool out;
  } cases[] = {{{}, true},
               {{test::type_none, test::type_aircraft, test::type_factory, test::fixture_type_count}, true},
               {{test::type_aircraft, test::type_tank}, true},
               {{test::type_tank, test::type_tank}, false}};
  for (const auto& c : cases) {
    builds(c.built);
    EXPECT_EQ(has_exit(), c.out) << c.built.size();
  }
}

TEST_F(YardExits, AYardThatIsClosedAllAroundLetsThemOutOtherwise) {
  const std::vector<u8> walls(works_size * works_size, data::unit_definitions::yard_byte('o'));
  fence({16, 16, 30, 30});
  EXPECT_TRUE(yard_has_exit(*match, test::type_factory, {20, 20, works_size, works_size, walls}));
  // Six entries for a footprint of 36: a yard that does not match its size is not held against the
  // site either.
  const std::vector<u8> unknown(works_size, data::unit_definitions::yard_byte('c'));
  EXPECT_TRUE(yard_has_exit(*match, test::type_factory, {20, 20, works_size, works_size, unknown}));
}

TEST_F(YardExits, BuildingsLeaveRoomInFrontOfAWorks) {
  const u16 works = match.add(0, test::type_factory, 23 * 16, 23 * 16);
  const zq::Unit& unit = match.unit(works);
  ASSERT_EQ(unit.footprint_x, 20);
  ASSERT_EQ(unit.footprint_z, 20);
  const std::vector<u8> wall(works_size * 2, data::unit_definitions::yard_byte('o'));
  const struct {
    i32 column, row;
    u8 player;
    bool shut;
  } cases[] = {
      {20, 26, 0, true},  {20, 27, 0, true},  {20, 28, 0, false},  // two plots are enough to turn aside
      {17, 26, 0, false}, {18, 26, 0, true},  {22, 26, 0, true},
      {23, 26, 0, false}, {20, 26, 1, false},  // another player's
  };
  for (const auto& c : cases) {
    const YardSite site{c.column, c.row, works_size, 2, wall};
    EXPECT_EQ(building_shuts_yard(*match, c.player, test::type_builder, site), c.shut) << c.column << " " << c.row;
  }
}

TEST_F(YardExits, ComputersBuildNothingInFrontOfAWorksAndNoWorksInFrontOfOreOrTrees) {
  match->world.players[0].controller = controller::computer;
  const ai::ComputerHost host = ai::match_computer_host(*match);
  const auto allowed = [&](i32 column, i32 row) {
    return host.host_site_clear(host.user, 0, test::type_factory, column, row);
  };
  // Marks row 27, the second row in front of a works at 20, 20, and a bit beyond it on both sides.
  const auto put = [&](u8 spatial_state::Plot::*thing, u8 there) {
    for (i32 column = 18; column < 28; ++column) plot(column, 27).*thing = there;
  };
  EXPECT_TRUE(allowed(20, 20));
  put(&spatial_state::Plot::blocking, 1);
  EXPECT_FALSE(allowed(20, 20)) << "trees";
  put(&spatial_state::Plot::blocking, 0);
  put(&spatial_state::Plot::indestructible, 1);
  EXPECT_TRUE(allowed(20, 20)) << "a hot vent";
  // The plots are still indestructible from the step before, so the metal alone makes the
  // difference.
  put(&spatial_state::Plot::has_metal, 1);
  EXPECT_FALSE(allowed(20, 20)) << "ore";
  put(&spatial_state::Plot::has_metal, 0);
  match.add(0, test::type_factory, 23 * 16, 23 * 16);
  EXPECT_FALSE(allowed(20, 26));
  EXPECT_TRUE(allowed(20, 28));
}

}  // namespace
}  // namespace zq::sim::match_runtime
