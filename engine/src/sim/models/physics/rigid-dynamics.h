// Rigid dynamics: bodies with mass that fall, push and are joined, in numbers that are the same on every machine.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::sim::rigid_dynamics {

// i64 values are 16.16 metres, seconds and radians unless called whole. World lengths are i32 16.16 world units,
// world speeds per tick; angles of the game count 65,536 to the turn.
using WorldScale = i32;  // world units to the metre
using Vector = std::array<i64, 3>;
using Quaternion = std::array<i64, 4>;  // x, y, z, w

inline constexpr Quaternion identity_rotation{0, 0, 0, 65536};
inline constexpr u32 no_handle = 0xFFFFFFFF;

i64 world_to_metres(i32 length, WorldScale scale);
i32 metres_to_world(i64 length, WorldScale scale);
i64 world_velocity_to_si(i32 speed, WorldScale scale);
i32 si_velocity_to_world(i64 speed, WorldScale scale);
i64 angle_word_to_radians(i32 angle);
i32 radians_to_angle_word(i64 angle);
Quaternion model_rotation(i16 z, i16 y, i16 x);
Quaternion orientation_from_angles(u16 heading, i16 x, i16 z);
std::array<i16, 3> model_angles(const Quaternion& rotation);  // z, y, x
Vector rotate_vector(const Quaternion& rotation, const Vector& vector);
Quaternion multiply(const Quaternion& a, const Quaternion& b);
Quaternion conjugate(const Quaternion& rotation);
Quaternion orientation_slew(const Quaternion& from, const Quaternion& to, i64 step);

struct WorldConfig {
  WorldScale scale = 16;
  Vector gravity{};
  u32 max_bodies = 0, max_body_pairs = 0, max_contact_constraints = 0;
  u32 collision_steps = 0, velocity_steps = 0, position_steps = 0;
};

enum class Motion : u8 { fixed = 0, dynamic = 1, kinematic = 2 };

struct BodyProfile {
  WorldScale scale = 16;
  i64 mass = 1;             // whole kilograms
  Vector inertia{1, 1, 1};  // whole
  u8 shape = 0;             // 0 box, 1 sphere, 2 capsule
  Vector size{32768, 32768, 32768};
  Vector offset{};
  i64 friction = 32768, restitution = 0, linear_damping = 0, angular_damping = 0;
  i64 max_linear_speed = 6553600, max_angular_speed = 1310720;
  bool allow_sleeping = true, collides = true;
  u32 group = 0;  // bodies of one group don't collide; 0 none
  bool operator==(const BodyProfile&) const = default;
};

struct BodyState {
  Vector position{};
  Quaternion rotation = identity_rotation;
  Vector linear_velocity{}, angular_velocity{};
  bool active = false;  // the last two are answers only
  u32 contacts = 0;
};

struct Heightfield {
  u32 size = 0;  // samples on each side
  Vector origin{};
  i64 spacing = 65536;
  std::vector<i64> heights;
  i64 friction = 32768;
};

enum class MotorMode : u8 { off = 0, velocity = 1, position = 2, position_and_velocity = 3 };

struct JointAxis {
  u8 mode = 0;  // 0 fixed, 1 free, 2 limited
  i64 lower = 0, upper = 0;
  i64 motor_stiffness = 0, motor_damping = 0;  // whole
  i64 motor_limit = 65536000;
  MotorMode motor_mode = MotorMode::off;
  i64 limit_stiffness = 0, limit_damping = 0;  // whole
  bool operator==(const JointAxis&) const = default;
};

enum JointKind : u8 { six_axes, hinge, swing_twist };

struct JointProfile {
  u8 kind = six_axes;
  u32 body_a = no_handle, body_b = no_handle;  // a: none is the fixed world
  Vector point_a{}, point_b{};
  Vector axis_x_a{65536, 0, 0}, axis_y_a{0, 65536, 0}, axis_x_b{65536, 0, 0}, axis_y_b{0, 65536, 0};
  std::array<JointAxis, 6> axes{};  // translation x, y, z, rotation x, y, z
  bool operator==(const JointProfile&) const = default;
};

struct JointTarget {
  Vector position{};
  Quaternion rotation = identity_rotation;
  Vector linear_velocity{}, angular_velocity{};
};

using JointState = std::array<i64, 12>;

// Changing operations answer whether they worked and leave a text in `last_error`; looking at what isn't there throws.
class World {
 public:
  explicit World(const WorldConfig& config);
  World(World&&) noexcept;
  World& operator=(World&&) noexcept;
  ~World();

  u32 add_body(const BodyProfile& profile, const BodyState& state, Motion motion);
  u32 add_heightfield(const Heightfield& field);
  bool remove_body(u32 body);
  bool contains_body(u32 body) const;
  std::optional<Motion> body_motion(u32 body) const;
  std::optional<BodyProfile> body_profile(u32 body) const;
  BodyState body_state(u32 body) const;
  const WorldConfig& config() const;
  const std::string& last_error() const;

  u32 add_joint(const JointProfile& profile);
  bool set_joint_target(u32 joint, const JointTarget& target);
  bool set_joint_motor(u32 joint, u32 axis, MotorMode mode);
  bool remove_joint(u32 joint);
  JointState joint_state(u32 joint) const;
  bool contains_joint(u32 joint) const;
  std::optional<JointProfile> joint_profile(u32 joint) const;

  bool apply_force(u32 body, const Vector& force);
  bool apply_force_at(u32 body, const Vector& force, const Vector& point);
  bool apply_torque(u32 body, const Vector& torque);
  bool apply_impulse(u32 body, const Vector& impulse);
  bool apply_impulse_at(u32 body, const Vector& impulse, const Vector& point);
  bool reset_body(u32 body, const BodyState& state);
  bool move_kinematic(u32 body, const Vector& position, const Quaternion& rotation);
  bool had_contact(u32 body) const;
  bool had_ground_contact(u32 body) const;
  bool step_tick();
  u64 tick() const;

  std::vector<u8> save_state() const;
  bool restore_state(std::span<const u8> state);
  static World from_state(std::span<const u8> state, std::string& error);
  u64 configuration_fingerprint() const;
  u64 base_configuration_fingerprint() const;
  std::string backend_fingerprint() const;

  struct Impl;  // the solver's side

 private:
  World();
  std::unique_ptr<Impl> impl_;
};

}  // namespace zq::sim::rigid_dynamics
