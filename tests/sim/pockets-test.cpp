// Who would be shut in by a building, and where he is to go before.
#include "sim/match-runtime/land/pockets.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "base/measures.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/land/land.h"

namespace zq::sim::match_runtime {
namespace {

// Plots: # a cliff, x the site. Each letter is the top-left plot of a unit of two by two: B is about to build, C builds
// for the same player, T is his tank, E an enemy's builder.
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
};

class Pockets : public testing::Test {
 protected:
  static constexpr i32 left = 28, top = 28;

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
    if (std::string_view{"BCTE"}.find(what) == std::string_view::npos) return;
    const u16 type = what == 'T' ? test::type_tank : test::type_builder;
    const u16 unit = match.add(what == 'E' ? 1 : 0, type, (x + 1) * plot_size, (z + 1) * plot_size);
    ASSERT_EQ(match.unit(unit).footprint_x, x);
    ASSERT_EQ(match.unit(unit).footprint_z, z);
    letters.resize(unit + 1u);
    letters[unit] = what;
    if (what == 'B') builder = unit;
  }

  std::vector<WayOut> ways() { return ways_out_before_building(*match, match.unit(builder), site); }

  test::MatchFixture match;
  ground_orders::OccupancyRectangle site;
  std::string letters;  // by unit
  u16 builder = 0;
  i32 right = 0, bottom = 0;
};

class PocketPictures : public Pockets, public testing::WithParamInterface<Case> {};

TEST_P(PocketPictures, WhoWouldBeShutInGoesOut) {
  draw(GetParam().picture);
  std::string leave;
  for (const WayOut& way : ways()) {
    leave += letters[way.unit];
    const i32 x = first_plot(way.place.x, 2), z = first_plot(way.place.z, 2);
    EXPECT_TRUE(x + 2 <= left || z + 2 <= top || x >= right || z >= bottom) << letters[way.unit] << x << " " << z;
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

}  // namespace
}  // namespace zq::sim::match_runtime
