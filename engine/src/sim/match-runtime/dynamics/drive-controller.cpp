// Drive controller: forces and torques towards the speed and heading wanted.
#include "sim/match-runtime/dynamics/drive-controller.h"

#include <cmath>
#include <cstring>

#include "base/game-math.h"
#include "base/little-endian.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/models/physics/wide-products.h"

namespace zq::sim::unit_movement {

using namespace rigid_dynamics;
using base::game_math::hypotenuse;
using base::game_math::square_root;

namespace {

// Forces, torques, speeds and angles are fixed-point numbers with 65536 to one; masses and gains
// are whole numbers. A fixed-point error times a gain is therefore a fixed-point force.
constexpr i64 one = 65536, greatest_force = one * 1000000000, greatest_gain = 1000000000, farthest_offset = 1ll << 31;
constexpr f64 tick = 1.0 / ticks_a_second, fixed_one = 65536.0;

struct Push {
  i64 x = 0, z = 0;
};

i64 length(i64 x, i64 z) {
  return trunc_i64(hypotenuse(static_cast<f64>(x), static_cast<f64>(z)), std::numeric_limits<i64>::max());
}

// The product is formed in 128 bits, as two large 64-bit values would overflow. The quotient is
// cut towards zero, and `whole` must not be 0.
i64 share(i64 value, i64 part, i64 whole) { return saturated(i128{value} * part / whole); }

// Shortens a push without turning it: (300, 400) has length 500, and a limit of 100 makes it (60,
// 80). Limiting x and z separately would bend its direction.
Push limited(const Push& push, i64 limit) {
  const i64 size = length(push.x, push.z);
  if (size <= limit || size == 0) return push;
  return {share(push.x, limit, size), share(push.z, limit, size)};
}

i64 clamped_speed(f64 value) {
  return value > 0 ? trunc_i64(value, std::numeric_limits<i64>::max()) : 0;  // also for what is no number
}

// The speed from which a growing push of `most` comes to rest within `way`, which now pushes with `now`.
i64 stopping_speed(f64 most, f64 now, f64 ramp, f64 delay, f64 way) {
  // Solves speed * delay + speed² / (2 * most) = way, where the way is first lengthened by what
  // the present push still adds while it dies away.
  const f64 reach = 2 * most * (way + now * ramp * ramp / 2), late = most * delay;
  // The root is written as a quotient, which avoids subtracting two nearly equal numbers. With
  // most 2, delay 1, way 8 and no present push, reach is 32 and late is 2, so the speed is 32 / (6
  // + 2) = 4: 4 on the delay and 16 / 4 = 4 on the brakes make 8.
  return clamped_speed((reach / (square_root(late * late + reach) + late) - now * ramp) * fixed_one);
}

// A profile mass of 0 means the body's own mass. `bind` demands that one to be above 0, so callers
// can divide by the answer.
i64 driven_mass(const DriveController& drive) {
  return drive.profile.mass != 0 ? drive.profile.mass : drive.body_profile.mass;
}

i64 braking_speed(const DriveController& drive, const Unit& unit, i64 distance) {
  const DriveProfile& profile = drive.profile;
  // No way left, or no brakes, gives 0: `prepare` then asks for a standstill.
  if (distance <= 0 || profile.brake_force == 0) return 0;
  const FixedVec3 ahead = aim_velocity(unit.heading, 0, static_cast<i32>(one));
  // At least 1, because it divides below.
  const i64 size = std::max<i64>(length(ahead.x, ahead.z), 1);
  const DriveState& state = drive.state;
  // The part of the last force that points ahead. Only a forward push lengthens the way, so a
  // negative one counts as 0 further down.
  const i64 forward = saturated(i128{share(state.force_x, ahead.x, size)} + share(state.force_z, ahead.z, size));
  const f64 mass = static_cast<f64>(driven_mass(drive));
  const f64 now = static_cast<f64>(std::max<i64>(forward, 0)) / fixed_one / mass;
  f64 ramp = tick;
  if (profile.force_rate != 0) {
    // The force has to swing from its last value to full braking. Pushing ahead with 600, with
    // brakes of 400 and a rate of 1000 a second, that is a change of 1000 and takes one second,
    // plus a tick.
    const i64 change = length(saturated(i128{state.force_x} + share(ahead.x, profile.brake_force, size)),
                              saturated(i128{state.force_z} + share(ahead.z, profile.brake_force, size)));
    ramp = static_cast<f64>(change) / static_cast<f64>(profile.force_rate) + tick;
  }
  // With a velocity gain the speed follows its target with a lag of mass / gain seconds, which
  // adds to the delay.
  const f64 delay = profile.velocity_gain != 0 ? mass / static_cast<f64>(profile.velocity_gain) + ramp : ramp;
  return stopping_speed(static_cast<f64>(profile.brake_force) / fixed_one / mass, now, ramp, delay,
                        static_cast<f64>(distance) / fixed_one);
}

// The same reckoning as `braking_speed`, with angle for distance, torque for force and inertia for
// mass. `turn_damping` must not be 0, which `wanted_torque` checks before the call.
i64 turning_stop_speed(const DriveController& drive, i64 error) {
  const DriveProfile& profile = drive.profile;
  const BodyProfile& body = drive.body_profile;
  if (profile.max_torque == 0) return 0;
  // The inertia is scaled with the driven mass, and is at least 1 because it divides below.
  const f64 inertia = static_cast<f64>(std::max<i64>(share(driven_mass(drive), body.inertia[1], body.mass), 1));
  // Signed so that a positive torque turns towards the wanted heading, whichever side the error is
  // on.
  const i64 torque = error < 0 ? -drive.state.torque : drive.state.torque;
  const f64 most = static_cast<f64>(profile.max_torque) / fixed_one / inertia;
  const f64 now = static_cast<f64>(std::max<i64>(torque, 0)) / fixed_one / inertia;
  f64 ramp = tick;
  if (profile.torque_rate != 0) {
    ramp += std::max(static_cast<f64>(profile.max_torque + torque) / static_cast<f64>(profile.torque_rate), 0.0);
  }
  return stopping_speed(most, now, ramp, ramp + inertia / static_cast<f64>(profile.turn_damping),
                        std::fabs(static_cast<f64>(error)) / fixed_one);
}

i64 wanted_torque(const DriveController& drive, i64 error, i64 fastest_turn, i64 turn_speed) {
  const DriveProfile& profile = drive.profile;
  i64 torque = 0;
  if (profile.turn_damping != 0) {
    // Only an error that asks for more than the greatest torque needs the lower turn speed; below
    // that the damping can still slow the turn in time.
    if (i128{profile.heading_gain} * std::abs(error) > profile.max_torque) {
      fastest_turn = std::min(fastest_turn, turning_stop_speed(drive, error));
    }
    // The error asks for a turn speed, and the damping drives the body to it. With a heading gain
    // of 8, a damping of 4 and an error of 1 radian, the turn wanted is 2 radians a second, if the
    // limit allows. `fastest_turn` must not be negative, or the bounds of the clamp would cross.
    const i64 wanted =
        std::clamp(share(profile.heading_gain, error, profile.turn_damping), -fastest_turn, fastest_turn);
    torque = saturated(i128{profile.turn_damping} * (i128{wanted} - turn_speed));
  } else {
    torque = saturated(i128{error} * profile.heading_gain);
  }
  torque = std::clamp(torque, -profile.max_torque, profile.max_torque);
  if (profile.torque_rate == 0) return torque;
  const i64 change = profile.torque_rate / ticks_a_second;
  // The last torque and the new one are both within `max_torque`, so what lies between them is
  // too.
  return std::clamp(torque, drive.state.torque - change, drive.state.torque + change);
}

Vector offset_of(const DriveController& drive, const Quaternion& rotation) {
  return rotate_vector(rotation, {drive.profile.offset_x, drive.profile.offset_y, drive.profile.offset_z});
}

// The body's origin lies apart from the unit's by the profile's offset, which turns with the body.
// `unit_position` is the way back; both need the same rotation to cancel out.
Vector body_position(const DriveController& drive, const Unit& unit, const Quaternion& rotation) {
  const WorldScale scale = drive.body_profile.scale;
  const Vector offset = offset_of(drive, rotation);
  return {world_to_metres(unit.x, scale) + offset[0], world_to_metres(unit.y, scale) + offset[1],
          world_to_metres(unit.z, scale) + offset[2]};
}

FixedVec3 unit_position(const DriveController& drive, const BodyState& body) {
  const WorldScale scale = drive.body_profile.scale;
  const Vector offset = offset_of(drive, body.rotation);
  return {metres_to_world(body.position[0] - offset[0], scale), metres_to_world(body.position[1] - offset[1], scale),
          metres_to_world(body.position[2] - offset[2], scale)};
}

FixedVec3 world_velocity(const BodyState& body, WorldScale scale) {
  const Vector& v = body.linear_velocity;
  return {si_velocity_to_world(v[0], scale), si_velocity_to_world(v[1], scale), si_velocity_to_world(v[2], scale)};
}

// Height is left out, so a body that falls straight down has a speed of 0.
i32 level_speed(const BodyState& body, WorldScale scale) {
  return si_velocity_to_world(length(body.linear_velocity[0], body.linear_velocity[2]), scale);
}

// Answers how far the heading turned.
i16 take_angles(Unit& unit, const BodyState& body) {
  const auto [z, y, x] = model_angles(body.rotation);
  // Cast to 16 bits, the step takes the short way over the zero heading: from 65530 to 5 it is 11,
  // not -65525.
  const auto step = static_cast<i16>(y - unit.heading);
  unit.heading = static_cast<u16>(y);
  unit.pitch = x;
  // Only a change of heading marks the unit here; a change of pitch is left to the caller. The
  // roll of the unit is not written.
  if (step != 0) unit.state_flags |= unit_state::moved;
  return step;
}

// Kept so that `prepare` can notice that something other than `publish` has moved the unit.
void remember_pose(DriveState& state, const Unit& unit) {
  state.pose_x = unit.x;
  state.pose_y = unit.y;
  state.pose_z = unit.z;
  state.pose_heading = unit.heading;
}

// --- Saved games ---

constexpr std::array<char, 8> state_tag{'D', 'R', 'V', '5'};

// Saving and restoring both walk this one list, so their field order cannot drift apart. Changing
// the order changes the format of the save.
template <class Profile, class Visit>
void visit_profile(Profile& p, Visit&& visit) {
  for (auto* field : {&p.drive_force, &p.brake_force, &p.max_torque, &p.force_rate, &p.torque_rate, &p.velocity_gain,
                      &p.heading_gain, &p.turn_damping, &p.mass, &p.offset_x, &p.offset_y, &p.offset_z}) {
    visit(*field);
  }
}

template <class State, class Visit>
void visit_state(State& s, Visit&& visit) {
  for (auto* field : {&s.force_x, &s.force_y, &s.force_z, &s.torque, &s.prepare_tick, &s.pose_tick}) visit(*field);
  visit(s.pose_x);
  visit(s.pose_y);
  visit(s.pose_z);
  visit(s.pose_heading);
  visit(s.pose_valid);
  visit(s.pending);
  visit(s.requested_speed);
  visit(s.requested_turn);
  visit(s.braking);
}

// 8 for the tag, 4 for the body, 96 for the profile and 71 for the state. It has to follow a field
// added to either list, or `restore_state` refuses each save by its size.
constexpr std::size_t state_bytes = 179;

}  // namespace

// The checks come before the first assignment, so a refused call leaves an earlier binding as it
// was.
bool DriveController::bind(World& given, u32 given_body, const BodyProfile& given_body_profile, const DriveProfile& p) {
  const auto within = [](i64 value, i64 most) { return value >= 0 && value <= most; };
  for (const i64 force : {p.drive_force, p.brake_force, p.max_torque, p.force_rate, p.torque_rate}) {
    if (!within(force, greatest_force)) return false;
  }
  for (const i64 gain : {p.velocity_gain, p.heading_gain, p.turn_damping, p.mass}) {
    if (!within(gain, greatest_gain)) return false;
  }
  for (const i64 offset : {p.offset_x, p.offset_y, p.offset_z}) {
    if (offset < -farthest_offset || offset > farthest_offset) return false;
  }
  // Scale and mass must be above 0, because later steps divide by them.
  if (given_body_profile.scale <= 0 || given_body_profile.mass <= 0 || !given.contains_body(given_body)) return false;
  world = &given;
  body = given_body;
  body_profile = given_body_profile;
  profile = p;
  state = {};
  return true;
}

void DriveController::unbind() {
  world = nullptr;
  body = no_handle;
  state = {};
}

// The world is asked each time, since a body may have been removed from it after the binding.
bool DriveController::bound() const { return world && body != no_handle && world->contains_body(body); }

// Moves the body to the unit, not the unit to the body. The state is cleared, so a prepared step
// is dropped and the next force is ramped from nothing.
bool DriveController::reset(Unit& unit, Movement& movement, bool keep_velocity) {
  if (!bound()) return false;
  BodyState to;
  to.rotation = orientation_from_angles(unit.heading, unit.pitch, 0);
  to.position = body_position(*this, unit, to.rotation);
  if (keep_velocity) {
    const WorldScale scale = body_profile.scale;
    to.linear_velocity = {world_velocity_to_si(movement.velocity.x, scale),
                          world_velocity_to_si(movement.velocity.y, scale),
                          world_velocity_to_si(movement.velocity.z, scale)};
    // `turn_step` is an angle for each tick, the body wants one for each second.
    to.angular_velocity[1] = angle_word_to_radians(movement.turn_step) * ticks_a_second;
  }
  if (!world->reset_body(body, to)) return false;
  state = {};
  remember_pose(state, unit);
  state.pose_valid = 1;
  // Dated with the present tick, so that `publish` has nothing to do but succeeds if called before
  // the next step.
  state.pose_tick = static_cast<i64>(world->tick());
  return true;
}

bool DriveController::prepare(Unit& unit, Movement& movement, i32 speed_cap, i16 heading_error, bool turning_in_place,
                              std::optional<i32> distance_to_goal) {
  if (!bound()) return false;
  const auto now = static_cast<i64>(world->tick());
  // A second call in the same tick succeeds without pushing twice. A step still pending from
  // another tick is refused until it is published or reset.
  if (state.pending) return state.prepare_tick == now;
  const bool was_moved =
      unit.place() != FixedVec3{state.pose_x, state.pose_y, state.pose_z} || unit.heading != state.pose_heading;
  // A unit moved from outside takes its body along, at rest. Without this the next `publish` would
  // pull the unit back to the old place.
  if (state.pose_valid && was_moved && !reset(unit, movement, false)) return false;

  const BodyState at = world->body_state(body);
  const WorldScale scale = body_profile.scale;
  i32 speed = std::max(speed_cap, 0);
  if (distance_to_goal) {
    // Near the goal the speed is lowered to what the brakes can still stop within the distance, so
    // the unit slows down ahead of it.
    const i64 stopping = braking_speed(*this, unit, world_to_metres(*distance_to_goal, scale));
    const i64 most = std::min(stopping, world_velocity_to_si(speed, scale));
    speed = std::min(speed, std::max(si_velocity_to_world(most, scale), 0));
  }

  // The wanted velocity points along the heading, so sideways drift appears as an error and is
  // pushed against too.
  const FixedVec3 wanted = aim_velocity(unit.heading, 0, speed);
  const auto force_for = [&](i32 target, i64 velocity) {
    const i128 error = i128{world_velocity_to_si(target, scale)} - velocity;
    return std::clamp(saturated(error * profile.velocity_gain), -greatest_force, greatest_force);
  };
  Push force{force_for(wanted.x, at.linear_velocity[0]), force_for(wanted.z, at.linear_velocity[2])};
  // On the way to a goal the brakes serve only while the body is faster than wanted. Without a
  // goal, or while turning in place, it is the turning alone that decides. The choice sets which
  // of the two forces is the limit.
  const bool braking = distance_to_goal && !turning_in_place
                           ? world_velocity_to_si(speed, scale) < length(at.linear_velocity[0], at.linear_velocity[2])
                           : turning_in_place;
  force = limited(force, braking ? profile.brake_force : profile.drive_force);
  // Limits the change of the push as a vector, so that the force nears its new value in a straight
  // line over several ticks.
  if (profile.force_rate != 0) {
    const Push change =
        limited({force.x - state.force_x, force.z - state.force_z}, profile.force_rate / ticks_a_second);
    force = {state.force_x + change.x, state.force_z + change.z};
  }
  const i64 fastest_turn = angle_word_to_radians(movement.turn_rate) * ticks_a_second;
  const i64 torque = wanted_torque(*this, angle_word_to_radians(heading_error), fastest_turn, at.angular_velocity[1]);
  if (!world->apply_force(body, {force.x, 0, force.z}) || !world->apply_torque(body, {0, torque, 0})) return false;

  // Stored only after the world took both force and torque, as the next tick ramps from these
  // values and `publish` trusts `pending`.
  state.force_x = force.x;
  state.force_y = 0;
  state.force_z = force.z;
  state.torque = torque;
  remember_pose(state, unit);
  state.prepare_tick = now;
  state.pose_valid = state.pending = 1;
  state.requested_speed = speed;
  state.requested_turn = heading_error;
  state.braking = braking;
  return true;
}

bool DriveController::publish(Unit& unit, Movement& movement, u32 game_tick, bool locally_controlled, Host& host) {
  if (!bound()) return false;
  const auto now = static_cast<i64>(world->tick());
  // With nothing prepared there is nothing to move; the answer is whether the pose is already that
  // of this tick.
  if (!state.pending) return state.pose_valid && state.pose_tick == now;
  // Exactly one step of the world must lie between the two calls: what was prepared at tick 40 can
  // be published at 41 only.
  if (now != state.prepare_tick + 1) return false;

  const WorldScale scale = body_profile.scale;
  BodyState at = world->body_state(body);
  const FixedVec3 place = unit_position(*this, at);
  // The way to the body's new place is given as the velocity, by which `integrate_unattached` is
  // to move the unit. It may stop short, so the place is compared afterwards.
  movement.velocity = place - unit.place();
  movement.turn_step = take_angles(unit, at);
  movement.speed = level_speed(at, scale);
  integrate_unattached(unit, movement, game_tick, locally_controlled, host);
  if (unit.place() == place) {
    // Once the unit has arrived, the body's own velocity replaces the difference of two rounded
    // places.
    movement.velocity = world_velocity(at, scale);
  } else {  // the way is blocked
    // The body goes back to where the unit stopped and loses its level motion and turn; otherwise
    // it would drift away from the unit. Its vertical velocity stays.
    at.position = body_position(*this, unit, at.rotation);
    at.linear_velocity[0] = at.linear_velocity[2] = at.angular_velocity[1] = 0;
    if (!world->reset_body(body, at)) return false;
    movement.velocity.x = movement.velocity.z = movement.speed = 0;
    state.force_x = state.force_y = state.force_z = state.torque = 0;
  }
  // Taken after the move, or the next `prepare` would see this step as a move from outside and
  // reset the body.
  remember_pose(state, unit);
  state.pose_tick = now;
  state.pending = 0;
  return true;
}

// Needs no prepared step and leaves the drive state alone: it only brings the unit to the body.
bool DriveController::publish_restored(Unit& unit, Movement& movement, Host& host) {
  if (!bound()) return false;
  const BodyState at = world->body_state(body);
  const i16 pitch_before = unit.pitch;
  take_angles(unit, at);
  if (unit.pitch != pitch_before) unit.state_flags |= unit_state::moved;
  const FixedVec3 place = unit_position(*this, at);
  // The layer comes from the movement flags. If it differs from the unit's, the position is
  // written even when the place is the same.
  const u8 layer = movement.flags & unit_state::layer_mask;
  if (unit.place() != place || (unit.state_flags & unit_state::layer_mask) != layer) {
    write_position(unit, movement, place, layer, host);
  }
  movement.velocity = world_velocity(at, body_profile.scale);
  movement.speed = level_speed(at, body_profile.scale);
  return true;
}

std::vector<u8> DriveController::save_state() const {
  std::vector<u8> bytes;
  if (!bound()) return bytes;
  bytes.reserve(state_bytes);
  // Copies the value as it lies in memory, field by field, so padding between the fields of a
  // record does not get into the save.
  const auto write = [&bytes](const auto& value) {
    const auto* begin = reinterpret_cast<const u8*>(&value);
    bytes.insert(bytes.end(), begin, begin + sizeof value);
  };
  write(state_tag);
  write(body);
  visit_profile(profile, write);
  visit_state(state, write);
  return bytes;
}

bool DriveController::restore_state(std::span<const u8> bytes) {
  if (!bound() || bytes.size() != state_bytes) return false;
  const u8* place = bytes.data();
  const auto read = [&place](auto& value) {
    std::memcpy(&value, place, sizeof value);
    place += sizeof value;
  };
  std::array<char, 8> tag;
  u32 saved_body;
  DriveProfile saved_profile;
  DriveState s;
  read(tag);
  read(saved_body);
  visit_profile(saved_profile, read);
  visit_state(s, read);
  // A save fits only the same body with an equal profile, because its forces were limited by that
  // profile.
  if (tag != state_tag || saved_body != body || !(saved_profile == profile)) return false;

  // Saved ticks are compared with the world's, so the world has to be restored before this call.
  const auto now = static_cast<i64>(world->tick());
  const i64 strongest = std::max(profile.drive_force, profile.brake_force);
  // Accepts only what `prepare` and `publish` could have left behind: no tick from the future, no
  // force or torque over its limit, and a pending step only from the present tick. The state is
  // replaced as a whole or not at all.
  const bool sound = s.pose_valid <= 1 && s.pending <= 1 && s.braking <= 1 && s.requested_speed >= 0 &&
                     s.force_y == 0 && s.prepare_tick <= now && s.pose_tick <= now &&
                     (!s.pending || (s.pose_valid && s.prepare_tick == now)) &&
                     s.torque == std::clamp(s.torque, -profile.max_torque, profile.max_torque) &&
                     length(s.force_x, s.force_z) <= strongest;
  if (sound) state = s;
  return sound;
}

// --- Steps of the walking scripts ---

u32 requested_movement_rate(u32 rate, const Movement& movement, const DriveState& drive, bool carried) {
  // A wanted turn counts as well, so a unit that turns on the spot still steps.
  const bool wants_to_move = drive.requested_speed != 0 || drive.requested_turn != 0;
  if (carried || !drive.pose_valid || !wants_to_move || (movement.flags & movement_blocked)) return 0;
  // At least 1, since 0 is the answer for a unit that stands still.
  return std::max(rate, 1u);
}

i32 travel_gait_scale(const Movement& movement, u16 heading, i32 max_speed) {
  constexpr i32 full = 65536, standing = 65;
  const FixedVec3 ahead = aim_velocity(heading, 0, max_speed);
  // Projects the velocity on the heading, in units of full speed. With (0, 200) ahead and a
  // velocity of (50, 100), forward is 20000 and square 40000, so the answer is 32768, one half;
  // the 50 sideways does not count.
  const __int128 forward =
      static_cast<__int128>(i64{movement.velocity.x} * ahead.x) + i64{movement.velocity.z} * ahead.z;
  const __int128 square = static_cast<__int128>(i64{ahead.x} * ahead.x) + i64{ahead.z} * ahead.z;
  // Covers moving backwards, and a top speed of 0, which would divide by zero below.
  if (forward <= 0 || square == 0) return 0;
  const __int128 share = forward * full / square;
  if (share >= full) return full;
  // Less than about a thousandth of full speed counts as standing, so a tiny drift does not set
  // the legs going.
  return share < standing ? 0 : static_cast<i32>(share);
}

}  // namespace zq::sim::unit_movement
