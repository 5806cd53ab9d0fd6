/*
 * Checks how a match makes a unit: which slot it takes, what it is given there, and when a request
 * is refused, with or without a fault. Pool builds a small world of ten players and four types,
 * and its bridge() hands that world to SpawnBridge, with Listener in place of the subsystems.
 * Tests alter the pool, call create and then read the slot, the words noted by Listener and the
 * pool's fault. The rest covers the views on the players' slots, plot heights, start markers, and
 * the loading and finding of types.
 */
#include "sim/orders/units/unit-spawn.h"

#include <gmock/gmock.h>

#include <map>

#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/spawn-subsystems.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim::unit_spawn {
namespace {

using match_runtime::MatchFault;
using match_runtime::SpawnBridge;
using testing::ElementsAre;

// Slot 0 belongs to nobody, so player p holds slots 3p + 1 to 3p + 3: player 0 has 1 to 3, player
// 1 has 4 to 6, player 9 has 28 to 30. The slot numbers written out in the tests rest on this.
constexpr u16 per_player = 3;

// What a match would do for a new unit, noted down.
struct Listener final : match_runtime::SpawnSubsystems, match_runtime::UnitValueHost, match_runtime::Effects {
  // The noted words are compared as one string, so a step that is missing, doubled or out of order
  // fails the test. Overrides with an empty body leave no trace there.
  void stop_weapon(Slot&, u32 weapon) override { heard += "stop" + std::to_string(weapon) + " "; }
  void assign_squad(Slot&, i32) override { heard += "squad "; }
  void initialize_weapons(Slot&, match_runtime::SlotRuntime&) override { heard += "weapons "; }
  void initialize_extraction_rate(Slot&, match_runtime::SlotRuntime&) override {}
  ground_orders::GroundRuntime* create_movement(Slot&) override {
    heard += "movement ";
    return nullptr;
  }
  void fit_spawn_height(Slot&) override { heard += "height "; }
  void register_occupancy(Slot&) override { heard += "plots "; }
  void notify_created(Slot&) override { heard += "created "; }
  void notify_finished(Slot&) override { heard += "finished "; }
  void set_activation(Slot&, u8 mask, bool on) override { heard += on && mask == 1 ? "on " : "? "; }
  void update_sight(Slot&) override { heard += "sight "; }
  // No space follows, as this is expected to be the last step.
  void notify_scenario_created(Slot&) override { heard += "scenario"; }
  FixedVec3 piece_world_position(Slot&, i32) override { return {}; }
  u16 direction_to(i32, i32) override { return 0; }
  i32 distance(i32, i32) override { return 0; }
  i32 sample_terrain_height(i32, i32) override { return 0; }
  void set_yard_open(Slot&, bool) override {}
  void emit_sfx(Slot&, u32, i32) override {}
  void explode_piece(Slot&, u32, i32) override {}
  void attach_unit(Slot&, i32, i32, i32) override {}
  void drop_unit(Slot&, i32) override {}
  std::string heard;
};

struct Pool {
  LegacyWorld legacy{10 * per_player + 1, 4};
  std::vector<LoadedType> loaded{4};
  Tables tables;
  Listener listener;
  match_runtime::SharedRandom random = match_runtime::SharedRandom::seeded(5);
  MatchFault fault;
  // One entry for each slot a player can hold. The rules see it only in the test that sets
  // reuse_ticks; elsewhere slots need no rest.
  std::vector<i32> reuse = std::vector<i32>(10 * per_player);

  Pool() {
    // Type 1 alone gets this script. Types 2 and 3 have a null one, and type 2 can be made all the
    // same.
    auto script = std::make_shared<formats::cob::CobProgram>(
        test::ScriptAssembler().function("Create").set_value(5, 1).answer(0).program);
    auto model = std::make_shared<formats::objects3d::Model>();
    model->objects.emplace_back().name = "base";
    for (std::size_t i = 1; i < 4; ++i) {
      loaded[i].model = model;
      if (i == 1) loaded[i].script = script;
      legacy.types[i].model = model.get();
      legacy.types[i].script = loaded[i].script.get();
      legacy.types[i].unit_flags = unit_flag_available;
      legacy.types[i].max_damage = 500;
      // The low half is the width and the high half the depth: 2 by 3 plots before a unit is
      // turned.
      legacy.types[i].footprint = 2 | 3 << 16;
    }
    legacy.load_types();
    for (u8 p = 0; p < 10; ++p) legacy.world->players[p].player_id = p;
    // The pool has to hand out the slots before the views are bound, since the views take their
    // spans from the players' first and last unit.
    init_unit_pool(*legacy.world, per_player);
    legacy.views->bind_player_ranges();
    tables.types = legacy.types;
    tables.slot_assets = legacy.assets;
    tables.player_setups = legacy.views->own_setups;
  }

  // The bridge works on the pool's own tables, so the pool must outlive it, and a test may still
  // change definitions or rules after making it.
  SpawnBridge bridge() {
    return {*legacy.world, tables, *legacy.views, loaded, listener, listener, listener, random, 30, fault};
  }
};

TEST(UnitPool, GivesEachPlayerItsRange) {
  // The size is ten times the units per player plus slot 0. 6553 gives 65531, which still fits 16
  // bits; 6554 would give 65541, so the answer is 0.
  EXPECT_THAT((std::array{unit_pool_size(0), unit_pool_size(1), unit_pool_size(6553), unit_pool_size(6554)}),
              ElementsAre(0, 11, 65531, 0));
  Pool pool;
  u32 count = 0;
  EXPECT_EQ(world_player_units(*pool.legacy.world, pool.legacy.world->players[9], count), &pool.legacy.units[28]);
  EXPECT_EQ(count, 3u);
  EXPECT_EQ(pool.legacy.units[0].player_id, 255);
  EXPECT_EQ(pool.legacy.views->tick.players[1].units.data(), &pool.legacy.views->units[4]);
  // Four units per player would need 41 slots, and this world has 31.
  EXPECT_FALSE(init_unit_pool(*pool.legacy.world, per_player + 1));
}

TEST(UnitPool, HasNoUnitsBeyondItsEnds) {
  const Pool pool;
  // The last slot is 30. A range that begins at slot 0, runs backwards or reaches slot 31 counts
  // as empty; it is not cut down to what fits.
  const struct { u16 first, last, count; } cases[] = {{0, 4, 0}, {4, 3, 0}, {4, 4, 1}, {1, 30, 30}, {1, 31, 0}};
  for (const auto& c : cases) {
    zq::Player player;
    player.first_unit = c.first, player.last_unit = c.last;
    EXPECT_EQ(player_units(*pool.legacy.world, player).size(), c.count) << c.first << " to " << c.last;
  }
}

TEST(UnitSpawn, TakesItsStepsInOrder) {
  Pool pool;
  SpawnBridge bridge = pool.bridge();
  pool.legacy.definitions[1].unit_flags |= unit_flag_activate_when_built;
  pool.legacy.definitions[1].build_angle = 100;
  // A weapon left running by whoever had slot 4 before, which is why "stop1" comes first in what
  // is heard.
  pool.legacy.units[4].weapons[1].weapon_flags = 0x02;
  // A copy taken before the unit is made, so that it repeats the same draws. They must be asked
  // for in the order the spawn makes them: heading first, then bob phase.
  match_runtime::SharedRandom chance = pool.random;
  Request request{.player = 1, .type = 1, .place = {320 << 16, 0, 480 << 16}, .finished = 1};
  request.quarter_turns = 1;
  Slot* const slot = bridge.create(request);
  ASSERT_TRUE(slot) << pool.fault.text;
  EXPECT_EQ(pool.listener.heard, "stop1 squad weapons height plots created finished on sight scenario");

  const zq::Unit& unit = slot->legacy;
  EXPECT_EQ(unit.index, 4);
  EXPECT_EQ(unit.health, 500);
  EXPECT_EQ(unit.activation_extra & 1, 1);  // "Create" has run
  // The quarter turn swaps 2 by 3 into 3 by 2. The place is plot 20, 30 (320 / 16 and 480 / 16),
  // and the footprint lies around it, so its corner is at 19, 29.
  EXPECT_THAT((std::array{unit.footprint_width, unit.footprint_depth, unit.footprint_x, unit.footprint_z}),
              ElementsAre(3, 2, 19, 29));
  const u32 spread = chance.bounded(100);
  // The spread is centred by taking off half of build_angle, then come a half turn and the
  // requested quarter turn. A draw of 70 gives 20 + 32768 + 16384 = 49172.
  EXPECT_EQ(unit.heading, static_cast<u16>(spread - 50 + 32768 + 16384));
  EXPECT_EQ(unit.bob_phase, chance.bounded(65536));
  EXPECT_EQ(pool.legacy.world->players[1].units_owned, 1);
  EXPECT_EQ(unit.economy.owner, 2u);
  EXPECT_FALSE(pool.fault.set) << pool.fault.text;
}

// The slot counts as free because its type_index is 0, yet it still holds old values. Creation has
// to clear them, or the new unit would start out with them.
TEST(UnitSpawn, InheritsNothingFromWhoHadItsPlace) {
  Pool pool;
  zq::Unit& unit = pool.legacy.units[1];
  unit.state_flags = unit_state::withheld | unit_state::cycle_marks;
  unit.sea_occupy = 3;
  unit.metal_extraction = 7;
  ASSERT_EQ(&pool.bridge().create({.type = 1})->legacy, &unit);
  EXPECT_EQ(unit.state_flags & (unit_state::withheld | unit_state::cycle_marks), 0u);
  EXPECT_EQ(unit.sea_occupy, 0);
  EXPECT_EQ(unit.metal_extraction, 0);
}

// Ordinary refusals return null and leave the fault unset. Player 0's slots fill as 1 (type 2), 3
// (asked for by number) and 2 (the one left), after which nothing more fits. Slot 1 is refused as
// taken and slot 4 as player 1's. The limit of one holds per player, so player 1 may have a type 2
// as well.
TEST(UnitSpawn, RefusesWithoutAFault) {
  Pool pool;
  SpawnBridge bridge = pool.bridge();
  pool.legacy.definitions[2].unit_limit = 1;
  pool.legacy.definitions[3].unit_flags = 0;
  EXPECT_FALSE(bridge.create({.player = 0, .type = 0}));
  EXPECT_FALSE(bridge.create({.player = 0, .type = 3}));
  EXPECT_TRUE(bridge.create({.player = 0, .type = 2}));
  EXPECT_FALSE(bridge.create({.player = 0, .type = 2}));
  EXPECT_TRUE(bridge.create({.player = 1, .type = 2}));
  EXPECT_FALSE(bridge.create({.player = 0, .type = 1, .slot = 1}));
  EXPECT_FALSE(bridge.create({.player = 0, .type = 1, .slot = 4}));
  EXPECT_TRUE(bridge.create({.player = 0, .type = 1, .slot = 3}));
  EXPECT_TRUE(bridge.create({.player = 0, .type = 1}));
  EXPECT_FALSE(bridge.create({.player = 0, .type = 1}));
  for (int i = 0; i < per_player; ++i) EXPECT_TRUE(bridge.create({.player = 3, .type = 1}));
  EXPECT_FALSE(bridge.create({.player = 3, .type = 1})) << "the next slot is another player's";
  EXPECT_FALSE(pool.fault.set) << pool.fault.text;
  // A player index past the ten is an error of the caller, not a refusal, and does set the fault.
  EXPECT_FALSE(bridge.create({.player = 10, .type = 1}));
  EXPECT_STREQ(pool.fault.text, "spawn player index");
}

TEST(UnitSpawn, SaysWhatDoesNotFit) {
  Pool pool;
  SpawnBridge bridge = pool.bridge();
  zq::World& world = *pool.legacy.world;
  // Calls create directly to get the kind of fault, which the bridge's own create does not return.
  const auto fault_of = [&](u8 player, u16 type) {
    SpawnFault fault;
    EXPECT_FALSE(create(world, pool.tables, {.player = player, .type = type}, bridge, &fault));
    EXPECT_EQ(world.units[1].type_index, 0) << "the slot stays free";
    return fault;
  };
  EXPECT_EQ(fault_of(0, 4), SpawnFault::type_index);
  EXPECT_EQ(initialize_numeric(world, world.units[1], {.type = 4}, bridge, {}), SpawnFault::type_index);
  // The type must lie below the count of the tables and below that of the world. Either one being
  // short by one is enough to refuse type 3.
  pool.tables.types = std::span(pool.legacy.types).first(3);
  EXPECT_EQ(fault_of(0, 3), SpawnFault::type_index);
  pool.tables.types = pool.legacy.types;
  world.unit_def_count = 3;
  EXPECT_EQ(fault_of(0, 3), SpawnFault::type_index);

  const struct {
    u16 first, last;
    // Two zeros mean a player without slots, which is no fault. One zero beside a real slot number
    // is a broken range.
    SpawnFault fault;
  } ranges[] = {{0, 0, SpawnFault::none}, {0, 3, SpawnFault::slot_range}, {3, 0, SpawnFault::slot_range}};
  for (const auto& range : ranges) {
    world.players[5].first_unit = range.first;
    world.players[5].last_unit = range.last;
    EXPECT_EQ(fault_of(5, 1), range.fault) << range.first << " to " << range.last;
  }
}

TEST(UnitSpawn, PanelsOfSeveralPagesBeginWithTheFirst) {
  for (const u8 pages : {1, 2}) {
    Pool pool;
    SpawnBridge bridge = pool.bridge();
    pool.legacy.definitions[1].gui_page_count = pages;
    // Bits 22 and 23 of the state flags are both set for a type with two pages and both clear with
    // one.
    EXPECT_EQ(bridge.create({.type = 1})->legacy.state_flags >> 22 & 3, pages == 2 ? 3u : 0u);
  }
}

TEST(LegacyViews, FollowThePlayersRanges) {
  LegacyWorld world(8, 2);
  const auto count_of = [&](LegacyViews& views, u32 player) { return views.tick.players[player].units.size(); };
  // Takes the player, the first slot and the count, here slots 3 to 7. It also rebinds the world's
  // own views, while the shorter ones made below must be bound by hand.
  world.range(9, 3, 5);
  EXPECT_EQ(count_of(*world.views, 9), 5u);
  EXPECT_EQ(&world.views->tick.players[9].units[0].legacy, &world.units[3]);
  world.range(10, 3, 5);  // nobody
  EXPECT_EQ(world.world->players[10].first_unit, 0);

  // These views cover slots 0 to 5. A range that reaches past them yields no units at all, not the
  // part that fits: 3 to 7 gives none, 3 to 5 gives three.
  LegacyViews shorter(*world.world, world.types, std::span(world.assets).first(6), {}, world.queues);
  EXPECT_EQ(count_of(shorter, 9), 0u);
  world.range(9, 3, 3);
  shorter.bind_player_ranges();
  EXPECT_EQ(count_of(shorter, 9), 3u);
  world.range(9, 7, 1);
  shorter.bind_player_ranges();
  EXPECT_EQ(count_of(shorter, 9), 0u);
  world.range(9, 3, 0);
  EXPECT_EQ(world.world->players[9].last_unit, 0);
  EXPECT_EQ(count_of(*world.views, 9), 0u);
}

TEST(PlotHeight, IsThatOfThePlotUnderAPlace) {
  // Each plot's height is its index, so a result names the plot that was read: 16, 47 is column 1,
  // row 2, which is 2 * 4 + 1 = 9. The plots past the twelfth show that row 3 is refused by the
  // given size, not by the length of the list.
  std::vector<zq::MapPlot> plots(16);  // of 4 x 3, and more
  for (u8 i = 0; i < 16; ++i) plots[i].min_height = plots[i].max_height = i;
  const struct {
    i32 x, z, height;
  } cases[] = {{0, 0, 0},     {63, 0, 3},   {64, 0, -1},   {16, 47, 9},  {16, 48, -1}, {-15, 16, 4},
               {-16, 16, -1}, {16, -15, 1}, {16, -16, -1}, {63, 47, 11}, {47, 47, 10}};
  for (const auto& c : cases) {
    const std::array position{static_cast<u32>(c.x) << 16, 0u, static_cast<u32>(c.z) << 16};
    EXPECT_EQ(average_plot_height(position, plots, 4, 3), c.height) << c.x << ", " << c.z;
  }
}

TEST(UnitSpawn, LetsSlotsRestAfterADeath) {
  Pool pool;
  SpawnBridge bridge = pool.bridge();
  pool.tables.rules.reuse_ticks = pool.reuse;
  // A death at tick 100 keeps slot 4 resting until tick 400, so the next unit goes to slot 5.
  // Asking for slot 4 by number passes over the rest.
  pool.tables.rules.reuse_delay = 300;
  pool.legacy.world->game_tick = 100;
  Slot* const first = bridge.create({.player = 1, .type = 1});
  ASSERT_EQ(first->index, 4);
  record_slot_death(*pool.legacy.world, pool.tables, first->legacy);
  first->legacy.type_index = 0;
  EXPECT_EQ(bridge.create({.player = 1, .type = 1})->index, 5);
  EXPECT_EQ(bridge.create({.player = 1, .type = 1, .slot = 4})->index, 4);
  // Two units have been made in this slot, and the generation tells them apart.
  EXPECT_EQ(bridge.runtimes[4].generation, 2u);
  pool.legacy.units[4].type_index = 0;
  pool.legacy.world->game_tick = 400;
  EXPECT_EQ(bridge.create({.player = 1, .type = 1})->index, 4);
}

TEST(UnitSpawn, NeedsTypesThatFitTheWorld) {
  Pool pool;
  // Three loaded types against four in the world. The mismatch is found when the bridge is made,
  // and create then refuses.
  pool.loaded.pop_back();
  SpawnBridge bridge = pool.bridge();
  EXPECT_STREQ(pool.fault.text, "spawn runtime tables do not match world");
  EXPECT_FALSE(bridge.create({.player = 0, .type = 1}));
}

TEST(UnitSpawn, PlacesCommandersOnTheirMarkers) {
  struct Start final : StartHost {
    // The side serves as the type index, so side 1 starts with type 1, the one that has a script.
    u16 commander_type_for_side(u8 side) override { return side; }
    void report_missing_start_position(i32 number) override { missing = number; }
    void set_camera_position(i32 x, i32 z, u32) override { camera = {x, z}; }
    i32 missing = 0;
    std::pair<i32, i32> camera;
  } start;
  Pool pool;
  SpawnBridge bridge = pool.bridge();
  // The first number tells the markers' kinds apart, and only kind 1 is a start position. Number 1
  // exists only as kind 0 and so is reported missing; number 2 finds 500, 600 and not the earlier
  // 1, 1.
  const StartMarker markers[] = {{0, 2, 1, 1}, {0, 1, 7, 7}, {1, 2, 500, 600}};
  EXPECT_EQ(count_start_positions(markers), 1u);
  EXPECT_FALSE(bridge.start_player(0, {1, 0, 0, 0}, markers, 1, 0, 512, 416, start).first);
  EXPECT_EQ(start.missing, 1);
  const auto [placed, unit] = bridge.start_player(0, {1, 0, 3000, 0}, markers, 2, 0, 512, 416, start);
  ASSERT_TRUE(placed && unit);
  EXPECT_EQ(unit->x, 500 << 16);
  // The camera takes the corner of a 512 by 416 view centred on the unit, which is 244, 392.
  EXPECT_EQ(start.camera, std::pair(500 - 256, 600 - 208));
  EXPECT_EQ(pool.legacy.world->players[0].start_metal_storage, 3000);
  // The setup gives no energy storage, and 200 takes the place of the zero.
  EXPECT_EQ(pool.legacy.world->players[0].start_energy_storage, 200);
  pool.tables.player_count = 2;
  EXPECT_FALSE(bridge.start_player(2, {}, markers, 2, 0, 512, 416, start).first);
  EXPECT_STREQ(pool.fault.text, "spawn player index");
}

// --- Kinds of unit ---

struct Files final : AssetReader {
  std::optional<std::vector<u8>> read(std::string_view path) override {
    const auto found = files.find(path);
    return found == files.end() ? std::nullopt : std::optional(found->second);
  }
  // The transparent comparison lets read look up a string_view without making a string of it.
  std::map<std::string, std::vector<u8>, std::less<>> files;
};

TEST(UnitTypes, RefusesWhatCannotBeLoaded) {
  using data::unit_definitions::UnitDefinition;
  const RuntimeBindings ready{.weapons_resolved = true};
  const auto definition = [](const char* unit, const char* object, const char* movement) {
    UnitDefinition result;
    result.unit_name = unit;
    result.object_name = object;
    result.movement_class_name = movement;
    return result;
  };
  // The files are empty, so a row that passes the checks on its definition ends at the missing
  // model. The last row shows that an extension already in the name is not added twice.
  const struct {
    UnitDefinition definition;
    RuntimeBindings bindings;
    const char* refusal;
  } cases[] = {
      {definition("TANK", "TANK", ""), {}, "unit runtime requires resolved weapon presence"},
      {definition("TANK", "TANK", "TANKSH2"), ready, "unit runtime requires resolved movement-class footprint"},
      {definition("a/b", "TANK", ""), ready, "unit asset name is not a bounded basename"},
      {definition("TANK", std::string(32, 'x').c_str(), ""), ready, "unit asset name is not a bounded basename"},
      {definition("TANK", "TANK.3do", ""), ready, "required unit model not found: objects3d/TANK.3DO"},
  };
  for (const auto& c : cases) {
    Files files;
    const LoadedType loaded = load_runtime_type(c.definition, c.bindings, files);
    EXPECT_EQ(loaded.refusal, c.refusal);
    EXPECT_TRUE(loaded.script_path.empty()) << "nothing else is looked for";
    EXPECT_EQ(loaded.type.unit_limit, -1);
  }
}

TEST(UnitTypes, AreFoundWithoutTheirCase) {
  const std::vector<std::string> names{"TANK", "Factory", "tank"};
  // Entry 0 matches as well, but 0 is also the answer for a name that is not found, so the match
  // at 2 is the one returned.
  EXPECT_EQ(find_type_index(names, "Tank"), 2);
  EXPECT_EQ(find_type_index(names, "FACTORY"), 1);
  EXPECT_EQ(find_type_index(names, "fact"), 0);
}

}  // namespace
}  // namespace zq::sim::unit_spawn
