#include <gmock/gmock.h>

#include <cmath>
#include <numbers>
#include <random>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "formats/objects3d.h"
#include "formats/tnt.h"
#include "sim/open-map.h"
#include "sim/orders/map/spatial-state.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/units/legacy-views.h"
#include "sim/rules/environment/world-environment.h"

namespace zq::sim {
namespace {

using test::open_map;
using test::OpenMap;
using test::QuietListener;
using test::stand;
using testing::ElementsAre;

// --- Kinematics ---

TEST(Kinematics, ScalesSinesByOneTable) {
  using unit_movement::cosine_scaled, unit_movement::sine_scaled;
  EXPECT_EQ(sine_scaled(0, 1000), 0);
  EXPECT_EQ(sine_scaled(16384, 1000), 1000);
  EXPECT_EQ(sine_scaled(49152, 1000), -1000);
  EXPECT_EQ(cosine_scaled(32768, 1000), -1000);
  EXPECT_EQ(sine_scaled(65504, 8192), 0);
  for (u32 step = 0; step < 512; ++step) {
    EXPECT_EQ(sine_scaled(static_cast<u16>(128 * step), 8192),
              std::lround(8192 * std::sin(step * std::numbers::pi / 256)))
        << step;
  }
}

TEST(Kinematics, LimitsSpeedBySlopeAndWater) {
  const struct {
    i32 pitch;
    i32 height;
    u32 type_flags;
    i32 percent;
  } cases[] = {{0, 30, 0, 100},
               {-8193, 30, 0, 25},
               {-8192, 30, 0, 55},
               {10240, 30, 0, 15},
               {0, 10, 0, 50},
               {0, 10, unit_flag_can_hover, 100},
               {0, 10, unit_flag_floater, 100}};
  for (const auto& c : cases) {
    zq::Unit unit;
    unit_movement::Movement movement;
    unit.pitch = static_cast<i16>(c.pitch);
    unit.y = c.height * whole;
    movement.type_flags = c.type_flags;
    movement.max_speed = 1000;
    EXPECT_EQ(unit_movement::speed_limit(unit, movement, 20), c.percent * 10) << c.pitch << " at " << c.height;
  }
}

TEST(Kinematics, WalkersStandBelowAThousandthOfTheirSpeed) {
  for (const auto& [speed, scale] : {std::pair{64, 0}, {65, 65}, {whole / 2, whole / 2}, {whole, whole}, {-whole, 0}}) {
    unit_movement::Movement movement;
    movement.velocity.z = -speed;  // north
    EXPECT_EQ(unit_movement::travel_gait_scale(movement, 0, whole), scale);
  }
}

TEST(Kinematics, TellsBrakingDistances) {
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, whole / 4), 8 * whole);
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, 0), std::nullopt);
  EXPECT_EQ(unit_movement::braking_distance(2 * whole, INT32_MIN), std::nullopt);
}

TEST(Kinematics, KnowsWhoComesNearer) {
  EXPECT_TRUE(unit_movement::facing_toward(0, 0, 0, 100 * whole, 0));  // the other is south and heads north
  EXPECT_FALSE(unit_movement::facing_toward(0, 0, 0, 100 * whole, 32768));
  EXPECT_TRUE(unit_movement::facing_toward(0, 0, 100 * whole, 0, 16384 + 8000));
  EXPECT_FALSE(unit_movement::facing_toward(0, 0, 100 * whole, 0, 49152));
}

// Players whose units wait long look less far around.
TEST(RouteSearch, GrowsHastyWithTheCrowd) {
  using ground_orders::search_rescaled_heuristic;
  EXPECT_EQ(search_rescaled_heuristic(49, 50, 10), 60);
  EXPECT_EQ(search_rescaled_heuristic(50, 50, 10), 30);
  EXPECT_EQ(search_rescaled_heuristic(100, 50, 10), 10);
  EXPECT_EQ(search_rescaled_heuristic(0, 1, 10), 60);
  EXPECT_EQ(search_rescaled_heuristic(0, 0, 10), 10);
}

// --- Standing on the ground ---

TEST(GroundFit, LeansWithTheSlope) {
  formats::tnt::Map map;
  map.width = map.height = 16;
  for (u32 z = 0; z < 16; ++z) {
    for (u32 x = 0; x < 16; ++x) map.attributes.push_back({.height = static_cast<u8>(10 * z)});  // falls to the north
  }
  const unit_movement::Terrain terrain(&map);
  EXPECT_EQ(terrain.height(8 * 16 * whole, (3 * 16 + 8) * whole), 35u);
  EXPECT_EQ(terrain.height(15 * 16 * whole, 0), 0xFFFFFFFF);

  formats::objects3d::Model model;
  auto& root = model.objects.emplace_back();
  root.selection_primitive = 0;
  const i32 half = 16 * whole;
  root.vertices = {{-half, 0, -half}, {half, 0, -half}, {half, 0, half}, {-half, 0, half}};
  root.primitives.emplace_back().vertices = {0, 1, 2, 3};
  const auto quad = unit_movement::ground_quad(model);
  ASSERT_TRUE(quad);

  const auto fit = [&](u16 heading) {
    unit_movement::GroundPose pose;
    pose.x = pose.z = 100 * whole;
    pose.y = 7;
    pose.heading = heading;
    EXPECT_TRUE(unit_movement::fit_ground(terrain, quad, pose, {}, {}));
    EXPECT_EQ(pose.y & 0xFFFF, 7);
    EXPECT_NEAR(pose.y >> 16, 62, 1);
    return std::pair(pose.pitch, pose.roll);
  };
  const auto north = fit(0), west = fit(16384), south = fit(32768);
  EXPECT_NEAR(std::abs(north.first), base::game_math::direction(20, 32), 200);
  EXPECT_NEAR(north.first, -south.first, 200);
  EXPECT_EQ(north.second, 0);
  EXPECT_NEAR(std::abs(west.second), std::abs(north.first), 200);

  unit_movement::GroundPose edge;  // a corner hangs over
  EXPECT_FALSE(unit_movement::fit_ground(terrain, quad, edge, {}, {}));
}

// A map that lies about its size is none.
TEST(GroundFit, NeedsASoundMap) {
  const struct {
    u32 width, height, attributes, sea_level;
    bool sound;
  } cases[] = {{2, 2, 4, 255, true},      {4096, 2, 8192, 0, true}, {2, 4096, 8192, 0, true},
               {1, 4, 4, 0, false},       {4, 1, 4, 0, false},      {4097, 2, 8194, 0, false},
               {2, 4097, 8194, 0, false}, {4, 4, 15, 0, false},     {4, 4, 16, 256, false}};
  for (const auto& c : cases) {
    formats::tnt::Map map;
    map.width = c.width;
    map.height = c.height;
    map.attributes.resize(c.attributes);
    map.sea_level = c.sea_level;
    EXPECT_EQ(unit_movement::terrain_grid_valid(map), c.sound) << c.width << " x " << c.height;
    EXPECT_EQ(unit_movement::Terrain(&map).map, c.sound ? &map : nullptr) << c.width << " x " << c.height;
  }
  EXPECT_EQ(unit_movement::Terrain(nullptr).sea_level(), 0u);
}

TEST(Sea, TellsDepthsApart) {
  const struct {
    i32 height, before;
    bool revised;
    i32 depth;
    i32 waterline = 0;
  } cases[] = {{21, 0, false, 4}, {20, 0, false, 2}, {20, 0, true, 1}, {17, 0, false, 1},   {15, 2, false, 2},
               {15, 1, true, 2},  {9, 1, false, 3},  {9, 1, true, 3},  {15, 1, true, 2, 5}, {15, 1, true, 1, 6}};
  for (const auto& c : cases) {
    zq::Unit unit;
    unit.state_flags = unit_state::on_ground;
    unit.y = c.height * whole;
    unit.sea_occupy = c.before;
    UnitDef def;
    def.model_height = 10 * whole;
    def.waterline = static_cast<decltype(def.waterline)>(c.waterline);
    int told = 0;
    world_environment::SeaOccupyHost host{&told, [](void* user, zq::Unit&, i32) { ++*static_cast<int*>(user); },
                                          c.revised};
    world_environment::update_sea_occupy(unit, def, 20, host);
    EXPECT_EQ(unit.sea_occupy, c.depth) << c.height << (c.revised ? " revised" : "");
    EXPECT_EQ(told, c.depth != c.before) << c.height;
  }
}

// --- Goals ---

TEST(Goals, KnowWhatLiesInside) {
  zq::Unit unit;
  unit.footprint_width = unit.footprint_depth = 1;
  const FixedVec3 at{(50 * 16 + 8) * whole, 0, (50 * 16 + 8) * whole};
  using namespace ground_orders;
  const Goal disc = make_goal(nullptr, unit, at, 20), ring = make_ring_goal(nullptr, unit, at, 80, 48),
             outline = make_build_goal(nullptr, unit, {51 * 16 * whole, 0, 51 * 16 * whole}, 2, 2);
  const struct {
    const Goal& goal;
    i32 dx, dz;
    bool inside;
    i32 cost;
  } cases[] = {{disc, 0, 0, true, 0},      {disc, 1, 0, true, 0},      {disc, 1, 1, false, 5},
               {disc, 10, 3, false, 181},  {ring, 0, 0, false, 48},    {ring, 4, 0, true, 0},
               {ring, 0, 6, false, 28},    {outline, -1, -1, true, 0}, {outline, 2, 0, true, 0},
               {outline, 0, 0, false, 16}, {outline, 5, 4, false, 60}};
  for (const auto& c : cases) {
    EXPECT_EQ(goal_contains(c.goal, 50 + c.dx, 50 + c.dz), c.inside)
        << int{c.goal.kind} << ": " << c.dx << ", " << c.dz;
    EXPECT_EQ(goal_cost(c.goal, 50 + c.dx, 50 + c.dz), c.cost) << int{c.goal.kind} << ": " << c.dx << ", " << c.dz;
  }
}

TEST(Goals, TellWhereAStraightWayEnters) {
  zq::Unit unit;
  unit.footprint_width = unit.footprint_depth = 2;
  unit.x = 10 * 16 * whole;
  unit.z = 20 * 16 * whole;
  const FixedVec3 there{30 * 16 * whole, 0, 20 * 16 * whole};
  using namespace ground_orders;
  const Goal goal = make_goal(nullptr, unit, there, 64);
  // The origin is inside from 4 plots before the middle, where it begins half a plot earlier; then one unit more.
  EXPECT_NEAR(*goal_entry_distance(goal, unit, there, whole), (16 * 16 - 8 + 1) * whole, 16);
  EXPECT_EQ(goal_entry_distance(goal, unit, {50 * 16 * whole, 0, there.z}, whole), std::nullopt);
  unit.x = there.x;
  EXPECT_EQ(goal_entry_distance(goal, unit, there, whole), 0);
}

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

// --- Driving ---

struct OpenGround final : ground_orders::Host, unit_movement::Host {
  void cancel_search(ground_orders::Navigation&) override {}
  void play_sound(ground_orders::UnitView&, u32) override {}
  void wake_weapon(ground_orders::UnitView&, u32) override {}
  simulation_state::Unit* find_target(ground_orders::UnitView&) override { return nullptr; }
  bool issue_attack(ground_orders::UnitView&, simulation_state::Unit&) override { return false; }
  u32 random(u32) override { return 0; }
  bool place_taken(const ground_orders::UnitView&, const FixedVec3&) override { return false; }
  bool can_occupy(zq::Unit&, i16 x, i16, u8) override { return x < closed_from; }
  void remove_occupancy(zq::Unit&) override {}
  void insert_occupancy(zq::Unit&) override {}
  void update_spatial_membership(zq::Unit&) override {}
  i32 closed_from = 1000;
};

struct Drive {
  unit_spawn::LegacyWorld legacy{4, 2};
  UnitDef definition;
  OpenGround host;
  std::unique_ptr<ground_orders::GroundRuntime> runtime;
  simulation_state::Order order;
  std::unique_ptr<ground_orders::Goal> goal;
  u32 tick = 100;

  Drive() {
    definition.max_velocity = 2 * whole;
    definition.acceleration = definition.brake_rate = whole / 8;
    definition.turn_rate = 600;
    zq::Unit& unit = legacy.units[1];
    unit.def_index = 2;
    unit.state_flags = unit_state::on_ground;
    unit.footprint_width = unit.footprint_depth = 2;
    unit.x = unit.z = 20 * 16 * whole;
    unit.footprint_x = unit.footprint_z = 19;
    unit.has_movement = 1;
    runtime = std::make_unique<ground_orders::GroundRuntime>(legacy.views->slots[1], definition, 1);
    legacy.queues[1].primary = &order;
  }

  void step() {
    runtime->drive(legacy.views->units[1], ++tick, 0, host);
    unit_movement::integrate_unattached(runtime->unit, runtime->motion, tick, true, host);
  }

  void send_to(i32 x, i32 z) {
    ground_orders::UnitView view{legacy.views->units[1], runtime->unit, runtime->motion, runtime->navigation};
    goal = std::make_unique<ground_orders::Goal>(
        ground_orders::make_goal(&order, runtime->unit, {x * whole, 0, z * whole}, 4));
    ground_orders::install_goal(view, goal.get(), tick, host);
  }
};

TEST(Driving, ArrivesAndStops) {
  for (const auto& [x, z] : {std::pair{600, 320}, {320, 80}, {100, 100}, {340, 620}}) {
    Drive drive;
    drive.send_to(x, z);
    i32 fastest = 0;
    for (int i = 0; i < 600 && !(drive.order.pending_events & ground_orders::goal_arrived); ++i) {
      drive.step();
      fastest = std::max(fastest, drive.runtime->motion.speed);
    }
    EXPECT_TRUE(drive.order.pending_events & ground_orders::goal_arrived) << x << ", " << z;
    EXPECT_EQ(fastest, 2 * whole);
    for (int i = 0; i < 20; ++i) drive.step();
    EXPECT_EQ(drive.runtime->motion.speed, 0);
    EXPECT_NEAR(drive.legacy.units[1].x >> 16, x, 24);
    EXPECT_NEAR(drive.legacy.units[1].z >> 16, z, 24);
  }
}

TEST(Driving, AsksForANewWayWhenBlocked) {
  Drive drive;
  drive.host.closed_from = 25;
  drive.send_to(800, 320);
  drive.runtime->navigation.nav_flags &= static_cast<u8>(~ground_orders::search_wanted);
  for (int i = 0; i < 200; ++i) drive.step();
  EXPECT_TRUE(drive.runtime->motion.flags & unit_movement::movement_blocked);
  EXPECT_TRUE(drive.runtime->navigation.nav_flags & ground_orders::search_wanted);
  EXPECT_EQ(drive.legacy.units[1].footprint_x, 24);
  EXPECT_TRUE(ground_orders::search_ready(drive.runtime->navigation, 1000));
  EXPECT_FALSE(ground_orders::search_ready(drive.runtime->navigation, 1059));
}

TEST(Driving, UnitsOfOtherMachinesNeedTwoPointsForAWay) {
  const Drive drive;
  ground_orders::MirroredNavigation told;
  told.points = {{{320, 320}, {600, 320}, {600, 320}}};
  for (told.count = 0; told.count < 4; ++told.count) {
    const auto intent = steering_intent(drive.legacy.units[1], drive.runtime->motion, told, whole / 8);
    EXPECT_EQ(intent.valid, told.count > 1) << told.count;
  }
}

TEST(Driving, AWayIsDroppedPointByPoint) {
  ground_orders::Navigation navigation;
  zq::Unit body;
  ground_orders::Goal goal = ground_orders::make_goal(nullptr, body, {}, 4);
  navigation.goal = &goal;
  navigation.point_count = 3;
  for (const auto& [count, left] : {std::pair{0, 0}, {4, 0}, {2, 1}, {1, 0}}) {
    EXPECT_EQ(ground_orders::advance_path(navigation, static_cast<u32>(count)), static_cast<u32>(left)) << count;
  }
}

TEST(GroundRuntime, KeepsItsMobility) {
  Drive drive;
  drive.send_to(600, 320);
  for (int i = 0; i < 50; ++i) drive.step();
  drive.runtime->flight_words = {1, -2, 3};
  const auto saved = drive.runtime->save_mobility();
  Drive other;
  EXPECT_EQ(other.runtime->save_mobility().back(), 1);
  other.runtime->motion.flags = 0xF8;
  other.runtime->load_mobility(saved);
  EXPECT_EQ(other.runtime->motion.velocity, drive.runtime->motion.velocity);
  EXPECT_EQ(other.runtime->motion.speed, drive.runtime->motion.speed);
  EXPECT_EQ(other.runtime->motion.flags, 0xF8 | drive.runtime->motion.flags);
  EXPECT_EQ(other.runtime->save_mobility(), saved);
}

}  // namespace
}  // namespace zq::sim
