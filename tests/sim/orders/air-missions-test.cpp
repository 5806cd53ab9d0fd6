/*
 * Runs whole matches on flat ground in which aircraft and flying builders carry out orders, and
 * checks what becomes of the units. A test typically starts a match from a prepared setup, adds
 * units, lets ten ticks pass, issues orders through the command functions, and then runs on until
 * a condition holds or a limit is reached. Results are read from the unit slots, such as position,
 * health, carrier and type, and from the kind of order at the head of the queue. Setups must be
 * complete before the match is built from them, as the fixture moves them in.
 */
#include <gtest/gtest.h>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/air/air.h"
#include "sim/orders/units/mirrored-movement.h"
#include "sim/paying-match.h"

namespace zq::sim::match_runtime {
namespace {

namespace kinds = data::mission_types;
using test::at;
using test::stands_near;
using test::type_aircraft;
using test::type_builder;
using test::type_factory;
using test::type_tank;

// Factories are pads for aircraft, too; builders fly, and can carry.
struct Air : test::PayingMatch {
  // Makes the factory an air base whose script names piece 0 as its landing pad, and the builder a
  // flying transport. The argument becomes the builder's default mission, which is what it does
  // once its orders run out.
  static test::MatchSetup airy(u8 idle_builder) {
    test::MatchSetup setup = test::flat_setup();
    auto& pad = setup.kinds[type_factory].definition;
    pad.unit_flags |= unit_flag_air_base;
    test::ScriptAssembler script;
    // The function is added to a copy of the program, and the copy then takes the place of the
    // shared one. Whoever else holds the old pointer keeps an unchanged script.
    script.program = *setup.kinds[type_factory].script;
    script.function("QueryLandingPad").answer_piece(0);
    setup.kinds[type_factory].script = std::make_shared<formats::cob::CobProgram>(std::move(script.program));
    auto& builder = setup.kinds[type_builder].definition;
    builder.unit_flags |= unit_flag_can_fly;
    builder.ability_flags |= unit_ability_load;
    builder.cruise_alt = 60;
    // Speeds are fixed point with 16 fractional bits: 3 at most, with half a unit of acceleration,
    // so at least six steps lie between rest and full speed.
    builder.max_velocity = 3 << 16;
    builder.acceleration = builder.brake_rate = 1 << 15;
    builder.bankscale = builder.pitchscale = 1 << 16;
    builder.default_mission = idle_builder;
    builder.transport_size = 3;
    builder.transport_capacity = 1;
    return setup;
  }
  explicit Air(u8 idle_builder = kinds::standby) : PayingMatch(airy(idle_builder)) {}
  // For tests that change the setup further. They start from airy() or another setup, and get no
  // flying builder unless airy() made it.
  explicit Air(test::MatchSetup setup) : PayingMatch(std::move(setup)) {}
  struct Load {
    u16 transport, tank;
  };
  // Returns both units whether or not the loading worked, since the result of the wait is dropped.
  // Callers therefore assert on carried_by before they go on.
  Load loaded_transport() {
    const Load load{add(0, type_builder, 200, 200), add(0, type_tank, 300, 300)};
    tick(10);
    issue_load(*match, load.transport, load.tank, false);
    run_until([&] { return unit(load.tank).carried_by != no_unit; }, 900);
    return load;
  }
  // Whole units over a ground taken to lie at height 20, so it is right for the flat setups only.
  i32 above_ground(u16 index) { return (unit(index).y >> 16) - 20; }
  // The layer is a field within the flags, so it is masked out and compared as a whole.
  bool flies(u16 index) { return (unit(index).state_flags & unit_state::layer_mask) == unit_state::in_air; }
};

TEST(AirMissions, AircraftFlyThereAndLandAgain) {
  Air match;
  const u16 plane = match.add(0, type_aircraft, 200, 200);
  match.tick(10);
  issue_ground_move(*match, plane, at(800, 600), false);
  EXPECT_TRUE(match.run_until([&] { return match.above_ground(plane) > 60; }, 200)) << match.above_ground(plane);
  EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(plane), 800, 600); }, 600));
  issue_stop(*match, plane);
  // The change of layer ends the wait, and the height is read right after it. A plane that counted
  // as landed while still high up would fail the next check.
  EXPECT_TRUE(match.run_until([&] { return !match.flies(plane); }, 900)) << match.above_ground(plane);
  EXPECT_LE(match.above_ground(plane), 1);
}

TEST(AirMissions, PatrolsFlyToAndFro) {
  Air match;
  const u16 plane = match.add(0, type_aircraft, 200, 500);
  match.tick(10);
  issue_patrol(*match, plane, at(800, 500), false);
  // Coming within 100 of either end counts as a visit. Three rounds show that the points are not
  // used up when they are reached.
  for (int round = 0; round < 3; ++round) {
    EXPECT_TRUE(match.run_until([&] { return match.unit(plane).x > 700 << 16; }, 600)) << round;
    EXPECT_TRUE(match.run_until([&] { return match.unit(plane).x < 300 << 16; }, 600)) << round;
  }
}

TEST(AirMissions, PatrolsVisitTheirPointsAsTheyWereGiven) {
  Air match;
  const u16 plane = match.add(0, type_aircraft, 500, 500);
  match.tick(10);
  const FixedVec3 points[] = {at(800, 200), at(800, 800), at(200, 800)};
  for (const FixedVec3& point : points) {
    // The comparison of addresses is false for the first point only, so that order starts the
    // patrol and the two after it are queued behind it.
    issue_patrol(*match, plane, point, &point != points);
    match.tick(5);
  }
  // There is room for one record more than is expected, so a surplus order would show in the
  // count. The fourth record is counted, but its place is not compared.
  std::array<OrderRecordView, 5> orders;
  ASSERT_EQ(queue_records(*match, plane, false, orders), 4u);
  for (u32 i = 0; i < std::size(points); ++i) EXPECT_EQ(orders[i].point, points[i]) << i;
}

TEST(AirMissions, GuardsFollowTheirCharge) {
  Air match;
  const u16 plane = match.add(0, type_aircraft, 200, 200), tank = match.add(0, type_tank, 260, 200);
  match.tick(10);
  issue_guard(*match, plane, tank, false);
  issue_ground_move(*match, tank, at(800, 700), false);
  ASSERT_TRUE(match.run_until([&] { return stands_near(match.unit(tank), 800, 700); }, 900));
  match.tick(200);
  // The plane began 600 and 500 away from here on the two axes, so one that stayed at home fails
  // even with this wide radius.
  EXPECT_TRUE(stands_near(match.unit(plane), 800, 700, 420));
}

TEST(AirMissions, AircraftDestroyWhatTheyAttack) {
  for (const u16 prey_type : {type_tank, type_aircraft}) {
    Air match;
    const u16 plane = match.add(0, type_aircraft, 200, 200), prey = match.add(1, prey_type, 700, 600);
    match.unit(prey).health = 100;
    // Sets both bits of the prey's fire order to zero and leaves its other state alone.
    match.unit(prey).state_flags &= ~(3u << unit_state::fire_order_shift);
    match.tick(10);
    // Prey that flies is sent on patrol, so the attacker has to deal with a moving target in the
    // air as well as a standing one on the ground.
    if (prey_type == type_aircraft) issue_patrol(*match, prey, at(300, 700), false);
    ASSERT_TRUE(issue_attack_command(*match, plane, prey, false));
    // A type index of zero marks a slot whose unit is gone, which also covers the time after the
    // wreckage of the fight is cleared.
    EXPECT_TRUE(match.run_until([&] { return match.unit(prey).type_index == 0; }, 4000)) << prey_type;
    EXPECT_TRUE(match.run_until([&] { return match.order_of(plane) == kinds::vtol_seek_attack; }, 100)) << prey_type;
  }
}

// As wide as maps get. The way between its corners is longer than a place can be.
test::MatchSetup widest_setup() {
  // A cell is 16 units wide, so the map measures 32256 by 9600 units. Its diagonal is about 33654,
  // while a signed fixed-point number with 16 fractional bits ends just below 32768.
  constexpr u32 width = 2016, height = 600;
  test::MatchSetup setup = test::flat_setup(height);
  formats::tnt::Map& map = setup.map;
  map.width = width;
  // A tile covers two cells each way. The tile map has to grow along with the width, or its size
  // would no longer match the tiles across and down.
  map.tiles_across = width / 2;
  map.tile_map.resize(map.tiles_across * map.tiles_down);
  // Cells that are added copy the first one, which keeps the whole map flat and at one height.
  map.attributes.resize(width * height, map.attributes[0]);
  return setup;
}

TEST(AirMissions, AircraftSetOutForTheFarthestCorner) {
  Air match{widest_setup()};
  for (const u16 prey_type : {type_tank, type_aircraft}) {
    // The two are 32000 and 9200 apart, about 33296 in a straight line, which overflows a
    // fixed-point distance although each axis alone still fits.
    const u16 plane = match.add(0, type_aircraft, 200, 200), prey = match.add(1, prey_type, 32'200, 9400);
    match.tick(10);
    ASSERT_TRUE(issue_attack_command(*match, plane, prey, false));
    // The plane need not arrive. Passing x = 2000 shows that it set out towards the east. Both
    // pairs share one match, so the second flies while the first is still about.
    EXPECT_TRUE(match.run_until([&] { return match.unit(plane).x > 2000 << 16; }, 600)) << prey_type;
  }
}

TEST(AirMissions, AircraftTurnBackBehindATargetAtTheFarthestBorder) {
  test::MatchSetup setup = widest_setup();
  setup.weapons[0].range = 500;
  Air match{std::move(setup)};
  // The prey stands 56 units from the border. A plane that overshot it by 568 would leave the
  // range of a fixed-point coordinate and come out negative.
  const u16 plane = match.add(0, type_aircraft, 31'000, 3000), prey = match.add(1, type_tank, 32'200, 3000);
  match.tick(10);
  ASSERT_TRUE(issue_attack_command(*match, plane, prey, false));
  const bool strays = match.run_until(
      [&] {
        // Health is refilled at each check so that the prey outlasts many attack runs and the
        // plane has to keep turning.
        match.unit(prey).health = 300;
        // This catches a plane that flies far off to the west as well as one whose coordinate has
        // wrapped around to a negative value.
        return match.unit(plane).x < 30'000 * whole;
      },
      900);
  EXPECT_FALSE(strays) << match.unit(plane).x / whole;
}

// Also who can't pay for a shot.
TEST(AirMissions, WhoHasAttackedAPlaceGoesOnToWhatIsNext) {
  // The first letter selects what is changed in the setup. The plain fighter matches none of the
  // tests and keeps the weapon and flags it has.
  for (const char* const kind : {"fighter", "bomber", "gunship", "poor fighter"}) {
    test::MatchSetup setup = Air::airy(kinds::standby);
    const bool poor = *kind == 'p';
    if (poor) setup.weapons[0].energy_per_shot = 1e9f;
    if (*kind == 'b') setup.weapons[0].flags |= weapon_flag_dropped;
    if (*kind == 'g') setup.kinds[type_aircraft].definition.unit_flags |= unit_flag_hover_attack;
    // The rule is on in all four cases, but only the gunship carries the flag for hovering.
    setup.rules.air_gunships_hover_to_strafe = {.on = true, .attack_ground = true};
    Air match(std::move(setup));
    const u16 plane = match.add(0, type_aircraft, 200, 200);
    match.tick(10);
    issue_attack_ground(*match, plane, at(600, 600), false);
    // This move is queued behind the attack, so it becomes the current order only when the attack
    // has ended by itself.
    issue_ground_move(*match, plane, at(200, 800), true);
    bool fired = false;
    const auto goes_on = [&] {
      // Joined with |= because the reload time runs down to zero again. Looking at it only at the
      // end could miss a shot.
      fired |= match.unit(plane).weapons[0].reload_left != 0;
      return match.order_of(plane) == kinds::vtol_move;
    };
    EXPECT_TRUE(match.run_until(goes_on, 3000)) << kind;
    EXPECT_EQ(fired, !poor) << kind;
  }
}

// Whether they have attacked already or not.
TEST(AirMissions, AircraftLetGoOfWhomTheyAreToSpareOrCannotSee) {
  for (const bool cloaks : {false, true}) {
    Air match;
    const u16 plane = match.add(0, type_aircraft, 200, 200), prey = match.add(1, type_factory, 700, 600);
    match.tick(10);
    ASSERT_TRUE(issue_attack_command(*match, plane, prey, false));
    auto& queue = match->unit_views[plane].queue;
    // Waits until the attack order is listening for its cancellation, so that both cases interrupt
    // an order that is really under way.
    ASSERT_TRUE(
        match.run_until([&] { return (queue.primary->wait_mask & simulation_state::wake::cancelled) != 0; }, 900));
    if (cloaks) {
      // The cloaking is only announced to those who watch the prey, and the tick after it lets the
      // attack order act on that.
      wake_target_observers(*match, match->unit_views[prey], simulation_state::wake::target_cloaked);
      match.tick();
    } else {
      TickHost host(*match);
      remove_order(queue, match.unit(plane), *queue.primary, host);
    }
    const RuntimeOrder* const next = runtime_order(*match, queue.primary);
    // With the order removed the queue must be empty. After cloaking an order must remain, but one
    // without a target.
    EXPECT_TRUE(!next || !next->target) << cloaks;
    EXPECT_EQ(next != nullptr, cloaks);
  }
}

TEST(AirMissions, FlyingBuildersBuildRepairAndReclaim) {
  Air match;
  const u16 builder = match.add(0, type_builder, 200, 200);
  match.tick(10);
  issue_mobile_build(*match, builder, type_factory, at(500, 400), false, 0);
  u16 factory = 0;
  ASSERT_TRUE(match.run_until(
      [&] {
        // The index stays zero until the frame stands, so it is looked up anew at each check and
        // used only once it is nonzero.
        factory = match.newest(type_factory);
        return factory && match.unit(factory).build_remaining == 0;
      },
      2000));
  // Full health is 2000 here, so the repair has 100 points to make up before the same factory is
  // reclaimed.
  match.unit(factory).health = 1900;
  match.tick(5);
  issue_repair(*match, builder, factory, false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(factory).health == 2000; }, 1000));
  issue_reclaim(*match, builder, factory, false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(factory).type_index == 0; }, 6000)) << match.unit(factory).health;
}

TEST(AirMissions, FlyingBuildersTakeAWreckApartInItsTime) {
  test::MatchSetup setup = Air::airy(kinds::standby);
  FeatureDef wreck;
  wreck.footprint_x = wreck.footprint_z = 2;
  wreck.flags = feature_flag_reclaimable;
  wreck.metal = 62;
  wreck.energy = 20;
  setup.features = {wreck};
  // The corpse is an index into the features, whose only entry is the wreck above.
  setup.kinds[type_tank].definition.corpse = 0;
  Air match(std::move(setup));
  kill_unit(*match, match.add(0, type_tank, 400, 400), DeathKind::left_wreck);
  const u16 builder = match.add(0, type_builder, 300, 300);
  match.tick(10);
  ASSERT_NE(feature_word_under(*match, at(400, 400)), feature_word::none);
  issue_feature_reclaim(*match, builder, at(400, 400), false);
  const auto now = [&] { return static_cast<u32>(match->world.game_tick); };
  // Equality holds on a tick that sets the mark to 300 ahead, which is taken as the beginning of
  // the work. The flight to the wreck is thus left out of the time.
  ASSERT_TRUE(match.run_until([&] { return match.unit(builder).exposed_until == now() + 300; }, 900));
  const u32 begun = now();
  ASSERT_TRUE(match.run_until([&] { return feature_word_under(*match, at(400, 400)) == feature_word::none; }, 900));
  // The count is exact, so a delay of a single tick or a changed rate of work shows.
  EXPECT_EQ(now() - begun, 72u) << "half of what it is worth, and a second";
}

TEST(AirMissions, WhatOnlyDriversCanDoIsRefused) {
  test::MatchSetup setup = Air::airy(kinds::standby);
  // With the ability granted, a refusal can't be put down to its absence.
  setup.kinds[type_builder].definition.ability_flags |= unit_ability_capture;
  Air match(std::move(setup));
  const u16 builder = match.add(0, type_builder, 200, 200), tank = match.add(1, type_tank, 400, 400);
  match.tick(10);
  issue_capture(*match, builder, tank, false);
  match.tick(2);
  EXPECT_NE(match.order_of(builder), kinds::capture);
}

TEST(AirMissions, TransportsCarryUnitsAcrossTheMap) {
  Air match{kinds::vtol_standby};
  const auto [transport, tank] = match.loaded_transport();
  ASSERT_NE(match.unit(tank).carried_by, no_unit);
  // A long idle time, in which the transport would come down if its default mission let it.
  match.tick(600);
  EXPECT_GT(match.above_ground(transport), 20) << "one that lands with its load can never unload it";
  issue_unload(*match, transport, at(700, 700), true);
  EXPECT_TRUE(match.run_until([&] { return match.unit(tank).carried_by == no_unit; }, 900));
  match.tick(60);
  EXPECT_TRUE(stands_near(match.unit(tank), 700, 700, 32));
  EXPECT_LE(match.above_ground(tank), 1);
  EXPECT_EQ(match.services.said, data::UnitAnnouncementCategory::unload);
}

TEST(AirMissions, WhoWasStoppedOrHasLandedWithItsLoadUnloadsIt) {
  for (const u8 before : {kinds::stop, kinds::vtol_land_if_can}) {
    Air match{kinds::vtol_standby};
    const auto [transport, tank] = match.loaded_transport();
    ASSERT_NE(match.unit(tank).carried_by, no_unit);
    const FixedVec3 here = match.unit(transport).place();
    // Both orders must bring the transport to the ground with the tank aboard. The unloading after
    // that has to lift it off again.
    issue_order(*match, transport, before, false, 0, &here, 0, 0);
    match.tick(600);
    EXPECT_FALSE(match.flies(transport));
    issue_unload(*match, transport, at(700, 700), false);
    EXPECT_TRUE(match.run_until([&] { return match.unit(tank).carried_by == no_unit; }, 900)) << +before;
    EXPECT_TRUE(stands_near(match.unit(tank), 700, 700, 32)) << +before;
  }
}

TEST(AirMissions, WhatOneTransportHasLoadedTheOthersLeaveToIt) {
  Air match{kinds::vtol_standby};
  const u16 first = match.add(0, type_builder, 200, 200), second = match.add(0, type_builder, 600, 600);
  const u16 tank = match.add(0, type_tank, 260, 260);
  match.tick(10);
  // Both are sent for the same tank, but the first is 60 away on each axis and the second 340, so
  // the first gets there sooner.
  for (const u16 transport : {first, second}) issue_load(*match, transport, tank, false);
  ASSERT_TRUE(match.run_until([&] { return match.unit(tank).carried_by != no_unit; }, 900));
  EXPECT_TRUE(match.run_until([&] { return match.order_of(second) != kinds::vtol_pickup; }, 900));
  EXPECT_EQ(match.unit(tank).carried_by, UnitRef{first});
}

// As one that its player destroys on the way.
TEST(AirMissions, ATransportWhoseLoadIsGoneHasNothingToUnload) {
  Air match{kinds::vtol_standby};
  const auto [transport, tank] = match.loaded_transport();
  ASSERT_NE(match.unit(tank).carried_by, no_unit);
  issue_unload(*match, transport, at(900, 900), false);
  match.tick(30);
  // The tank may only be destroyed while the unloading is under way, or the test would prove
  // nothing.
  ASSERT_EQ(match.order_of(transport), kinds::vtol_unload);
  kill_unit(*match, tank, DeathKind::left_wreck);
  EXPECT_TRUE(match.run_until([&] { return match.order_of(transport) != kinds::vtol_unload; }, 900));
}

TEST(AirMissions, DamagedAircraftAreRepairedOnAPad) {
  Air match;
  const u16 pad = match.add(0, type_factory, 500, 500), plane = match.add(0, type_aircraft, 200, 200);
  match.tick(10);
  // The pad is switched on before the plane is damaged and sent out.
  match->set_activation(match->slots[pad], 1, true);
  match.unit(plane).health = 90;
  // No landing is ordered. The plane has to leave its patrol for the pad by itself, and standing
  // on the pad shows as being carried by it.
  issue_patrol(*match, plane, at(300, 800), false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(plane).carried_by == UnitRef{pad}; }, 900));
  EXPECT_TRUE(match.run_until([&] { return match.unit(plane).health == 150; }, 900)) << match.unit(plane).health;
}

TEST(AirMissions, AircraftLookForAPadBelowThreeQuartersOfTheirHealth) {
  // Three quarters of 150 are 112.5, but the border lies between 111 and 110. Comparing with the
  // exact fraction would make the plane with 111 land and fail the test.
  for (const auto& [health, lands] : {std::pair{111, false}, {110, true}}) {
    Air match;
    const u16 pad = match.add(0, type_factory, 500, 500), plane = match.add(0, type_aircraft, 200, 200);
    match.tick(10);
    match->set_activation(match->slots[pad], 1, true);
    match.unit(plane).health = static_cast<i16>(health);
    issue_patrol(*match, plane, at(300, 800), false);
    EXPECT_EQ(match.run_until([&] { return match.unit(plane).carried_by != no_unit; }, 600), lands) << health;
  }
}

TEST(AirMissions, OnlyTheDamagedAreRepairedAndOnlyByBuilders) {
  const struct {
    i16 health;
    bool builds, repaired;
  } cases[] = {{150, true, false}, {90, false, false}, {90, true, true}};
  for (const auto& c : cases) {
    Air match;
    // The flag is cleared in this match's own definitions before the factory is added.
    if (!c.builds) match->state.unit_defs[type_factory].unit_flags &= ~unit_flag_builder;
    const u16 pad = match.add(0, type_factory, 500, 500), plane = match.add(0, type_aircraft, 300, 300);
    match.tick(10);
    match->set_activation(match->slots[pad], 1, true);
    match.unit(plane).health = c.health;
    bool told = false;
    // The hook is a plain function with a user pointer, so the flag is reached through that
    // pointer and must outlive the ticks below. It latches, as other captions may follow.
    match->listeners->announcement_hook = {
        &told, [](void* user, unit_spawn::Slot&, data::UnitAnnouncementCategory, const char* caption) {
          *static_cast<bool*>(user) |= caption == std::string_view("Unit repaired");
        }};
    // The landing is ordered outright, so that even an undamaged plane goes to the pad.
    issue_order(*match, plane, kinds::vtol_landing, false, pad, nullptr, 0, 0);
    ASSERT_TRUE(match.run_until([&] { return match.unit(plane).carried_by != no_unit; }, 900)) << c.health;
    // The result is not checked here: where no repair is due, the full time has to pass in
    // silence.
    match.run_until([&] { return told; }, 900);
    EXPECT_EQ(told, c.repaired) << c.health << (c.builds ? " builds" : "");
  }
}

TEST(AirMissions, OnlyAircraftOfOtherMachinesAreToldWhereToFly) {
  Air match;
  const u16 plane = match.add(0, type_aircraft, 200, 200), tank = match.add(0, type_tank, 300, 300);
  const air::AirGoal goal = air::air_goal_at_point(nullptr, &match.unit(plane), at(500, 500));
  // A unit that is told must have its driver point at the match's own entry for the goal, not at
  // the caller's variable.
  const auto is_told = [&](u16 unit) {
    set_mirrored_air_goal(*match, unit, &goal);
    return match->movement->air_drivers[unit].goal == &match->movement->air_goals[unit];
  };
  EXPECT_FALSE(is_told(tank));
  EXPECT_FALSE(is_told(plane));
  // Clearing this makes the plane count as flown by another machine. Before that the same call is
  // refused.
  match->movement->air_drivers[plane].local = 0;
  EXPECT_TRUE(is_told(plane));
  set_mirrored_air_goal(*match, plane, nullptr);
  EXPECT_FALSE(match->movement->air_drivers[plane].goal);
}

}  // namespace
}  // namespace zq::sim::match_runtime
