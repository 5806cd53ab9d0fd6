/*
 * Checks the decisions around a shot: whether a weapon may fire, how its aim strays, how long the
 * projectile flies and how it steers, which missile an interceptor picks and how a unit strikes
 * back. Random draws come from ScriptedRandom, which plays back given answers and records the
 * bounds it was asked for, so a test can prove both the number of draws and their order.
 * Retaliation is reached through hooks that Reaction supplies in place of a running match. Most
 * tables build a new world for each row, because the calls or the rows change it.
 */
#include <gtest/gtest.h>

#include "sim/combat-world.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {
namespace {

using test::CombatWorld;
using test::ScriptedRandom;

constexpr FixedVec3 here{100 * whole, 20 * whole, 0}, east{300 * whole, 20 * whole, 0};
// Three quarters of a full turn of 65536: headings here put +x at 49152, and where the angle is
// kept as an i16 it reads -16384.
constexpr u16 eastward = 49152;

TEST(Shots, WaitForWhatTheirModeNeeds) {
  // Each firing mode has its own condition: a fixed gun must face its target, a launcher must have
  // aim_ready, an interceptor also needs a missile to meet, and a bomb needs nothing and runs no
  // scripts. A turret without a line of fire gives fresh_aim but not ok, so fresh_aim alone does
  // not mean that the shot may go.
  const struct {
    const char* what;
    u32 flags;
    void (*change)(CombatWorld&);
    bool ok, scripts, fresh;
  } cases[] = {
      {"facing the target", weapon_flag_line_of_sight, [](CombatWorld& w) { w.unit(1).heading = eastward; }, true, true,
       false},
      {"facing elsewhere", weapon_flag_line_of_sight, [](CombatWorld&) {}, false, false, false},
      {"launcher not ready", weapon_flag_vlaunch, [](CombatWorld&) {}, false, false, false},
      {"launcher ready", weapon_flag_vlaunch, [](CombatWorld& w) { w.unit(1).weapons[0].aim_ready = 1; }, true, true,
       true},
      {"nothing to intercept", weapon_flag_vlaunch | weapon_flag_interceptor,
       [](CombatWorld& w) { w.unit(1).weapons[0].aim_ready = 1; }, false, false, false},
      {"bomb", weapon_flag_dropped, [](CombatWorld&) {}, true, false, false},
      {"turret", weapon_flag_turret | weapon_flag_line_of_sight, [](CombatWorld&) {}, true, true, true},
      {"turret of nothing", weapon_flag_turret, [](CombatWorld&) {}, false, false, true},
      {"no way to fire", 0, [](CombatWorld&) {}, false, false, false},
  };
  for (const auto& c : cases) {
    CombatWorld combat;
    combat.weapon.flags = c.flags;
    c.change(combat);
    ScriptedRandom random;
    const ShotPlan plan = plan_weapon_shot(combat.weapon, combat.unit(1), &combat.def, 0, here, east, 3 * whole,
                                           combat.world, random.source(), {});
    EXPECT_EQ(plan.ok, c.ok) << c.what;
    EXPECT_EQ(plan.fire_scripts, c.scripts) << c.what;
    EXPECT_EQ(plan.fresh_aim, c.fresh) << c.what;
  }
}

TEST(Shots, StrayWithWoundsAndLessWithExperience) {
  CombatWorld combat;
  combat.weapon.accuracy = 100;
  // At full health the spread is the weapon's accuracy, 100. Half health adds 1024, giving 1124,
  // and 24 kills halve that to 562. The draw is centred by taking off half the bound, so 1 out of
  // 1124 turns heading 1000 into 1001 - 562 = 439. Heading is drawn before pitch.
  const struct {
    i16 health;
    u16 kills;
    std::vector<u32> bounds;
  } cases[] = {{100, 0, {100, 100}}, {50, 0, {1124, 1124}}, {50, 24, {562, 562}}};
  for (const auto& c : cases) {
    combat.unit(1).health = c.health;
    combat.unit(1).kill_count = c.kills;
    ScriptedRandom random{.answers = {1, 99}};
    const Angles aim =
        apply_accuracy_spread(combat.unit(1), &combat.def, combat.weapon, {1000, 2000}, random.source(), {});
    EXPECT_EQ(random.bounds, c.bounds) << c.health;
    EXPECT_EQ(aim.heading, 1000 + 1 - c.bounds[0] / 2) << c.health;
    EXPECT_EQ(aim.pitch, 2000 + 99 - c.bounds[0] / 2) << c.health;
  }
  combat.unit(1).health = 100;
  combat.weapon.accuracy = 1;
  ScriptedRandom random;
  const Angles exact{5, 6};
  // Neither an accuracy of 1 nor a unit without max damage lets the aim stray. The random source
  // must not even be asked, which the empty bounds check for both calls.
  EXPECT_EQ(apply_accuracy_spread(combat.unit(1), &combat.def, combat.weapon, exact, random.source(), {}), exact);
  combat.weapon.accuracy = 100;
  combat.def.max_damage = 0;  // nothing can wound it
  EXPECT_EQ(apply_accuracy_spread(combat.unit(1), &combat.def, combat.weapon, exact, random.source(), {}), exact);
  EXPECT_TRUE(random.bounds.empty());
}

TEST(Shots, FlyTowardTheirTarget) {
  WeaponDef weapon;
  weapon.velocity = 10 * whole;
  weapon.range = 400;
  weapon.weapon_timer_ticks = 77;
  // The lifetime comes from the range, not from the distance to the target: 400 units at 10 a tick
  // give 40 ticks. With weapon_flag_no_auto_range the weapon's own timer of 77 is used.
  ProjectileLaunch launch = launch_line_projectile(weapon, here, east, 1000);
  EXPECT_EQ(launch.heading, eastward);
  EXPECT_EQ(launch.velocity, (FixedVec3{10 * whole, 0, 0}));
  EXPECT_EQ(launch.distance, 200 * whole);
  EXPECT_EQ(launch.expiry_tick, 1040u);
  weapon.flags = weapon_flag_no_auto_range;
  weapon.start_velocity = whole;
  launch = launch_line_projectile(weapon, here, east, 1000);
  EXPECT_EQ(launch.expiry_tick, 1077u);
  EXPECT_EQ(launch.speed, whole);

  // Shells that burst at their target know when they are there.
  UnitWeapon record;
  record.aim_heading = static_cast<i16>(eastward);
  weapon.flags = weapon_flag_burn_blow;
  // Here the distance to the target counts, not the range: 200 units at 10 a tick end the flight
  // after 20 ticks.
  EXPECT_EQ(launch_ballistic_projectile(weapon, record, 8155, here, east, 1000).expiry_tick, 1020u);

  // What drives itself gains speed on its way: 2, 4, 6, 8 and then 10 units a tick.
  weapon.flags = weapon_flag_self_prop;
  weapon.start_velocity = 0;
  weapon.acceleration = 2 * whole;
  // The first four ticks cover 20 units, and the remaining 380 of the range take 38 more at full
  // speed, 42 in all.
  EXPECT_EQ(launch_line_projectile(weapon, here, east, 1000).expiry_tick, 1042u);
  weapon.flags = 0;  // and others don't, whatever their definition says
  EXPECT_EQ(launch_line_projectile(weapon, here, east, 1000).expiry_tick, 1040u);
}

TEST(Shots, OfHowitzersStartAsTheTurretIsLaidWhereTheMuzzleFindsNoWay) {
  CombatWorld combat;
  combat.weapon.flags = weapon_flag_turret | weapon_flag_ballistic;
  const Angles laid{eastward, 1000};
  // The turret's angles are stored signed, so 49152 becomes -16384 here; read back as a u16 it is
  // the same heading again, which the comparison with laid relies on.
  combat.unit(1).weapons[0].aim_heading = static_cast<i16>(laid.heading);
  combat.unit(1).weapons[0].aim_pitch = static_cast<i16>(laid.pitch);
  // If no arc reaches the target, the plan still has an aim: the angles stored in the weapon's
  // record. Otherwise it must be one worked out from the muzzle, which differs from them.
  const struct {
    const char* what;
    i32 target;  // on the x axis; the muzzle is at 100
    bool as_laid;
  } cases[] = {{"in reach", 300, false}, {"out of reach", 5000, true}, {"below the barrel", 90, true}};
  for (const auto& c : cases) {
    ScriptedRandom random;
    const ShotPlan plan = plan_weapon_shot(combat.weapon, combat.unit(1), &combat.def, 0, here,
                                           {c.target * whole, 20 * whole, 0}, 0, combat.world, random.source(), {});
    EXPECT_EQ(plan.aim == laid, c.as_laid) << c.what;
  }
}

TEST(Shots, LeadTheirTargetOnceTheirShooterIsAVeteran) {
  CombatWorld combat;
  EXPECT_FALSE(lead_applies(combat.weapon, combat.unit(1), true, {}));
  combat.unit(1).kill_count = 6;
  EXPECT_TRUE(lead_applies(combat.weapon, combat.unit(1), true, {}));
  EXPECT_FALSE(lead_applies(combat.weapon, combat.unit(1), false, {}));
  // The target drifts one unit a tick along z, so a full lead would be 25 units. Only z is
  // checked, to within a hundredth of a unit.
  const FixedVec3 lead = veteran_lead_offset(combat.weapon, here, east, {0, 0, whole});
  EXPECT_NEAR(lead.z, 20 * whole, whole / 100);  // four fifths of 25 ticks
}

TEST(Shots, BurstsSprayAndDecay) {
  WeaponDef weapon;
  weapon.velocity = 10 * whole;
  const FixedVec3 straight{10 * whole, 5, 0};
  ScriptedRandom random;
  BurstChild child = burst_child(weapon, 84 * whole, {eastward, 0}, straight, 50, random.source());
  // 84 units and the extra 16 make 100, which is 10 ticks at full speed, counted from tick 51.
  EXPECT_EQ(child.expiry_tick, 61u);  // 16 units beyond its distance, from the next tick on
  EXPECT_EQ(child.velocity, straight);
  weapon.weapon_timer_ticks = 20;
  weapon.random_decay_ticks = 10;
  weapon.spray_angle = 32768;
  random.answers = {3, 0};
  child = burst_child(weapon, 0, {eastward, 0}, straight, 50, random.source());
  // The decay draw is centred as well: 51 + 20 - 5 + 3 = 69. The spray draw of 0 from 32768 turns
  // the shot by -16384, from +x to +z, and leaves the vertical speed alone. Decay is drawn first,
  // and the earlier child without timer or spray drew nothing.
  EXPECT_EQ(child.expiry_tick, 69u);
  EXPECT_EQ(child.velocity, (FixedVec3{0, 5, 10 * whole}));  // a quarter turn
  EXPECT_EQ(random.bounds, (std::vector<u32>{10, 32768}));
}

TEST(Shots, SteerNoFasterThanTheyTurn) {
  // Turns take the shorter way round, so pitch 61000 is reached downward from 0 and one step of
  // 500 gives 65036. With weapon_flag_burn_blow a half turn makes the shot give up and return
  // false. Heading is settled before pitch: when pitch fails, the heading has already moved to
  // 100.
  const struct {
    const char* what;
    u32 flags;
    u16 rate;
    Angles from, to, after;
    bool guided;
  } cases[] = {
      {"in reach", 0, 500, {0, 0}, {400, 65300}, {400, 65300}, true},
      {"too far", 0, 500, {0, 0}, {4000, 61000}, {500, 65036}, true},
      {"cannot turn", 0, 0, {0, 0}, {4000, 100}, {0, 0}, true},
      {"behind it", weapon_flag_burn_blow, 500, {0, 0}, {32768, 0}, {0, 0}, false},
      {"below it", weapon_flag_burn_blow, 500, {0, 0}, {100, 32768}, {100, 0}, false},
      {"behind what does not give up", 0, 500, {0, 0}, {30000, 0}, {500, 0}, true},
  };
  for (const auto& c : cases) {
    WeaponDef weapon;
    weapon.flags = c.flags;
    weapon.turn_rate = c.rate;
    Angles angles = c.from;
    EXPECT_EQ(steer_projectile(angles, c.to, weapon), c.guided) << c.what;
    EXPECT_EQ(angles, c.after) << c.what << " " << angles.heading << " " << angles.pitch;
  }
}

TEST(Interceptors, CoverAsFarToEverySide) {
  // What counts is where the missile is aimed, not where it is now. Cover is measured from the
  // silo at 100 and includes its edge, so x may run from -100 to 300. The points differ from the
  // silo along one axis only, so the corners are not tested.
  for (const auto& [x, z, covered] : {std::tuple{300, 0, true},
                                      {301, 0, false},
                                      {-100, 0, true},
                                      {-101, 0, false},
                                      {100, 200, true},
                                      {100, 201, false},
                                      {100, -200, true},
                                      {100, -201, false}}) {
    CombatWorld combat;
    combat.weapons[5].flags = weapon_flag_targetable;
    combat.weapon.coverage = 200;
    combat.unit(1).weapons[0].stockpile = 1;  // of a silo at 100, 0
    Projectile* missile = spawn_free_projectile(combat.world, 6, {}, {});
    missile->target = {x * whole, 0, z * whole};
    missile->owner = 1;
    EXPECT_EQ(find_interceptor_target(combat.world, combat.unit(1), 0) != 0, covered) << x << " " << z;
  }
}

TEST(Interceptors, LeaveOwnMissilesAndOrdinaryShellsAlone) {
  // The missiles are aimed at the silo itself, so distance cannot be why one is left alone. Owner
  // 0 is the silo's own side, and without weapon_flag_targetable an enemy shot is ignored too.
  for (const auto& [owner, flags, met] :
       {std::tuple{1, +weapon_flag_targetable, true}, {0, +weapon_flag_targetable, false}, {1, 0, false}}) {
    CombatWorld combat;
    combat.weapons[5].flags = static_cast<u32>(flags);
    combat.weapon.coverage = 200;
    combat.unit(1).weapons[0].stockpile = 1;
    Projectile* missile = spawn_free_projectile(combat.world, 6, {}, {});
    missile->target = {100 * whole, 0, 0};
    missile->owner = static_cast<u8>(owner);
    EXPECT_EQ(find_interceptor_target(combat.world, combat.unit(1), 0) != 0, met) << owner << " " << flags;
  }
}

TEST(Interceptors, TakeTheFirstMissileThatComesNear) {
  CombatWorld combat;
  World& world = combat.world;
  WeaponDef& nuke = combat.weapons[5];
  nuke.flags = weapon_flag_targetable;
  combat.weapon.coverage = 200;
  const FixedVec3 targets[] = {{900 * whole, 0, 0}, {300 * whole, 0, 0}, {310 * whole, 0, 0}};
  for (const FixedVec3& target : targets) {
    Projectile* shot = spawn_free_projectile(world, 6, {}, {});
    shot->target = target;
    shot->owner = 1;
    shot->source_unit = {3};
  }
  zq::Unit& silo = combat.unit(1);  // at 100
  // An empty stockpile finds nothing, whatever is in the air. Once stocked, the silo takes the
  // second missile, since the first is aimed at 900, beyond its cover. After another projectile
  // has claimed number 2, nothing is left to take.
  EXPECT_EQ(find_interceptor_target(world, silo, 0), 0);
  silo.weapons[0].stockpile = 1;
  EXPECT_EQ(find_interceptor_target(world, silo, 0), 2);
  spawn_free_projectile(world, 2, {}, {})->intercept = 2;
  EXPECT_EQ(find_interceptor_target(world, silo, 0), 0);  // 310 is too far
  // This lookup goes by aim point and firing unit, so it finds the third missile although the silo
  // does not cover it. Unit 4 fired none, which gives 0.
  EXPECT_EQ(find_intercept_target_fired_by(world, targets[2], {3}), 3);
  EXPECT_EQ(find_intercept_target_fired_by(world, targets[2], {4}), 0);
}

// --- Striking back ---

constexpr CurrentOrder standing_by{.present = true, .class_flags = simulation_state::class_flag::standby};
constexpr CurrentOrder attacking{.present = true, .queue_flags = simulation_state::queue_flag::attacks};
constexpr CurrentOrder building{.present = true, .queue_flags = simulation_state::queue_flag::builds};

// Stands in for the match that retaliation would ask and command. The fields set the answers and
// count what was ordered. The hooks point back to this object, so it must outlive their use, and
// random returns the highest value allowed to keep results fixed.
struct Reaction {
  bool attack_accepted = true;
  CurrentOrder order;
  bool avoided = false;  // the attacker's type is no target for slot 0
  i32 attacks = 0, held_until = 0;
  RetaliationHooks hooks() {
    return {.user = this,
            .category_contains = [](void* r, u32 category, u16) { return category == 1 && as(r).avoided; },
            .current_order = [](void* r, const Unit&) { return as(r).order; },
            .issue_attack = [](void* r, Unit&, Unit&) { return ++as(r).attacks, as(r).attack_accepted; },
            .random = [](void*, u32 bound) { return bound - 1; },
            .hold_ai = [](void* r, Unit&, i32 until) { as(r).held_until = until; },
            .rules = {}};
  }
  static Reaction& as(void* reaction) { return *static_cast<Reaction*>(reaction); }
};

TEST(Retaliation, DependsOnWhatTheUnitDoes) {
  // An idle or standby unit gets an attack order; a busy one keeps its order and only turns slot 0
  // on the attacker. Only a unit that is already attacking gives no notice. Reach, alliance, an
  // unfinished build and held fire rule out both answers, and a slot that already has target 4
  // keeps it. If the category is avoided, the order is dropped but the slot still turns.
  const struct {
    const char* what;
    void (*change)(CombatWorld&, Reaction&);
    bool attacks;
    u8 retargeted;
    bool notify;
  } cases[] = {
      {"idle", [](CombatWorld&, Reaction&) {}, true, 0, true},
      {"standing by", [](CombatWorld&, Reaction& r) { r.order = standing_by; }, true, 0, true},
      {"busy", [](CombatWorld&, Reaction& r) { r.order = building; }, false, 1, true},
      {"attacking", [](CombatWorld&, Reaction& r) { r.order = attacking; }, false, 1, false},
      {"holding fire", [](CombatWorld& w, Reaction& r) { r.order = building, w.unit(1).state_flags &= 0xFF0FFFFF; },
       false, 0, true},
      {"no fair game", [](CombatWorld&, Reaction& r) { r.avoided = true; }, false, 1, true},
      {"out of reach", [](CombatWorld& w, Reaction&) { w.weapon.range = 50; }, false, 0, true},
      {"hit by a friend", [](CombatWorld& w, Reaction&) { w.world.players[0].allies[1] = 1; }, false, 0, true},
      {"in the factory", [](CombatWorld& w, Reaction&) { w.unit(1).build_remaining = 0.5f; }, false, 0, true},
      {"with a better target",
       [](CombatWorld& w, Reaction& r) { r.order = building, w.unit(1).weapons[0].target_unit = 4; }, false, 0, true},
  };
  for (const auto& c : cases) {
    CombatWorld combat;
    combat.def.category_masks[0] = 1;
    combat.unit(1).last_attacker_player = 1;
    Reaction reaction;
    c.change(combat, reaction);
    const Retaliation result = retaliate(combat.world, combat.unit(1), &combat.unit(3), reaction.hooks());
    EXPECT_EQ(result.counterattack, c.attacks) << c.what;
    EXPECT_EQ(result.retargeted_slots, c.retargeted) << c.what;
    EXPECT_EQ(result.notify, c.notify) << c.what;
    // Slot 0 must point at the attacker exactly when a retarget was reported, so the report and
    // the stored target cannot drift apart.
    EXPECT_EQ(combat.unit(1).weapons[0].target_unit == 3, c.retargeted != 0) << c.what;
    EXPECT_EQ(reaction.held_until, 0) << c.what;
  }
}

TEST(Retaliation, CommandersOfComputersRunFirst) {
  CombatWorld combat;
  combat.world.game_tick = 1000;
  combat.world.players[0].controller = 2;
  combat.def.ability_flags = unit_ability_capture;
  Reaction reaction;
  // No attacker is needed for this. The hold ends 30 ticks from now plus a random part, and as the
  // hook returns its bound less one, 299 shows that the bound was 300.
  EXPECT_TRUE(retaliate(combat.world, combat.unit(1), nullptr, reaction.hooks()).ai_hold);
  EXPECT_EQ(reaction.held_until, 1000 + 30 + 299);
}

}  // namespace
}  // namespace zq::sim::weapon_execution
