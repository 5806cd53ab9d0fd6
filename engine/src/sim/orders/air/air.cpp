// Air: steering towards goals, and flight.
#include "sim/orders/air/air.h"

#include <algorithm>

#include "base/game-math.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::air {

namespace {

using namespace base::game_math;

constexpr u8 must_sync = 1;

// Multiplies by a 16.16 share, where 65,536 is the whole. The product is 64 bits wide. The shift
// rounds down, so -1 times 0.95 stays -1.
i32 part_of(i32 value, i64 share) { return static_cast<i32>(value * share >> 16); }
f32 world_units(i32 value) { return static_cast<f32>(value / 65536.0); }
i32 fixed(f32 value) { return trunc_i32(f64{value} * 65536, 0); }

}  // namespace

// --- Drivers ---

// Not called by the engine.
void movement_driver_bind(AirDriver& driver, zq::Unit& unit) {
  driver.goal = nullptr;
  driver.unit = &unit;
}

void air_driver_init(AirDriver& driver, zq::Unit& unit) {
  driver = {};
  driver.unit = &unit;
  // The target starts at the unit's own place and heading, so a driver without a goal asks for no
  // movement.
  driver.target_x = unit.x;
  driver.target_y = unit.y;
  driver.target_z = unit.z;
  driver.target_heading = unit.heading;
}

void air_driver_init_local(AirDriver& driver, zq::Unit& unit) {
  air_driver_init(driver, unit);
  // Marked from the start, so the first state of a local driver counts as a change to be told.
  driver.sync_flags = must_sync;
  driver.local = 1;
}

// `local` stays 0 here, so new goals and layers never mark a mirrored driver for sending.
void air_driver_init_mirrored(AirDriver& driver, zq::Unit& unit) { air_driver_init(driver, unit); }

// Not called by the engine.
bool air_driver_has_goal(const AirDriver& driver) { return driver.goal != nullptr; }

void air_driver_set_goal(AirDriver& driver, AirGoal* goal) {
  // The old goal is told even when the new one is null, so it must still exist at this call. The
  // driver does not own goals.
  if (driver.goal) air_goal_raise(*driver.goal, simulation_state::wake::goal_ended);
  driver.goal = goal;
  if (driver.local) driver.sync_flags |= must_sync;
}

void air_driver_track_goal(AirDriver& driver, const AirHost& host) {
  constexpr u32 near = 16 * whole, level_off = 160 * whole, far = 320 * whole;
  if (!driver.goal) return;
  AirGoal& goal = *driver.goal;
  const FixedVec3 before{driver.target_x, driver.target_y, driver.target_z};
  // Without a position, as when the target has gone, the last target stays and its motion becomes
  // 0.
  FixedVec3 target = before;
  if (!air_goal_position(goal, host, target)) target = before;
  // What the target moved since the last call. pull_to_target matches this velocity instead of
  // braking to a stop.
  driver.target_dx = target.x - before.x;
  driver.target_dy = target.y - before.y;
  driver.target_dz = target.z - before.z;
  driver.target_x = target.x;
  driver.target_y = target.y;
  driver.target_z = target.z;

  const zq::Unit& unit = *driver.unit;
  const i32 dx = unit.x - target.x, dz = unit.z - target.z;
  const u32 away = distance(dx, dz);
  // Farther than 160 units away it flies at cruise height; the goal's own height counts from there
  // inwards.
  if (away > level_off) driver.target_y = air_cruise_height(host, unit);
  // Beyond 320 units the goal is not asked for a heading and the aircraft faces it. Nearer, the
  // goal's heading counts if it has one. Otherwise the aircraft faces the goal down to 16 units
  // and then keeps its last heading, as the direction swings wildly close by.
  if (away > far || (!air_goal_heading(goal, driver.target_heading) && away > near)) {
    driver.target_heading = static_cast<u16>(direction(dx, dz));
  }
  if (!air_goal_arrived(goal, host, unit)) return;
  air_goal_raise(goal, simulation_state::wake::goal_reached);
  // A goal that tracks a unit stays after arrival, so goal_reached is raised again on each tick
  // spent there.
  if (air_goal_is_tracking(goal)) return;
  // Dropping the goal raises goal_ended as well, after goal_reached. The target fields stay, so
  // the aircraft holds the place.
  air_driver_set_goal(driver, nullptr);
}

void air_driver_update(AirDriver& driver, const AirHost& host, u8 movement_layer) {
  // Bits 1-2 are shifted down to compare them with the layer, which must come without other flag
  // bits.
  if (driver.local && movement_layer != (driver.sync_flags >> 1 & unit_state::layer_mask))
    driver.sync_flags |= must_sync;
  air_driver_track_goal(driver, host);
}

AirSteeringTarget air_driver_steering_target(const AirDriver& driver) {
  return {{driver.target_x, driver.target_y, driver.target_z},
          {driver.target_dx, driver.target_dy, driver.target_dz},
          driver.target_heading};
}

// --- Flight ---

namespace {

// Drag makes full acceleration settle at the greatest speed. What is above the brake rate is turned to the front.
void steer_velocity(const zq::Unit& unit, FixedVec3& velocity, const UnitDef& def) {
  // With acceleration 0.5 and greatest speed 10, 0.95 is kept: at speed 10 the drag takes 0.5,
  // just what full acceleration adds. A greatest speed of 0 means no drag.
  const i64 kept = def.max_velocity == 0 ? whole : whole - i64{def.acceleration} * whole / def.max_velocity;
  velocity = {part_of(velocity.x, kept), part_of(velocity.y, kept), part_of(velocity.z, kept)};
  const auto speed = static_cast<f32>(hypotenuse(velocity.x, velocity.z) / 65536);
  const f32 brake = world_units(def.brake_rate);
  // Slow flight keeps its drift. This also keeps a speed of 0 out of the division below.
  if (!(speed > brake)) return;
  // At speed 5 with brake rate 1, a fifth of the old velocity stays and 4 units go straight ahead.
  const i32 share = fixed(brake / speed), ahead = fixed(speed - brake);
  velocity.x = part_of(velocity.x, share) - unit_movement::sine_scaled(unit.heading, ahead);
  velocity.z = part_of(velocity.z, share) - unit_movement::cosine_scaled(unit.heading, ahead);
}

i32 climb(i32 way, i32 speed) {
  // From 4 units a tick upwards it may climb or sink at a quarter of its speed, below that at one
  // unit. Both give one unit at speed 4, so the limit does not jump.
  const i32 most = (speed & ~3) > 0x3FFFF ? speed >> 2 : whole;
  return std::clamp(way, -most, most);
}

// Like a damped spring, with no more than the unit's own acceleration.
void pull_to_target(const zq::Unit& unit, FixedVec3& velocity, const AirSteeringTarget& target, f32 limit,
                    f32 distance) {
  // The wanted speed is sqrt(2 * limit * distance), from which `limit` can just stop it at the
  // target. For limit 0.5 at 100 units the pull is 0.1, which gives 10 units a tick.
  const f64 pull = square_root(2 * f64{limit} / distance);
  // `away` is unit minus target, hence the minus. `drift` is the speed relative to the target, and
  // what it lacks to the wanted speed is the change.
  const auto change = [&](i32 away, i32 drift) { return static_cast<f32>(-pull * away / 65536 - drift / 65536.0); };
  f32 x = change(unit.x - target.point.x, velocity.x - target.motion.x);
  f32 z = change(unit.z - target.point.z, velocity.z - target.motion.z);
  // Both parts shrink by the same factor, so a limited change keeps its direction.
  if (const f64 length = hypotenuse(x, z); length > limit) {
    x = static_cast<f32>(x * (limit / length));
    z = static_cast<f32>(z * (limit / length));
  }
  velocity.x += fixed(x);
  velocity.z += fixed(z);
}

}  // namespace

void air_flight_step(zq::Unit& unit, unit_movement::Movement& movement, std::array<i32, 3>& flight_words,
                     const AirSteeringTarget& target, const zq::UnitDef& definition, i32 gravity, bool off_map,
                     i16& roll) {
  FixedVec3& velocity = movement.velocity;
  // Outside the air layer nothing carries over, so each take-off starts from rest.
  if ((movement.flags & unit_state::layer_mask) != unit_state::in_air) {
    velocity = {};
    movement.speed = 0;
    movement.turn_step = 0;
    return;
  }
  const FixedVec3 before = velocity;
  steer_velocity(unit, velocity, definition);
  // Height is steered directly, not through the spring. Outside the map the vertical speed just
  // fades with the drag.
  if (!off_map) velocity.y = climb(target.point.y - unit.y, movement.speed);
  const f64 away = hypotenuse(f64{1} * unit.x - target.point.x, f64{1} * unit.z - target.point.z);
  // At least 8 units, or the pull would grow without bound near the target and divide by zero on
  // it.
  const f32 distance = std::max(static_cast<f32>(away / 65536), 8.0f);
  // The cast to i16 turns it the shorter way round. steer_velocity has already used the heading
  // from before this turn.
  unit_movement::turn(unit, movement, static_cast<i16>(target.heading - unit.heading));
  pull_to_target(unit, velocity, target, world_units(definition.acceleration), distance);
  // The next step's climb limit is taken from this speed.
  movement.speed = truncated_length(velocity.x, velocity.y, velocity.z);
  air_attitude(unit, flight_words, {velocity.x - before.x, velocity.y - before.y, velocity.z - before.z},
               definition.bankscale, definition.pitchscale, gravity, &roll);
}

void air_attitude(zq::Unit& unit, std::array<i32, 3>& flight_words, const std::array<i32, 3>& acceleration,
                  i32 bank_scale, i32 pitch_scale, i32 gravity, i16* roll) {
  constexpr i64 decay = 62259;  // 0.95
  for (std::size_t i = 0; i < flight_words.size(); ++i) {
    // A fading sum: steady acceleration settles at 20 times its value, which smooths the lean.
    flight_words[i] = part_of(flight_words[i], decay) + acceleration[i];
  }
  i32 sideways = flight_words[0], forward = flight_words[2];
  rotate_xz(static_cast<i16>(unit.heading), sideways, forward);
  // 3277 is 0.05 of 65,536, so gravity is raised about 20 times, to the scale of the fading sums
  // above.
  const auto weight = static_cast<i32>(i64{gravity} * whole / 3277);
  const auto lean = [&](i32 scale) { return static_cast<i16>(direction(part_of(-sideways, scale), weight)); };
  if (roll) *roll = lean(bank_scale);
  unit.pitch = lean(pitch_scale);
}

}  // namespace zq::sim::air
