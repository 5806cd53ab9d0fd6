// Projectiles in a match: shots that leave a unit, come from other machines, and fly.
#include <algorithm>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

using namespace weapon_execution;

using namespace shot_state;
using effect_particles::smoke_layer;
// The strength of the push that run_fire_scripts scales by direction and hands to RockUnit.
constexpr i32 rocking = 800;
// Indexed by weapon slot, so the order must follow the slots.
constexpr const char* fire_scripts[weapon_slot_count] = {"FirePrimary", "FireSecondary", "FireTertiary"};

RandomSource random_of(Match& match) {
  // Draws come from the match's own generator and move it on. A draw more or less on one machine
  // would change what follows there.
  return {&match.random, [](void* source, u32 bound) { return static_cast<SharedRandom*>(source)->bounded(bound); }};
}

const char* start_sound(const Match& match, const WeaponDef& weapon) {
  // The pointer leads into the definition's own string and is good just as long as that string is
  // unchanged.
  return match.inputs.weapons->definition(weapon.weapon_id).assets[combat_state::start_sound].c_str();
}

// In so many steps a shot leaps over nothing: plots are 16 units wide, and aircraft flatter than that. What outlives
// its blasts goes off at most once a tick, where the tick ends.
i32 steps_along(const WeaponDef& weapon, const FixedVec3& way) {
  if (weapon.flags & weapon_flag_no_explode) return 1;
  // In 16.16 fixed point: at most 8 units flat and about 4 in height for one step.
  constexpr i32 longest = 8 * 65536, highest = 4 * 65536;
  const i32 flat = std::max(std::abs(way.x), std::abs(way.z));
  // A way of 20 units in x and 9 down gives 20 / 8 = 2 and 9 / 4 = 2, so 3 steps. The leading 1
  // keeps a resting shot at one step, so it is still tested for contact.
  return 1 + std::max(flat / longest, std::abs(way.y) / highest);
}

// One projectile in one tick. What is left of it shows in its state.
struct Flight {
  Match& match;
  // Refers into the world's projectiles, so records must not be moved while a Flight is in use.
  Projectile& shot;
  const WeaponDef& weapon;
  i32 now;

  void fly();
  void spawn_burst_child();

 private:
  void fly_straight();
  void fly_ballistic();
  void drop();
  void drive();
  void travel(const FixedVec3& way);
  void move_burst_to_muzzle(unit_spawn::Slot& shooter);
  void recoil(unit_spawn::Slot& shooter, const Projectile& child);
  void retire() { retire_projectile(match.world, shot); }
  bool detonates_in_time() const;
  // Turns the shot towards its aim; drive() sets it off when the answer is false.
  bool steers();
};

void Flight::fly() {
  switch (flight_mode(weapon)) {
    case FlightMode::none:
      // Such a shot neither moves nor is tested for contact.
      break;
    case FlightMode::straight:
      return fly_straight();
    case FlightMode::ballistic:
      return fly_ballistic();
    case FlightMode::dropped:
      return drop();
    case FlightMode::meteor:
      // A meteor keeps its velocity: neither gravity nor wind is added, and no expiry is looked
      // at.
      return travel(shot.velocity);
    case FlightMode::self_driven:
      return drive();
  }
}

void Flight::fly_straight() {
  // The end of its time takes the shot away without a blast.
  if (now >= shot.expiry_tick) return retire();
  if (weapon.flags & weapon_flag_beam_weapon) {
    // A beam's head moves from the start, while its tail waits at the origin for the weapon's
    // duration. Launched in tick 100 with a duration of 5, it gets the mark in tick 106 and its
    // tail first moves in tick 107.
    if (shot.state & tail_moves) {
      shot.origin += shot.velocity;
    } else if (shot.launch_tick + weapon.duration_ticks < now) {
      shot.state |= tail_moves;
    }
  }
  travel(shot.velocity);
}

bool Flight::detonates_in_time() const {
  constexpr u8 all_but_no_auto_range = 1;
  const auto& rule = match.rules_view()->weapons_timed_shell_detonation;
  // Under this rule every weapon without the no-auto-range flag goes off when its time is up.
  // Otherwise the weapon's own burn-blow flag decides.
  if (rule.rule == all_but_no_auto_range) return !(weapon.flags & weapon_flag_no_auto_range);
  return weapon.flags & weapon_flag_burn_blow;
}

void Flight::fly_ballistic() {
  // A timer of 0 means no time limit, whatever the expiry tick says; the shot falls until it
  // touches something.
  if (weapon.weapon_timer_ticks == 0 || now < shot.expiry_tick) return drop();
  if (detonates_in_time()) {
    detonate(match, shot, nullptr);
  } else {
    spawn_light_puff(match, shot.position);
  }
  // Even one that outlives its blasts: it moves no more, and would go off in every tick to come. Peers and
  // recordings rely on that.
  retire();
}

// The wind carries what falls.
void Flight::drop() {
  // The wind goes into this tick's way but not into the velocity, so it does not build up from
  // tick to tick. The way is also fixed before gravity is taken off, which therefore first shows
  // in the next tick.
  const FixedVec3 way{shot.velocity.x + match.world.wind_x, shot.velocity.y, shot.velocity.z + match.world.wind_z};
  shot.velocity.y -= match.world.gravity;
  travel(way);
}

// A shot touches what lies on its way, not only what is at its end.
void Flight::travel(const FixedVec3& way) {
  // A copy, because the position is overwritten in each step while all steps are counted from the
  // start.
  const FixedVec3 from = shot.position;
  const i32 steps = steps_along(weapon, way);
  // Ends early when a contact retires the shot, which then stays where it went off.
  for (i32 step = 1; step <= steps && !(shot.state & retired); ++step) {
    // Each point is worked out from the start, so rounding does not add up and the last step lands
    // on the full way: a length of 10 in 3 steps gives 3, 6, 10. The product is taken in 64 bits
    // because it could overflow 32.
    const auto along = [&](i32 start, i32 length) { return start + static_cast<i32>(i64{length} * step / steps); };
    shot.position = {along(from.x, way.x), along(from.y, way.y), along(from.z, way.z)};
    resolve_projectile_contact(match, shot);
  }
}

// False when it has lost its target for good.
bool Flight::steers() {
  // A two-phase weapon steers once its second phase has begun or it is marked as guided; for
  // others the guidance flag of the weapon decides.
  const bool guides = weapon.flags & weapon_flag_two_phase ? (shot.state & (second_phase | guided)) != 0
                                                           : (weapon.flags & weapon_flag_guidance) != 0;
  // An unguided shot keeps its angles and has no target to lose, so this is no failure.
  if (!guides) return true;
  const SurfaceHeight surface{&match.land->terrain, [](void* terrain, i32 x, i32 z) {
                                const auto& ground = *static_cast<unit_movement::Terrain*>(terrain);
                                return static_cast<i32>(unit_movement::surface_height(ground, x, z));
                              }};
  Angles angles{shot.heading, shot.pitch};
  const Angles bearing = bearing_toward(shot.position, projectile_aim_point(match.world, shot, surface));
  // Steering works on a copy of the angles, which is written back even when the target is lost, so
  // the shot keeps its last turn.
  const bool on_course = steer_projectile(angles, bearing, weapon);
  shot.heading = angles.heading;
  shot.pitch = angles.pitch;
  return on_course;
}

void Flight::drive() {
  const i32 gravity = match.world.gravity;
  // Past its time the shot has three ways to go: explode, begin a second phase, or fall with its
  // drive off.
  if (now >= shot.expiry_tick) {
    if (weapon.flags & weapon_flag_burn_blow) {
      detonate(match, shot, nullptr);
      // One that outlives its blast moves on unsteered, and as its time stays up, it goes off
      // again in the next tick.
      if (!(shot.state & retired)) travel(shot.velocity);
      return;
    }
    shot.velocity.y -= gravity;
    if ((weapon.flags & weapon_flag_two_phase) && !(shot.state & second_phase)) {
      // The new expiry lies ahead, so from the next tick the shot is driven and steered again.
      // With a flight time of 150, a first phase that ends in tick 200 gives a second until 350.
      // In this one tick it still falls.
      shot.expiry_tick = now + weapon.flight_time_ticks;
      shot.state |= second_phase;
      // Without the tracking flag the second phase forgets the unit and the quarry that the shot
      // was launched at.
      if (!(weapon.flags & weapon_flag_tracks)) {
        shot.intercept = 0;
        shot.target_unit = no_unit;
      }
    }
    return travel(shot.velocity);
  }
  const bool leaves_water = (weapon.flags & weapon_flag_water_weapon) &&
                            shot.position.y >> 16 >= static_cast<u8>(match.world.sea_level) &&
                            match.rules_view().weapon(weapon.weapon_id).surface_fire == 0;
  // At or above the sea level such a weapon has no drive: it is levelled and falls without
  // steering until it is under water again.
  if (leaves_water) {
    shot.velocity.y -= gravity;
    shot.pitch = 0;
    return travel(shot.velocity);
  }
  // Speed grows by the acceleration and stops at the weapon's velocity: 90 with 20 more and a
  // limit of 100 becomes 100.
  if (shot.speed < weapon.velocity) shot.speed = std::min(weapon.velocity, shot.speed + weapon.acceleration);
  if (!steers()) detonate(match, shot, nullptr);
  // A shot that lost its target but outlives the blast still flies on below.
  if (shot.state & retired) return;
  // Built anew from angles and speed in each driven tick, so earlier changes to the velocity, such
  // as a bounce, do not last.
  shot.velocity = unit_movement::aim_velocity(shot.heading, shot.pitch, shot.speed);
  travel(shot.velocity);
}

// --- Bursts ---

void Flight::move_burst_to_muzzle(unit_spawn::Slot& shooter) {
  constexpr i32 quick_burst = 5;
  // In quick bursts the muzzle is looked up for every other child. This runs before the count goes
  // down: a burst of 4 keeps its place at 4 and 2 and follows the muzzle at 3 and 1.
  if (weapon.burst_rate_ticks < quick_burst && shot.burst_left % 2 == 0) return;
  // Without a posed unit the burst goes on from its last position.
  if (UnitInstance* posed = match.instance(shooter.index)) shot.position = posed->piece_world(shot.piece);
}

void Flight::recoil(unit_spawn::Slot& shooter, const Projectile& child) {
  if (!modern_unit_bound(match, shooter.index)) return;
  // Taken from the piece as it is now, because the burst's own position may be that of the
  // previous child.
  const FixedVec3 muzzle = match.piece_world_position(shooter, shot.piece);
  if (!apply_modern_weapon_recoil(match, shooter.index, shot.piece, weapon, child.velocity, muzzle)) {
    match.fault.raise("physical burst recoil application failed");
  }
}

// A record with burst_left above 0 does not fly itself. It stays as the pattern from which
// children are copied, one call at a time, until the count is used up.
void Flight::spawn_burst_child() {
  if (now < shot.launch_tick + weapon.burst_rate_ticks) return;
  // The place is sought before anything changes, so a failed try leaves the burst as it was and is
  // repeated in the next tick.
  Projectile* const child = allocate_projectile(match.world);
  if (!child) return;  // the shot waits for a place
  unit_spawn::Slot* shooter = projectile_source(match, shot);
  if (shooter) move_burst_to_muzzle(*shooter);
  --shot.burst_left;
  // Moves on by the rate, not to the present tick, so a delay does not shift the rest. At launch
  // tick 100 and rate 10, a child due in 110 but placed in 113 is still followed by one in 120.
  shot.launch_tick += weapon.burst_rate_ticks;

  *child = shot;
  child->launch_tick = now;
  if (weapon.flags & weapon_flag_sound_trigger) play_sound_at(match, start_sound(match, weapon), shot.position);
  // Draws from the match's random numbers, so the number and order of children must be the same
  // wherever the match is played.
  const BurstChild launch = burst_child(weapon, shot.distance, {shot.heading, shot.pitch}, shot.velocity,
                                        static_cast<u32>(now), random_of(match));
  child->expiry_tick = static_cast<i32>(launch.expiry_tick);
  child->velocity = launch.velocity;
  // The copy took over the remaining count; left so, the child would start a burst of its own
  // instead of flying.
  child->burst_left = 0;
  if (shooter) recoil(*shooter, *child);
  if (match.listeners->event_hooks.shot_placed) {
    // For a falling shot of a remote player the listener gets no aim point, though the child's
    // record keeps its target.
    const bool remote = shot.owner < player_count && match.world.players[shot.owner].controller == controller::remote;
    const bool falls = weapon.flags & (weapon_flag_ballistic | weapon_flag_dropped);
    const Unit* const target = unit_of(match.world, shot.target_unit);
    match.listeners->event_hooks.shot_placed(match.listeners->event_hooks.user, match.world, *child, ShotSource::burst,
                                             remote && falls ? nullptr : &child->target,
                                             target ? target->index : u16{0});
  }
  if (shot.burst_left == 0) retire();
}

// --- Launches ---

void load_shot(Match& match, Projectile& record, unit_spawn::Slot& shooter, u32 weapon, const ProjectileLaunch& launch,
               const FixedVec3& source, const FixedVec3* target, UnitRef target_unit, i32 intercept, u16 piece) {
  zq::World& world = match.world;
  // The slot must have a weapon bound to it, as its definition is read without a test.
  const WeaponDef& type = world.weapon_defs[match.arms->unit_weapons[shooter.index].bound[weapon]->id];
  // Weapon numbers in records are one-based, hence the 1. This has to come first, as the lines
  // below set fields of the record it prepares.
  init_projectile_record(world, record, type.weapon_id + 1, source, target, world.game_tick, &shooter.legacy, piece);
  record.heading = launch.heading;
  record.pitch = launch.pitch;
  record.speed = launch.speed;
  record.distance = launch.distance;
  record.velocity = launch.velocity;
  record.expiry_tick = static_cast<i32>(launch.expiry_tick);
  record.burst_left = static_cast<i16>(launch.burst);
  record.target_unit = target_unit;
  record.intercept = intercept;
  // A burst has no recoil at its launch; each child brings its own through Flight::recoil.
  if (record.burst_left == 0 &&
      !apply_modern_weapon_recoil(match, shooter.index, piece, type, record.velocity, record.position)) {
    match.fault.raise("physical weapon recoil application failed");
  }
}

void announce_shot(Match& match, Projectile& record, const FixedVec3& source, const FixedVec3* aim,
                   UnitRef target_unit) {
  const EventHooks& hooks = match.listeners->event_hooks;
  // The record must be loaded completely before this, as the listener is given the whole of it.
  // The aim may be null.
  if (hooks.shot_placed) hooks.shot_placed(hooks.user, match.world, record, ShotSource::unit, aim, target_unit.index);
  play_sound_at(match, start_sound(match, *projectile_weapon(match.world, record)), source);
}

// The launch that a shot heard from another machine had there; none when its weapon cannot be fired.
struct HeardLaunch {
  std::optional<ProjectileLaunch> launch{};
  // has_target tells whether the target point goes into the record. Without runs_scripts, the fire
  // scripts are left out and the record gets no target unit.
  bool has_target = true, runs_scripts = true;
  i32 intercept = 0;
};

// The flags are tested in a fixed order, and the first that fits decides for a weapon that has
// several.
HeardLaunch launch_of(Match& match, const ShotEvent& event, zq::Unit& unit, const WeaponDef& weapon) {
  const u32 now = static_cast<u32>(match.world.game_tick);
  if (weapon.flags & weapon_flag_ballistic) {
    // Reads the aim angles of the unit's weapon, so apply_shot must have stored those of the event
    // before.
    return {.launch = launch_ballistic_projectile(weapon, unit.weapons[event.slot], match.world.gravity, event.position,
                                                  event.target, now),
            .has_target = false};
  }
  if (weapon.flags & weapon_flag_vlaunch) {
    HeardLaunch heard{.launch = launch_vertical_projectile(weapon, now)};
    if (event.interceptor == 1) {
      // The other machine's number for the quarry is not used; it is looked up here by its target
      // and the unit that fired it.
      heard.intercept = find_intercept_target_fired_by(match.world, event.target, event.target_unit);
    }
    return heard;
  }
  if (weapon.flags & (weapon_flag_line_of_sight | weapon_flag_self_prop)) {
    return {.launch = launch_line_projectile(weapon, event.position, event.target, now)};
  }
  if (weapon.flags & weapon_flag_dropped) {
    // A dropped shot takes its launch from the unit's own movement, with a speed of 0 for one
    // without a ground runtime.
    const ground_orders::GroundRuntime* runtime = match.movement->ground_runtimes[unit.index].get();
    return {.launch = launch_dropped_projectile(unit, runtime ? runtime->motion.speed : 0),
            .has_target = false,
            .runs_scripts = false};
  }
  return {};
}

u16 muzzle_piece(Match& match, u16 unit, const combat_state::WeaponDefinition* definition) {
  UnitInstance* posed = match.instance(unit);
  const auto& bound = match.arms->unit_weapons[unit].bound;
  // Slots are compared by definition, so with the same weapon in two slots the first one is asked
  // for its piece.
  const auto place = std::find(std::begin(bound), std::end(bound), definition) - std::begin(bound);
  if (!posed->script) return 0;
  return static_cast<u16>(posed->query_weapon_piece(static_cast<u8>(place)));
}

}  // namespace

// --- Shots that leave a unit ---

void place_shot(Match& match, Projectile& record, unit_spawn::Slot& shooter, u32 weapon, const ProjectileLaunch& launch,
                const FixedVec3& source, const FixedVec3* target, UnitRef target_unit, i32 intercept, u16 piece) {
  // Loading comes first because announcing reads the weapon from the record.
  load_shot(match, record, shooter, weapon, launch, source, target, target_unit, intercept, piece);
  announce_shot(match, record, source, target, target_unit);
}

void run_fire_scripts(Match& match, unit_spawn::Slot& shooter, u32 weapon, u16 heading, const FixedVec3& source) {
  // A unit without a script is not rocked, but its weapon can still make smoke below.
  if (ScriptInstance* const script = script_of(match, shooter.index)) {
    script->call_no_arguments(fire_scripts[weapon], false);
    // Direction of fire relative to the unit. The u16 wraps around the full circle: 0x1000 less
    // 0xF000 is 0x2000.
    const u16 away = static_cast<u16>(heading - shooter.legacy.heading);
    // The signs are turned because the unit rocks away from its fire: a shot straight ahead pushes
    // by -800 on the first axis and 0 on the second.
    const std::array<i32, 2> push{-unit_movement::cosine_scaled(away, rocking),
                                  -unit_movement::sine_scaled(away, rocking)};
    script->call("RockUnit", push, false);
  }
  const combat_state::WeaponDefinition* definition = match.arms->unit_weapons[shooter.index].bound[weapon];
  if (definition && (definition->flags & weapon_flag_start_smoke)) {
    effect_particles::spawn_start_smoke(*match.scenery->effects, match.world, effect_host(match), source, smoke_layer);
  }
}

// The way out for a local shot, whose event apply_shot takes in on another machine. Nothing
// happens when no hook is set.
void share_shot(Match& match, const ShotEvent& event) {
  if (match.listeners->replication_hooks.shot_fired)
    match.listeners->replication_hooks.shot_fired(match.listeners->replication_hooks.user, event);
}

// Everything in it comes from outside. Nothing is drawn here, so that both machines stay in step.
void apply_shot(Match& match, const ShotEvent& event) {
  // Handled before the checks below, because a meteor needs no unit or slot to fire it.
  if (match.world.weapon_defs[event.weapon].flags & weapon_flag_meteor) {
    return launch_meteor(match, event.weapon + 1, event.position, event.target, false);
  }
  const u16 unit = event.unit.index;
  // Must come before the slot and its weapons are indexed. Unit 0 stands for no unit.
  if (unit == 0 || unit >= match.slots.size() || event.slot >= weapon_slot_count) return;
  unit_spawn::Slot& shooter = match.slots[unit];
  const combat_state::WeaponDefinition* definition = match.arms->unit_weapons[unit].bound[event.slot];
  // The event may name a unit that is not in play here, or a slot without a weapon; then the shot
  // is dropped.
  if (!(shooter.legacy.state_flags & unit_state::in_play) || !definition || definition->id == 0) return;

  UnitWeapon& record = shooter.legacy.weapons[event.slot];
  // Stored before launch_of, which needs these angles for a ballistic launch.
  record.aim_heading = static_cast<i16>(event.heading);
  record.aim_pitch = static_cast<i16>(event.pitch);
  const HeardLaunch heard = launch_of(match, event, shooter.legacy, match.world.weapon_defs[definition->id]);
  // A place is taken only when there is a launch to put in it, so no record is left half filled.
  Projectile* shot = heard.launch ? allocate_projectile(match.world) : nullptr;
  if (!shot) return;

  // A target beyond the slots becomes no unit, and the shot still flies to its point.
  const UnitRef target = event.target_unit.index < match.slots.size() ? event.target_unit : no_unit;
  load_shot(match, *shot, shooter, event.slot, *heard.launch, event.position,
            heard.has_target ? &event.target : nullptr, heard.runs_scripts ? target : no_unit, heard.intercept,
            muzzle_piece(match, unit, definition));
  // The listener gets the point aimed at even when the record was loaded without one.
  announce_shot(match, *shot, event.position, &event.target, target);
  if (heard.runs_scripts) run_fire_scripts(match, shooter, event.slot, event.heading, event.position);
}

// --- Flight ---

void update_projectiles(Match& match) {
  // Counted before the loop, so records added beyond it during this tick, such as burst children,
  // first fly in the next.
  const i32 count = match.world.projectile_count;
  for (i32 i = 0; i < count; ++i) {
    Projectile& shot = match.world.projectiles[i];
    if (shot.state & retired) continue;  // went up with another one in this very tick
    const WeaponDef* weapon = projectile_weapon(match.world, shot);
    if (!weapon) {
      retire_projectile(match.world, shot);
      continue;
    }
    Flight flight{match, shot, *weapon, match.world.game_tick};
    // A running burst spawns or waits, and never moves in the same tick, not even when its last
    // child has left.
    if (shot.burst_left > 0) {
      flight.spawn_burst_child();
      continue;
    }
    // Read before the flight changes it, as the trail effects need the height at the start of the
    // tick.
    const i32 height_before = shot.position.y >> 16;
    flight.fly();
    if (!(shot.state & retired)) projectile_trail_effects(match, shot, height_before);
  }
  // Retired shots are removed only now. Doing so within the loop would move records under the
  // index and the references held by flights and blasts.
  compact_projectiles(match.world);
}

}  // namespace zq::sim::match_runtime
