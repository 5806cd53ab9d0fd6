// Whose search for a way is next.
#include <gtest/gtest.h>

#include "sim/orders/map-sampler.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim {
namespace {

using test::MapSampler;
using test::open_map;
using test::OpenMap;

// A scheduler whose callbacks only count. They can't capture anything and get the object through
// access.user, so it must stay where it was built.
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
    // Says yes but leaves the map pointer as it was. The scheduler has a unit to search for and
    // nothing to search on, so no search begins.
    access.prepare = [](void* user, simulation_state::Unit&, ground_orders::SearchBegin&,
                        ground_orders::MovementMap*&) {
      ++static_cast<Turns*>(user)->prepared;
      return true;
    };
    access.finish = [](void* user, simulation_state::Unit&, ground_orders::OccupancyRectangle&, u32&) {
      ++static_cast<Turns*>(user)->finished;
    };
  }
  u32 scan(u32 tick, u16 players = 1) {
    return ground_orders::scan_player_jobs(scheduler, legacy.views->tick.players, players, 1, tick, {}, access);
  }
};

// Takes away one need after another: units, a goal, a map, and at last the callback itself. The
// ticks lie far apart so that each scan finds the unit due again.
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

TEST(SearchSchedule, EachPlayerSearchesHoweverLittleThereIsToShare) {
  Turns turns;
  ground_orders::Goal goal;
  turns.navigation.goal = &goal;
  turns.legacy.range(0, 1, 2);
  // Shared among four players, 3 comes to less than one whole search each. The player's unit must
  // still get its turn, and only once in the two ticks.
  turns.scheduler.jobs.budget = 3;
  for (const u32 tick : {1000, 1001}) turns.scan(tick, 4);
  EXPECT_EQ(turns.prepared, 1);
}

TEST(SearchSchedule, OneSearchRunsAtATime) {
  Turns turns;
  const OpenMap world = open_map(32);
  const MapSampler sampler(world);
  ground_orders::MovementMap map(32, 32, 2, 2, sampler);
  ground_orders::Goal goal;
  const ground_orders::SearchRecord whole_record{&turns.legacy.views->units[1], &turns.navigation, &goal, &map};
  ground_orders::SearchController& controller = turns.scheduler.controller;
  ground_orders::SearchBegin begin;
  // Each round takes one part out of a complete record. The controller and the worker both refuse
  // it on their own, the worker with 2.
  for (int missing = 0; missing < 4; ++missing) {
    ground_orders::SearchRecord record = whole_record;
    if (missing == 0) record.unit = nullptr;
    if (missing == 1) record.navigation = nullptr;
    if (missing == 2) record.goal = nullptr;
    if (missing == 3) record.map = nullptr;
    EXPECT_FALSE(controller.begin(record)) << missing;
    EXPECT_EQ(turns.scheduler.worker.begin(record, begin, {}), 2u) << missing;
  }
  // Nothing runs yet, so there is nothing to finish. Calling finish here would hand the callback a
  // search that never began.
  release_job(turns.scheduler, turns.access);
  EXPECT_EQ(turns.finished, 0);
  EXPECT_TRUE(controller.begin(whole_record));
  // The controller is taken until release_job has reported the search as finished, exactly once,
  // and freed it for the next.
  EXPECT_FALSE(controller.begin(whole_record));
  release_job(turns.scheduler, turns.access);
  EXPECT_EQ(turns.finished, 1);
  EXPECT_TRUE(controller.begin(whole_record));
}

}  // namespace
}  // namespace zq::sim
