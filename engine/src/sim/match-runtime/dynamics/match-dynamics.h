// Match dynamics: units of a match that move as bodies with mass.
#pragma once

#include <optional>
#include <vector>

#include "sim/match-runtime/dynamics/drive-controller.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/models/physics/articulation.h"

namespace zq::sim::match_runtime {

class Match;

enum class ModernDynamicsMode : u8 {
  balanced = 0,   // a full body that keeps its own balance
  supported = 1,  // hangs on a support that follows the ground
};

struct PhysicalTypeProfile {
  model_runtime::ArticulationProfile profile;
  unit_movement::DriveProfile drive;
  i64 mass = 0;  // kilograms; 0: the type has no body
  u8 vehicle = 0;
};

struct PhysicalBinding {
  u32 root_body = rigid_dynamics::no_handle;  // none: the slot has no body
  i32 type = 0;
  i32 start_countdown = 0;
  u8 travelling = 0;
  u32 support_body = rigid_dynamics::no_handle, support_joint = rigid_dynamics::no_handle;
  unit_movement::DriveController drive;
};

struct ModernUnitObservation {
  rigid_dynamics::BodyState root;
  i64 mass = 0;
  u32 pieces = 0, ground_pieces = 0, ground_feet = 0;
  bool supported = false;
  std::optional<rigid_dynamics::BodyState> support;
};

// Empty until the match is told to use bodies.
struct MatchDynamics {
  std::unique_ptr<rigid_dynamics::World> world;
  ModernDynamicsMode mode = ModernDynamicsMode::balanced;
  std::vector<PhysicalTypeProfile> type_profiles;  // one for each unit type
  std::vector<PhysicalBinding> bindings;           // one for each slot
  u64 configuration_hash = 0;
};

bool has_remote_players(const Match& match);
bool stands_finished(const zq::Unit& unit);  // whole, on the ground, not carried
rigid_dynamics::BodyProfile support_body_profile(rigid_dynamics::WorldScale scale, u16 unit);
rigid_dynamics::JointProfile support_joint_profile(u32 support, u32 root, i64 mass,
                                                   const model_runtime::ArticulationProfile& profile);

bool configure_modern_dynamics(Match& match, const rigid_dynamics::WorldConfig& config, ModernDynamicsMode mode);
bool supported_physical_type(const Match& match, u16 type);
bool physical_support_available(const Match& match, u16 unit);
// Pushes and turns the unit's body along its way.
bool prepare_motion(Match& match, u16 unit);
bool reset_dynamics(Match& match, u16 unit);  // the body goes to where the unit stands, at rest
std::optional<ModernUnitObservation> modern_unit_observation(const Match& match, u16 unit);
bool restore_modern_dynamics(Match& match, std::span<const u8> bytes);

}  // namespace zq::sim::match_runtime
