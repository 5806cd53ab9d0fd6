/*
 * Plays whole missions in small matches: units are placed, orders issued, and ticks run until a
 * condition holds or a limit is reached. Then the units, queues, map or announcements show what
 * came of it. Changes to kinds, features and map go into the setup before the match is made from
 * it, while health, timers and flags are set on the running match. A few tests build a TickHost
 * and ask a single question without ticking. A unit that is gone leaves a type index of 0 in its
 * place, which is how deaths are seen.
 */
#include "sim/orders/missions.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <cstring>
#include <span>

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/making-way.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/paying-match.h"

namespace zq::sim::match_runtime {
namespace {

namespace kinds = data::mission_types;
using test::at;
using test::stands_near;
using Missions = test::PayingMatch;

TEST(Missions, PatrolsComeBackToWhereTheyBegan) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  match.tick(60);
  issue_patrol(*match, tank, at(500, 200), false);
  for (int round = 0; round < 3; ++round) {
    EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(tank), 500, 200); }, 600)) << round;
    EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(tank), 200, 200); }, 600)) << round;
  }
  // There is room for ten records, so a patrol that added orders on each round would show as more
  // than the two it should keep.
  std::vector<OrderRecordView> records(10);
  EXPECT_EQ(queue_records(*match, tank, false, records), 2u);
}

// Only one unit at a time fits through: whoever is left behind in the maps blocks the next.
TEST(Missions, UnitsPassANarrowFordOneAfterTheOther) {
  Missions match(test::ridge_setup());
  const u16 tank = match.add(0, test::type_tank, 300, 512), other = match.add(0, test::type_tank, 700, 480);
  ASSERT_TRUE(tank && other);
  match.tick(60);
  for (int round = 0; round < 2; ++round) {
    // The tank goes first and the other only once it has arrived, so in each round the ford is
    // used from both sides. The second round sends them back the way they came.
    const i32 there = round ? 300 : 700, back = round ? 700 : 300;
    issue_ground_move(*match, tank, at(there, 600), false);
    EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(tank), there, 600); }, 900)) << round;
    issue_ground_move(*match, other, at(back, 400), false);
    EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(other), back, 400); }, 900)) << round;
  }
}

// Patrolling builders take a look round as often as a unit may look for a way.
TEST(Missions, BuildersFindTheWayOfTheirPatrolWheneverTheyBegin) {
  for (const u32 earlier : {0, 1, 2, 30}) {
    Missions match(test::ridge_setup());
    const u16 builder = match.add(0, test::type_builder, 300, 100);
    // Enough ticks must have passed that taking 30 away below does not go under zero in an
    // unsigned number.
    match.tick(70);
    // Pretends that the last search was 0, 1, 2 or 30 ticks ago, so the patrol begins at different
    // points of the time between two searches.
    match->movement->ground_runtimes[builder]->navigation.search_tick =
        static_cast<u32>(match->world.game_tick) - earlier;
    issue_patrol(*match, builder, at(700, 100), false);
    EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(builder), 700, 100); }, 3000)) << earlier;
  }
}

// A works stands in the straight way, and the end of the patrol lies under its far edge.
TEST(Missions, BuildersPatrolRoundAWorksWheneverTheyBegin) {
  for (const u32 earlier : {0, 1, 2, 30}) {
    Missions match;
    // The works covers z from 252 to 348, so the end at 330 lies on it. The builder can only come
    // to its edge.
    match.add(0, test::type_factory, 400, 300);
    const u16 builder = match.add(0, test::type_builder, 400, 200);
    match.tick(70);
    match->movement->ground_runtimes[builder]->navigation.search_tick =
        static_cast<u32>(match->world.game_tick) - earlier;
    issue_patrol(*match, builder, at(400, 330), false);
    // Out, back and out again. The stop at 370 is 22 units beyond the edge, and with 24 allowed
    // each way it accepts z from 346 to 394.
    for (const i32 end : {370, 200, 370}) {
      EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(builder), 400, end, 24); }, 1200)) << earlier;
    }
  }
}

TEST(Missions, BuildersBuildFactoriesAndFactoriesBuildUnits) {
  Missions match;
  const u16 builder = match.add(0, test::type_builder, 200, 200);
  match.tick(10);
  issue_mobile_build(*match, builder, test::type_factory, at(400, 300), false, 0);
  u16 factory = 0;
  ASSERT_TRUE(match.run_until(
      [&] {
        // newest gives 0 while there is no factory, and a frame already counts as one. So the
        // condition also waits until nothing is left to build.
        factory = match.newest(test::type_factory);
        return factory && match.unit(factory).build_remaining == 0;
      },
      2000));
  EXPECT_EQ(match.unit(factory).health, 2000);
  EXPECT_TRUE(stands_near(match.unit(factory), 400, 300, 8));
  // Finishing the building does not end the order in the same tick; the builder gets up to 100
  // more to drop it.
  EXPECT_TRUE(match.run_until([&] { return match.order_of(builder) != kinds::mobile_build; }, 100));

  issue_building_build(*match, factory, test::type_tank, 2, false);
  // Where new units shall go, queued behind the production in the factory itself.
  issue_order(*match, factory, kinds::queued_move, true, 0, nullptr, 0, 0).position = at(700, 600);
  const auto tanks = [&] {
    int count = 0;
    // Frames are left out, and 80 units are allowed because two tanks cannot stand on the same
    // spot.
    for (const zq::Unit& unit : match->state.units) {
      count += unit.type_index == test::type_tank && unit.build_remaining == 0 && stands_near(unit, 700, 600, 80);
    }
    return count;
  };
  EXPECT_TRUE(match.run_until([&] { return tanks() == 2; }, 4000)) << tanks();
  // Time for a third tank to appear if the count of two were not kept. Four units are then owned:
  // the builder, the factory and the two tanks.
  match.tick(300);
  EXPECT_EQ(match->world.players[0].units_owned, 4);
}

// He finds each piece finished, which is no unit any more.
TEST(Missions, ASecondBuilderDoesNotWaitWhereTheFirstHasBuiltTheWall) {
  test::MatchSetup setup = test::flat_setup();
  setup.features.push_back({.name = "Wall", .footprint_x = 2, .footprint_z = 2, .flags = feature_flag_blocking});
  // The factory's kind is turned into a wall piece of 2 by 2 plots that becomes a feature when it
  // is finished. The yard map needs one byte for each plot, hence 4, and corpse 0 points to the
  // only feature in the list.
  test::FixtureKind& wall = setup.kinds[test::type_factory];
  wall.definition.unit_flags = unit_flag_available | unit_flag_is_feature;
  wall.definition.footprint_x = wall.definition.footprint_z = 2;
  wall.metadata.yard_map.assign(4, data::unit_definitions::yard_byte('o'));
  wall.definition.corpse = 0;
  Missions match(std::move(setup));
  const u16 builders[] = {match.add(0, test::type_builder, 300, 300), match.add(0, test::type_builder, 300, 700)};
  // Six pieces, from 320 to 480. They are 32 units apart, the width of two plots, so they join
  // without a gap. Both builders get the same six in the same order.
  for (i32 x = 320; x < 500; x += 32) {
    for (const u16 builder : builders) issue_mobile_build(*match, builder, test::type_factory, at(x, 250), true, 0);
  }
  const auto builds = [&](u16 builder) { return match.order_of(builder) == kinds::mobile_build; };
  EXPECT_TRUE(match.run_until([&] { return std::ranges::none_of(builders, builds); }, 1500));
  // A piece covers four plots but its feature number is counted on one of them, so six pieces give
  // 6 and not 24.
  EXPECT_EQ(std::ranges::count(std::span(match->world.plots, 64 * 64), u16{0}, &MapPlot::feature), 6);
}

// A human may take his order back.
TEST(Missions, ComputersDoNotWaitForMoreThanTheMatchAllows) {
  for (const u8 player : {controller::human, controller::computer}) {
    test::MatchSetup setup = test::flat_setup();
    // The factory and the tank placed below use up the limit of one for each kind, so neither
    // order can begin.
    for (const u16 type : {test::type_tank, test::type_factory}) setup.kinds[type].definition.unit_limit = 1;
    Missions match(std::move(setup));
    match->world.players[0].controller = player;
    const u16 factory = match.add(0, test::type_factory, 200, 200),
              builder = match.add(0, test::type_builder, 500, 500);
    match.add(0, test::type_tank, 800, 800);
    match.tick(10);
    issue_building_build(*match, factory, test::type_tank, 1, false);
    issue_mobile_build(*match, builder, test::type_factory, at(600, 500), false, 0);
    // Long enough for a computer to drop both orders; those of a human are still there.
    match.tick(600);
    const bool waits = player == controller::human;
    EXPECT_EQ(match.order_of(factory) == kinds::building_build, waits);
    EXPECT_EQ(match.order_of(builder) == kinds::mobile_build, waits);
  }
}

// The map draws the factory's queue.
TEST(Missions, NewUnitsGoFromPointToPointAsTheyWereGivenAndAsTheMapShows) {
  Missions match;
  const u16 factory = match.add(0, test::type_factory, 300, 300);
  // With this ability the factory takes move orders, which it keeps as queued moves for the units
  // it builds.
  match->world.unit_defs[test::type_factory].ability_flags |= unit_ability_move;
  const auto goes_there_in_turn = [&](u16 unit, u8 kind) {
    std::array<OrderRecordView, 5> orders;
    const auto end = orders.begin() + queue_records(*match, unit, false, orders);
    // Other orders may come before the points, so it looks for the first of the wanted kind. From
    // there exactly two must be left, in the order in which they were given.
    const auto first = std::find_if(orders.begin(), end, [&](const auto& order) { return order.kind == kind; });
    return end - first == 2 && first[0].point == at(700, 300) && first[1].point == at(700, 700);
  };
  match.tick(10);
  issue_ground_move(*match, factory, at(700, 300), false);
  match.tick(10);
  queue_factory_build(*match, factory, test::type_tank, 1);
  match.tick(100);
  // The second point is added while the tank is in work, and the tank must still get both.
  issue_ground_move(*match, factory, at(700, 700), true);
  EXPECT_TRUE(goes_there_in_turn(factory, kinds::queued_move));
  u16 tank = 0;
  // The tank is taken over within the condition, because its number is known only once its frame
  // stands. The order kind then tells when it has been sent off.
  ASSERT_TRUE(match.run_until(
      [&] { return (tank = match.newest(test::type_tank)) && match.order_of(tank) == kinds::move_ground; }, 3000));
  EXPECT_TRUE(goes_there_in_turn(tank, kinds::move_ground));
}

TEST(Missions, BuildersLeaveTheSiteOnWhichTheyStand) {
  // The site reaches from 352 to 448: the builder stands on its left edge, inside, in the middle
  // and near the right edge.
  for (const i32 x : {352, 380, 400, 440}) {
    Missions match;
    const u16 builder = match.add(0, test::type_builder, x, 300);
    match.tick(60);
    issue_mobile_build(*match, builder, test::type_factory, at(400, 300), false, 0);
    EXPECT_TRUE(match.run_until([&] { return match.newest(test::type_factory) != 0; }, 900)) << x;
  }
}

TEST(Missions, CancelledFramesGiveTheirMetalBack) {
  Missions match;
  const u16 factory = match.add(0, test::type_factory, 400, 400);
  issue_building_build(*match, factory, test::type_tank, 1, false);
  ASSERT_TRUE(match.run_until([&] { return match.newest(test::type_tank) != 0; }, 300));
  match.tick(30);
  const u16 frame = match.newest(test::type_tank);
  // Makes sure that the tank is still a frame, since a finished one would not go away with the
  // order.
  ASSERT_NE(match.unit(frame).build_remaining, 0);
  // Stopping the factory removes the frame it was working on, and only the factory is left to be
  // counted.
  stop_orders(*match, factory);
  match.tick(3);
  EXPECT_EQ(match.newest(test::type_tank), 0);
  EXPECT_EQ(match->world.players[0].units_owned, 1);
}

TEST(Missions, WorksWhoseLastFrameIsDestroyedStandStill) {
  Missions match;
  const u16 factory = match.add(0, test::type_factory, 400, 400);
  issue_building_build(*match, factory, test::type_tank, 1, false);
  // Waits for the building bit and not just for the frame, so that there is something to switch
  // off when the frame is lost.
  ASSERT_TRUE(match.run_until([&] { return (match.unit(factory).activation & activation_bit::building) != 0; }, 300));
  kill_unit(*match, match.newest(test::type_tank), DeathKind::weapon);
  match.tick(3);
  EXPECT_EQ(match.unit(factory).activation, 0);
}

TEST(Missions, BuildersRepairWhatIsDamaged) {
  Missions match;
  const u16 builder = match.add(0, test::type_builder, 200, 200), tank = match.add(0, test::type_tank, 500, 300);
  match.unit(tank).health = 100;
  match.tick(10);
  issue_repair(*match, builder, tank, false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(tank).health == 300; }, 2000)) << match.unit(tank).health;
}

// Its owner's machine is told how much of the work was done elsewhere.
TEST(Missions, HelpForAFrameOfAnotherMachineIsTold) {
  Missions match;
  const u16 builder = match.add(0, test::type_builder, 200, 200);
  const u16 frame = match.add(1, test::type_tank, 240, 200, false);
  // The frame's owner plays on another machine. The alliance set next makes him a friend of the
  // builder's player.
  match->world.players[1].controller = controller::remote;
  configure_player_alliances(*match, 0, {1, 1});
  f32 told = 0;
  match->listeners->replication_hooks.user = &told;
  // The hook is a plain function pointer, so the lambda can capture nothing and gets the sum
  // through the user pointer. Each report is a share of the work and is added up.
  match->listeners->replication_hooks.build_helped = [](void* user, u16, u16, f32 progress) {
    *static_cast<f32*>(user) += progress;
  };
  issue_order(*match, builder, kinds::help_build, false, frame, nullptr, 0, 0);
  ASSERT_TRUE(match.run_until([&] { return match.unit(frame).build_remaining == 0; }, 2000));
  // The surplus of 1/1024 is about 0.00098, so a tolerance of 0.0001 tells it from a sum of
  // exactly 1.
  EXPECT_NEAR(told, 1 + 1.0 / 1024, 1e-4) << "a little more than all, so that rounding leaves nothing";
}

TEST(Missions, WhoHasNoWeaponBuildsNoShots) {
  Missions match;
  const u16 builder = match.add(0, test::type_builder, 200, 200);
  match.tick(10);
  issue_build_weapon(*match, builder, 0, 1);
  match.tick(60);
  // The order must go away by itself, for otherwise it would block whatever is queued behind it.
  EXPECT_NE(match.order_of(builder), kinds::build_weapon);
  EXPECT_EQ(match.unit(builder).weapons[0].stockpile, 0);
}

TEST(Missions, WeaponsAreThreeAtMost) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200), prey = match.add(1, test::type_builder, 700, 500);
  ASSERT_TRUE(issue_attack_command(*match, tank, prey, false));
  TickHost host(*match);
  // The adapter works on the tank's current order, so the attack has to be issued before it is
  // made.
  TickHost::AttackAdapter guns(host, match->slots[tank], *runtime_order(*match, match->unit_views[tank].queue.primary));
  guns.assign_target(match->unit_views[prey], 2);
  guns.assign_ground(at(300, 300), 2);
  // Slots count from 0, so 2 is the last one that is taken without a fault and 3 the first that is
  // refused.
  EXPECT_FALSE(match->fault.set) << match->fault.text;
  guns.assign_target(match->unit_views[prey], 3);
  EXPECT_STREQ(match->fault.text, "attack weapon index outside slots");
  // Cleared in between, so that the next text can only come from the ground target.
  match->fault.clear();
  guns.assign_ground(at(300, 300), 3);
  EXPECT_STREQ(match->fault.text, "ground weapon index outside slots");
  match->fault.clear();
}

TEST(Missions, WhoStandsOrHasJustSetOutAsksNobodyForWay) {
  Missions match;
  const u16 factory = match.add(0, test::type_factory, 600, 600), tank = match.add(0, test::type_tank, 200, 200);
  match.add(0, test::type_tank, 232, 200);
  match.tick(10);
  // Nobody is asked for way by a building, by a tank without an order, or by one whose order came
  // in this very tick, although another tank stands 32 units beside it.
  EXPECT_FALSE(make_way(*match, factory, false));
  EXPECT_FALSE(make_way(*match, tank, false));
  issue_ground_move(*match, tank, at(500, 200), false);
  EXPECT_FALSE(make_way(*match, tank, false));
}

// It can't at once, and the order that ends its stun has to have its turn.
TEST(Missions, TheOthersWaitForAStunnedUnit) {
  for (const bool busy : {false, true}) {
    Missions match(test::ridge_setup());
    // The tank stands in the ford, and the two placed next to it fill the rest, so the other
    // cannot pass until it leaves.
    const u16 tank = match.add(0, test::type_tank, 520, 512), other = match.add(0, test::type_tank, 300, 512);
    for (const i32 z : {480, 544})  // beside it, where they hold their places
      match.unit(match.add(0, test::type_tank, 520, z)).state_flags &= ~unit_state::standing_orders;
    match.tick(10);
    if (busy) {
      issue_ground_move(*match, tank, at(700, 600), false);
      // The second round also covers a tank that has a wait of its own when the stun comes.
      RuntimeOrder& pause = insert_ground_order(*match, tank, kinds::wait, nullptr, 900, 0);
      pause.order_flags |= simulation_state::order_flag::transient;  // as of one who makes way for somebody
    }
    match.tick(2);
    paralyze(*match, match->slots[tank], 600);
    for (const i32 x : {700, 860}) issue_ground_move(*match, other, at(x, 400), x != 700);
    // The stun lasts 600 ticks, so after 500 the way is still shut. The other must hold on to its
    // first goal at 700 and not have gone on to 860.
    match.tick(500);
    EXPECT_EQ(runtime_order(*match, match->unit_views[other].queue.primary)->position.x, 700 * whole) << busy;
    // About 100 ticks of the stun are left, and the 300 allowed here reach past its end.
    EXPECT_TRUE(match.run_until([&] { return match.unit(tank).x != 520 * whole; }, 300)) << busy;
  }
}

TEST(Missions, AStunOnlyDelaysAShotAtAPlace) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  match.tick(10);
  // The weapon is not ready when the stun comes after 5 ticks, so the attack is still waiting for
  // its shot.
  match.unit(tank).weapons[0].reload_left = 100;
  issue_attack_ground(*match, tank, at(300, 200), false);
  issue_ground_move(*match, tank, at(200, 400), true);
  match.tick(5);
  paralyze(*match, match->slots[tank], 60);
  // The move is queued behind the shot. Arriving shows that the attack came to its end after the
  // stun and did not hold up the queue.
  EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(tank), 200, 400); }, 900));
}

TEST(Missions, TheObserversKeyIsHeldUnlessAKeyboardSaysOtherwise) {
  Missions match;
  TickHost host(*match);
  constexpr u32 observer = observer_key, other = 5;
  // Without a hook the key counts as held. With one, its answer is used for this key, while key 5
  // stays down even when the hook says no.
  EXPECT_TRUE(host.is_key_down(observer));
  bool held = false;
  match->listeners->key_hook = {&held, [](void* user, u32) { return *static_cast<bool*>(user); }};
  EXPECT_FALSE(host.is_key_down(observer));
  EXPECT_TRUE(host.is_key_down(other));
  held = true;
  EXPECT_TRUE(host.is_key_down(observer));
}

// Who has no alliances in the match goes by what players say of each other.
TEST(Missions, KnowWhoIsAllied) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200);
  issue_ground_move(*match, tank, at(500, 200), false);
  TickHost host(*match);
  const TickHost::Mission mission(host, match->slots[tank], *match->unit_views[tank].queue.primary, 0);
  // Alliances need not be mutual: player 0 counts 1 as a friend, but player 1 only himself. The
  // answer therefore depends on which of them is asked first.
  match->contest->alliances[0] = {{1, 1}, true};
  match->contest->alliances[1] = {{0, 1}, true};
  EXPECT_TRUE(mission.allied(0, 1));
  EXPECT_FALSE(mission.allied(1, 0));
  // One past the last player is answered with no on either side, instead of being used as an
  // index.
  EXPECT_FALSE(mission.allied(0, player_count));
  EXPECT_FALSE(mission.allied(player_count, 0));
  // Once the entry is no longer resolved, the list of the player himself decides, whatever the
  // contest still holds.
  match->contest->alliances[0].resolved = false;
  for (const bool said : {false, true}) {
    match->world.players[0].allies[1] = said;
    EXPECT_EQ(mission.allied(0, 1), said);
  }
}

TEST(Missions, TanksChaseAndDestroy) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200), prey = match.add(1, test::type_builder, 700, 500);
  match.tick(60);
  EXPECT_TRUE(issue_attack_command(*match, tank, prey, false));
  // The prey is sent 300 units away, so the tank has to follow it to finish the attack.
  issue_ground_move(*match, prey, at(700, 800), false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(prey).type_index == 0; }, 4000));
  match.tick(60);
  EXPECT_EQ(match->world.players[1].units_owned, 0);
}

TEST(Missions, TransportsGoOnWhenTheirScriptHasNotLetGoThreeTimes) {
  test::MatchSetup setup = test::flat_setup();
  test::FixtureKind& carrier = setup.kinds[test::type_builder];
  carrier.definition.ability_flags |= unit_ability_load;
  carrier.definition.transport_capacity = 1;
  carrier.definition.transport_size = 3;
  constexpr u32 drop_unit = 0x10084000;  // which is only counted here
  test::ScriptAssembler script;
  // The program is copied, extended and given back under a new pointer, so other kinds that share
  // the old script keep it as it was.
  script.program = *carrier.script;
  // Passes on its first argument to the drop instruction and answers 0. The services here only
  // count the call, so the tank stays aboard.
  script.function("TransportDrop").push_local(0).word(drop_unit).answer(0);
  carrier.script = std::make_shared<formats::cob::CobProgram>(std::move(script.program));
  Missions match(std::move(setup));
  const u16 transport = match.add(0, test::type_builder, 200, 200), tank = match.add(0, test::type_tank, 300, 200);
  match.tick(10);
  script_attach_unit(*match, transport, tank, 0, 0);
  issue_unload(*match, transport, at(400, 400), false);
  // Shows when the unloading is over: once this move is at the head, the transport has stopped
  // trying.
  issue_ground_move(*match, transport, at(200, 400), true);
  match.tick(1);
  EXPECT_EQ(match.order_of(transport), kinds::ground_unload);
  EXPECT_TRUE(match.run_until([&] { return match.order_of(transport) == kinds::move_ground; }, 3000));
  // Three tries and no more, after which the tank is still carried.
  EXPECT_EQ(match.services.calls["drop_unit"], 3);
  EXPECT_EQ(match.unit(tank).carried_by, UnitRef{transport});

  // The capacity is 1 and the first tank fills it, so a second order to load is dropped within two
  // ticks.
  issue_load(*match, transport, match.add(0, test::type_tank, 600, 600), false);
  match.tick(2);
  EXPECT_NE(match.order_of(transport), kinds::ground_pickup) << "there is no room for a second one";
}

// Scripts of mods name pieces as they like.
TEST(Missions, WhoIsCarriedOnNoPieceKeepsItsHeading) {
  Missions match;
  const u16 transport = match.add(0, test::type_builder, 200, 200), tank = match.add(0, test::type_tank, 300, 200);
  match.tick(10);
  match.unit(tank).heading = 1234;
  // Attached to piece 1, where the transport test above uses piece 0. Without a piece to follow,
  // the heading of 1234 has to survive five ticks of being carried.
  script_attach_unit(*match, transport, tank, 1, 0);
  match.tick(5);
  EXPECT_EQ(match.unit(tank).heading, 1234);
  EXPECT_EQ(match.unit(tank).carried_by, UnitRef{transport});
}

TEST(Missions, WrecksAreReclaimedOrRaisedAgain) {
  test::MatchSetup setup = test::flat_setup();
  FeatureDef wreck;
  std::strcpy(wreck.name, "TANK_DEAD");
  wreck.footprint_x = wreck.footprint_z = 2;
  wreck.flags = feature_flag_reclaimable | feature_flag_blocking;
  wreck.damage = 500;
  wreck.metal = 60;
  setup.features = {wreck};
  // The number of the wreck in the list of features, where it is the first and only one. Wherever
  // it lies, the map word is therefore 0.
  setup.kinds[test::type_tank].definition.corpse = 0;
  // So that a raised tank has to be switched on like one that was built; the last check looks for
  // that bit.
  setup.kinds[test::type_tank].definition.unit_flags |= unit_flag_activate_when_built;
  test::ScriptAssembler script;
  script.program = *setup.kinds[test::type_tank].script;
  script.function("Killed").push(1).pop_local(1).answer(0);
  setup.kinds[test::type_tank].script = std::make_shared<formats::cob::CobProgram>(std::move(script.program));
  setup.kinds[test::type_builder].definition.ability_flags |= unit_ability_resurrect;
  Missions match(std::move(setup));
  const u16 builder = match.add(0, test::type_builder, 200, 200), hunter = match.add(1, test::type_tank, 400, 600);
  const u16 tanks[] = {match.add(0, test::type_tank, 400, 400), match.add(0, test::type_tank, 500, 400)};
  match.tick(10);
  for (const u16 tank : tanks) {
    // With 20 hit points left they die soon. The attacks are queued, so the hunter takes one after
    // the other.
    match.unit(tank).health = 20;
    issue_attack_command(*match, hunter, tank, true);
  }
  // Only the builder is left then. The further 100 ticks let the wrecks come to lie before the map
  // is read.
  ASSERT_TRUE(match.run_until([&] { return match->world.players[0].units_owned == 1; }, 2000));
  match.tick(100);
  const auto feature_at = [&](i32 x, i32 z) { return feature_word_under(*match, at(x, z)); };
  ASSERT_EQ(feature_at(400, 400), 0);
  ASSERT_EQ(feature_at(500, 400), 0);

  issue_feature_reclaim(*match, builder, at(400, 400), false);
  EXPECT_TRUE(match.run_until([&] { return feature_at(400, 400) == feature_word::none; }, 1500));
  const FixedVec3 other = at(500, 400);
  // The order names no unit but a place, since a wreck is part of the map.
  issue_order(*match, builder, kinds::resurrect, false, 0, &other, 0, 0);
  EXPECT_TRUE(match.run_until([&] { return feature_at(500, 400) == feature_word::none; }, 3000));
  match.tick(5);
  // The hunter is a tank too, so the player has to be compared as well.
  EXPECT_TRUE(std::any_of(match->state.units.begin(), match->state.units.end(), [](const zq::Unit& unit) {
    return unit.type_index == test::type_tank && unit.player_id == 0 && unit.build_remaining == 0 &&
           (unit.activation & activation_bit::active);
  }));
}

TEST(Missions, BuildingsAreRaisedOnTheGroundOnWhichTheyStood) {
  test::MatchSetup setup = test::flat_setup();
  setup.features = {{.name = "FACTORY_DEAD",
                     .footprint_x = 6,
                     .footprint_z = 6,
                     .flags = feature_flag_reclaimable | feature_flag_blocking}};
  setup.kinds[test::type_factory].definition.corpse = 0;
  setup.kinds[test::type_builder].definition.ability_flags |= unit_ability_resurrect;
  Missions match(std::move(setup));
  const u16 builder = match.add(0, test::type_builder, 200, 200), works = match.add(0, test::type_factory, 400, 400);
  match.tick(10);
  // The order gets a height of 0, but the raised building must match the old place in all three
  // coordinates, so its height has to come from the land.
  const FixedVec3 stood = match.unit(works).place(), ruin{stood.x, 0, stood.z};  // a click tells no height
  kill_unit(*match, works, DeathKind::left_wreck);
  issue_order(*match, builder, kinds::resurrect, false, 0, &ruin, 0, 0);
  // The builder and the raised factory; the old one was no longer counted after its death.
  ASSERT_TRUE(match.run_until([&] { return match->world.players[0].units_owned == 2; }, 3000));
  EXPECT_EQ(match.unit(match.newest(test::type_factory)).place(), stood);
}

TEST(Missions, ManyHitPointsMakeNoReclaimingLonger) {
  test::MatchSetup setup = test::flat_setup();
  // These two multiply to 286,350,813, which leaves room in 32 unsigned bits for a further factor
  // of 14 but not of 15. A result that wrapped would change how long the work takes.
  setup.kinds[test::type_builder].definition.worker_time = 8739;
  setup.kinds[test::type_tank].definition.max_damage = 32'767;
  Missions match(std::move(setup));
  const u16 builder = match.add(0, test::type_builder, 200, 200), tank = match.add(0, test::type_tank, 260, 200);
  match.tick(10);
  issue_reclaim(*match, builder, tank, false);
  EXPECT_TRUE(match.run_until([&] { return match.unit(tank).type_index == 0; }, 300));
}

TEST(Missions, BuildersReclaimNobodyToWhomNoWayLeads) {
  test::MatchSetup setup = test::ridge_setup();
  // Gives the start of a row in the map's attributes, which lie row after row.
  const auto row = [&](u32 number) { return setup.map.attributes.begin() + number * setup.map.width; };
  // Copies the first row over the four of the ford, rows 30 to 33, so that the ridge has no gap
  // left.
  for (u32 ford = 30; ford < 34; ++ford) std::copy_n(row(0), setup.map.width, row(ford));
  Missions match(std::move(setup));
  const u16 builder = match.add(0, test::type_builder, 200, 400), enemy = match.add(1, test::type_tank, 850, 400);
  match.tick(10);
  issue_reclaim(*match, builder, enemy, false);
  // Queued behind the reclaiming, so it is reached only if the builder gives up on an enemy he
  // cannot get to.
  issue_ground_move(*match, builder, at(200, 700), true);
  EXPECT_TRUE(match.run_until([&] { return stands_near(match.unit(builder), 200, 700); }, 2000));
}

TEST(Missions, WhoHasNoRoomForAPrisonerSaysSo) {
  test::MatchSetup setup = test::flat_setup();
  // The builder already fills his player's only place. The enemy belongs to the other player and
  // has a place of its own.
  setup.units_per_player = 1;
  setup.kinds[test::type_builder].definition.ability_flags |= unit_ability_capture;
  Missions match(std::move(setup));
  const u16 builder = match.add(0, test::type_builder, 200, 200), enemy = match.add(1, test::type_tank, 300, 200);
  ASSERT_NE(enemy, 0);
  match.tick(10);
  issue_capture(*match, builder, enemy, false);
  match.tick(2);
  // The order is taken up at first; the refusal comes only later in the work, and it is then
  // announced.
  ASSERT_EQ(match.order_of(builder), kinds::capture);
  ASSERT_TRUE(match.run_until([&] { return match.order_of(builder) != kinds::capture; }, 3000));
  EXPECT_EQ(match.services.said, data::UnitAnnouncementCategory::cant);
}

TEST(Missions, TheFastestBuildersRepairStepByStep) {
  test::MatchSetup setup = test::flat_setup();
  setup.kinds[test::type_builder].definition.worker_time = 40'000;
  Missions match(std::move(setup));
  const u16 builder = match.add(0, test::type_builder, 200, 200), tank = match.add(0, test::type_tank, 260, 200);
  match.tick(10);
  match.unit(tank).health = 20;
  issue_repair(*match, builder, tank, false);
  // Stops at the first change, so the size of a single step can be seen: from 20 to 21, even at
  // this worker time.
  ASSERT_TRUE(match.run_until([&] { return match.unit(tank).health != 20; }, 300));
  EXPECT_EQ(match.unit(tank).health, 21);
}

TEST(Missions, GuardsKeepNearTheirCharge) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200), builder = match.add(0, test::type_builder, 260, 200);
  match.tick(60);
  issue_guard(*match, tank, builder, false);
  issue_ground_move(*match, builder, at(800, 700), false);
  ASSERT_TRUE(match.run_until([&] { return stands_near(match.unit(builder), 800, 700); }, 1500));
  // The guard arrives after its charge and keeps some distance, hence the extra time and the wider
  // 160 units.
  match.tick(200);
  EXPECT_TRUE(stands_near(match.unit(tank), 800, 700, 160));
}

TEST(Missions, SelfDestructionCountsDownAndCanBeCalledOff) {
  Missions match;
  const u16 tank = match.add(0, test::type_tank, 200, 200), other = match.add(0, test::type_tank, 600, 200);
  match.tick(2);
  const u16 both[] = {tank, other};
  toggle_self_destruct(*match, both);
  match.tick(60);
  const u16 one[] = {other};
  // The same call a second time takes the countdown back, and only for the units it names.
  toggle_self_destruct(*match, one);
  // 200 ticks after the first call the countdown of the tank has run out.
  match.tick(140);
  EXPECT_EQ(match.unit(tank).type_index, 0);
  EXPECT_NE(match.unit(other).type_index, 0);
}

TEST(Missions, WhoHasDiedIsNoTargetAnyMore) {
  Missions match;
  const u16 bomb = match.add(0, test::type_tank, 200, 200), gunner = match.add(0, test::type_tank, 200, 600);
  const u16 enemy = match.add(1, test::type_factory, 700, 400);
  match.tick(10);
  const FixedVec3 there = match.unit(enemy).place();
  // Both attacks carry the place as well as the enemy. When the enemy dies, that place must not be
  // taken as a target of its own.
  issue_order(*match, bomb, kinds::attack_kamikaze, false, enemy, &there, 0, 0);
  // Keeps the gunner busy at first, so that his attack is still queued when the enemy dies.
  issue_ground_move(*match, gunner, at(260, 600), false);
  issue_attack_special(*match, gunner, there, true, enemy);
  match.tick(10);
  kill_unit(*match, enemy, DeathKind::left_wreck);
  // Here running out of time is the success: in 900 ticks the gunner never fires at the empty
  // place.
  EXPECT_FALSE(match.run_until([&] { return match.order_of(gunner) == kinds::suppress; }, 900));
  EXPECT_NE(match.unit(bomb).type_index, 0) << "it exploded where nobody is left";
}

TEST(Missions, MinesExplodeForWhatIsWithinTheirReach) {
  for (const auto& [beyond, explodes] : {std::pair{0, true}, {1, false}}) {
    Missions match;
    match->world.unit_defs[test::type_factory].kamikaze_distance = 50;
    const u16 mine = match.add(0, test::type_factory, 400, 400);
    const zq::Unit& unit = match.unit(mine);
    // The offsets 30 and 40 make a distance of exactly 50, which is still within reach. With 41 it
    // is about 50.8, and the mine stays.
    const FixedVec3 aim{unit.x + 30 * whole, unit.y, unit.z - (40 + beyond) * whole};
    issue_order(*match, mine, kinds::attack_kamikaze, false, 0, &aim, 0, 0);
    match.tick(5);
    EXPECT_EQ(unit.type_index == 0, explodes) << beyond;
  }
}

}  // namespace
}  // namespace zq::sim::match_runtime
