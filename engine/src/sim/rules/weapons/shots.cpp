// Shots: the plan of a shot, how it leaves the barrel, and how it steers in flight.
#include <algorithm>
#include <cstdlib>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/health/unit-health.h"
#include "sim/rules/weapons/ballistics.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {

namespace {

using namespace base::game_math;
using unit_movement::cosine_scaled;
using unit_movement::sine_scaled;

// A full turn is 65536, so this is about 148 degrees to either side.
constexpr i32 sharpest_turn = 27000;     // of guided weapons that blow up when they lose their target
// 16 world units in 16.16 fixed point.
constexpr i32 burst_reach = 16 * 65536;  // that a burst child flies beyond its distance
constexpr u16 straight_up = 16384;

// Moves along the ground are toward -x and -z at positive sines and cosines.
FixedVec3 horizontal_velocity(u16 heading, i32 speed) {
  // Level flight: callers that need a climb or a fall set `y` afterwards.
  return {-sine_scaled(heading, speed), 0, -cosine_scaled(heading, speed)};
}

// Offsets are even around 0. A range below 2 draws nothing.
i32 spread(u16 range, const RandomSource& random) { return static_cast<i32>(random(range)) - range / 2; }

// Turns by at most `rate`.
u16 turned(u16 angle, i32 difference, u16 rate) {
  // `difference` must be the signed shortest way. With a rate of 182, a difference of 100 is made
  // up at once, while -500 turns by -182. Sums past a full turn wrap in the u16.
  if (std::abs(difference) < rate) return static_cast<u16>(angle + difference);
  return static_cast<u16>(difference < 0 ? angle - rate : angle + rate);
}

Angles record_aim(const UnitWeapon& record) {
  // The slot stores angles as signed 16-bit values; the casts keep the bits and give the 0 to
  // 65535 form used here.
  return {static_cast<u16>(record.aim_heading), static_cast<u16>(record.aim_pitch)};
}

// Computed in 64 bits because a range of 32768 world units or more does not fit an i32 in fixed
// point.
i64 full_range(const WeaponDef& weapon) { return i64{weapon.range} * 65536; }

// What drives itself gains speed on its way.
u32 ticks_for(const WeaponDef& weapon, i64 way) {
  i64 speed = launch_speed(weapon);
  u32 ticks = 0;
  if (weapon.flags & weapon_flag_self_prop) {
    // Speed rises before each step. From rest with velocity 10, acceleration 4 and way 50, the
    // steps are 4, 8 and 10, which leaves 28; the line at the end adds 3 ticks and makes 6.
    // Without the test for acceleration a shot that never speeds up would loop for ever.
    for (; way > 0 && speed < weapon.velocity && weapon.acceleration > 0; ++ticks) {
      speed = std::min<i64>(weapon.velocity, speed + weapon.acceleration);
      way -= speed;
    }
  }
  // Happens when a weapon has an acceleration but no start velocity and the loop did not run.
  // Callers rule out a velocity of 0, which would divide by zero below.
  if (speed <= 0) speed = weapon.velocity;
  // Rounds up, so that the last part of a step still gets its tick.
  return ticks + static_cast<u32>((std::max<i64>(way, 0) + speed - 1) / speed);
}

// The turret is laid from its middle, but a shell starts at the muzzle.
Angles from_muzzle(const WeaponDef& weapon, Angles laid, const FixedVec3& source, const FixedVec3& target, i32 gravity,
                   bool high_arc) {
  const u16 heading = bearing_toward(source, target).heading;
  const u16 pitch = ballistics::launch_pitch({weapon.velocity, weapon.min_barrel_angle, gravity, high_arc},
                                             source.x - target.x, source.y - target.y, source.z - target.z);
  // If the target lies between the turret's middle and the muzzle, the bearing from the muzzle
  // points backwards. The laid aim is kept then, and also when no pitch reaches the target.
  const bool past_target = std::abs(static_cast<i16>(heading - laid.heading)) > quarter_turn;
  return pitch == ballistics::no_pitch || past_target ? laid : Angles{heading, pitch};
}

ShotPlan plan_turret_shot(const WeaponDef& weapon, const Unit& shooter, const UnitDef* def, u32 slot,
                          const FixedVec3& source, const FixedVec3& target, const World& world,
                          const RandomSource& random, const Rules& rules) {
  // A copy, because the shooter is const: it carries the final aim to the launch, and the unit's
  // own slot is not changed.
  UnitWeapon record = shooter.weapons[slot];
  // The slot's heading is relative to the unit, so the unit's heading is added to get one in the
  // world; the cast wraps it.
  Angles laid{static_cast<u16>(shooter.heading + record.aim_heading), static_cast<u16>(record.aim_pitch)};
  if (projectile_route(weapon.flags) == ProjectileRoute::ballistic) {
    laid = from_muzzle(weapon, laid, source, target, world.gravity, rules->weapons_high_arc_ballistic.on);
  }
  // `fresh_aim` is set even if the launch below fails, so the plan then carries a new aim without
  // being `ok`.
  ShotPlan plan{.aim = apply_accuracy_spread(shooter, def, weapon, laid, random, rules), .fresh_aim = true};
  record.aim_heading = static_cast<i16>(plan.aim.heading);
  record.aim_pitch = static_cast<i16>(plan.aim.pitch);
  const auto launch =
      launch_turret_projectile(weapon, record, world.gravity, source, target, static_cast<u32>(world.game_tick));
  if (!launch) return plan;
  plan.launch = *launch;
  plan.ok = plan.fire_scripts = true;
  return plan;
}

}  // namespace

i32 launch_speed(const WeaponDef& weapon) {
  // An explicit start velocity wins. Without one, a weapon that accelerates starts from rest and
  // any other flies at full velocity at once.
  if (weapon.start_velocity != 0) return weapon.start_velocity;
  return weapon.acceleration != 0 ? 0 : weapon.velocity;
}

u32 flight_end(const WeaponDef& weapon, i64 way, u32 tick) {
  // With a velocity of 0 no flight time can be worked out from the way, so the weapon's timer
  // decides.
  const bool by_time = weapon.velocity == 0 || (weapon.flags & weapon_flag_no_auto_range);
  return tick + (by_time ? weapon.weapon_timer_ticks : ticks_for(weapon, way));
}

ProjectileLaunch launch_line_projectile(const WeaponDef& weapon, const FixedVec3& source, const FixedVec3& target,
                                        u32 tick) {
  const Angles aim = bearing_toward(source, target);
  const i32 speed = launch_speed(weapon);
  const i32 way = truncated_length(source.x - target.x, source.y - target.y, source.z - target.z);
  // The flight lasts for the full range even if the target is nearer: with range 300 and a target
  // 120 away it is timed for 300. A target beyond the range extends it.
  return {.heading = aim.heading,
          .pitch = aim.pitch,
          .speed = speed,
          .distance = way,
          .velocity = unit_movement::aim_velocity(aim.heading, aim.pitch, speed),
          .expiry_tick = flight_end(weapon, std::max(full_range(weapon), i64{way}), tick),
          .burst = weapon.burst};
}

ProjectileLaunch launch_vertical_projectile(const WeaponDef& weapon, u32 tick) {
  // The target plays no part here: the shot leaves straight up and is timed for the full range.
  return {.pitch = straight_up,
          .speed = launch_speed(weapon),
          .expiry_tick = flight_end(weapon, full_range(weapon), tick),
          .burst = weapon.burst};
}

ProjectileLaunch launch_ballistic_projectile(const WeaponDef& weapon, const UnitWeapon& record, i32 gravity,
                                             const FixedVec3& source, const FixedVec3& target, u32 tick) {
  // Expects the heading in world terms. plan_turret_shot has already added the unit's heading and
  // the spread to its copy of the slot.
  const u16 heading = static_cast<u16>(record.aim_heading), pitch = static_cast<u16>(record.aim_pitch);
  // The pitch splits the velocity into this part along the ground and the rest upward.
  const i32 along = cosine_scaled(pitch, weapon.velocity);
  ProjectileLaunch launch{.heading = heading, .pitch = pitch, .burst = weapon.burst};
  launch.velocity = horizontal_velocity(heading, along);
  // It flies in steps and falls after each: half a step's fall before the first keeps it on its curve.
  launch.velocity.y = sine_scaled(pitch, weapon.velocity) - gravity / 2;
  i32 flight = weapon.weapon_timer_ticks;
  if (weapon.flags & weapon_flag_burn_blow) {
    // Ends the flight about above the target, timed by the way along the ground. The division
    // rounds down: 1000 at 300 per tick gives 3 ticks. A shot straight up has no ground speed, and
    // the test avoids dividing by 0.
    flight = along != 0 ? static_cast<i32>(distance(source.x - target.x, source.z - target.z)) / along : 0;
  }
  launch.expiry_tick = tick + static_cast<u32>(flight);
  return launch;
}

ProjectileLaunch launch_dropped_projectile(const Unit& unit, i32 speed) {
  // Keeps the unit's own heading and the given speed, level with the ground. Neither the target
  // nor an expiry is set here.
  return {.heading = unit.heading, .velocity = horizontal_velocity(unit.heading, speed)};
}

std::optional<ProjectileLaunch> launch_turret_projectile(const WeaponDef& weapon, const UnitWeapon& record, i32 gravity,
                                                         const FixedVec3& source, const FixedVec3& target, u32 tick) {
  switch (projectile_route(weapon.flags)) {
    case ProjectileRoute::ballistic:
      return launch_ballistic_projectile(weapon, record, gravity, source, target, tick);
    case ProjectileRoute::line:
      return launch_line_projectile(weapon, source, target, tick);
    case ProjectileRoute::none:
      break;
  }
  // Reached when the weapon's flags give no route; plan_turret_shot then returns a plan that is
  // not `ok`.
  return std::nullopt;
}

ShotPlan plan_weapon_shot(const WeaponDef& weapon, const Unit& shooter, const UnitDef* def, u32 slot,
                          const FixedVec3& source, const FixedVec3& target, i32 speed, const World& world,
                          const RandomSource& random, const Rules& rules) {
  // A rule decides whether vertical launch goes before the turret, so the same weapon flags can
  // lead to different modes under different rules.
  switch (select_fire_mode(weapon.flags, rules->weapons_vlaunch_before_turret.on)) {
    case FireMode::line:
      return plan_line_shot(weapon, shooter, source, target, static_cast<u32>(world.game_tick));
    case FireMode::vertical:
      return plan_vertical_launch_shot(weapon, shooter, slot, source, target, world);
    case FireMode::dropped:
      // Dropped shots do not ask for the fire scripts, unlike the other modes that succeed.
      return {
          .ok = true, .launch = launch_dropped_projectile(shooter, speed), .aim = record_aim(shooter.weapons[slot])};
    case FireMode::turret:
      return plan_turret_shot(weapon, shooter, def, slot, source, target, world, random, rules);
    case FireMode::none:
      break;
  }
  return {.aim = record_aim(shooter.weapons[slot])};
}

// Without a turret the whole unit must face the target.
ShotPlan plan_line_shot(const WeaponDef& weapon, const Unit& shooter, const FixedVec3& source, const FixedVec3& target,
                        u32 tick) {
  ShotPlan plan{.aim = bearing_toward(source, target)};
  // The unit's heading and pitch stand in for those of a turret, so the weapon's tolerances apply
  // to the body.
  plan.ok = turret_within_tolerance({.tolerance = weapon.tolerance,
                                     .pitch_tolerance = weapon.pitch_tolerance,
                                     .current = {shooter.heading, static_cast<u16>(shooter.pitch)},
                                     .desired = plan.aim,
                                     .moving = shooter.moving()});
  // The plan still carries the wanted bearing, though there is no launch.
  if (!plan.ok) return plan;
  plan.launch = launch_line_projectile(weapon, source, target, tick);
  plan.fire_scripts = true;
  return plan;
}

ShotPlan plan_vertical_launch_shot(const WeaponDef& weapon, const Unit& shooter, u32 slot, const FixedVec3& source,
                                   const FixedVec3& target, const World& world) {
  const UnitWeapon& record = shooter.weapons[slot];
  // The slot must have been marked ready, as record_aim_result does, before a vertical launch goes
  // ahead.
  if (record.aim_ready == 0) return {.aim = record_aim(record)};
  ShotPlan plan{.aim = bearing_toward(source, target)};
  if (weapon.flags & weapon_flag_interceptor) {
    plan.intercept = find_interceptor_target(world, shooter, slot);
    // An interceptor with nothing to chase does not fire, so the plan goes back without `ok`.
    if (plan.intercept == 0) return plan;
  }
  plan.launch = launch_vertical_projectile(weapon, static_cast<u32>(world.game_tick));
  plan.ok = plan.fresh_aim = plan.fire_scripts = true;
  return plan;
}

// Wounded units shoot wide, veterans do not.
Angles apply_accuracy_spread(const Unit& unit, const UnitDef* def, const WeaponDef& weapon, Angles aim,
                             const RandomSource& random, const Rules& rules) {
  // Without a definition or a maximum damage there is no health ratio to work out, and 0 would be
  // divided by.
  if (!def || def->max_damage == 0) return aim;
  // 2048 at full health, 1024 at half.
  const u32 steadiness = static_cast<u32>(unit.health) * 2048 / def->max_damage;
  // At full health the range is the weapon's accuracy. With accuracy 500, half health gives 500 -
  // 1024 + 2048 = 1524.
  u16 range = static_cast<u16>(weapon.accuracy - steadiness + 2048);
  const i32 divisor = unit_health::veteran_accuracy_divisor(rules, unit.type_index, unit.kill_count);
  // A divisor of 4 narrows 1524 to 381. Below 2 it changes nothing.
  if (divisor >= 2) range = static_cast<u16>(range / divisor);
  // Returns before drawing, so a perfect aim takes no random numbers.
  if (range == 0) return aim;
  // Heading is drawn before pitch. Swapping the two would give each the other's number and change
  // the outcome of the same random sequence.
  aim.heading = static_cast<u16>(aim.heading + spread(range, random));
  aim.pitch = static_cast<u16>(aim.pitch + spread(range, random));
  return aim;
}

// --- Flight ---

BurstChild burst_child(const WeaponDef& weapon, i32 distance, Angles angles, const FixedVec3& velocity, u32 tick,
                       const RandomSource& random) {
  // Starts from the given velocity and lives at least one tick before its timer or way is added.
  BurstChild child{.expiry_tick = tick + 1, .velocity = velocity};
  if (weapon.weapon_timer_ticks != 0) {
    // A timer takes precedence over the way; with neither timer nor velocity only the one tick
    // remains.
    child.expiry_tick += weapon.weapon_timer_ticks;
  } else if (weapon.velocity != 0) {
    child.expiry_tick += ticks_for(weapon, i64{distance} + burst_reach);
  }
  // The offset may be negative. Cast to u32 it wraps, and the sum wraps back: -5 makes the child
  // expire five ticks sooner.
  if (weapon.random_decay_ticks != 0) child.expiry_tick += static_cast<u32>(spread(weapon.random_decay_ticks, random));
  if (weapon.spray_angle != 0) {
    const u16 heading = static_cast<u16>(angles.heading + spread(weapon.spray_angle, random));
    const FixedVec3 sprayed = horizontal_velocity(heading, cosine_scaled(angles.pitch, weapon.velocity));
    // Only the ground part is turned; `y` stays that of the given velocity, so spray spreads
    // sideways. `re_aimed` tells the caller that the direction changed.
    child.velocity.x = sprayed.x;
    child.velocity.z = sprayed.z;
    child.re_aimed = true;
  }
  return child;
}

// Turns `angles` in place toward the bearing, at most by the weapon's turn rate on each axis.
// False means that the shot gives up; if the pitch is the reason, the heading has already been
// turned.
bool steer_projectile(Angles& angles, Angles bearing, const WeaponDef& weapon) {
  const bool gives_up = weapon.flags & weapon_flag_burn_blow;
  // The i16 cast gives the shortest way round: from 65000 to 1000 it is +1536, not -64000.
  const i32 heading = static_cast<i16>(bearing.heading - angles.heading);
  const i32 pitch = static_cast<i16>(bearing.pitch - angles.pitch);
  if (gives_up && std::abs(heading) > sharpest_turn) return false;
  angles.heading = turned(angles.heading, heading, weapon.turn_rate);
  if (gives_up && std::abs(pitch) > sharpest_turn) return false;
  angles.pitch = turned(angles.pitch, pitch, weapon.turn_rate);
  return true;
}

// The first flag that matches wins, so a self-driven weapon that is also ballistic flies as
// self-driven. A change of order would change how such weapons fly.
FlightMode flight_mode(const WeaponDef& weapon) {
  if (weapon.flags & weapon_flag_self_prop) return FlightMode::self_driven;
  if (weapon.flags & weapon_flag_line_of_sight) return FlightMode::straight;
  if (weapon.flags & weapon_flag_ballistic) return FlightMode::ballistic;
  if (weapon.flags & weapon_flag_dropped) return FlightMode::dropped;
  return weapon.flags & weapon_flag_meteor ? FlightMode::meteor : FlightMode::none;
}

}  // namespace zq::sim::weapon_execution
