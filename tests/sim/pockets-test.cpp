// Who would be shut in by a building, and where he is to go before.
#include "sim/match-runtime/land/pockets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/paying-match.h"

namespace zq::sim::match_runtime {
namespace {

// Plots: # a cliff, x the site. Each letter is the top-left plot of a unit of two by two: B is about to build, C builds
// for the same player, T is his tank, E an enemy's builder. W builds for him, too, and is four plots wide; so is D, who
// is about to build like B.
struct Case {
  const char* name;
  std::vector<std::string_view> picture;
  std::string leave;  // who is sent out
};

const Case cases[] = {
    {"in open country", {"....", ".xx.", ".xxB", "....", "...."}, ""},
    {"between two cliffs, with a way on either side", {"..####..", "..#xx#..", "..#xx#..", "..B.....", "........"}, ""},
    {"he closes the last gap around himself", {"##xx##", "##xx##", "#.B..#", "#....#", "######"}, "B"},
    {"he closes it from outside", {"..B...", "......", "##xx##", "##xx##", "#....#", "#....#", "######"}, ""},
    {"another stands inside", {"B.....", "......", "##xx##", "##xx##", "#.C..#", "#....#", "######"}, "C"},
    {"both stand inside", {"##xx##", "##xx##", "#B.C.#", "#....#", "######"}, "BC"},
    {"only those who build are sent out", {"B.....", "......", "##xx##", "##xx##", "#T.E.#", "#....#", "######"}, ""},
    {"the gap is too narrow for him anyway", {"##.###", "##xx##", "##xx##", "#.B..#", "#....#", "######"}, ""},
    {"there is another gap", {"##xx##", "##xx##", "#.B...", "#.....", "######"}, ""},
    {"a wide one fits through",
     {"B.......", "........", "##.xx.##", "##.xx.##", "#.W....#", "#......#", "#......#", "#......#", "########"},
     "W"},
    {"a wide one does not",
     {"B.......", "........", "###xx###", "###xx###", "#.W....#", "#......#", "#......#", "#......#", "########"},
     ""},
};

// The factory is a small block, on which one builds for long, and another builder takes the aircraft's place.
constexpr u16 type_block = test::type_factory, type_wide = test::type_aircraft;

test::MatchSetup blocks_and_builders() {
  test::MatchSetup made = test::flat_setup();
  made.kinds[type_wide] = made.kinds[test::type_builder];
  test::FixtureKind& wide = made.kinds[type_wide];
  wide.definition.footprint_x = wide.definition.footprint_z = 4;
  wide.metadata.footprint_x = wide.metadata.footprint_z = 4;
  wide.metadata.movement_class = 1;
  wide.definition.movement_class = 2;
  test::FixtureKind& block = made.kinds[type_block];
  block.definition.footprint_x = block.definition.footprint_z = 2;
  block.metadata.footprint_x = block.metadata.footprint_z = 2;
  block.metadata.yard_map.assign(4, data::unit_definitions::yard_byte('o'));
  block.definition.build_time = 1'000'000;
  return made;
}

class Pockets : public testing::Test {
 protected:
  void draw(const std::vector<std::string_view>& picture) {
    for (i32 row = 0; row < std::ssize(picture); ++row) {
      const std::string_view line = picture[static_cast<std::size_t>(row)];
      for (i32 column = 0; column < std::ssize(line); ++column) {
        put(line[static_cast<std::size_t>(column)], left + column, top + row);
      }
    }
    right = left + static_cast<i32>(picture.front().size());
    bottom = top + static_cast<i32>(picture.size());
  }

  void put(char what, i32 x, i32 z) {
    if (what == '#') match->land->spatial_world.plots[static_cast<std::size_t>(z * 64 + x)].height_high = 200;
    if (what == 'x' && site.width == 0) site = {static_cast<i16>(x), static_cast<i16>(z), 2, 2};
    if (std::string_view{"BCTEWD"}.find(what) == std::string_view::npos) return;
    const bool wide = what == 'W' || what == 'D';
    const u16 type = wide ? type_wide : what == 'T' ? u16{test::type_tank} : u16{test::type_builder};
    const i32 half = wide ? 2 : 1;
    const u16 unit = match.add(what == 'E' ? 1 : 0, type, (x + half) * plot_size, (z + half) * plot_size);
    ASSERT_EQ(match.unit(unit).footprint_x, x);
    ASSERT_EQ(match.unit(unit).footprint_z, z);
    letters.resize(unit + 1u);
    letters[unit] = what;
    if (what == 'B' || what == 'D') builder = unit;
  }

  std::vector<WayOut> ways() { return ways_out_before_building(*match, match.unit(builder), site); }

  test::PayingMatch match{blocks_and_builders()};
  ground_orders::OccupancyRectangle site;
  std::string letters;  // by unit
  u16 builder = 0;
  i32 left = 28, top = 28, right = 0, bottom = 0;
};

class PocketPictures : public Pockets, public testing::WithParamInterface<Case> {};

TEST_P(PocketPictures, WhoWouldBeShutInGoesOut) {
  draw(GetParam().picture);
  std::string leave;
  for (const WayOut& way : ways()) {
    leave += letters[way.unit];
    const i32 size = match.unit(way.unit).footprint_width;
    const i32 x = first_plot(way.place.x, size), z = first_plot(way.place.z, size);
    EXPECT_TRUE(x + size <= left || z + size <= top || x >= right || z >= bottom) << letters[way.unit] << x << " " << z;
  }
  EXPECT_EQ(leave, GetParam().leave);
}

INSTANTIATE_TEST_SUITE_P(All, PocketPictures, testing::ValuesIn(cases), [](const auto& info) {
  std::string name{info.param.name};
  std::erase(name, ',');
  std::ranges::replace(name, ' ', '_');
  return name;
});

// An island that the building cuts in two: he goes to the larger part.
TEST_F(Pockets, WithoutOpenCountryTheLargestPartIsOutside) {
  draw({"###########", "#.B.xx....#", "#...xx....#", "###########"});
  const std::vector<WayOut> found = ways();
  ASSERT_EQ(found.size(), 1u);
  EXPECT_GE(first_plot(found.front().place.x, 2), site.x + site.width);
}

TEST_F(Pockets, WhoStandsInTheGapStepsBack) {
  draw({"..B...", "......", "##xx##", "##xx##", "#.C..#", "#....#", "######"});
  for (i32 x = left - 4; x <= right + 4; ++x) {  // a wall that leaves a lane as wide as he
    if (x != left + 2 && x != left + 3) put('#', x, top), put('#', x, top + 1);
  }
  const std::vector<WayOut> found = ways();
  ASSERT_EQ(found.size(), 1u);
  EXPECT_EQ(found.front().unit, builder);
  EXPECT_LE(first_plot(found.front().place.z, 2), top - 1);
}

// He stands on the cliffs at the far end of a pocket, which reaches as far as one looks, and only one row of him is in
// it.
TEST_F(Pockets, WhoReachesOutOfTheFarEndIsLeftAlone) {
  for (const char driver : {'B', 'D'}) {
    SCOPED_TRACE(driver);
    std::vector<std::string_view> picture{"#W####", "######", "######"};
    picture.insert(picture.end(), driver == 'D' ? 23 : 21, "#....#");
    for (const char* row : {"#.xx.#", "#.xx.#", "......", "......"}) picture.push_back(row);
    picture.push_back(driver == 'D' ? "D....." : "B.....");
    left = driver == 'D' ? 40 : 10, top = 10;
    site = {};
    draw(picture);
    EXPECT_EQ(ways().size(), 0u);
  }
}

TEST_F(Pockets, CornersOfTheMapArePocketsToo) {
  left = top = 0;
  draw({"C.#", "..#", "..#", "xx#", "xx#", "...", "...", "..B"});
  ASSERT_EQ(ways().size(), 1u);
  EXPECT_EQ(letters[ways().front().unit], 'C');

  site = {};
  left = 59, top = 47;  // beyond it nobody goes
  draw({"B..", "...", "...", "...", "#xx", "#xx", "#..", "#C.", "#.."});
  ASSERT_EQ(ways().size(), 1u);
  EXPECT_EQ(letters[ways().front().unit], 'C');
}

// A basin with one gap, which a builder outside is told to close.
struct Basin : test::PayingMatch {
  static test::MatchSetup with_cliffs() {
    test::MatchSetup made = blocks_and_builders();
    for (u32 i = 20; i <= 30; ++i) {
      for (const auto& [x, z] : {std::pair{i, 20u}, {20u, i}, {30u, i}, {i, 30u}}) {
        if (z != 30 || x < 24 || x > 26) made.map.attributes[z * 64 + x].height = 200;
      }
    }
    return made;
  }

  Basin() : PayingMatch(with_cliffs()) {}
  static FixedVec3 middle(i32 x, i32 z) { return test::at((x + 1) * plot_size, (z + 1) * plot_size); }
  u16 add_builder(i32 x, i32 z) { return add(0, test::type_builder, (x + 1) * plot_size, (z + 1) * plot_size); }
  bool closed() {
    return std::ranges::any_of(match->state.units, [](const zq::Unit& unit) {
      return unit.type_index == type_block && unit.footprint_x == 24 && unit.footprint_z == 29;
    });
  }

  u16 inside = add_builder(24, 23), outside = add_builder(34, 34);
};

TEST(Pocket, NobodyWaitsForOneWhoIsBusy) {
  Basin basin;
  issue_mobile_build(*basin, basin.inside, type_block, Basin::middle(22, 22), false, 0);
  basin.tick(100);
  ASSERT_NE(basin.newest(type_block), 0);
  issue_mobile_build(*basin, basin.outside, type_block, Basin::middle(24, 29), false, 0);
  EXPECT_TRUE(basin.run_until([&] { return basin.closed(); }, 300));
}

TEST(Pocket, WhileSomebodyComesOutNothingMoreIsQueued) {
  Basin basin;
  basin.tick(10);
  issue_mobile_build(*basin, basin.outside, type_block, Basin::middle(24, 29), false, 0);
  i32 most_queued = 0;
  const auto closed = [&] {
    most_queued = std::max(most_queued, queued_build_count(*basin, basin.outside, type_block));
    return basin.closed();
  };
  EXPECT_TRUE(basin.run_until(closed, 900));
  EXPECT_EQ(most_queued, 0);
  EXPECT_GT(basin.unit(basin.inside).footprint_z, 30);
}

}  // namespace
}  // namespace zq::sim::match_runtime
