/*
 * Checks how map features are placed, burnt, damaged, reclaimed, grown and cleared, on one small
 * field. Field owns the world and the arrays it points into, and its host callbacks supply
 * animation frames and log credits and changes back into the same Field. A test places features,
 * acts on them through the runtime or through hit, lets tick run the clock, and then reads the
 * plots, the log and the records. A sequence has two frames of three ticks, so what a hit or
 * reclaiming sets going on a tree is over after six ticks.
 */
#include <gmock/gmock.h>

#include <memory>

#include "data/legacy-defs.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::sim::feature_runtime {
namespace {

using testing::ElementsAre;

// The values index defs and are also the words stored in the plots, so a further kind needs a
// larger defs as well.
enum Kind : u16 { tree, stump, ash, rock, wreck, heap, wall };
constexpr i32 width = 20, height = 16;
constexpr u32 fire = 1, felling = 2, digging = 3;  // sequences of two frames of three ticks

// A flat field at height 10 with a handful of kinds. In memory one more plot follows, which nobody may touch.
struct Field {
  // The world gets raw pointers into plots, defs and records, and the host gets the address of
  // this Field. The vectors must therefore keep their size and the Field its place for as long as
  // the world is in use.
  Field() : world(std::make_unique<World>()), plots(width * height + 1), defs(7), records(pool_size) {
    for (MapPlot& plot : plots) plot.height = plot.max_height = plot.min_height = 10;
    for (FeatureDef& def : defs) def.footprint_x = def.footprint_z = 1;
    const auto sprite = [&](Kind kind, u16 flags, i16 damage) {
      defs[kind].flags = static_cast<u16>(feature_flag_sprite | flags);
      defs[kind].damage = damage;
    };
    sprite(tree, feature_flag_flamable | feature_flag_reclaimable, 100);
    defs[tree].seq_burn = fire;
    defs[tree].seq_die = felling;
    defs[tree].seq_reclamate = digging;
    defs[tree].spark_time = 4;
    defs[tree].spread_chance = 100;
    defs[tree].dead_feature = stump;
    defs[tree].burnt_feature = ash;
    defs[tree].energy = 250;
    sprite(stump, 0, 50);
    sprite(ash, 0, 50);
    sprite(rock, feature_flag_reclaimable, 500);
    defs[wreck].flags = feature_flag_reclaimable;
    defs[wreck].damage = 200;
    defs[wreck].footprint_x = defs[wreck].footprint_z = 2;
    defs[wreck].dead_feature = heap;
    defs[wreck].metal = 80;
    sprite(wall, feature_flag_indestructible, 0);

    world->plots = plots.data();
    world->width_cells = width;
    world->height_cells = height;
    world->map_width = width * 16;
    world->map_height = height * 16;
    world->feature_defs = defs.data();
    world->feature_def_count = world->feature_def_total = static_cast<u32>(defs.size());
    world->feature_records = records.data();
    world->feature_record_count = static_cast<u32>(records.size());
    // DamageAddsUpUntilOnlyARemnantIsLeft sets this word to 0 and then expects a hit of 30000 to
    // change nothing, so the hits in the other tests depend on it.
    world->game_options = 8;
    // Falling takes this off the vertical speed in one tick: a test below expects -1 to become -1
    // - 8155.
    world->gravity = 8155;
    // Far above the 320 plots of the field. The growth test sets it to one past its tree, so that
    // a single tick reaches that tree.
    world->reproduce_cursor = 1 << 20;
    EXPECT_TRUE(init_feature_pool(*world));

    host.user = this;
    // Which sequence is asked for makes no difference: frames 0 and 1 exist and frame 2 is
    // refused, so burning, felling and digging all take 2 * 3 = 6 ticks.
    host.sequence_frame = [](void*, u32, u32 frame, FeatureSequenceFrame& out) {
      out = {.frame_count = 2, .duration = 3};
      return frame < 2;
    };
    // Energy and metal go into one sum, so a wreck (80 metal) and a tree (250 energy) together
    // show as 330.
    host.credit_reclaim = [](void* user, Unit&, f32 energy, f32 metal) {
      static_cast<Field*>(user)->credited += energy + metal;
    };
    // In the triples the tests expect, 0 stands with a tree that catches fire and 1 with one that
    // damage has destroyed.
    host.feature_changed = [](void* user, FeatureChange change, i32 x, i32 z, Unit*) {
      static_cast<Field*>(user)->changes.push_back({static_cast<i32>(change), x, z});
    };
  }

  // Nothing checks the bounds. at(0, height) is 16 * 20 = 320, the spare plot, and column 20 of
  // row 5 is the same plot as column 0 of row 6; some tests rely on both.
  static u32 at(i32 x, i32 z) { return static_cast<u32>(z * width + x); }
  u16 on(i32 x, i32 z) const { return plots[at(x, z)].feature; }
  // Names the upper left plot of the footprint. For a model, null means that it was refused or
  // that the pool had no record for it.
  PlacedFeature* place(Kind kind, i32 x, i32 z) {
    return place_feature(*world, host, at(x, z), kind, nullptr, nullptr, 10);
  }
  // With fire_starter 1 even one point of damage sets a tree alight; with the default of 0 a hit
  // does damage alone.
  void hit(i32 x, i32 z, u16 damage, u8 fire_starter = 0) {
    WeaponDef weapon;
    weapon.default_damage = damage;
    weapon.fire_starter = fire_starter;
    damage_feature(*world, host, at(x, z), x, z, weapon);
  }
  void tick(int ticks) {
    for (; ticks > 0; --ticks) {
      // The clock moves first, so the features are run with the number of the new tick.
      ++world->game_tick;
      tick_features(*world, host);
    }
  }

  std::unique_ptr<World> world;
  std::vector<MapPlot> plots;
  std::vector<FeatureDef> defs;
  std::vector<PlacedFeature> records;
  FeatureHost host;
  f32 credited = 0;
  std::vector<std::array<i32, 3>> changes;
};

TEST(Features, NewOnesPushOutAllButWhatCannotBeDestroyed) {
  Field field;
  field.place(rock, 4, 4);
  // The wreck covers columns 3 to 4 and rows 3 to 4, so the rock on (4, 4) has to make way. The
  // word of the kind stands in the first plot, and the others just say that they are covered.
  ASSERT_TRUE(field.place(wreck, 3, 3));
  EXPECT_EQ(field.on(3, 3), wreck);
  EXPECT_EQ(field.on(4, 4), feature_word::covered);
  field.place(rock, 4, 3);  // part of the wreck: all of it goes
  EXPECT_EQ(field.on(3, 3), feature_word::none);
  EXPECT_EQ(field.on(4, 3), rock);

  field.place(wall, 8, 8);
  // Its far corner would be (8, 8), where the wall stands. The refusal must come before any plot
  // is written, so (7, 7) stays empty.
  EXPECT_FALSE(field.place(wreck, 7, 7));
  EXPECT_EQ(field.on(7, 7), feature_word::none);
  // Column 19 is the last one, and the second column of the wreck would be 20.
  EXPECT_FALSE(field.place(wreck, width - 1, 0));
}

TEST(Features, NothingLiesBeyondTheMap) {
  Field field;
  const u16 before = field.plots.back().feature;
  for (const u16 feature : {u16{tree}, u16{wreck}, feature_word::outside}) {
    // Plot 320 lies inside the vector, so a write there would go unnoticed by the memory checks;
    // comparing the word before and after shows it.
    place_feature(*field.world, field.host, Field::at(0, height), feature, nullptr, nullptr, 10);
    EXPECT_EQ(field.plots.back().feature, before) << feature;
  }
}

TEST(Features, ModelsHaveTheirMiddleWhereTheMapSaysAndSpritesTheirCorner) {
  Field field;
  // The first letter is enough to tell the two names apart.
  const FeatureFinder finder{nullptr, [](void*, const char* name) { return *name == 'w' ? u16{wreck} : u16{tree}; }};
  const FeaturePlacement placements[] = {{"wreck", 5, 7},    {"tree", 10, 7}, {"wreck", 0, 7},    {"tree", -1, 7},
                                         {"tree", width, 7}, {"tree", 3, -1}, {"tree", 3, height}};
  apply_feature_placements(*field.world, field.host, placements, finder);
  // Counts over the spare plot too, so a tree with a row or column off the map that landed
  // anywhere would show up here.
  EXPECT_EQ(std::ranges::count(field.plots, u16{tree}, &MapPlot::feature), 1);
  // A model of two plots is moved back by half its footprint: (5, 7) becomes (4, 6). The tree on
  // (10, 7) is not moved.
  EXPECT_EQ(field.on(4, 6), wreck);
  EXPECT_EQ(field.on(10, 7), tree);
  // The wreck named at column 0 would begin at column -1 and is left out altogether.
  EXPECT_EQ(field.on(0, 6), feature_word::none);
}

TEST(Features, OnlyModelsHaveObjectsToGiveBack) {
  Field field;
  // The plot number serves as the object, so the log tells whose object came back.
  field.host.create_object = [](void*, const FeatureDef&, u32 plot) { return plot; };
  field.host.release_object = [](void* user, u32 object) {
    static_cast<Field*>(user)->changes.push_back({static_cast<i32>(object)});
  };
  field.place(wreck, 5, 5);
  field.place(tree, 9, 9);
  // With true as the last argument no change is reported, so the log holds nothing but released
  // objects.
  ignite_feature(*field.world, field.host, 9, 9, true);
  release_feature_objects(*field.world, field.host);
  // Plot 5 * 20 + 5 = 105 belongs to the wreck. The two zeros are the rest of the array, which the
  // callback leaves unset; a second entry would come from the burning tree.
  EXPECT_THAT(field.changes, ElementsAre(std::array{static_cast<i32>(Field::at(5, 5)), 0, 0}));
}

TEST(Features, TreesGrowAroundThoseThatNobodyStandsUnder) {
  const struct {
    const char* what;
    i32 x, z;
    u16 occupant;
    bool grows;
    u8 chance = 100;
    u16 beside = 0;
  } cases[] = {{"free", 2, 2, 0, true},
               {"under a unit", 2, 2, 7, false},
               {"at the edge", 1, 5, 0, false},
               {"of a kind that never grows", 2, 2, 0, false, 0},
               {"beside a unit", 2, 2, 0, false, 100, 7}};
  for (const auto& c : cases) {
    Field field;
    field.defs[tree].reproduce = c.chance;
    field.defs[tree].reproduce_area = 4;  // two plots up and to the left without luck
    field.place(tree, c.x, c.z);
    field.plots[Field::at(c.x, c.z)].occupant = {c.occupant};
    // Plot 0 is (0, 0), two up and two left of the tree on (2, 2), and so the place where the new
    // one would grow. From (1, 5) the same step ends at column -1.
    field.plots[0].occupant = {c.beside};
    field.world->reproduce_cursor = static_cast<i32>(Field::at(c.x, c.z)) + 1;
    field.tick(1);
    EXPECT_EQ(std::ranges::count(field.plots, u16{tree}, &MapPlot::feature), c.grows ? 2 : 1) << c.what;
  }
}

TEST(Features, WhatABlastTakesAwayDoesNothingMoreInThatTick) {
  Field field;
  field.defs[tree].burn_weapon = 1;
  field.host.burn_weapon_blast = [](void* user, i32, const FixedVec3& place) {
    Field& field = *static_cast<Field*>(user);
    // Both trees burn and both set off a blast. Shifting by 20 drops the 16 bits of fraction and
    // the 16 world units of a plot, and so gives the column.
    if (place.x >> 20 != 15) return;
    field.place(rock, 5, 5);
  };
  field.place(tree, 5, 5);
  field.place(tree, 15, 5);
  field.hit(5, 5, 1, 1);
  // The first tree has burnt for 4 of its 6 ticks when the second is lit. Two ticks later the
  // blast of the second puts a rock in place of the first, which must then not turn that plot to
  // ash.
  field.tick(4);
  field.hit(15, 5, 1, 1);
  field.tick(2);  // the one blows up when the other would have burnt down
  EXPECT_EQ(field.on(5, 5), rock);
}

TEST(Features, OnlyModelsUseUpThePool) {
  Field field;
  // On one plot each, neighbours do not push one another out, so every wreck placed keeps its
  // record.
  field.defs[wreck].footprint_x = field.defs[wreck].footprint_z = 1;
  // The field has just 320 plots, too few for 2100 wrecks; 64 * 64 gives 4096. The records are
  // still those of the Field.
  std::vector<MapPlot> big(64 * 64, field.plots[0]);
  field.world->plots = big.data();
  field.world->width_cells = field.world->height_cells = 64;
  u32 placed = 0;
  for (u32 i = 0; i < 2100; ++i)
    placed += place_feature(*field.world, field.host, i, wreck, nullptr, nullptr, 10) != nullptr;
  EXPECT_EQ(placed, pool_size);
  // The pool is now used up, yet a standing sprite needs no record and still gets its plot.
  place_feature(*field.world, field.host, 4000, tree, nullptr, nullptr, 10);
  EXPECT_EQ(big[4000].feature, tree);
}

TEST(Features, FireSpreadsOnceAndLeavesAsh) {
  Field field;
  field.place(tree, 5, 5);
  field.place(tree, 8, 5);
  field.place(tree, 12, 5);
  field.hit(5, 5, 1, 1);
  EXPECT_THAT(field.changes, ElementsAre(std::array{0, 5, 5}));
  // The tree three columns away has caught fire by the second tick. The one at column 12, four
  // further on, must not.
  field.tick(2);
  EXPECT_THAT(field.changes, ElementsAre(std::array{0, 5, 5}, std::array{0, 8, 5}));
  // Twelve ticks in all: the first fire ends after 6 and the second, lit by tick 2, after 8 at the
  // latest. -1 marks the list of active records as empty.
  field.tick(10);
  EXPECT_EQ(field.on(5, 5), ash);
  EXPECT_EQ(field.on(8, 5), ash);
  EXPECT_EQ(field.on(12, 5), tree);
  EXPECT_EQ(field.world->feature_list_active, -1);
}

TEST(Features, SomeTreesNeverCatchFireFromOthers) {
  Field field;
  field.defs[tree].spread_chance = 0;
  field.place(tree, 5, 5);
  field.place(tree, 6, 5);
  field.hit(5, 5, 1, 1);
  field.tick(10);
  EXPECT_EQ(field.on(5, 5), ash);
  EXPECT_EQ(field.on(6, 5), tree);
}

TEST(Features, FireFromElsewhereStaysWhereItIs) {
  Field field;
  field.place(tree, 5, 5);
  field.place(tree, 6, 5);
  // The same neighbour would catch fire from a hit, as spread_chance is 100. Passing true keeps
  // the fire to this tree and out of the log.
  ignite_feature(*field.world, field.host, 5, 5, true);
  field.tick(10);
  EXPECT_EQ(field.on(5, 5), ash);
  EXPECT_EQ(field.on(6, 5), tree);
  EXPECT_TRUE(field.changes.empty());
}

// A column too far would be the first of the next row.
TEST(Features, FireAndDamageEndAtTheMapsEdge) {
  // The tree stands where a wrong index would end up: (20, 5) counts as plot 120, which is (0, 6),
  // and (-1, 5) as plot 99, which is (19, 4). The last two cases are on the map and must burn.
  const struct {
    i32 x, z, tree_x, tree_z;
  } cases[] = {{width, 5, 0, 6}, {-1, 5, width - 1, 4}, {3, height - 1, 3, height - 1}, {0, 0, 0, 0}};
  for (const auto& c : cases) {
    Field field;
    field.place(tree, c.tree_x, c.tree_z);
    const bool on_map = c.x == c.tree_x;
    ignite_feature(*field.world, field.host, c.x, c.z, false);
    EXPECT_EQ(field.changes.size(), on_map) << c.x << " " << c.z;
  }
}

TEST(Features, DamageAddsUpUntilOnlyARemnantIsLeft) {
  Field field;
  field.place(tree, 5, 5);
  field.place(wreck, 9, 9);
  // A tree takes 100: the hits add up to 40, 80 and 120, so the third is the first to be logged.
  for (int i = 0; i < 3; ++i) {
    EXPECT_TRUE(field.changes.empty()) << i;
    field.hit(5, 5, 40);
  }
  EXPECT_THAT(field.changes, ElementsAre(std::array{1, 5, 5}));
  EXPECT_EQ(field.on(5, 5), tree);  // it still falls over
  field.tick(6);
  EXPECT_EQ(field.on(5, 5), stump);
  field.hit(5, 5, 50);  // all that it can take
  EXPECT_EQ(field.on(5, 5), feature_word::none);
  field.place(stump, 5, 5);
  // 50000 fits the u16 of a weapon but would be negative as an i16, and must still destroy the
  // stump.
  field.hit(5, 5, 50'000);
  EXPECT_EQ(field.on(5, 5), feature_word::none);

  // Two hits make 300 against the 200 of the wreck. The heap has one plot, so the other three have
  // to be emptied.
  field.hit(9, 9, 150);
  field.hit(9, 9, 150);
  EXPECT_EQ(field.on(9, 9), heap);
  EXPECT_EQ(field.on(10, 10), feature_word::none);
  field.world->game_options = 0;
  field.hit(9, 9, 30000);
  EXPECT_EQ(field.on(9, 9), heap);
}

TEST(Features, WhatATreeLeavesLiesWhereItStood) {
  Field field;
  field.defs[tree].dead_feature = heap;  // a model, which has a place of its own
  field.place(tree, 5, 7);
  field.hit(5, 7, 1000);
  field.tick(6);
  ASSERT_EQ(field.on(5, 7), heap);
  const PlacedFeature& left = field.records[field.plots[Field::at(5, 7)].feature_slot];
  EXPECT_EQ(left.position, feature_center(*field.world, 5, 7, field.defs[heap]));
}

TEST(Features, ReclaimingPaysOnceWhicheverPlotIsNamed) {
  Field field;
  Unit unit;
  field.place(wreck, 9, 9);
  // (10, 10) is the far corner of the wreck on (9, 9), a plot that holds no kind of its own.
  const FixedVec3 corner{10 << 20, 0, 10 << 20};
  EXPECT_TRUE(reclaim_feature(*field.world, field.host, unit, corner));
  EXPECT_FALSE(reclaim_feature(*field.world, field.host, unit, corner));
  EXPECT_EQ(field.credited, 80);
  EXPECT_EQ(field.on(9, 9), feature_word::none);

  field.place(tree, 5, 5);
  const FixedVec3 there{5 << 20, 0, 5 << 20};
  EXPECT_TRUE(reclaim_feature(*field.world, field.host, unit, there));
  EXPECT_FALSE(reclaim_feature(*field.world, field.host, unit, there));  // it is already on its way out
  field.tick(6);
  // Reclaiming leaves no stump, unlike felling.
  EXPECT_EQ(field.on(5, 5), feature_word::none);
  EXPECT_EQ(field.credited, 330);
}

TEST(Features, WhereTooManyLieAboutATreeGoesAtOnce) {
  Field field;
  Unit unit;
  field.place(tree, 5, 5);
  // Takes records until pool_size comes back, which means that none is left. The tree then has
  // none for its digging sequence and must vanish in the same call.
  while (alloc_feature_slot(*field.world) != pool_size) {
  }
  EXPECT_TRUE(reclaim_feature(*field.world, field.host, unit, {5 << 20, 0, 5 << 20}));
  EXPECT_EQ(field.on(5, 5), feature_word::none);
}

TEST(Features, AWreckDoesNotEndAsTheTreeBeforeIt) {
  Field field;
  Unit unit;
  field.place(tree, 5, 5);
  EXPECT_TRUE(reclaim_feature(*field.world, field.host, unit, {5 << 20, 0, 5 << 20}));
  field.tick(6);
  field.place(wreck, 9, 9);  // in the same record
  field.hit(9, 9, 1000, 0);
  // The record last served a tree that was reclaimed. If that outlasted the reuse, the plot would
  // end up empty instead of holding a heap.
  EXPECT_EQ(field.on(9, 9), heap) << "destroyed, not reclaimed";
}

TEST(Features, NothingIsSparedWhenAllAreCleared) {
  Field field;
  field.place(wall, 1, 1);
  field.place(tree, 5, 5);
  field.place(wreck, 9, 9);
  clear_all_features(*field.world, field.host);
  for (const MapPlot& plot : field.plots) EXPECT_EQ(plot.feature, feature_word::none);
  EXPECT_EQ(field.world->feature_list_active, -1);
}

TEST(Features, WrecksFallAndSinkToTheGround) {
  Field field;
  // Drops a wreck from the given height and counts the ticks until its record leaves the active
  // list; 2000 ends the loop should it never land. The second call puts its wreck over the first.
  const auto land = [&](i32 start, i32 velocity) {
    const FixedVec3 position{5 << 20, start << 16, 5 << 20};
    PlacedFeature* const record =
        place_feature(*field.world, field.host, Field::at(5, 5), wreck, &position, nullptr, 10);
    record->velocity.y = velocity;
    int ticks = 0;
    for (; record->list == FeatureList::active && ticks < 2000; ++ticks) field.tick(1);
    EXPECT_EQ(record->position.y, 10 << 16);
    return ticks;
  };
  // Falling 50 units under a gravity of 8155 takes about 28 ticks, since 8155 * 28 * 28 / 2 is
  // close to 50 << 16. Under water it sinks at a steady 11468 a tick, which makes about 285.
  const int dry = land(60, -1);
  field.world->sea_level = 70;
  const int wet = land(60, -1);
  EXPECT_LT(dry, 40);
  EXPECT_NEAR(wet, (50 << 16) / 11468, 3);
}

TEST(Features, WrecksMoveOnUntilTheyTouchGroundOrWater) {
  const struct {
    i32 height;  // after the first tick
    FixedVec3 velocity;
  } cases[] = {{10 << 16, {0, 0, 0}},
               {(10 << 16) + 1, {0, -11468, 0}},
               {(70 << 16) - 1, {0, -11468, 0}},
               {70 << 16, {300, -1 - 8155, -200}}};
  for (const auto& c : cases) {
    Field field;
    field.world->sea_level = 70;
    // One above the wanted height with a speed of -1, so the first tick ends exactly on it. On the
    // ground all movement stops; between ground and surface just the sinking is left; level with
    // the surface it still falls and drifts.
    const FixedVec3 start{5 << 20, c.height + 1, 5 << 20};
    PlacedFeature& record = *place_feature(*field.world, field.host, Field::at(5, 5), wreck, &start, nullptr, 10);
    record.velocity = {300, -1, -200};
    field.tick(1);
    EXPECT_EQ(record.position, (FixedVec3{start.x + 300, c.height, start.z - 200})) << c.height;
    EXPECT_EQ(record.velocity, c.velocity) << c.height;
  }
}

TEST(Features, VoidWaterTakesAllUpToTheSurface) {
  Field field;
  field.world->sea_level = 10;
  // The sea is level with the field, so equal height is enough to be closed; this one plot stands
  // a unit above it and stays open.
  field.plots[Field::at(5, 5)].min_height = 11;
  void_hidden_edges(*field.world, true);
  EXPECT_EQ(field.on(5, 5), feature_word::none);
  EXPECT_EQ(field.on(6, 5), feature_word::blocked);
  EXPECT_EQ(field.on(width - 3, height - 1), feature_word::blocked);
  EXPECT_EQ(field.plots.back().feature, feature_word::none);
}

TEST(Features, WrecksAtTheEdgeLieOnTheGround) {
  Field field;
  for (const i32 x : {0, width - 3}) {
    for (const i32 z : {0, height - 3}) EXPECT_EQ(field.place(wreck, x, z)->position.y, 10 << 16) << x << " " << z;
  }
  // Columns 18 to 19 and rows 14 to 15 are the last that hold a wreck; one further either way is
  // refused.
  EXPECT_TRUE(field.place(wreck, width - 2, height - 2));
  EXPECT_FALSE(field.place(wreck, width - 1, 5));
  EXPECT_FALSE(field.place(wreck, 5, height - 1));
  EXPECT_EQ(sample_height(*field.world, 0, 0), 10);
}

TEST(Features, PlotsBehindTheEdgesOfTheViewAreClosed) {
  Field field;
  field.place(rock, width - 1, 3);
  for (i32 z = 0; z < height; ++z) field.plots[Field::at(2, z)].height = 100;
  void_hidden_edges(*field.world, false);
  EXPECT_EQ(field.on(width - 2, 3), feature_word::blocked);
  EXPECT_EQ(field.on(width - 1, 3), rock);
  // The numbers agree with a row being hidden while its distance from the top is less than half
  // the height of the ground: 3 * 16 = 48 is below 50 and 4 * 16 = 64 is not. At height 10 that
  // leaves row 0 alone.
  for (i32 z = 0; z < 4; ++z) EXPECT_EQ(field.on(2, z), feature_word::blocked) << z;
  EXPECT_EQ(field.on(2, 4), feature_word::none);
  EXPECT_EQ(field.on(3, 0), feature_word::blocked);
  EXPECT_EQ(field.on(3, 1), feature_word::none);
  // Rows below 128 world units from the bottom, but never the last.
  EXPECT_EQ(field.on(3, 7), feature_word::none);
  // The map is 256 units high, and 256 - 128 = 128 is where row 8 begins.
  EXPECT_EQ(field.on(3, 8), feature_word::blocked);
  EXPECT_EQ(field.on(3, height - 2), feature_word::blocked);
  EXPECT_EQ(field.on(3, height - 1), feature_word::none);
  EXPECT_EQ(field.world->scroll_height, height * 16 - 128);
}

}  // namespace
}  // namespace zq::sim::feature_runtime
