// Steps: forces, contacts and one tick of time.
#include "base/unwritten.h"
#include "sim/models/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {

// Answers World's force, impulse, contact and tick calls by passing the name of the call to
// unwritten. No body reads its arguments, gathers a force or counts a tick, so nothing here sets
// an order between applying forces and stepping. The names are plain strings and have to be
// changed along with the methods.
bool World::apply_force(u32, const Vector&) { unwritten("World::apply_force"); }
bool World::apply_force_at(u32, const Vector&, const Vector&) { unwritten("World::apply_force_at"); }
bool World::apply_torque(u32, const Vector&) { unwritten("World::apply_torque"); }
bool World::apply_impulse(u32, const Vector&) { unwritten("World::apply_impulse"); }
bool World::apply_impulse_at(u32, const Vector&, const Vector&) { unwritten("World::apply_impulse_at"); }
bool World::reset_body(u32, const BodyState&) { unwritten("World::reset_body"); }
bool World::move_kinematic(u32, const Vector&, const Quaternion&) { unwritten("World::move_kinematic"); }
bool World::had_contact(u32) const { unwritten("World::had_contact"); }
bool World::had_ground_contact(u32) const { unwritten("World::had_ground_contact"); }
bool World::step_tick() { unwritten("World::step_tick"); }
u64 World::tick() const { unwritten("World::tick"); }

}  // namespace zq::sim::rigid_dynamics
