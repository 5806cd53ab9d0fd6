#include "sim/orders/routes/ground-runtime.h"

#include <algorithm>
#include <cstring>

#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"
#include "sim/orders/units/legacy-views.h"
#include "sim/rules/economy/unit-activation.h"

namespace zq::sim::ground_orders {

namespace {

constexpr u8 layer_and_blocked = 7;
constexpr u16 any_turn = 32768;

unit_movement::DriveProfile first_drive_profile() {
  unit_movement::DriveProfile profile;
  profile.drive_force = 12000 * 65536;
  profile.brake_force = 18000 * 65536;
  profile.max_torque = 12000 * 65536;
  profile.force_rate = i64{36000} * 65536;
  profile.torque_rate = i64{36000} * 65536;
  profile.velocity_gain = 6000;
  profile.heading_gain = 12000;
  profile.turn_damping = 12000;
  return profile;
}

// Visits the saved numbers of a unit's motion with their places in the block.
template <class Runtime, class Visit>
void visit_mobility(Runtime& r, Visit&& visit) {
  visit(0, r.motion.velocity.x);
  visit(4, r.motion.velocity.y);
  visit(8, r.motion.velocity.z);
  for (std::size_t i = 0; i < r.flight_words.size(); ++i) visit(12 + 4 * i, r.flight_words[i]);
  visit(24, r.motion.speed);
  visit(28, r.motion.turn_step);
  visit(30, r.fourth_flight_word);
}
constexpr std::size_t flags_place = 34;

void come_to_rest(unit_movement::Movement& motion) {
  motion.velocity = {};
  motion.speed = 0;
  motion.turn_step = 0;
  motion.flags &= static_cast<u8>(~unit_movement::movement_blocked);
}

}  // namespace

GroundRuntime::GroundRuntime(unit_spawn::Slot& slot, const zq::UnitDef& definition, u64 class_key, u64 construction)
    : unit(slot.legacy),
      movement_class(class_key),
      acceleration(definition.acceleration),
      brake_rate(definition.brake_rate) {
  drive_controller.profile = first_drive_profile();
  const simulation_state::UnitType* const type = slot.unit.definition;
  if (!type) return;
  motion.max_speed = definition.max_velocity;
  motion.turn_rate = definition.turn_rate;
  motion.type_flags = type->unit_flags;
  motion.flags = static_cast<u8>((construction & 0xFF & ~u64{layer_and_blocked}) | 1);
  motion.last_move_tick = static_cast<u32>(construction >> 32);
  const simulation_state::Player* const owner = slot.unit.owner;
  mirrored = owner && owner->legacy.active && owner->legacy.controller == controller::remote;
  if (!mirrored) navigation.nav_flags = static_cast<u8>((construction >> 8 & 0xF4) | navigation_changed);
}

bool GroundRuntime::fit_height(const unit_movement::Terrain& terrain, const formats::objects3d::Model& model,
                               const unit_movement::GroundClock& clock) {
  if (unit.def_index == 0) return false;
  if (dynamics_bound()) return true;
  unit_movement::GroundPose pose{unit.x,    unit.y,         unit.z,           unit.heading,      unit.pitch,
                                 unit.roll, unit.bob_phase, unit.state_flags, motion.type_flags, motion.max_speed};
  if (!unit_movement::fit_ground(terrain, unit_movement::ground_quad(model), pose, motion, clock)) return false;
  unit.y = pose.y;
  unit.pitch = pose.pitch;
  unit.roll = pose.roll;
  return true;
}

// --- Units that move as bodies ---

bool GroundRuntime::dynamics_bound() const { return drive_controller.world != nullptr; }

bool GroundRuntime::bind_dynamics(rigid_dynamics::World& world, u32 body,
                                  const rigid_dynamics::BodyProfile& body_profile,
                                  const unit_movement::DriveProfile& drive_profile) {
  return drive_controller.bind(world, body, body_profile, drive_profile);
}

void GroundRuntime::unbind_dynamics() { drive_controller.unbind(); }

bool GroundRuntime::reset_dynamics(bool keep_motion) {
  if (!drive_controller.reset(unit, motion, keep_motion)) return false;
  if (!keep_motion) come_to_rest(motion);
  return true;
}

bool GroundRuntime::publish_motion(u32 tick, bool locally_controlled, unit_movement::Host& host) {
  return drive_controller.publish(unit, motion, tick, locally_controlled, host);
}

bool GroundRuntime::publish_restored(unit_movement::Host& host) {
  return drive_controller.publish_restored(unit, motion, host);
}

std::vector<u8> GroundRuntime::save_drive_state() const { return drive_controller.save_state(); }
bool GroundRuntime::load_drive_state(std::span<const u8> bytes) { return drive_controller.restore_state(bytes); }

// --- Saved games ---

std::array<u8, mobility_bytes> GroundRuntime::save_mobility() const {
  std::array<u8, mobility_bytes> bytes{};
  visit_mobility(*this,
                 [&](std::size_t place, const auto& value) { std::memcpy(&bytes[place], &value, sizeof value); });
  bytes[flags_place] = motion.flags & layer_and_blocked;
  return bytes;
}

void GroundRuntime::load_mobility(std::span<const u8, mobility_bytes> bytes) {
  visit_mobility(*this, [&](std::size_t place, auto& value) { std::memcpy(&value, &bytes[place], sizeof value); });
  motion.flags = static_cast<u8>((motion.flags & ~layer_and_blocked) | (bytes[flags_place] & layer_and_blocked));
  if (dynamics_bound()) drive_controller.reset(unit, motion, false);
}

// --- Moving ---

// A stunned unit comes to a halt, but keeps its way and goes on along it afterwards.
const Navigation& GroundRuntime::way() const {
  static const Navigation halt;
  return unit.activation & unit_activation::paralysed ? halt : navigation;
}

void GroundRuntime::steer(u8 water_level) {
  if (mirrored) {
    steer_ground(unit, motion, mirrored_navigation, acceleration, brake_rate, water_level);
  } else {
    steer_ground(unit, motion, way(), acceleration, brake_rate, water_level);
  }
}

bool GroundRuntime::prepare_motion(u8 water_level, u16 turn_limit) {
  const unit_movement::DriveState& state = drive_controller.state;
  const bool was_moved =
      unit.x != state.pose_x || unit.y != state.pose_y || unit.z != state.pose_z || unit.heading != state.pose_heading;
  if (state.pose_valid && was_moved && !reset_dynamics(false)) return false;

  const unit_movement::DriveProfile& profile = drive_controller.profile;
  const i64 mass = profile.mass != 0 ? profile.mass : drive_controller.body_profile.mass;
  const i64 braking = mass != 0 ? profile.brake_force / mass / 30 : 0;
  const i32 braking_rate =
      std::max(rigid_dynamics::si_velocity_to_world(braking, drive_controller.body_profile.scale), 1);
  const SteeringIntent intent = mirrored ? steering_intent(unit, motion, mirrored_navigation, braking_rate)
                                         : steering_intent(unit, motion, way(), braking_rate);
  const bool drives = intent.accelerate && std::abs(i32{intent.turn}) <= turn_limit;
  return drive_controller.prepare(unit, motion, drives ? unit_movement::speed_limit(unit, motion, water_level) : 0,
                                  intent.turn, !drives, intent.stopping_distance);
}

bool GroundRuntime::drive(simulation_state::Unit& view, u32 tick, u8 water_level, Host& host) {
  if (!mirrored) {
    UnitView own{view, unit, motion, navigation};
    tick_navigation(own, tick, host);
  }
  if (dynamics_bound()) return prepare_motion(water_level, any_turn);
  steer(water_level);
  return true;
}

}  // namespace zq::sim::ground_orders
