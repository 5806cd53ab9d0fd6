// How units find their way.
#include <gmock/gmock.h>

#include <random>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/orders/map-sampler.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim {
namespace {

using test::MapSampler;
using test::open_map;
using test::OpenMap;
using testing::ElementsAre;

// Players whose units wait long look less far around.
TEST(RouteSearch, GrowsHastyWithTheCrowd) {
  using ground_orders::search_rescaled_heuristic;
  // The scale drops in steps: six times the base below the limit, three times from the limit on,
  // and the base itself from twice the limit. With a limit of 0 even a count of 0 has reached
  // twice the limit, so the last line gives 10.
  EXPECT_EQ(search_rescaled_heuristic(49, 50, 10), 60);
  EXPECT_EQ(search_rescaled_heuristic(50, 50, 10), 30);
  EXPECT_EQ(search_rescaled_heuristic(100, 50, 10), 10);
  EXPECT_EQ(search_rescaled_heuristic(0, 1, 10), 60);
  EXPECT_EQ(search_rescaled_heuristic(0, 0, 10), 10);
}

// A small map with one unit two plots wide and deep. The order of the members matters: sampler
// reads map, and classes is built with sampler.
struct Walk {
  static constexpr u32 side = 48;
  OpenMap map = open_map(side);
  MapSampler sampler{map};
  ground_orders::MovementMap classes{side, side, 2, 2, sampler};
  unit_spawn::LegacyWorld legacy{4, 2};
  ground_orders::SearchWorker worker;
  // One entry for every two by two plots, 24 x 24 in all, with each bit set so that the search may
  // use the whole map.
  std::vector<u16> mapped = std::vector<u16>(side / 2 * side / 2, 0xFFFF);
  simulation_state::Order order;

  Walk() {
    legacy.types[1].unit_flags = 0;
    legacy.units[1].def_index = 2;
    legacy.units[1].footprint_width = legacy.units[1].footprint_depth = 2;
  }

  // Blocks one column from first to last, both included. It writes only the plots; route()
  // rebuilds the movement classes before it searches.
  void wall(i32 column, i32 first, i32 last) {
    for (i32 z = first; z <= last; ++z)
      map.plots[static_cast<std::size_t>(z) * side + static_cast<std::size_t>(column)].blocking = 1;
  }

  // Searches from plot x, z to plot to_x, to_z and returns the waypoints, or none if the search
  // can't begin. A waypoint lies one plot on from the unit's corner, the middle of its footprint:
  // x = 5 becomes (5 + 1) * 16 = 96.
  std::vector<ground_orders::Waypoint> route(i16 x, i16 z, i32 to_x, i32 to_z) {
    classes.rebuild();
    zq::Unit& unit = legacy.units[1];
    unit.footprint_x = x;
    unit.footprint_z = z;
    zq::Unit body;
    body.footprint_width = body.footprint_depth = 2;
    ground_orders::Goal goal =
        ground_orders::make_goal(&order, body, {(to_x + 1) * 16 * whole, 0, (to_z + 1) * 16 * whole}, 4);
    // The goal refers to this order, and the search reports its outcome there. Cleared here, it
    // holds the outcome of this search alone.
    order.pending_events = 0;
    ground_orders::Navigation navigation;
    ground_orders::SearchBegin begin;
    begin.tick = 100;
    begin.heuristic_scale = ground_orders::search_base_scale;
    if (worker.begin({&legacy.views->units[1], &navigation, &goal, &classes}, begin, mapped) != 0) return {};
    // Any answer but 0 ends the search, whether it reached the goal or not; which of the two is
    // told by pending_events. 200 slices are the limit, so a search that hangs fails rather than
    // blocks the test.
    for (int slices = 0; slices < 200; ++slices) {
      if (worker.advance_slice() != 0) return worker.route;
    }
    ADD_FAILURE() << "the search does not end";
    return {};
  }

  // Every place on the way from one waypoint to the next.
  bool passable(const std::vector<ground_orders::Waypoint>& route) const {
    // A route of fewer than two waypoints has no steps and passes, so tests that need a route
    // check its length themselves.
    for (std::size_t i = 1; i < route.size(); ++i) {
      i32 x = route[i - 1].x / 16 - 1, z = route[i - 1].z / 16 - 1;
      const i32 end_x = route[i].x / 16 - 1, end_z = route[i].z / 16 - 1;
      while (x != end_x || z != end_z) {
        // Each difference of comparisons is -1, 0 or 1, a step towards the end. A leg may thus go
        // straight or diagonally.
        x += (end_x > x) - (end_x < x);
        z += (end_z > z) - (end_z < z);
        if (classes.cell(x, z) == 0) return false;
      }
    }
    return true;
  }
};

TEST(RouteSearch, GoesStraightOverOpenGround) {
  Walk walk;
  // Two waypoints are enough: places on a straight line between them are left out.
  EXPECT_THAT(walk.route(5, 20, 30, 20),
              ElementsAre(ground_orders::Waypoint{96, 336}, ground_orders::Waypoint{496, 336}));
  EXPECT_EQ(walk.order.pending_events, simulation_state::wake::goal_reachable);
}

TEST(RouteSearch, FindsTheGapInAWall) {
  Walk walk;
  walk.wall(20, 0, 47);
  // The gap is four plots high, rows 40 to 43, far below the straight line at row 10. A route
  // through it needs at least one bend, hence three waypoints or more.
  for (i32 z = 40; z < 44; ++z) walk.map.plots[static_cast<std::size_t>(z) * Walk::side + 20].blocking = 0;
  const auto route = walk.route(5, 10, 35, 10);
  ASSERT_GE(route.size(), 3u);
  EXPECT_EQ(route.front(), (ground_orders::Waypoint{96, 176}));
  EXPECT_EQ(route.back(), (ground_orders::Waypoint{576, 176}));
  EXPECT_TRUE(walk.passable(route));
  EXPECT_EQ(walk.order.pending_events, simulation_state::wake::goal_reachable);
}

TEST(RouteSearch, ComesAsNearAsItCan) {
  Walk walk;
  walk.wall(20, 0, 47);
  const auto route = walk.route(5, 10, 35, 10);
  ASSERT_FALSE(route.empty());
  // The unit is two plots wide, so at column 18 it covers 18 and 19 and touches the wall at 20.
  // Column 19 would already be blocked.
  EXPECT_EQ(route.back().x, 18 * 16 + 16);  // just before the wall
  EXPECT_TRUE(walk.passable(route));
  EXPECT_EQ(walk.order.pending_events, simulation_state::wake::goal_partly_reachable);
}

TEST(RouteSearch, FindsItsWayThroughMazes) {
  std::mt19937 chance(3);
  for (int round = 0; round < 40; ++round) {
    Walk walk;
    for (int block = 0; block < 60; ++block) {
      const i32 column = static_cast<i32>(chance() % Walk::side), row = static_cast<i32>(chance() % 40);
      // The columns around the start at 5 and the goal at 40 stay open, so both ends can be stood
      // on. The seed is fixed, which makes a failing round come back. Rows end at 39 + 5 = 44,
      // within the map.
      if (std::abs(column - 5) > 3 && std::abs(column - 40) > 3) walk.wall(column, row, row + 5);
    }
    const auto route = walk.route(5, 5, 40, 40);
    EXPECT_TRUE(walk.passable(route)) << round;
    // A maze may cut the goal off. Then the route only has to be passable, and its end isn't
    // checked.
    if (walk.order.pending_events == simulation_state::wake::goal_reachable) {
      ASSERT_FALSE(route.empty()) << round;
      EXPECT_EQ(route.back(), (ground_orders::Waypoint{41 * 16, 41 * 16})) << round;
    }
  }
}

// Plays random steps on the heap and on a plain list and compares them: half of the draws insert,
// a quarter lower a score and a quarter take out the cheapest.
TEST(SearchHeap, GivesTheCheapestFirst) {
  ground_orders::SearchHeap heap;
  std::mt19937 chance(5);
  std::vector<std::pair<u32, i32>> open;  // slot, score
  for (int step = 0; step < 4000; ++step) {
    const u32 draw = chance() % 4;
    if (draw < 2 || open.empty()) {
      const i32 score = static_cast<i32>(chance() % 1000);
      open.emplace_back(heap.insert({0, 0, score, 0}), score);
    } else if (draw == 2) {
      auto& [slot, score] = open[chance() % open.size()];
      score -= static_cast<i32>(chance() % 100);
      // The new score must be in the payload before decrease_key is called, since that moves the
      // slot by the score it finds. Scores may fall below zero here.
      heap.payload(slot).score = score;
      heap.decrease_key(slot);
    } else {
      const auto least =
          std::min_element(open.begin(), open.end(), [](auto& a, auto& b) { return a.second < b.second; });
      const i32 score = heap.peek().score;
      ASSERT_EQ(score, least->second);
      // Several entries can share the lowest score. The heap picks one of them, so the list drops
      // the slot the heap had at its root and not its own least.
      const u32 root = heap.heap.front();
      heap.pop();
      open.erase(std::find_if(open.begin(), open.end(), [&](auto& o) { return o.first == root; }));
    }
    ASSERT_EQ(heap.drained(), open.empty());
  }
}

TEST(SearchHeap, LosesOnlyWhatIsTakenOut) {
  ground_orders::SearchHeap heap;
  heap.insert({0, 0, 5, 0});
  const u32 cheapest = heap.insert({0, 0, 1, 0});
  heap.insert({0, 0, 9, 0});
  // The second round removes a slot that is already gone. That must change nothing, or one of the
  // two entries left would be lost.
  for (int twice = 0; twice < 2; ++twice) {
    heap.remove_slot(cheapest);
    EXPECT_EQ(heap.peek().score, 5);
    EXPECT_EQ(heap.heap.size(), 2u);
  }
}

TEST(RouteSearch, ReadsAWayBackFromItsDirections) {
  // Places are packed with x in the low 16 bits and z in the high ones: start is 0, 1 and found is
  // 2, 1.
  constexpr u32 side = 4, start = 0 | 1 << 16, found = 2 | 1 << 16;
  using ground_orders::Waypoint;
  // Finds the number of a direction in the search's tables. It has no bound, so it may only be
  // asked for a step that the tables contain.
  const auto code_of = [](i32 x, i32 z) {
    u8 code = 0;
    while (ground_orders::search_direction_x[code] != x || ground_orders::search_direction_z[code] != z) ++code;
    return code;
  };
  // Each cell holds the same direction, and the way is read from found back against it. With 1, 0
  // it goes from 2, 1 over 1, 1 to 0, 1, and the place in the middle is dropped.
  const auto way = [&](u32 from, i32 x, i32 z) {
    const std::vector<u8> directions(side * side, code_of(x, z));
    return ground_orders::reconstruct_search_path(side, side, from, found, 2, 2, directions);
  };
  EXPECT_THAT(way(start, 1, 0), ElementsAre(Waypoint{16, 32}, Waypoint{48, 32}));
  EXPECT_THAT(way(found, 1, 0), testing::SizeIs(testing::Ge(1u)));
  // From 2, 1 none of the four directions meets the start at 3, 3, so the way back runs over the
  // edge. It must end empty there and not read beyond the map.
  for (const auto& [x, z] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
    EXPECT_TRUE(way(3 | 3 << 16, x, z).empty()) << "it leads off the map";
  }
}

}  // namespace
}  // namespace zq::sim
