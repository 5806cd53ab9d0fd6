/*
 * Runs matches in a MatchFixture and checks what fights leave in the shared records: health,
 * kills, losses, shots and unit slots. A typical test adjusts a WeaponDef, hands it to the
 * fixture's tank through armed_with, adds units, gives an order and ticks until a condition holds
 * or the tick limit is reached. The blast tests skip gun and flight and call detonate on a shot
 * that they fill in themselves. The later tests feed in captures, shots and kills as another
 * machine would report them. A setup has to be complete before the fixture takes it over.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <vector>

#include "base/measures.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::test {
namespace {

namespace unit_state = zq::unit_state;
using sim::match_runtime::DeathKind;

constexpr u8 howitzer = 2, missile = 3, gatling = 4, stunner = 5;

// A plain weapon for the tests to adjust: 50 damage, a reload of 60 ticks and 8 world units a
// tick. Range and area_of_effect are in whole units, but velocity has 16 fraction bits, hence 8 *
// 65536.
WeaponDef weapon(const char* name, u8 id, u32 flags) {
  WeaponDef result;
  std::snprintf(result.name, sizeof result.name, "%s", name);
  result.weapon_id = id;
  result.velocity = 8 * 65536;
  result.range = 300;
  result.area_of_effect = 48;
  result.reload_ticks = 60;
  result.default_damage = 50;
  result.tolerance = 1000;
  result.flags = flags;
  return result;
}

// The fixture's tank with another weapon.
MatchSetup armed_with(const WeaponDef& other) {
  MatchSetup setup = flat_setup();
  setup.weapons.push_back(other);
  setup.kinds[type_tank].definition.weapons[0] = other.name;
  // Units and shots refer to a weapon by its id plus one, while apply_shot further down is given
  // the bare id. This number and the name above must lead to the same definition.
  setup.kinds[type_tank].definition.weapon[0] = other.weapon_id + 1u;
  return setup;
}

i32 live_units(MatchFixture& match, u8 player) {
  i32 count = 0;
  // A slot with type_index 0 is empty, so its player_id must not be counted. The condition adds 0
  // or 1.
  for (const zq::Unit& unit : match->state.units) count += unit.type_index != 0 && unit.player_id == player;
  return count;
}

TEST(Battle, TanksFindAimAndDestroyEachOther) {
  MatchFixture match;
  const u16 own = match.add(0, type_tank, 400, 400), enemy = match.add(1, type_tank, 500, 400);
  // Nobody gives an order, so the tanks have to notice each other over 100 units by themselves.
  // The enemy starts weakened so that it falls first and the counters below have a known winner.
  match.unit(enemy).health = 60;
  EXPECT_TRUE(match.run_until([&] { return match.unit(enemy).type_index == 0; }, 600));
  EXPECT_EQ(match->world.players[0].kills, 1);
  EXPECT_EQ(match->world.players[1].losses, 1);
  EXPECT_EQ(match.unit(own).kill_count, 1);
}

TEST(Battle, NothingStaysOfTheDead) {
  MatchFixture match;
  for (i32 i = 0; i < 8; ++i) {
    match.add(0, type_tank, 400, 300 + i * 40);
    match.add(1, type_tank, 520, 300 + i * 40);
  }
  const auto over = [&] { return live_units(match, 0) == 0 || live_units(match, 1) == 0; };
  ASSERT_TRUE(match.run_until(over, 4000));
  // The fight stops at the tick in which one side is gone, when shots may still be in flight.
  // live_units counts anew below, so a death in these extra ticks changes both sides of the
  // comparisons.
  match.tick(60);
  for (u8 player = 0; player < 2; ++player) {
    EXPECT_EQ(match->world.players[player].units_owned, live_units(match, player));
    EXPECT_EQ(match->world.players[player].losses, 8 - live_units(match, player));
  }
  // Plots, order observers and the movement and instance tables refer to units by slot number. An
  // entry left behind by a dead unit would act for whoever gets the slot next.
  for (const auto& plot : match->land->spatial_world.plots) {
    EXPECT_TRUE(!plot.ground_occupant || match.unit(plot.ground_occupant.index).type_index != 0);
  }
  for (const auto& [unit, order] : match->order_book->target_observers) EXPECT_NE(match.unit(unit).type_index, 0);
  // Slot 0 holds no unit, as 0 is what add returns when it fails, so the count starts at 1.
  for (std::size_t i = 1; i < match->slots.size(); ++i) {
    const bool lives = match->state.units[i].type_index != 0;
    EXPECT_EQ(match->movement->ground_runtimes[i] != nullptr, lives) << i;
    EXPECT_EQ(match->instance(static_cast<u16>(i)) != nullptr, lives) << i;
  }
}

// All of them fire bursts, which need more places for their shots than small armies do.
TEST(Battle, LargeArmiesFightToAnEnd) {
  // The variable counts as set whatever its value, even 0. It makes 1000 tanks a side instead of
  // 250.
  const i32 files = std::getenv("ZQ_FULL_LENGTH") ? 100 : 25;  // of ten each
  WeaponDef burst = weapon("GATLING", gatling, weapon_flag_turret | weapon_flag_line_of_sight);
  burst.burst = 5;
  burst.burst_rate_ticks = 3;
  burst.area_of_effect = 8;
  MatchSetup setup = armed_with(burst);
  // Map and unit limit both grow with the files. A file takes 32 units of z, which are two plots
  // of 16, and ten units of each player.
  setup.map = flat_setup(static_cast<u32>(files) * 2 + 40).map;
  setup.units_per_player = static_cast<u16>(files * 10);
  MatchFixture match(std::move(setup));
  // x = 365 lies halfway between the front ranks at 330 and 400.
  const FixedVec3 middle{365 * 65536, 0, (300 + files * 16) * 65536};
  for (i32 i = 0; i < files * 10; ++i) {
    // Ten ranks go back from the front and the files go along z. For i = 13, rank is 3 * 32 = 96
    // and file is 300 + 32 = 332, so the pair stands at x = 234 and x = 496.
    const i32 rank = i % 10 * 32, file = 300 + i / 10 * 32;
    const u16 left = match.add(0, type_tank, 330 - rank, file), right = match.add(1, type_tank, 400 + rank, file);
    ASSERT_TRUE(left && right) << i;
    for (const u16 tank : {left, right}) issue_patrol(*match, tank, middle, false);  // where the last ones meet
  }
  EXPECT_TRUE(match.run_until([&] { return !live_units(match, 0) || !live_units(match, 1); }, 9000))
      << live_units(match, 0) << " against " << live_units(match, 1);
}

TEST(Battle, EveryWeaponArrives) {
  WeaponDef shell = weapon("HOWITZER", howitzer, weapon_flag_turret | weapon_flag_ballistic);
  WeaponDef rocket = weapon("MISSILE", missile,
                            weapon_flag_vlaunch | weapon_flag_self_prop | weapon_flag_guidance | weapon_flag_tracks);
  rocket.turn_rate = 2000;
  rocket.acceleration = 8000;
  rocket.start_velocity = 2 * 65536;
  rocket.flags |= weapon_flag_no_auto_range;
  rocket.weapon_timer_ticks = 300;
  WeaponDef burst = weapon("GATLING", gatling, weapon_flag_turret | weapon_flag_line_of_sight);
  burst.burst = 5;
  burst.burst_rate_ticks = 3;
  burst.area_of_effect = 8;
  for (const WeaponDef& type : {shell, rocket, burst}) {
    MatchFixture match(armed_with(type));
    const u16 shooter = match.add(0, type_tank, 300, 400), target = match.add(1, type_factory, 500, 400);
    ASSERT_TRUE(issue_attack_command(*match, shooter, target, false));
    // Two full hits of 50 are wanted, so the howitzer and the missile must hit again after a
    // reload, and the burst must land more than one of its rounds. In this test whole is the
    // factory's health and hides the constant for one world unit.
    const i16 whole = match.unit(target).health;
    EXPECT_TRUE(match.run_until([&] { return match.unit(target).health <= whole - 100; }, 900)) << type.name;
    EXPECT_EQ(match.unit(target).last_attacker_player, 0) << type.name;
  }
}

TEST(Battle, MissilesDoNotFollowWhoTakesTheSlotOfTheirTarget) {
  WeaponDef rocket = weapon("MISSILE", missile, weapon_flag_self_prop | weapon_flag_guidance | weapon_flag_tracks);
  rocket.turn_rate = 8000;
  rocket.velocity = 3 * whole;
  rocket.weapon_timer_ticks = 300;
  MatchFixture match(armed_with(rocket));
  const u16 shooter = match.add(0, type_tank, 300, 400), target = match.add(1, type_builder, 500, 400);
  ASSERT_TRUE(issue_attack_command(*match, shooter, target, false));
  ASSERT_TRUE(match.run_until([&] { return match->world.projectile_count != 0; }, 300));
  // The missile is still under way here, since 200 units at 3 a tick take about 67 ticks. The
  // shooter goes too, so that it cannot fire at the newcomer.
  for (const u16 unit : {shooter, target}) kill_unit(*match, unit, DeathKind::left_wreck);
  // The newcomer must get the same slot number, or the test would show nothing. It stands 200
  // units to the side of the old line of flight, where a missile that steered by the number alone
  // would turn to it.
  ASSERT_EQ(match.add(1, type_builder, 400, 600), target);
  // This is as long as weapon_timer_ticks, so the missile has run out by the end even if it hit
  // nothing.
  match.tick(300);
  EXPECT_EQ(match->world.projectile_count, 0);
  EXPECT_EQ(match.unit(target).health, 400);
}

TEST(Battle, AShotTakesTheLastEnergyAndMetal) {
  WeaponDef costly = weapon("COSTLY", howitzer, weapon_flag_turret | weapon_flag_line_of_sight);
  costly.energy_per_shot = 40;
  costly.metal_per_shot = 30;
  // A shot costs 40 energy and 30 metal. A stock that covers both exactly is enough, and one point
  // short of either holds the gun back.
  for (const auto& [energy, metal, fires] : {std::tuple{39, 30, false}, {40, 29, false}, {40, 30, true}}) {
    MatchFixture match(armed_with(costly));
    const u16 shooter = match.add(0, type_tank, 300, 400), target = match.add(1, type_factory, 450, 400);
    ASSERT_TRUE(issue_attack_command(*match, shooter, target, false));
    const auto hit = [&] {
      // Setting the stock inside the condition restores it at each check, so income during the run
      // cannot lift 39 to the 40 that are needed.
      match->world.players[0].energy = static_cast<f32>(energy);
      match->world.players[0].metal = static_cast<f32>(metal);
      return match.unit(target).health < 2000;
    };
    EXPECT_EQ(match.run_until(hit, 200), fires) << energy << " and " << metal;
  }
}

TEST(Battle, AScriptThatRefusesToAimIsAskedAgain) {
  MatchSetup setup = flat_setup();
  ScriptAssembler refusing;
  refusing.program.pieces = {"base", "turret"};
  // The answer 0 refuses the aim. The tank has to start the function again and again: more than 8
  // times in 60 ticks, so about every seventh tick or oftener.
  refusing.function("AimPrimary").answer(0);
  setup.kinds[type_tank].script = std::make_shared<formats::cob::CobProgram>(std::move(refusing.program));
  MatchFixture match(std::move(setup));
  i32 asked = 0;
  match->listeners->replication_hooks.user = &asked;
  // The hook is a bare function pointer, so the lambda cannot capture anything and the counter
  // reaches it through user.
  match->listeners->replication_hooks.script_started = [](void* user, u16, i32, u8, const std::array<i32, 4>&) {
    ++*static_cast<i32*>(user);
  };
  const u16 shooter = match.add(0, type_tank, 300, 400), target = match.add(1, type_factory, 400, 400);
  ASSERT_TRUE(issue_attack_command(*match, shooter, target, false));
  match.tick(60);
  EXPECT_GT(asked, 8);
}

TEST(Battle, FastShotsLeapOverNothing) {
  WeaponDef bolt = weapon("BOLT", missile, weapon_flag_turret | weapon_flag_line_of_sight);
  bolt.velocity = 60 * 65536;
  bolt.area_of_effect = 8;
  bolt.reload_ticks = 30;
  // The bolt moves 60 units a tick and its blast is just 8 wide, so looking only at the end of
  // each step could jump over the builder. Steps of 9 from 100 to 289 place the target at many
  // different points within those 60 units and stay inside the range of 300.
  for (i32 distance = 100; distance < 290; distance += 9) {
    MatchFixture match(armed_with(bolt));
    const u16 shooter = match.add(0, type_tank, 300, 400), target = match.add(1, type_builder, 300 + distance, 400);
    ASSERT_TRUE(issue_attack_command(*match, shooter, target, false));
    const i16 whole = match.unit(target).health;
    EXPECT_TRUE(match.run_until([&] { return match.unit(target).health < whole; }, 60)) << distance;
  }
}

TEST(Battle, InterceptorsMeetMissilesInTheAir) {
  WeaponDef rocket = weapon("ROCKET", missile,
                            weapon_flag_vlaunch | weapon_flag_self_prop | weapon_flag_guidance |
                                weapon_flag_targetable | weapon_flag_no_auto_range);
  rocket.range = 900;
  rocket.velocity = 3 * 65536;
  rocket.turn_rate = 1000;
  rocket.weapon_timer_ticks = 900;
  // The copy keeps the rocket's range and timer. Its flags are written anew, which drops
  // targetable, so that the shield is no target itself, and adds interceptor and stockpile.
  WeaponDef shield = rocket;
  std::snprintf(shield.name, sizeof shield.name, "SHIELD");
  shield.weapon_id = howitzer;
  shield.flags = weapon_flag_vlaunch | weapon_flag_self_prop | weapon_flag_guidance | weapon_flag_tracks |
                 weapon_flag_interceptor | weapon_flag_stockpile | weapon_flag_no_auto_range;
  shield.velocity = 8 * 65536;
  shield.turn_rate = 4000;
  // The defender stands 100 units from the factory under attack, well inside this coverage. At 8
  // units a tick the shield is also faster than the rocket with its 3.
  shield.coverage = 300;
  shield.area_of_effect = 64;
  MatchSetup setup = armed_with(rocket);
  setup.weapons.push_back(shield);
  FixtureKind& silo = setup.kinds[type_aircraft];  // on the ground
  silo.definition.unit_flags &= ~unit_flag_can_fly;
  silo.definition.weapons[0] = "SHIELD";
  silo.definition.weapon[0] = howitzer + 1;
  MatchFixture match(std::move(setup));
  const u16 attacker = match.add(1, type_tank, 100, 500), target = match.add(0, type_factory, 800, 500);
  const u16 defender = match.add(0, type_aircraft, 800, 600);
  // An interceptor fires from its store, so it needs a round before the rocket comes. With a
  // single one the store must read 0 at the end.
  match.unit(defender).weapons[0].stockpile = 1;
  ASSERT_TRUE(issue_attack_command(*match, attacker, target, false));

  std::vector<std::pair<i32, u8>> explosions;  // height and weapon
  match->listeners->event_hooks.user = &explosions;
  match->listeners->event_hooks.shot_detonated = [](void* user, zq::World&, Projectile& shot, sim::unit_spawn::Slot*) {
    // y has 16 fraction bits, and weapon is the id plus one, so both are turned back into the
    // plain numbers compared below.
    static_cast<decltype(explosions)*>(user)->push_back({shot.position.y >> 16, static_cast<u8>(shot.weapon - 1)});
  };
  ASSERT_TRUE(match.run_until([&] { return !explosions.empty(); }, 900));
  // The first blast ends the wait, and the other needs a moment to follow. Stopping so soon also
  // keeps later rockets out of the count, since the attacker reloads in 60 ticks.
  match.tick(5);
  ASSERT_EQ(explosions.size(), 2u);  // each once
  EXPECT_EQ(explosions[0].second, howitzer);
  EXPECT_EQ(explosions[1].second, missile);
  EXPECT_GT(explosions[1].first, 25);
  EXPECT_EQ(match.unit(defender).weapons[0].stockpile, 0);
  EXPECT_EQ(match.unit(target).health, 2000);
}

TEST(Battle, ParalysedUnitsHoldStill) {
  WeaponDef stun = weapon("STUNNER", stunner, weapon_flag_turret | weapon_flag_line_of_sight | weapon_flag_paralyzer);
  // For a paralyzer the damage is a duration: 100 ticks of standing still and no loss of health.
  // The reload of 2000 ticks is longer than both waits of 300 together, so no second hit can renew
  // the stun while it is measured.
  stun.default_damage = 100;  // ticks
  stun.reload_ticks = 2000;
  MatchFixture match(armed_with(stun));
  const u16 shooter = match.add(0, type_tank, 300, 400), victim = match.add(1, type_builder, 400, 400);
  ASSERT_TRUE(issue_attack_command(*match, shooter, victim, false));
  // The bit with the value 16 is set in activation for as long as the unit is paralysed.
  ASSERT_TRUE(match.run_until([&] { return (match.unit(victim).activation & 16) != 0; }, 300));
  EXPECT_EQ(match.unit(victim).health, 400);
  const i32 since = match->world.game_tick;
  ASSERT_TRUE(match.run_until([&] { return (match.unit(victim).activation & 16) == 0; }, 300));
  EXPECT_NEAR(match->world.game_tick - since, 100, 2);
}

TEST(Battle, ExplosionsHurtFriendsToo) {
  WeaponDef bomb = weapon("BOMB", howitzer, weapon_flag_turret | weapon_flag_ballistic);
  // An area of 200 reaches 100 units from its centre. The builder in the middle takes the full 50,
  // the one at 460 a share that falls off towards half at the edge, here from 1 to 39, and the one
  // whose side is 108 away takes nothing.
  bomb.area_of_effect = 200;
  bomb.edge_effectiveness = 0.5f;
  MatchFixture match(armed_with(bomb));
  const u16 near = match.add(0, type_builder, 400, 400), far = match.add(0, type_builder, 460, 400);
  const u16 outside = match.add(0, type_builder, 520, 400);  // 108 units to its side
  const u16 bomber = match.add(1, type_tank, 600, 400);
  Projectile blast{.weapon = howitzer + 1, .position = {400 * 65536, 20 * 65536, 400 * 65536}};
  blast.owner = 1;
  // The bomber stands 200 units off, out of its own blast, but the shot names it as the source,
  // which is what the check of its work_flags depends on.
  blast.source_unit = {bomber};
  detonate(*match, blast, nullptr);
  EXPECT_EQ(match.unit(near).health, 350);
  EXPECT_LT(match.unit(far).health, 400);
  EXPECT_GT(match.unit(far).health, 360);
  EXPECT_EQ(match.unit(outside).health, 400);
  // Bits 13 and 14 form one field, and 1 << 14 is the value 2 in it. The mask also makes sure that
  // bit 13 is clear.
  EXPECT_EQ(match.unit(bomber).work_flags & (3 << 13), 1 << 14);  // hurt others
}

// However many there are, and on however many plots they stand.
TEST(Battle, ExplosionsHurtEverythingOnce) {
  // 81 rocks of 2 by 2 plots stand between 256 and 512 on both axes, with 27 builders 320 further
  // along x and one factory. The farthest are 362 units from the blast at 512, 512, inside its
  // radius of 600, and an edge value of 1 takes nothing off. So each must lose exactly 50, and a
  // loss of 100 would mean a second hit.
  constexpr i32 rows = 9, side = 32;
  WeaponDef bomb = weapon("BOMB", howitzer, weapon_flag_turret | weapon_flag_ballistic);
  bomb.area_of_effect = 1200;
  bomb.edge_effectiveness = 1;
  MatchSetup setup = armed_with(bomb);
  FeatureDef& rock = setup.features.emplace_back(FeatureDef{.name = "Rock"});
  rock.footprint_x = rock.footprint_z = 2;
  rock.damage = 1000;
  rock.flags = feature_flag_sprite;
  MatchFixture match(std::move(setup));
  match->world.game_options |= game_option::features_take_damage;
  std::vector<u16> units{match.add(0, type_factory, 700, 700)};
  std::vector<const MapPlot*> rocks;
  for (i32 i = 0; i < rows * rows; ++i) {
    const i32 x = 256 + i % rows * side, z = 256 + i / rows * side;
    if (i % 3 == 0) units.push_back(match.add(0, type_builder, x + 320, z));
    // Plots are 16 units wide and stored row by row: x = 288, z = 256 gives 16 * width_cells + 18.
    const u32 plot = static_cast<u32>(z / 16 * match->world.width_cells + x / 16);
    sim::feature_runtime::place_feature(match->world, feature_host(*match), plot, 0, nullptr, nullptr, 0);
    rocks.push_back(&match->world.plots[plot]);
  }
  Projectile blast{.weapon = howitzer + 1, .position = {512 * whole, 20 * whole, 512 * whole}};
  blast.owner = 1;
  detonate(*match, blast, nullptr);
  for (const u16 unit : units) {
    const zq::Unit& hurt = match.unit(unit);
    EXPECT_EQ(hurt.health, (hurt.type_index == type_factory ? 2000 : 400) - 50) << unit;
  }
  // The plot of a damaged rock keeps the damage taken so far in feature_slot. At 50 of 1000 the
  // rock still stands.
  for (const MapPlot* const plot : rocks) EXPECT_EQ(plot->feature_slot, 50);
}

// Such weapons bring rain and the like.
TEST(Battle, WhatFallsFromTheSkyWithoutDamageTouchesNothing) {
  WeaponDef rain = weapon("RAIN", howitzer, weapon_flag_meteor);
  // The round with 50 damage proves that the drop does reach the builder, so that the untouched
  // 400 in the round with 0 is not simply a miss.
  for (const i16 damage : {0, 50}) {
    rain.default_damage = damage;
    MatchSetup setup = armed_with(rain);
    MatchFixture match(std::move(setup));
    // The rules are indexed by the bare weapon id, so the table needs howitzer + 1 entries before
    // the next line may write to it.
    match->weapon_type_rules.resize(howitzer + 1);
    match->weapon_type_rules[howitzer].no_map_alert = 1;
    const u16 below = match.add(0, type_builder, 400, 400);
    Projectile drop{.weapon = howitzer + 1, .position = {400 * 65536, 20 * 65536, 400 * 65536}};
    drop.owner = no_player;
    detonate(*match, drop, nullptr);
    EXPECT_EQ(match.unit(below).health, 400 - damage);
  }
}

TEST(Battle, IsTheSameEveryTime) {
  std::vector<u64> first;
  for (i32 run = 0; run < 2; ++run) {
    // The first run allocates nothing here, the second 100 blocks of 1000 to 1099 bytes, held
    // until its match is gone. A result that depended on addresses, such as an order sorted by
    // pointer, could then differ between the runs.
    std::vector<std::unique_ptr<char[]>> elsewhere;  // so that nothing lies where it lay before
    for (i32 i = 0; i < 100 * run; ++i)
      elsewhere.push_back(std::make_unique<char[]>(static_cast<std::size_t>(1000 + i)));
    MatchFixture match;
    for (i32 i = 0; i < 10; ++i) {
      match.add(0, i % 3 ? type_tank : type_builder, 300 + i * 13, 300 + i * 40);
      match.add(1, type_tank, 460 + i * 7, 300 + i * 40);
    }
    for (i32 tick = 0; tick < 900; ++tick) {
      match.tick();
      // Starting from the state of the random source makes an extra draw show at once, before a
      // unit moves differently because of it. The multiplication in the loop makes the order of
      // the slots count, and overflow of the unsigned digest just wraps.
      u64 digest = match->random.word;
      for (const zq::Unit& unit : match->state.units) {
        digest = digest * 1099511628211u + static_cast<u32>(unit.x) + static_cast<u64>(unit.z) * 31 + unit.heading +
                 static_cast<u16>(unit.health);
      }
      if (run == 0) {
        first.push_back(digest);
      } else {
        // Comparing at each tick makes a failure name the first tick that differs, which is where
        // to look for the cause.
        ASSERT_EQ(digest, first[static_cast<std::size_t>(tick)]) << "tick " << tick;
      }
    }
  }
}

// --- Units that change hands, and what other machines tell ---

TEST(Transfer, TakesAUnitWithItsState) {
  MatchFixture match;
  const u16 given = match.add(0, type_tank, 400, 400), taker = match.add(1, type_tank, 700, 700);
  match.unit(given).health = 123;
  // A capture sets up the unit anew in another slot for the taker and gives up the old one. After
  // the next tick the old slot reads empty, and its owner is charged no loss.
  capture_unit(*match, match->slots[given], match->slots[taker]);
  match.tick();
  EXPECT_EQ(match.unit(given).type_index, 0);
  EXPECT_EQ(match->world.players[0].losses, 0);
  ASSERT_EQ(live_units(match, 1), 2);
  // The new slot number is not known here, so the loop takes the living unit that is not the
  // taker. The count of 2 above ensures that player 1 has just that one besides.
  for (const zq::Unit& unit : match->state.units) {
    if (unit.type_index == 0 || unit.index == taker) continue;
    EXPECT_EQ(unit.health, 123);
    EXPECT_EQ(unit.x >> 16, 400);
  }
}

// The orders that would have ended it stay with the old owner.
TEST(Transfer, EndsWhatTheUnitWasInTheMiddleOf) {
  MatchFixture match;
  const u16 stunned = match.add(0, type_tank, 400, 400), works = match.add(0, type_factory, 600, 400);
  const u16 taker = match.add(1, type_builder, 700, 700);
  // This stun would last 1000 ticks, longer than the 300 allowed for the move below. The tank can
  // get past z = 600 in time only if the capture ended it.
  paralyze(*match, match->slots[stunned], 1000);
  match->set_activation(match->slots[works], activation_bit::active | activation_bit::building, true);
  match.tick(2);
  ASSERT_TRUE(match.unit(stunned).activation & activation_bit::paralysed);
  for (const u16 unit : {stunned, works}) capture_unit(*match, match->slots[unit], match->slots[taker]);
  match.tick();
  for (const zq::Unit& unit : match->state.units) {
    if (unit.type_index == type_factory) {
      // The comparison is exact: active is carried over, and building must be gone.
      EXPECT_EQ(unit.activation, activation_bit::active);
    }
    if (unit.type_index != type_tank) continue;
    issue_ground_move(*match, unit.index, {400 * whole, 0, 700 * whole}, false);
    // The match ticks here while unit still refers into state.units, so that array must not be
    // moved or resized by a tick.
    EXPECT_TRUE(match.run_until([&] { return unit.z > 600 * whole; }, 300));
  }
}

TEST(OtherMachines, MayTellNonsense) {
  MatchFixture match;
  const u16 unit = match.add(0, type_tank, 400, 400);
  // 0 is no unit, and the rest name slots that the test never filled. Cut to a byte, 5000 becomes
  // 136 and 65535 becomes 255, which then serve as weapon, weapon slot, player and kind of death.
  constexpr u16 numbers[] = {0, 2, 101, 5000, 65535};
  for (const u16 number : numbers) {
    const u8 byte = static_cast<u8>(number);
    // Coordinates at both ends of i32 overflow a plain 32-bit difference. For the number 0 the
    // shot comes from the real tank, so that one odd message has a living sender.
    const sim::match_runtime::ShotEvent shot{.position = {INT32_MIN, INT32_MAX, 5},
                                             .target = {INT32_MAX, 0, INT32_MIN},
                                             .weapon = byte,
                                             .interceptor = 1,
                                             .target_unit = {number},
                                             .unit = {number == 0 ? unit : number},
                                             .slot = byte};
    apply_shot(*match, shot);
    transfer_unit(*match, number, byte, nullptr);
    apply_kill(*match, number, {.kind = static_cast<DeathKind>(byte), .severity = -1}, number, byte);
    match.tick();
  }
  EXPECT_NE(match.unit(unit).type_index, 0);
  // A killer and a player that do not exist must not undo the death: the unit that the message
  // names still dies.
  apply_kill(*match, unit, {.kind = DeathKind::weapon, .severity = 50}, 65535, 77);
  EXPECT_EQ(match.unit(unit).type_index, 0);
}

TEST(OtherMachines, LetTheirMeteorsFallHere) {
  MatchFixture match(armed_with(weapon("METEOR", howitzer, weapon_flag_meteor)));
  // No unit is given, so the shot falls as a meteor, and target then carries its velocity instead
  // of a place. The id 2 is stored as 3 in the projectile.
  apply_shot(*match, {.position = {5, 6, 7}, .target = {0, -9, 0}, .weapon = howitzer});
  ASSERT_EQ(match->world.projectile_count, 1);
  EXPECT_EQ(match->world.projectiles[0].weapon, howitzer + 1);
  EXPECT_EQ(match->world.projectiles[0].velocity.y, -9);
}

TEST(OtherMachines, SendShotsOfUnitsWhoseScriptIsMissing) {
  MatchSetup setup = armed_with(weapon("ARROW", missile, weapon_flag_line_of_sight));
  // With no script there is nothing to start for the shot. It must appear all the same and leave
  // the match's fault unset.
  setup.kinds[type_tank].script = nullptr;
  MatchFixture match(std::move(setup));
  const auto* const shooter =
      match->create({.player = 0, .type = type_tank, .place = {300 * whole, 20 * whole, 400 * whole}, .finished = 1});
  ASSERT_TRUE(shooter);
  apply_shot(*match, {.position = {300 * whole, 30 * whole, 400 * whole},
                      .target = {500 * whole, 30 * whole, 400 * whole},
                      .weapon = missile,
                      .unit = shooter->index});
  EXPECT_EQ(match->world.projectile_count, 1);
  EXPECT_FALSE(match->fault.set);
}

TEST(OtherMachines, HonourNobodyForAKillByAUnitThatIsNotThere) {
  MatchFixture match;
  const u16 first = match.add(0, type_tank, 400, 400), victim = match.add(1, type_tank, 700, 700);
  // 65535 names no unit, so the player gets the kill but no tank does. The slot is pinned to 1
  // because a lookup that fell back to the first unit would credit this very tank.
  ASSERT_EQ(first, 1);
  apply_kill(*match, victim, {.kind = DeathKind::weapon, .severity = 50}, 65535, 0);
  EXPECT_EQ(match.unit(victim).type_index, 0);
  EXPECT_EQ(match.unit(first).kill_count, 0);
  EXPECT_EQ(match->world.players[0].kills, 1);
}

}  // namespace
}  // namespace zq::test
