// Movement of the units that move as bodies: the physical world moves them, and the others hear of it.
#include "sim/match-runtime/units/movement.h"

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/dynamics/body-tick-host.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {
namespace {

// Reads the mode through `match.dynamics`, so it may be called only once the match has been
// configured for bodies.
bool supported(const Match& match) { return match.dynamics->mode == ModernDynamicsMode::supported; }

// Clears the motion and its blocked flag and leaves the other flags as they are, so a reset body
// does not start out with a speed or a block from its old place.
void come_to_rest(unit_movement::Movement& motion) {
  motion.velocity = {};
  motion.speed = 0;
  motion.turn_step = 0;
  motion.flags &= static_cast<u8>(~unit_movement::movement_blocked);
}

// What its script hears: a body starts before it has speed, and rolls on after it was told to stop.
u32 body_move_rate(TickHost& host, unit_spawn::Slot& slot) {
  // Works from the present motion, the drive's last request and the rate already stored in the
  // unit's state flags, so the answer depends on what the script was told before. Balanced mode
  // leaves the choice to `requested_movement_rate`.
  const unit_movement::Movement& motion = host.match.movement->ground_runtimes[slot.index]->motion;
  const unit_movement::DriveState& drive = host.match.dynamics->bindings[slot.index].drive.state;
  const u32 plain = host.plain_move_rate(slot, motion);
  if (!supported(host.match))
    return unit_movement::requested_movement_rate(plain, motion, drive, slot.legacy.carried_by != no_unit);

  const u32 before = (slot.legacy.state_flags & unit_state::move_rate_mask) >> unit_state::move_rate_shift;
  const bool travels = unit_movement::travel_gait_scale(motion, slot.legacy.heading, motion.max_speed) != 0;
  // Leaving rest takes both real travel and a requested speed, so a body that is merely shoved
  // stays at 0. Once under way, travel alone keeps the plain rate, and a body that has stopped
  // travelling holds its old rate while a speed or turn is still requested.
  if (before == 0) return travels && drive.requested_speed != 0 ? plain : 0;
  if (travels) return plain;
  return drive.requested_speed != 0 || drive.requested_turn != 0 ? before : 0;
}

}  // namespace

// Velocity is not kept. The motion is cleared only after the drive has accepted the reset; on
// failure the caller gets false.
bool reset_dynamics(Match& match, u16 unit) {
  unit_movement::Movement& motion = match.movement->ground_runtimes[unit]->motion;
  if (!match.dynamics->bindings[unit].drive.reset(match.slots[unit].legacy, motion, false)) return false;
  come_to_rest(motion);
  return true;
}

bool prepare_motion(Match& match, u16 index) {
  zq::Unit& unit = match.slots[index].legacy;
  ground_orders::GroundRuntime& runtime = *match.movement->ground_runtimes[index];
  unit_movement::DriveController& drive = match.dynamics->bindings[index].drive;
  const unit_movement::DriveState& state = drive.state;
  // A pose that differs from the one the drive last recorded means something other than the body
  // moved the unit, so the body must be brought to it before any force is worked out. Without a
  // valid recorded pose there is nothing to compare.
  const bool was_moved =
      unit.x != state.pose_x || unit.y != state.pose_y || unit.z != state.pose_z || unit.heading != state.pose_heading;
  if (state.pose_valid && was_moved && !reset_dynamics(match, index)) return false;

  const i64 mass = drive.profile.mass != 0 ? drive.profile.mass : drive.body_profile.mass;
  // Force over mass gives a 16.16 deceleration, then its share for one tick: a brake force of
  // 12000 * 32768 on a mass of 12000 gives 32768 before the division by ticks. The floor of 1
  // below keeps the rate positive when this comes to nothing.
  const i64 braking = mass != 0 ? drive.profile.brake_force / mass / ticks_a_second : 0;
  const i32 braking_rate = std::max(rigid_dynamics::si_velocity_to_world(braking, drive.body_profile.scale), 1);
  const ground_orders::SteeringIntent intent =
      runtime.mirrored ? steering_intent(unit, runtime.motion, runtime.mirrored_navigation, braking_rate)
                       : steering_intent(unit, runtime.motion, runtime.way(), braking_rate);
  // A supported unit drives forward only when within 1024 of the 65536 steps of a 16-bit heading,
  // and otherwise turns on the spot. In balanced mode 32768 is the largest possible size of the
  // turn, so the angle never holds the unit back.
  const i32 sharpest_turn = supported(match) ? 1024 : 32768;
  const bool drives = intent.accelerate && std::abs(i32{intent.turn}) <= sharpest_turn;
  const auto water_level = static_cast<u8>(match.world.sea_level);
  const i32 speed = drives ? unit_movement::speed_limit(unit, runtime.motion, water_level) : 0;
  return drive.prepare(unit, runtime.motion, speed, intent.turn, !drives, intent.stopping_distance);
}

// Navigation runs first because the steering in `prepare_motion` reads the route it leaves. A
// carried unit rides along and gives up its body; the others get their pushes here, and their new
// pose is taken over in `publish_modern_movement`.
void BodyTickHost::movement_tick(zq::Unit& unit) {
  if (!modern_unit_bound(match, unit.index)) return TickHost::movement_tick(unit);
  Slot& place = slot(unit_view(unit));
  ground_orders::GroundRuntime& runtime = *match.movement->ground_runtimes[unit.index];
  runtime.navigate(place.unit, static_cast<u32>(match.world.game_tick), *this);
  if (const u16 carrier = carrier_of(unit)) {
    ride(place, runtime, carrier);
    unbind_modern_unit(match, unit.index);
  } else if (!prepare_motion(match, unit.index)) {
    match.fault.raise("ground drive preparation rejected physical state");
  }
  tell_movement(place, body_move_rate(*this, place));
}

bool BodyTickHost::physical_height(zq::Unit& unit) { return modern_unit_bound(match, unit.index); }

// Carried units have no pose to take from a body, so they succeed at once. For the rest the script
// is told again, because the rate now follows from the published motion and not just from the
// request.
bool BodyTickHost::publish_modern_movement(zq::Unit& unit) {
  if (carrier_of(unit) != 0) return true;
  Slot& place = slot(unit_view(unit));
  if (!match.dynamics->bindings[unit.index].drive.publish(unit, match.movement->ground_runtimes[unit.index]->motion,
                                                          static_cast<u32>(match.world.game_tick),
                                                          simulation_state::locally_simulated(place.unit), *this)) {
    match.fault.raise("ground drive publication rejected physical state");
    return false;
  }
  tell_movement(place, body_move_rate(*this, place));
  return true;
}

// Takes the pose from restored state without a tick number or a movement message, so the script
// hears nothing new from here.
bool BodyTickHost::publish_restored_movement(zq::Unit& unit) {
  unit_movement::Movement& motion = match.movement->ground_runtimes[unit.index]->motion;
  if (match.dynamics->bindings[unit.index].drive.publish_restored(unit, motion, *this)) return true;
  match.fault.raise("restored ground pose publication rejected physical state");
  return false;
}

}  // namespace zq::sim::match_runtime
