// Who stands on which plot of the map.
#include "sim/orders/map/spatial-state.h"

#include <gmock/gmock.h>

#include "data/definitions/unit-definitions.h"
#include "sim/open-map.h"

namespace zq::sim::spatial_state {
namespace {

using test::open_map;
using test::OpenMap;
using test::QuietListener;
using test::stand;
using testing::ElementsAre;

// Two units of two by two overlap in the column x = 5. Both are registered without an error, and
// whoever came first keeps the shared plots.
TEST(SpatialState, GivesFreedPlotsToWhoWaits) {
  OpenMap world = open_map(32);
  QuietListener listener;
  Unit &first = stand(world, 1, 4, 4, 2), &second = stand(world, 2, 5, 4, 2);
  ASSERT_EQ(register_unit(first, world, listener), Error::none);
  ASSERT_EQ(register_unit(second, world, listener), Error::none);
  const auto owner = [&](u32 x, u32 z) { return world.plots[z * 32 + x].ground_occupant.index; };
  EXPECT_THAT((std::array{owner(4, 4), owner(5, 4), owner(6, 4)}), ElementsAre(1, 1, 2));
  // It holds only the column x = 6. The flag marks it as still owed the rest, although registering
  // reported no error.
  EXPECT_TRUE(second.record->state_flags & unit_state::wants_plots);
  EXPECT_FALSE(can_occupy(second, 2, {4, 5}, 1, world).allowed);

  ASSERT_EQ(remove_unit(first, world, listener), Error::none);
  // Removing the first unit hands x = 5 on at once: the second makes no call of its own between
  // the two checks.
  EXPECT_THAT((std::array{owner(4, 4), owner(5, 4), owner(6, 4)}), ElementsAre(0, 2, 2));
  // The removed unit must leave its bucket's chain as well as its plots, or the head would still
  // name a unit that is gone.
  EXPECT_EQ(unit_bucket(world, second).head, UnitRef{2});
  EXPECT_EQ(listener.removals, 1);
  EXPECT_EQ(remove_unit(first, world, listener), Error::none) << "it is gone already";
}

TEST(SpatialState, NeighboursAreVisitedWithWhatTheyCarry) {
  OpenMap world = open_map(32);
  QuietListener listener;
  const auto put = [&](u16 index, i16 x, i16 z) {
    ASSERT_EQ(register_unit(stand(world, index, x, z, 2), world, listener), Error::none);
  };
  // The first visit covers plots 10 to 13 both ways. Unit 2 starts at 14 and unit 4 ends at 9, so
  // each only touches the edge. Unit 3 covers z 13 and 14 and overlaps by one row.
  put(1, 10, 10), put(2, 14, 10), put(3, 12, 13), put(4, 8, 10), put(6, 29, 29);
  // Unit 5 is never registered, so it can be found only through its carrier. The link is set by
  // hand on both sides, in the passenger and in the carrier.
  stand(world, 5, 10, 10, 2).record->carried_by = UnitRef{1};
  world.records[1].first_carried = UnitRef{5};

  std::vector<u16> visited;
  const Visitor note = [](void* user, Unit& unit) {
    static_cast<std::vector<u16>*>(user)->push_back(unit.record->index);
    return Error::none;
  };
  EXPECT_EQ(visit_overlapping_units({10, 10}, {4, 4}, world, note, &visited), Error::none);
  EXPECT_THAT(visited, testing::UnorderedElementsAre(1, 3, 5));
  visited.clear();
  EXPECT_EQ(visit_overlapping_units({28, 28}, {4, 4}, world, note, &visited), Error::none);
  EXPECT_THAT(visited, ElementsAre(6)) << "in the corner of the map";
  // An error from the visitor becomes the result of the whole visit. This one ignores its user
  // pointer, so null will do.
  const Visitor refuse = [](void*, Unit&) { return Error::yard; };
  EXPECT_EQ(visit_overlapping_units({10, 10}, {4, 4}, world, refuse, nullptr), Error::yard);
}

// A loaded game asks so for every unit that waited for plots.
TEST(SpatialState, WhoAsksAgainIsGivenWhatHasBecomeFree) {
  OpenMap world = open_map(32);
  QuietListener listener;
  Unit& unit = stand(world, 1, 4, 4, 2);
  ASSERT_EQ(register_unit(unit, world, listener), Error::none);
  // Registering may already have told the listener something. Counting from here leaves only what
  // the refresh reports.
  const int told = listener.changes;
  // The plot is emptied behind the unit's back, without a call that would offer it to anyone.
  world.plots[4 * 32 + 4].ground_occupant = no_unit;
  EXPECT_EQ(refresh_footprint_occupancy(unit, world, listener), Error::none);
  EXPECT_EQ(world.plots[4 * 32 + 4].ground_occupant.index, 1);
  EXPECT_EQ(listener.changes, told + 1);
}

TEST(SpatialState, BuildingsWithoutAYardMapTakeAllTheirPlots) {
  OpenMap world = open_map(32);
  QuietListener listener;
  Unit& store = stand(world, 1, 8, 8, 3, false);
  store.record->state_flags |= unit_state::structure;
  ASSERT_EQ(register_unit(store, world, listener), Error::none);
  EXPECT_EQ(listener.changes, 1) << "ways lead around it";
  const auto taken = [&] {
    return std::ranges::count_if(world.plots, [](const auto& plot) { return plot.ground_occupant.index == 1; });
  };
  // Three by three plots, though no yard was given: an empty yard map means a solid block, not an
  // empty one.
  EXPECT_EQ(taken(), 9);
  EXPECT_EQ(footprint_build_height(3, 3, {}, 0, 8, 8, world), 50) << "not at the sea's";
  ASSERT_EQ(remove_unit(store, world, listener), Error::none);
  EXPECT_EQ(taken(), 0);
}

TEST(SpatialState, OpensYardsOnlyWhenNobodyStandsInThem) {
  OpenMap world = open_map(32);
  QuietListener listener;
  Unit& factory = stand(world, 1, 8, 8, 3, false);
  using namespace data::unit_definitions;
  // The outer ring is held whether the yard is open or closed. Entry 4, the middle of three by
  // three, is held only while it is closed, which is plot 9, 9 for a factory at 8, 8.
  std::vector<u8> yard(9, yard_solid | yard_occupied_open | yard_occupied_closed);
  yard[4] = yard_occupied_closed;
  factory.yard = yard;
  factory.record->state_flags |= unit_state::structure;
  ASSERT_EQ(register_unit(factory, world, listener), Error::none);
  // A yard starts out closed when its building is registered, so the middle is taken as well.
  EXPECT_EQ(world.plots[9 * 32 + 9].ground_occupant.index, 1);
  EXPECT_TRUE(change_yard(factory, true, world, listener));
  EXPECT_EQ(world.plots[9 * 32 + 9].ground_occupant.index, 0);
  EXPECT_EQ(world.plots[8 * 32 + 9].ground_occupant.index, 1);

  // The opened middle is an ordinary free plot, and a unit of one plot can register there. While
  // it stays, closing is refused; once it is removed, the same call succeeds.
  ASSERT_EQ(register_unit(stand(world, 2, 9, 9, 1), world, listener), Error::none);
  EXPECT_FALSE(change_yard(factory, false, world, listener));
  ASSERT_EQ(remove_unit(world.units[2], world, listener), Error::none);
  EXPECT_TRUE(change_yard(factory, false, world, listener));
}

// A yard, and where it may stand.
TEST(SpatialState, YardsMoveOnlyWithPlotsAroundThem) {
  using namespace data::unit_definitions;
  // A yard needs one more plot on every side. With three plots on a map of 32, the origin may run
  // from 1 to 28: 28 + 3 leaves column 31 free, while 29 + 3 reaches the edge. Eight bytes for
  // nine plots, or no size at all, are refused wherever the yard lies.
  const std::vector<u8> yard(9, yard_occupied_closed | yard_counts_for_height);
  const struct {
    i16 x, z, size;
    std::size_t bytes;
    bool moves;
  } cases[] = {{1, 1, 3, 9, true},   {28, 28, 3, 9, true}, {0, 1, 3, 9, false}, {1, 0, 3, 9, false},
               {29, 9, 3, 9, false}, {9, 29, 3, 9, false}, {9, 9, 3, 8, false}, {9, 9, 0, 0, false}};
  for (const auto& c : cases) {
    OpenMap world = open_map(32);
    Unit& factory = stand(world, 1, c.x, c.z, c.size, false);
    factory.yard = std::span(yard).first(c.bytes);
    EXPECT_EQ(can_change_yard(factory, true, world), c.moves) << c.x << ", " << c.z << " with " << c.bytes;
    if (c.size == 0) continue;
    // A yard that is a byte short cannot change, yet its height is still found. Only a place
    // without the margin gives 0.
    const bool on_map = c.moves || c.bytes < 9;
    EXPECT_EQ(footprint_build_height(3, 3, factory.yard, 0, c.x, c.z, world), on_map ? 50 : 0) << c.x << ", " << c.z;
  }
}

TEST(SpatialState, TheLastColumnAndRowAreNeverStoodOn) {
  // A unit of two at 29 covers 29 and 30 and is put in a bucket. At 30 it touches the last column
  // or row and goes off the grid, but a retry is no error. At 31 or -1 it leaves the map, and the
  // retry fails.
  const struct {
    i16 x, z;
    u16 head;  // of the bucket in the map's last corner
    Error retried;
  } cases[] = {{29, 29, 1, Error::none},  {30, 29, 0, Error::none},  {29, 30, 0, Error::none},
               {31, 29, 0, Error::world}, {29, 31, 0, Error::world}, {-1, 29, 0, Error::world}};
  for (const auto& c : cases) {
    OpenMap world = open_map(32);
    QuietListener listener;
    Unit& unit = stand(world, 1, c.x, c.z, 2);
    EXPECT_EQ(register_unit(unit, world, listener), Error::none);
    EXPECT_EQ(world.buckets.back().head.index, c.head) << c.x << ", " << c.z;
    // The unit is in exactly one of the two chains, so one head is 1 where the other is 0.
    EXPECT_EQ(world.off_grid.head.index, 1 - c.head) << c.x << ", " << c.z;
    // Set by hand, so that the retry does not depend on what registering left in the flags.
    unit.record->state_flags |= unit_state::wants_plots;
    EXPECT_EQ(update_occupancy(unit, world), c.retried) << c.x << ", " << c.z;
  }
}

TEST(SpatialState, KnowsTheBucketOfWhoStandsInNone) {
  OpenMap world = open_map(32);
  Unit& unit = stand(world, 1, 9, 17, 2);
  // A bucket is eight plots wide, and a plot is 1 << 20 in these coordinates, hence the shift by
  // 23. The map of 32 plots has four buckets each way.
  const auto bucket_at = [&](i32 column, i32 row) {
    unit.record->x = column << 23;
    unit.record->z = row << 23;
    return &unit_bucket(world, unit);
  };
  EXPECT_EQ(bucket_at(3, 2), &world.buckets[2 * 4 + 3]);
  // Without a check of the column, 2 * 4 + 4 would name the first bucket of the next row.
  EXPECT_EQ(bucket_at(4, 2), &world.off_grid);
  EXPECT_EQ(bucket_at(3, 4), &world.off_grid);
  QuietListener listener;
  for (const auto& [x, z] : {std::pair{4, 2}, {3, 4}}) {  // though its plots lie on the map
    bucket_at(x, z);
    EXPECT_EQ(register_unit(unit, world, listener), Error::bucket) << x << ", " << z;
  }
}

TEST(SpatialState, RefusesRecordsThatBelongToNobody) {
  OpenMap world = open_map(32);
  QuietListener listener;
  // Taken by value on purpose: its record is in order, but the unit is not the one in the world's
  // own slot.
  Unit copy = stand(world, 1, 4, 4, 2);
  EXPECT_EQ(register_unit(copy, world, listener), Error::unit);
  // Index 0 stands for nobody, as a plot without an occupant reads 0, so no unit may register
  // under it.
  EXPECT_EQ(register_unit(stand(world, 0, 4, 4, 2), world, listener), Error::unit);
  stand(world, 2, 4, 4, 2).record->index = 3;
  EXPECT_EQ(register_unit(world.units[2], world, listener), Error::unit);
  world.units[3].record = nullptr;
  EXPECT_EQ(register_unit(world.units[3], world, listener), Error::unit);
}

TEST(SpatialState, AMapWithHolesIsClosed) {
  const struct {
    const char* what;
    void (*damage)(OpenMap&);
  } cases[] = {{"plots", [](OpenMap& world) { world.plots.resize(32 * 31); }},
               {"buckets", [](OpenMap& world) { world.buckets.resize(15); }}};
  for (const auto& c : cases) {
    OpenMap world = open_map(32);
    QuietListener listener;
    Unit& unit = stand(world, 1, 4, 4, 2);
    const CellClassifier walker{{.footprint_x = 2, .footprint_z = 2, .max_water_depth = 10, .min_water_depth = -255}};
    // These two show that the place is good while the map is whole, so the refusals below come
    // from the damage alone.
    EXPECT_TRUE(can_occupy(unit, 1, {4, 4}, 1, world).allowed);
    EXPECT_EQ(classify_movement_plot(walker, 4, 4, world), 3);
    c.damage(world);
    // The unit stands at 4, 4, far from what is missing. The sizes are checked for the whole map,
    // not just for the plots in use.
    EXPECT_EQ(register_unit(unit, world, listener), Error::world) << c.what;
    EXPECT_FALSE(can_occupy(unit, 1, {4, 4}, 1, world).allowed) << c.what;
    EXPECT_FALSE(can_unload_at(unit, 5 << 20, 5 << 20, true, false, world)) << c.what;
    EXPECT_EQ(footprint_build_height(2, 2, {}, 0, 4, 4, world), 0) << c.what;
    EXPECT_EQ(classify_movement_plot(walker, 4, 4, world), 0) << c.what;
    EXPECT_EQ(classify_movement_cell(walker, 4, 4, world), 0) << c.what;
  }
}

TEST(SpatialState, PlotsBeyondTheMapAreClosed) {
  const OpenMap world = open_map(32);
  const CellClassifier walker{{.footprint_x = 1, .footprint_z = 1, .max_water_depth = 10, .min_water_depth = -255}};
  // Each coordinate is checked by itself. As a bare index, 32, 0 would be the plot 0, 1, and -1, 5
  // would be 31, 4.
  for (const auto& [x, z, kind] : {std::tuple{31, 31, 3}, {32, 0, 0}, {0, 32, 0}, {-1, 5, 0}, {5, -1, 0}}) {
    EXPECT_EQ(classify_movement_plot(walker, x, z, world), kind) << x << ", " << z;
  }
}

TEST(SpatialState, TransportsSetDownOnLandWhoCouldWade) {
  OpenMap world = open_map(32);
  // The rows from 0 to 15 lie 5 below the sea, within the 10 that the tank can wade.
  for (u32 i = 0; i < 32 * 16; ++i) world.plots[i].height_low = world.plots[i].height_high = 15;
  world.sea_level = 20;
  Unit& tank = stand(world, 1, 4, 20, 2);
  tank.max_water_depth = 10;
  const i32 land = 24 << 20, water = 8 << 20;
  EXPECT_TRUE(can_unload_at(tank, land, land, true, true, world));
  EXPECT_TRUE(can_unload_at(tank, land, water, true, false, world));
  // Only the last flag differs from the call before: with it set, water is refused even where the
  // tank could stand.
  EXPECT_FALSE(can_unload_at(tank, land, water, true, true, world));
}

}  // namespace
}  // namespace zq::sim::spatial_state
