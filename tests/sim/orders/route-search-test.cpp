// Where units can go, how they find their way there, and whose search is next.
#include <gmock/gmock.h>

#include <random>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/open-map.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim {
namespace {

using test::open_map;
using test::OpenMap;
using test::QuietListener;
using test::stand;
using testing::ElementsAre;

// --- A map with units on it ---

struct Sampler final : ground_orders::MovementMapSampler {
  explicit Sampler(const spatial_state::World& map) : world(map) {
    limits.footprint_width = limits.footprint_depth = 2;
    limits.max_slope = limits.max_water_slope = 30;
    limits.bad_slope = limits.bad_water_slope = 15;
    limits.max_water_depth = 10;
    limits.min_water_depth = -10000;
  }
  u8 classify_cell(i32 x, i32 z) const override { return spatial_state::classify_movement_cell(limits, x, z, world); }
  u8 classify_plot(i32 x, i32 z) const override { return spatial_state::classify_movement_plot(limits, x, z, world); }
  const spatial_state::World& world;
  spatial_state::CellClassifier limits;
};

// Rebuilding slides over the map; refreshing tests each place by itself.
TEST(MovementMap, RebuildsAsItRefreshes) {
  OpenMap world = open_map(40);
  std::mt19937 chance(7);
  for (auto& plot : world.plots) {
    const u32 draw = chance() % 30;
    if (draw == 0) plot.blocking = 1;
    if (draw == 1) plot.height_high = 70;
  }
  for (const i16 size : {1, 2, 3}) {
    Sampler sampler(world);
    sampler.limits.footprint_width = sampler.limits.footprint_depth = size;
    ground_orders::MovementMap map(40, 40, size, size, sampler);
    map.rebuild();
    int seen[4] = {};
    for (i32 z = 0; z < 40 - size - 1; ++z) {
      for (i32 x = 0; x < 40 - size - 1; ++x) {
        ASSERT_EQ(map.cell(x, z), sampler.classify_cell(x, z)) << x << ", " << z << " of " << size;
        ++seen[map.cell(x, z)];
      }
    }
    EXPECT_TRUE(seen[0] && seen[1] && seen[3]);
  }
}

TEST(MovementMap, KeepsNothingBeyondItsEdges) {
  const OpenMap world = open_map(32);
  const Sampler sampler(world);
  ground_orders::MovementMap map(32, 31, 2, 2, sampler);
  map.store(32, 0, 3);
  map.store(0, 31, 3);
  EXPECT_THAT(map.cells, testing::Each(0u));
  map.store(31, 30, 3);
  EXPECT_EQ(map.cell(31, 30), 3);
}

TEST(MovementMap, CountsUnitsThatStandAsObstacles) {
  OpenMap world = open_map(32);
  QuietListener listener;
  Sampler sampler(world);
  ground_orders::MovementMap map(32, 32, 2, 2, sampler);
  world.tick = 100;
  ASSERT_EQ(spatial_state::register_unit(stand(world, 1, 10, 10, 2), world, listener), spatial_state::Error::none);
  const ground_orders::OccupancyRectangle searcher{20, 20, 2, 2};
  const ground_orders::OccupancyChange parked[] = {{{10, 10, 2, 2}, 100, 1}};
  const auto search_at = [&](u32 tick) {
    u32 stamp = tick;
    map.prepare_search(searcher, stamp, parked, tick);
    EXPECT_EQ(stamp, tick);
    sampler.limits.stamp_threshold = map.threshold;
    map.refresh({10, 10, 2, 2});
    return map.cell(10, 10);
  };
  map.rebuild();
  EXPECT_EQ(search_at(130), 3);
  EXPECT_EQ(search_at(131), 0);
}

// --- Routes ---

// Players whose units wait long look less far around.
TEST(RouteSearch, GrowsHastyWithTheCrowd) {
  using ground_orders::search_rescaled_heuristic;
  EXPECT_EQ(search_rescaled_heuristic(49, 50, 10), 60);
  EXPECT_EQ(search_rescaled_heuristic(50, 50, 10), 30);
  EXPECT_EQ(search_rescaled_heuristic(100, 50, 10), 10);
  EXPECT_EQ(search_rescaled_heuristic(0, 1, 10), 60);
  EXPECT_EQ(search_rescaled_heuristic(0, 0, 10), 10);
}

struct Walk {
  static constexpr u32 side = 48;
  OpenMap map = open_map(side);
  Sampler sampler{map};
  ground_orders::MovementMap classes{side, side, 2, 2, sampler};
  unit_spawn::LegacyWorld legacy{4, 2};
  ground_orders::SearchWorker worker;
  std::vector<u16> mapped = std::vector<u16>(side / 2 * side / 2, 0xFFFF);
  simulation_state::Order order;

  Walk() {
    legacy.types[1].unit_flags = 0;
    legacy.units[1].def_index = 2;
    legacy.units[1].footprint_width = legacy.units[1].footprint_depth = 2;
  }

  void wall(i32 column, i32 first, i32 last) {
    for (i32 z = first; z <= last; ++z)
      map.plots[static_cast<std::size_t>(z) * side + static_cast<std::size_t>(column)].blocking = 1;
  }

  std::vector<ground_orders::Waypoint> route(i16 x, i16 z, i32 to_x, i32 to_z) {
    classes.rebuild();
    zq::Unit& unit = legacy.units[1];
    unit.footprint_x = x;
    unit.footprint_z = z;
    zq::Unit body;
    body.footprint_width = body.footprint_depth = 2;
    ground_orders::Goal goal =
        ground_orders::make_goal(&order, body, {(to_x + 1) * 16 * whole, 0, (to_z + 1) * 16 * whole}, 4);
    order.pending_events = 0;
    ground_orders::Navigation navigation;
    ground_orders::SearchBegin begin;
    begin.tick = 100;
    begin.heuristic_scale = ground_orders::search_base_scale;
    if (worker.begin({&legacy.views->units[1], &navigation, &goal, &classes}, begin, mapped) != 0) return {};
    for (int slices = 0; slices < 200; ++slices) {
      if (worker.advance_slice() != 0) return worker.route;
    }
    ADD_FAILURE() << "the search does not end";
    return {};
  }

  // Every place on the way from one waypoint to the next.
  bool passable(const std::vector<ground_orders::Waypoint>& route) const {
    for (std::size_t i = 1; i < route.size(); ++i) {
      i32 x = route[i - 1].x / 16 - 1, z = route[i - 1].z / 16 - 1;
      const i32 end_x = route[i].x / 16 - 1, end_z = route[i].z / 16 - 1;
      while (x != end_x || z != end_z) {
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
  EXPECT_THAT(walk.route(5, 20, 30, 20),
              ElementsAre(ground_orders::Waypoint{96, 336}, ground_orders::Waypoint{496, 336}));
  EXPECT_EQ(walk.order.pending_events, ground_orders::goal_reachable);
}

TEST(RouteSearch, FindsTheGapInAWall) {
  Walk walk;
  walk.wall(20, 0, 47);
  for (i32 z = 40; z < 44; ++z) walk.map.plots[static_cast<std::size_t>(z) * Walk::side + 20].blocking = 0;
  const auto route = walk.route(5, 10, 35, 10);
  ASSERT_GE(route.size(), 3u);
  EXPECT_EQ(route.front(), (ground_orders::Waypoint{96, 176}));
  EXPECT_EQ(route.back(), (ground_orders::Waypoint{576, 176}));
  EXPECT_TRUE(walk.passable(route));
  EXPECT_EQ(walk.order.pending_events, ground_orders::goal_reachable);
}

TEST(RouteSearch, ComesAsNearAsItCan) {
  Walk walk;
  walk.wall(20, 0, 47);
  const auto route = walk.route(5, 10, 35, 10);
  ASSERT_FALSE(route.empty());
  EXPECT_EQ(route.back().x, 18 * 16 + 16);  // just before the wall
  EXPECT_TRUE(walk.passable(route));
  EXPECT_EQ(walk.order.pending_events, ground_orders::goal_partly_reachable);
}

TEST(RouteSearch, FindsItsWayThroughMazes) {
  std::mt19937 chance(3);
  for (int round = 0; round < 40; ++round) {
    Walk walk;
    for (int block = 0; block < 60; ++block) {
      const i32 column = static_cast<i32>(chance() % Walk::side), row = static_cast<i32>(chance() % 40);
      if (std::abs(column - 5) > 3 && std::abs(column - 40) > 3) walk.wall(column, row, row + 5);
    }
    const auto route = walk.route(5, 5, 40, 40);
    EXPECT_TRUE(walk.passable(route)) << round;
    if (walk.order.pending_events == ground_orders::goal_reachable) {
      ASSERT_FALSE(route.empty()) << round;
      EXPECT_EQ(route.back(), (ground_orders::Waypoint{41 * 16, 41 * 16})) << round;
    }
  }
}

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
      heap.payload(slot).score = score;
      heap.decrease_key(slot);
    } else {
      const auto least =
          std::min_element(open.begin(), open.end(), [](auto& a, auto& b) { return a.second < b.second; });
      const i32 score = heap.peek().score;
      ASSERT_EQ(score, least->second);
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
  for (int twice = 0; twice < 2; ++twice) {
    heap.remove_slot(cheapest);
    EXPECT_EQ(heap.peek().score, 5);
    EXPECT_EQ(heap.heap.size(), 2u);
  }
}

TEST(RouteSearch, ReadsAWayBackFromItsDirections) {
  constexpr u32 side = 4, start = 0 | 1 << 16, found = 2 | 1 << 16;
  using ground_orders::Waypoint;
  const auto code_of = [](i32 x, i32 z) {
    u8 code = 0;
    while (ground_orders::search_direction_x[code] != x || ground_orders::search_direction_z[code] != z) ++code;
    return code;
  };
  const auto way = [&](u32 from, i32 x, i32 z) {
    const std::vector<u8> directions(side * side, code_of(x, z));
    return ground_orders::reconstruct_search_path(side, side, from, found, 2, 2, directions);
  };
  EXPECT_THAT(way(start, 1, 0), ElementsAre(Waypoint{16, 32}, Waypoint{48, 32}));
  EXPECT_THAT(way(found, 1, 0), testing::SizeIs(testing::Ge(1u)));
  for (const auto& [x, z] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}}) {
    EXPECT_TRUE(way(3 | 3 << 16, x, z).empty()) << "it leads off the map";
  }
}

// --- Whose search is next ---

struct Turns {
  unit_spawn::LegacyWorld legacy{4, 2};
  ground_orders::SearchScheduler scheduler;
  ground_orders::Navigation navigation;
  ground_orders::SearchUnitAccess access;
  int prepared = 0, finished = 0;

  Turns() {
    legacy.world->players[0].active = legacy.world->players[0].controller = 1;
    legacy.units[1].type_index = legacy.units[1].has_movement = 1;
    navigation.nav_flags = ground_orders::search_wanted;
    access.user = this;
    access.navigation_of = [](void* user, simulation_state::Unit&) { return &static_cast<Turns*>(user)->navigation; };
    access.prepare = [](void* user, simulation_state::Unit&, ground_orders::SearchBegin&,
                        ground_orders::MovementMap*&) {
      ++static_cast<Turns*>(user)->prepared;
      return true;
    };
    access.finish = [](void* user, simulation_state::Unit&, ground_orders::OccupancyRectangle&, u32&) {
      ++static_cast<Turns*>(user)->finished;
    };
  }
  u32 scan(u32 tick) {
    return ground_orders::scan_player_jobs(scheduler, legacy.views->tick.players, 1, 1, tick, {}, access);
  }
};

TEST(SearchSchedule, PreparesWhoHasAGoal) {
  Turns turns;
  EXPECT_EQ(turns.scan(1000), 0u) << "a player without units";
  turns.legacy.range(0, 1, 2);
  EXPECT_GT(turns.scan(1000), 0u);
  EXPECT_EQ(turns.prepared, 0) << "a unit without a goal";
  ground_orders::Goal goal;
  turns.navigation.goal = &goal;
  turns.scan(2000);
  EXPECT_EQ(turns.prepared, 1);
  EXPECT_FALSE(turns.scheduler.controller.unit) << "there is no map for it";
  turns.access.prepare = nullptr;
  EXPECT_GT(turns.scan(3000), 0u);
}

TEST(SearchSchedule, OneSearchRunsAtATime) {
  Turns turns;
  const OpenMap world = open_map(32);
  const Sampler sampler(world);
  ground_orders::MovementMap map(32, 32, 2, 2, sampler);
  ground_orders::Goal goal;
  const ground_orders::SearchRecord whole_record{&turns.legacy.views->units[1], &turns.navigation, &goal, &map};
  ground_orders::SearchController& controller = turns.scheduler.controller;
  ground_orders::SearchBegin begin;
  for (int missing = 0; missing < 4; ++missing) {
    ground_orders::SearchRecord record = whole_record;
    if (missing == 0) record.unit = nullptr;
    if (missing == 1) record.navigation = nullptr;
    if (missing == 2) record.goal = nullptr;
    if (missing == 3) record.map = nullptr;
    EXPECT_FALSE(controller.begin(record)) << missing;
    EXPECT_EQ(turns.scheduler.worker.begin(record, begin, {}), 2u) << missing;
  }
  release_job(turns.scheduler, turns.access);
  EXPECT_EQ(turns.finished, 0);
  EXPECT_TRUE(controller.begin(whole_record));
  EXPECT_FALSE(controller.begin(whole_record));
  release_job(turns.scheduler, turns.access);
  EXPECT_EQ(turns.finished, 1);
  EXPECT_TRUE(controller.begin(whole_record));
}

}  // namespace
}  // namespace zq::sim
