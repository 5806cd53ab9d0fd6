// Drive controller: moves a unit that is a body with mass, by pushing and turning it.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "sim/models/physics/rigid-dynamics.h"
#include "sim/orders/routes/unit-movement.h"

namespace zq::sim::unit_movement {

struct DriveProfile {  // 16.16, gains and mass whole
  i64 drive_force = 0, brake_force = 0, max_torque = 0;
  i64 force_rate = 0, torque_rate = 0;  // largest change per second, 0 no limit
  i64 velocity_gain = 0, heading_gain = 0, turn_damping = 0;
  i64 mass = 0;  // for stopping distances; 0: the body's
  i64 offset_x = 0, offset_y = 0, offset_z = 0;
  bool operator==(const DriveProfile&) const = default;
};

struct DriveState {
  i64 force_x = 0, force_y = 0, force_z = 0, torque = 0;
  i64 prepare_tick = 0, pose_tick = 0;
  i32 pose_x = 0, pose_y = 0, pose_z = 0;
  u16 pose_heading = 0;
  u8 pose_valid = 0, pending = 0;
  i32 requested_speed = 0;
  i16 requested_turn = 0;
  u8 braking = 0;
};

struct DriveController {
  bool bind(rigid_dynamics::World& world, u32 body, const rigid_dynamics::BodyProfile& body_profile,
            const DriveProfile& profile);
  void unbind();
  bool bound() const;
  bool reset(Unit& unit, Movement& movement, bool keep_velocity);
  bool prepare(Unit& unit, Movement& movement, i32 speed_cap, i16 heading_error, bool turning_in_place,
               std::optional<i32> distance_to_goal);
  bool publish(Unit& unit, Movement& movement, u32 tick, bool locally_controlled, Host& host);
  bool publish_restored(Unit& unit, Movement& movement, Host& host);
  std::vector<u8> save_state() const;
  bool restore_state(std::span<const u8> bytes);

  rigid_dynamics::World* world = nullptr;
  u32 body = rigid_dynamics::no_handle;
  rigid_dynamics::BodyProfile body_profile;
  DriveProfile profile;
  DriveState state;
};

// 0 standing to 3 fastest: which of its "MoveRate" scripts a unit wants.
u32 requested_movement_rate(u32 rate, const Movement& movement, const DriveState& drive, bool carried);
i32 travel_gait_scale(const Movement& movement, u16 heading, i32 max_speed);  // 16.16, 0 to 1.0

}  // namespace zq::sim::unit_movement
