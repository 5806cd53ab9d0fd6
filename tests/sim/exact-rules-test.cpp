// Rules that show only where two pieces of a match meet.
#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/target-host.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/digests/future-state.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/map/map-runtime.h"
#include "sim/paying-match.h"
#include "sim/rules/economy/unit-limits.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"
#include "support/places.h"

namespace zq::test {
namespace {

using namespace sim;
using match_runtime::DeathKind;
namespace kinds = data::mission_types;

// The features list and the plots both go by this index, so it must stay the place of the
// definition that with_wrecks appends. A definition added before that one would shift it.
constexpr u16 wreck = 0;

// Tanks leave a wreck of their own size.
MatchSetup with_wrecks(u32 sea_level = 0) {
  MatchSetup setup = flat_setup();
  setup.map.sea_level = static_cast<u8>(sea_level);
  FeatureDef& def = setup.features.emplace_back();
  def.footprint_x = def.footprint_z = 2;
  def.flags = feature_flag_reclaimable | feature_flag_blocking;
  def.height = 10;
  // Reclaiming pays from this number, and the table test below expects three times it.
  def.metal = 100;
  setup.kinds[type_tank].definition.corpse = wreck;
  return setup;
}

// Plots lie row by row, and neither argument is checked, so callers have to stay on the map. A
// plot is 16 units wide, so position 400 falls on plot 25.
const MapPlot& plot(MatchFixture& match, i32 column, i32 row) {
  return match->world.plots[row * match->world.width_cells + column];
}

// A tank of player 0 that stood on the plots from 24, 24 on.
void leave_wreck(MatchFixture& match) { kill_unit(*match, match.add(0, type_tank, 400, 400), DeathKind::left_wreck); }

// The tank's two by two footprint is centred on 400, which makes it plots 24 and 25 in both
// directions. Only the first plot holds the feature's index; the others hold the covered word and
// lead back to it. Plot 26 is the first one outside.
TEST(ExactRules, WrecksLieOnThePlotsOfTheirUnit) {
  MatchFixture match(with_wrecks());
  leave_wreck(match);
  EXPECT_EQ(plot(match, 24, 24).feature, wreck);
  EXPECT_EQ(plot(match, 25, 25).feature, feature_word::covered);
  EXPECT_EQ(plot(match, 26, 26).feature, feature_word::none);
}

TEST(ExactRules, WrecksAreCountedWhereTheyFoundRoom) {
  MatchFixture match(with_wrecks());
  leave_wreck(match);
  EXPECT_EQ(match->scenery->wrecks.size(), 1u);
}

TEST(ExactRules, WrecksSinkUnlessTheirUnitWasAWall) {
  // The sea at 25 lies above the ground at 20, so the wreck starts in water. A downward velocity
  // in its record is the sign of sinking, and it must be there exactly when the unit did not carry
  // the feature flag.
  for (const bool wall : {false, true}) {
    MatchSetup setup = with_wrecks(25);
    if (wall) setup.kinds[type_tank].definition.unit_flags |= unit_flag_is_feature;
    MatchFixture match(std::move(setup));
    leave_wreck(match);
    ASSERT_EQ(plot(match, 24, 24).feature, wreck);
    EXPECT_EQ(match->world.feature_records[plot(match, 24, 24).feature_slot].velocity.y < 0, !wall);
  }
}

TEST(ExactRules, ComputersReclaimByTheirOwnTable) {
  MatchSetup setup = with_wrecks();
  // The two tables differ on purpose: 100 metal times the reclaim factor 3 gives 300, while the
  // production factor 2 would give 200. The multipliers apply to computer players, hence the
  // change of controller before the reclaim.
  setup.rules.ai_income_multipliers = {.on = true, .production = {2, 2, 2}, .reclaim = {3, 3, 3}};
  MatchFixture match(std::move(setup));
  match->world.players[1].controller = controller::computer;
  leave_wreck(match);
  zq::Unit& builder = match.unit(match.add(1, type_builder, 500, 400));
  ASSERT_TRUE(reclaim_feature(*match, builder, at(400, 400)));
  EXPECT_EQ(builder.economy.metal.produced, 300);
}

TEST(ExactRules, FeaturesAreFoundFromEachOfTheirPlots) {
  MatchFixture match(with_wrecks());
  leave_wreck(match);
  // The wreck stands on ground at height 20 and is 10 high, so 25 strikes it and 31 passes over.
  // Position 410 falls on plot 25, a covered one, which must lead to the same feature as the first
  // plot. Position 420 falls on plot 26, where there is only air at 25 and ground at 19. An x of
  // -1 is off the map.
  const struct {
    i32 x, y, z;
    weapon_execution::ContactKind kind;
  } cases[] = {{410, 25, 410, weapon_execution::ContactKind::feature},
               {410, 31, 410, weapon_execution::ContactKind::none},
               {420, 25, 410, weapon_execution::ContactKind::none},
               {420, 19, 410, weapon_execution::ContactKind::ground},
               {-1, 25, 410, weapon_execution::ContactKind::unusable}};
  for (const auto& c : cases) {
    // Positions are fixed point with 16 fraction bits, so whole units are shifted up by 16.
    Projectile shot{.weapon = cannon + 1, .position = {c.x << 16, c.y << 16, c.z << 16}, .origin = {}};
    EXPECT_EQ(weapon_execution::projectile_map_contact(match->world, shot, false).kind, c.kind) << c.x << " " << c.y;
  }

  std::vector<map_runtime::CollisionPlot> plots(4);
  plots[0].feature = 7;
  plots[1] = {.feature = feature_word::covered, .dx = 1, .dy = 1};  // its first plot would lie before the map
  plots[3] = plots[1];
  // With a width of 2, a covered plot at i points to i - dx - 2 * dy. Plot 3 gives 3 - 1 - 2 = 0
  // and so finds feature 7, but plot 1 gives -2 and must count as empty. The fifth word asks for
  // index 4, just past the end of the four plots.
  const u16 words[] = {7, feature_word::none, feature_word::none, 7, feature_word::none};
  for (u32 i = 0; i < std::size(words); ++i) EXPECT_EQ(map_runtime::feature_word_at(plots, i, 2), words[i]) << i;
}

TEST(ExactRules, WhatAnUnknownFeatureCoversKnowsItsWayBack) {
  MatchSetup setup = flat_setup();
  setup.plots.resize(64 * 64);
  // Column 7, row 5 points 2 back and 1 up, to column 5, row 4, where the feature is set below.
  spatial_state::Plot& covered = setup.plots[5 * 64 + 7];
  covered.feature = feature_word::covered, covered.dx = 2, covered.dy = 1;
  setup.plots[4 * 64 + 5].feature = 9;  // of none
  MatchFixture match(setup);
  EXPECT_EQ(plot(match, 7, 5).feature, feature_word::covered);
  // The way back is packed into the slot, dx in the high byte and dy in the low one: 2 and 1 make
  // 0x201. It has to survive even though feature 9 has no definition and its own plot gets slot 0.
  EXPECT_EQ(plot(match, 7, 5).feature_slot, 0x201);
  EXPECT_EQ(plot(match, 5, 4).feature_slot, 0);
}

TEST(ExactRules, FlamesOfAPieceThatIsNoLineBurnAtTheUnit) {
  struct Seen final : unit_effects::Sink {
    void effect(const unit_effects::Event& event) override { start = event.a; }
    FixedVec3 start;
  } seen;
  // One corner gives no direction, so the effect has to start at the unit itself; two corners make
  // a line and move the start elsewhere. The order of the rounds matters: if the second sent no
  // effect, the start kept from the first would still equal the unit's position and the check
  // would fail.
  for (const std::size_t corners : {1, 2}) {
    MatchSetup setup = flat_setup();
    setup.kinds[type_tank].model->objects[1].vertices.resize(corners);
    setup.kinds[type_tank].model->objects[1].primitives.clear();
    MatchFixture match(setup);
    unit_effects::OfflineEffects effects(seen);
    effects.bind(*match);
    const u16 tank = match.add(0, type_tank, 400, 400);
    effects.emit_sfx(match->slots[tank], 1, 0);
    const zq::Unit& unit = match.unit(tank);
    EXPECT_EQ(seen.start == (FixedVec3{unit.x, unit.y, unit.z}), corners < 2);
    // The effects are bound to a match that lives for one round only, so they let go of it before
    // it ends.
    effects.unbind();
  }
}

TEST(ExactRules, PiecesBreakOffWhereTheyWere) {
  struct Nobody final : unit_effects::Sink {
    void effect(const unit_effects::Event&) override {}
  } nobody;
  constexpr i32 to_the_bow = 10 << 16;
  MatchSetup setup = flat_setup();
  // The piece sits 10 units ahead of the unit's centre. Forward is negative z at heading 0, so its
  // place in the world is the unit's z minus 10.
  setup.kinds[type_tank].model->objects[1].offset.z = -to_the_bow;
  MatchFixture match(setup);
  // Supplies one four-cornered face for any piece, so that there is something to break off
  // whatever the model holds.
  match->inputs.piece_primitives = [](const auto&, u32, auto& polygons) {
    polygons.assign(1, {.kind = 4, .vertices = {0, 1, 2, 3}});
    return -1;
  };
  unit_effects::OfflineEffects effects(nobody);
  effects.bind(*match);
  const u16 tank = match.add(0, type_tank, 400, 400);
  match.unit(tank).heading = 0;  // north
  constexpr i32 whole_piece = 0, in_fragments = 1;
  for (const i32 flags : {whole_piece, in_fragments}) effects.explode_piece(match->slots[tank], 1, flags);
  // Both ways of exploding must start from the piece and not from the unit's centre, so one
  // expected z serves the debris and the explosion alike.
  const i32 bow = match.unit(tank).z - to_the_bow;
  EXPECT_EQ(match->scenery->effects->debris[0].position.z, bow);
  EXPECT_EQ(match->scenery->effects->explosions[0].position.z, bow);
  effects.unbind();
}

TEST(ExactRules, ObjectsOfWrecksAreGivenBackWithoutTheirRecords) {
  MatchFixture match(with_wrecks());
  leave_wreck(match);
  // The object number is written by hand, so that the callback can be seen to receive exactly this
  // one.
  match->world.feature_records[plot(match, 24, 24).feature_slot].object = 77;
  std::vector<u32> released;
  // The callback is a plain function with a user pointer, so the lambda may capture nothing and
  // the vector travels through that pointer.
  feature_runtime::release_feature_objects(match->world,
                                           {.user = &released, .release_object = [](void* all, u32 object) {
                                              static_cast<std::vector<u32>*>(all)->push_back(object);
                                            }});
  EXPECT_THAT(released, testing::ElementsAre(77));
  // Releasing objects must leave the plots as they are: the wreck is still on the map afterwards.
  EXPECT_EQ(plot(match, 24, 24).feature, wreck);
}

TEST(ExactRules, LimitsHoldForEachType) {
  MatchSetup setup = flat_setup();
  setup.kinds[type_tank].definition.unit_limit = 1;
  MatchFixture match(std::move(setup));
  EXPECT_NE(match.add(0, type_tank, 200, 200), 0);
  // The limit of 1 is used up by the first tank, and a refused unit is reported as slot 0.
  EXPECT_EQ(match.add(0, type_tank, 300, 200), 0);
  // Two rows of two types each, where -1 means no limit. Row 0, type 1 reads 2 and already has 2,
  // so one more is refused; row 1, type 1 reads -1 and passes with the same count. Type 0 is
  // refused even with a count of 0, and row 2 would begin at index 4, past the end of the table.
  const i32 rows[] = {-1, 2, -1, -1};
  EXPECT_FALSE(unit_health::within_unit_limit_row(0, 1, 2, rows, 2));
  EXPECT_TRUE(unit_health::within_unit_limit_row(1, 1, 2, rows, 2));
  EXPECT_FALSE(unit_health::within_unit_limit_row(1, 0, 2, rows, 0));
  EXPECT_FALSE(unit_health::within_unit_limit_row(2, 1, 2, rows, 0));
}

// --- Shots ---

Projectile& launch(MatchFixture& match, i32 height, const FixedVec3& velocity) {
  // The reference returned is to the first projectile, so this helper fits only a match with no
  // shot in flight yet. It refers to the match's own storage and shows whatever later ticks leave
  // there.
  launch_meteor(*match, cannon + 1, {400 << 16, height << 16, 400 << 16}, velocity, false);
  return match->world.projectiles[0];
}

TEST(ExactRules, ShotsSplashOnceWhereTheyEnterTheSea) {
  MatchSetup setup = with_wrecks(60);
  setup.weapons[0].flags = weapon_flag_meteor | weapon_flag_water_weapon;
  MatchFixture match(std::move(setup));
  launch(match, 66, {0, -4 << 16, 0});
  // The shot falls 4 units an update from 66 towards a sea at 60: 62 is still above it, 58 is the
  // crossing, and 54 is already below. A splash made for merely being under water would raise the
  // count to 2 in the last round.
  for (const u32 splashes : {0, 1, 1}) {
    update_projectiles(*match);
    EXPECT_EQ(match->scenery->effects->explosion_count, splashes);
  }
}

TEST(ExactRules, ShotsWearDownWhatShieldsTheirTarget) {
  for (const u16 area : {8, 20}) {
    MatchSetup setup = with_wrecks();
    setup.features[wreck].damage = 100;
    // The wreck has to reach into the line of fire. It stands near x 400, between the shooter at
    // 330 and the target at 500, and shots aimed at the factory must wear away its 100 damage
    // points.
    setup.features[wreck].height = 40;
    setup.weapons[0].area_of_effect = area;
    MatchFixture match(std::move(setup));
    leave_wreck(match);
    const u16 shooter = match.add(0, type_tank, 330, 400), target = match.add(1, type_factory, 500, 400);
    ASSERT_TRUE(issue_attack_command(*match, shooter, target, false));
    match->world.game_options |= game_option::features_take_damage;
    // An empty plot is the proof that the wreck was destroyed, and the loop asks for it with a
    // narrow and a wider blast.
    EXPECT_TRUE(match.run_until([&] { return plot(match, 24, 24).feature == feature_word::none; }, 100)) << area;
  }
}

TEST(ExactRules, MissilesThatOutliveTheirBlastFlyOnAfterTheirTime) {
  for (const bool outlives : {false, true}) {
    MatchSetup setup = flat_setup();
    setup.weapons[0].flags = weapon_flag_self_prop | weapon_flag_burn_blow | (outlives ? weapon_flag_no_explode : 0u);
    MatchFixture match(std::move(setup));
    // The reference stays usable after the shot has ended, because the storage outlives it. The
    // position read then is the one it had when it was removed.
    const Projectile& shot = launch(match, 100, {4 << 16, 0, 0});
    match.tick();
    // An ordinary shot of this kind ends in the first tick before it moves, so its x stays 400.
    // The one with the no-explode flag remains in the count and goes 4 units on, to 404.
    EXPECT_EQ(match->world.projectile_count, outlives);
    EXPECT_EQ(shot.position.x >> 16, outlives ? 404 : 400);
  }
}

TEST(ExactRules, TargetsAreAskedForTheirSweetSpotInEveryTickOfAReload) {
  constexpr u32 push_static = 0x10021004, pop_static = 0x10023004, add = 0x10031000;
  MatchSetup setup = flat_setup();
  ScriptAssembler counter;
  counter.program.pieces = {"base"};
  counter.program.static_count = 1;
  // Each call adds 1 to static variable 0 and then answers with piece 0, so the variable counts
  // how often the target was asked.
  counter.function("SweetSpot").word(push_static).word(0).push(1).word(add).word(pop_static).word(0).answer_piece(0);
  setup.kinds[type_builder].script = std::make_shared<formats::cob::CobProgram>(counter.program);
  MatchFixture match(std::move(setup));
  const u16 tank = match.add(0, type_tank, 400, 400), prey = match.add(1, type_builder, 500, 400);
  ASSERT_TRUE(issue_attack_command(*match, tank, prey, false));
  // More than 20 ticks of reload must be left, so that the 10 ticks measured below lie wholly
  // within it and no shot falls among them.
  ASSERT_TRUE(match.run_until([&] { return match.unit(tank).weapons[0].reload_left > 20; }, 300));
  const auto asked = [&] { return *match->instance(prey)->script->vm.static_value(0); };
  const i32 before = asked();
  match.tick(10);
  // Exactly one question per tick is required: asking only when ready to fire would give 0.
  EXPECT_EQ(asked() - before, 10);
}

TEST(ExactRules, WhoDoesNotPlaySeesNobody) {
  MatchFixture match;
  const u16 tank = match.add(0, type_tank, 200, 200);
  EXPECT_TRUE(unit_visible(*match, 0, match.unit(tank)));
  // An owner outside the player table gets the answer no, and the question also sets a fault on
  // the match. That fault is wanted here, so it is cleared once its text has been compared.
  EXPECT_FALSE(unit_visible(*match, no_player, match.unit(tank)));
  EXPECT_STREQ(match->fault.text, "visibility owner outside player table");
  match->fault.clear();
}

TEST(ExactRules, SearchesFindWhoWasSetDownInTheSameTick) {
  MatchFixture match;
  match.add(0, type_builder, 400, 400);
  const u16 enemy = match.add(1, type_builder, 550, 400);
  // The enemy must first be known to player 0, because the search is made on that player's behalf.
  ASSERT_TRUE(match.run_until([&] { return !match->knowledge->sightings[0].sighted_units().empty(); }, 100));
  match_runtime::TargetHost host(*match);
  // At 550 the enemy is 350 units from the centre and out of the radius of 100; at 250 it is 50
  // away. No tick runs between the move and the second search, so an index renewed only once a
  // tick would still miss it.
  EXPECT_TRUE(host.gather_nearby(0, at(200, 400), 100).empty());
  place_unit(*match, match->slots[enemy], 250 << 16, 20 << 16, 400 << 16, unit_state::on_ground);
  EXPECT_EQ(host.gather_nearby(0, at(200, 400), 100).size(), 1u);
}

// --- Places ---

TEST(ExactRules, WhoGetsItsPlotsBackWaitsNoLonger) {
  MatchFixture match;
  const u16 first = match.add(0, type_builder, 400, 400), second = match.add(0, type_builder, 400, 400);
  // The second builder is put on plots that the first one holds, so it is marked as waiting for
  // them.
  ASSERT_TRUE(match.unit(second).state_flags & unit_state::wants_plots);
  place_unit(*match, match->slots[first], 800 << 16, 20 << 16, 800 << 16, unit_state::on_ground);
  // Moving the first builder must itself hand over the plots, since no tick runs before this
  // check.
  EXPECT_FALSE(match.unit(second).state_flags & unit_state::wants_plots);
}

TEST(ExactRules, PassengersThatChangedPlacesFormNoRing) {
  MatchFixture match;
  const u16 carrier = match.add(0, type_builder, 400, 400);
  const u16 a = match.add(0, type_aircraft, 440, 400), b = match.add(0, type_aircraft, 480, 400);
  for (const u16 plane : {a, b}) set_carry_link(*match, plane, carrier, 0, 0);
  issue_ground_move(*match, carrier, at(460, 400), false);
  match.tick(150);
  // Taking a off and linking it again puts it behind b in the order of linking, although it was
  // added first.
  set_down(*match, a);
  set_carry_link(*match, a, carrier, 0, unit_state::in_air);  // another layer, so that its record is made anew
  match.tick();
  const u16 leaving = match.add(0, type_aircraft, 520, 440);
  match.add(0, type_aircraft, 520, 440);
  issue_ground_move(*match, leaving, at(900, 900), false);
  // Arrival is the proof that the aircraft around the carrier can still be walked through as
  // neighbours after the change.
  EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(leaving), 900, 900); }, 600));
}

TEST(ExactRules, TheOrderOfNeighboursBelongsToTheFuture) {
  MatchFixture match;
  const u16 first = match.add(0, type_builder, 400, 400);
  match.add(0, type_builder, 440, 400);
  const std::vector<u32> before = future_state_words(*match);
  // The unit is taken out of its bucket and put back at the front, and nothing else about it
  // changes. The second builder nearby gives the bucket an order to disturb; with one unit alone
  // the words would stay equal.
  spatial_state::Unit& record = match->land->spatial_world.units[first];
  spatial_state::Bucket& bucket = spatial_state::unit_bucket(match->land->spatial_world, record);
  ASSERT_EQ(spatial_state::bucket_unlink(bucket, record, match->land->spatial_world), spatial_state::Error::none);
  spatial_state::bucket_push_front(bucket, record);
  EXPECT_NE(future_state_words(*match), before);
}

TEST(ExactRules, SightOfTheDeadIsNotTakenBackFromEmptiedGrids) {
  MatchFixture match;
  match.add(0, type_builder, 900, 900);
  kill_unit(*match, match.add(0, type_tank, 300, 300), DeathKind::weapon);
  // A dead unit's sight is kept for a while and taken back later, and this entry is what is still
  // due.
  ASSERT_EQ(match->knowledge->remembered_sight.count, 1);
  reset_sight_buffers(*match, false);
  // The grids were emptied in between, so subtracting the old sight when its time runs out would
  // push counts below 0. The smallest count must be exactly 0 after 70 ticks.
  match.tick(70);
  EXPECT_EQ(std::ranges::min(player_coverage(*match, 0)), 0);
}

TEST(ExactRules, ATraceThatRunsOutOfRoomIsAFault) {
  const TemporaryFolder folder;
  MatchFixture match;
  match.add(0, type_tank, 300, 300);
  // On Linux, /dev/full opens normally and fails every write for lack of space. Recording
  // therefore starts well, and the failure appears only once the tick writes its trace.
  ASSERT_TRUE(record_trace(*match, folder / "digests", "/dev/full"));
  match->tick();
  EXPECT_TRUE(match->fault.set && match->trace->cut_short());
}

// --- Orders ---

MatchSetup with_unarmed_aircraft() {
  MatchSetup setup = flat_setup(128);
  auto& plane = setup.kinds[type_aircraft].definition;
  // The weapon is removed from both fields and the flag is cleared as well, so that no part of the
  // definition still calls the aircraft armed.
  plane.weapons[0] = {};
  plane.weapon[0] = 0;
  plane.unit_flags &= ~unit_flag_has_weapons;
  plane.default_mission = kinds::vtol_standby;
  return setup;
}

TEST(ExactRules, UnarmedGuardsStayWhereTheirChargeDied) {
  PayingMatch match(with_unarmed_aircraft());
  const u16 plane = match.add(0, type_aircraft, 1000, 1000), tank = match.add(0, type_tank, 1060, 1000);
  issue_guard(*match, plane, tank, false);
  match.tick(100);
  kill_unit(*match, tank, DeathKind::reclaimed);
  // The expectation is turned round: the condition is leaving the 500 units around the place of
  // death, and it must not come true in any of the 900 ticks.
  EXPECT_FALSE(match.run_until([&] { return !stands_near(match.unit(plane), 1060, 1000, 500); }, 900));
}

TEST(ExactRules, IdleOrdersAndTheLandingThatFollowsGiveWayAtOnce) {
  PayingMatch match(with_unarmed_aircraft());
  const u16 plane = match.add(0, type_aircraft, 400, 400), tank = match.add(0, type_tank, 900, 900);
  match.tick(5);
  const auto* idle = runtime_order(*match, match->unit_views[tank].queue.primary);
  ASSERT_TRUE(idle);
  EXPECT_EQ(idle->queue_flags, 0);
  // An idle order is marked as transient and carries no queue flags, which sets it apart from
  // orders a player gave.
  EXPECT_EQ(idle->order_flags, simulation_state::order_flag::transient);

  issue_ground_move(*match, plane, at(600, 400), false);
  // The landing comes by itself once the move is done; nobody ordered it.
  ASSERT_TRUE(match.run_until([&] { return match.order_of(plane) == kinds::vtol_land_if_can; }, 900));
  issue_ground_move(*match, plane, at(400, 400), true);
  // The landing gives way without a tick in between, even though this move was issued with its
  // last argument true.
  EXPECT_EQ(match.order_of(plane), kinds::vtol_move);
}

TEST(ExactRules, CommandersAreKnownInAnyCase) {
  MatchSetup setup = flat_setup();
  setup.keys["KillEnemyCommander"] = "1";
  MatchFixture match(std::move(setup));
  match->contest->outcome_settings.campaign = true;
  // The side's commander is named in mixed case, and the type must be recognised by it whatever
  // case its own name has.
  std::strcpy(match->world.sides[0].commander, "Tank");
  match->world.side_count = 1;
  match->world.players[1].setup_index = 2;
  match.add(0, type_builder, 100, 100);
  // Player 1 keeps this builder to the end, so the victory can come only from the commander's
  // death and not from having no units left.
  match.add(1, type_builder, 900, 100);
  const u16 commander = match.add(1, type_tank, 900, 900);
  match.tick(200);
  // While the commander lives, 200 ticks must not decide the match; otherwise the outcome checked
  // below would prove nothing.
  ASSERT_EQ(match->contest->outcome, 0);
  kill_unit(*match, commander, DeathKind::weapon);
  EXPECT_TRUE(match.run_until([&] { return match->contest->outcome == 1; }, 600));
}

}  // namespace
}  // namespace zq::test
