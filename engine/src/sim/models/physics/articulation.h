// Articulation: which pieces of a model get bodies of their own, and how their joints are driven.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "base/numbers.h"
#include "sim/models/physics/rigid-dynamics.h"

namespace zq::formats::objects3d {
struct Model;
}

namespace zq::sim::model_runtime {

// What a piece is to the body: `role` of its profile.
enum PieceRole : u8 { root_piece, segment, foot, ignored };

struct ArticulationPieceProfile {
  u32 piece = 0;  // model object
  u8 role = segment;
  u8 physical = 1;
  u8 source_driven = 0;  // folded into the root; follows the script directly
  rigid_dynamics::BodyProfile body;
  rigid_dynamics::Vector centre{};
  std::array<rigid_dynamics::JointAxis, 6> axes{};
};

struct ArticulationProfile {
  rigid_dynamics::WorldScale scale = 4;
  rigid_dynamics::BodyProfile root;
  std::vector<ArticulationPieceProfile> pieces;  // one for each model object
  i64 move_tolerance = 128, turn_tolerance = 64, rest_speed = 128;
  i64 balance_stiffness = 500000, balance_damping = 1000000, balance_reach = 16384, balance_torque_share = 49152;
  u8 balance_enabled = 1;
  u8 contact_hold_ticks = 3;
  i64 instant_move_speed = 13107, instant_turn_speed = 19660;
};

struct ArticulationBinding {
  u32 body = rigid_dynamics::no_handle, joint = rigid_dynamics::no_handle;
  u32 parent = rigid_dynamics::no_handle;  // piece whose body the joint hangs from; none: the root body
  rigid_dynamics::Vector centre{}, anchor{};
};

struct ArticulationMotorState {  // triples go by axis x, y, z
  std::array<i32, 3> move_target{}, position{}, move_speed{};
  std::array<i32, 3> turn_target{}, angle{}, turn_speed{}, spin_target{}, spin_acceleration{};
  std::array<u8, 3> spinning{}, move_synced{}, turn_synced{}, move_immediate{}, turn_immediate{};
  std::array<i32, 3> source_position{}, source_angle{};
  std::array<i32, 3> move_frame{-1, -1, -1}, turn_frame{-1, -1, -1};
  std::array<u32, 3> move_fraction{}, turn_fraction{};
  rigid_dynamics::Quaternion target_orientation = rigid_dynamics::identity_rotation;
  u8 orientation_valid = 0, moving = 0, contact_hold = 0;
};

struct ArticulationState {
  u64 profile_fingerprint = 0;
  i64 gait_scale = 65536;
  std::vector<ArticulationMotorState> motor_states;
};

ArticulationProfile derive_articulation_profile(const formats::objects3d::Model& model, i64 mass,
                                                rigid_dynamics::WorldScale scale, u32 group, u32 volume_bias);
ArticulationProfile derive_supported_articulation_profile(const formats::objects3d::Model& model, i64 mass,
                                                          rigid_dynamics::WorldScale scale, u32 group,
                                                          i64 reference_mass);
ArticulationProfile derive_vehicle_articulation_profile(const formats::objects3d::Model& model, i64 mass,
                                                        rigid_dynamics::WorldScale scale, u32 group,
                                                        i64 reference_mass);
bool has_source_walking_structure(const formats::objects3d::Model& model);
i64 ground_vehicle_mass(const formats::objects3d::Model& model, i32 base, rigid_dynamics::WorldScale scale);

std::vector<u8> encode_articulation_state(const ArticulationState& state);
bool decode_articulation_state(std::span<const u8> bytes, ArticulationState& state);

}  // namespace zq::sim::model_runtime
