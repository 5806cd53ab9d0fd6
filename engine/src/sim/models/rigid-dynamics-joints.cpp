// Joints: what holds bodies together, and the motors in it.
#include "base/unwritten.h"
#include "sim/models/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {

// Hands each joint call of World to unwritten under its own qualified name, so the text tells
// which call was reached. No body reads an argument or touches World's state, which is why the
// parameters carry no names.
u32 World::add_joint(const JointProfile&) { unwritten("World::add_joint"); }
bool World::set_joint_target(u32, const JointTarget&) { unwritten("World::set_joint_target"); }
bool World::set_joint_motor(u32, u32, MotorMode) { unwritten("World::set_joint_motor"); }
bool World::remove_joint(u32) { unwritten("World::remove_joint"); }
auto World::joint_state(u32) const -> JointState { unwritten("World::joint_state"); }
bool World::contains_joint(u32) const { unwritten("World::contains_joint"); }
auto World::joint_profile(u32) const -> std::optional<JointProfile> { unwritten("World::joint_profile"); }

}  // namespace zq::sim::rigid_dynamics
