// Ground runtime: carries a unit between its record and its movement.
#include "sim/orders/ground-runtime.h"

#include "base/unwritten.h"
#include "sim/models/rigid-dynamics.h"

namespace zq::sim::ground_orders {

// Holds the members of GroundRuntime that carry a unit between its slot, its movement and its
// rigid body, and that save and load its state. Each body hands its own name to unwritten and does
// nothing else, so neither slot nor body is changed here. The members with a result have no return
// statement and rely on unwritten not coming back.
GroundRuntime::GroundRuntime(unit_spawn::Slot*, const zq::UnitDef&, u64, u64) {
  unwritten("GroundRuntime::GroundRuntime");
}
void GroundRuntime::project_slot() { unwritten("GroundRuntime::project_slot"); }
void GroundRuntime::write_slot() { unwritten("GroundRuntime::write_slot"); }
bool GroundRuntime::fit_height(const unit_movement::Terrain&, const formats::objects3d::Model&,
                               const unit_movement::GroundClock&) {
  unwritten("GroundRuntime::fit_height");
}
bool GroundRuntime::dynamics_bound() const { unwritten("GroundRuntime::dynamics_bound"); }
bool GroundRuntime::bind_dynamics(rigid_dynamics::World&, u32, const rigid_dynamics::BodyProfile&,
                                  const unit_movement::DriveProfile&) {
  unwritten("GroundRuntime::bind_dynamics");
}
void GroundRuntime::unbind_dynamics() { unwritten("GroundRuntime::unbind_dynamics"); }
bool GroundRuntime::reset_dynamics(bool) { unwritten("GroundRuntime::reset_dynamics"); }
bool GroundRuntime::publish_motion(u32, bool, unit_movement::Host&) { unwritten("GroundRuntime::publish_motion"); }
bool GroundRuntime::publish_restored(unit_movement::Host&) { unwritten("GroundRuntime::publish_restored"); }
std::vector<u8> GroundRuntime::save_drive_state() const { unwritten("GroundRuntime::save_drive_state"); }
// Takes a span of any length and can report failure through its result, unlike load_mobility.
bool GroundRuntime::load_drive_state(std::span<const u8>) { unwritten("GroundRuntime::load_drive_state"); }
std::array<u8, mobility_bytes> GroundRuntime::save_mobility() const { unwritten("GroundRuntime::save_mobility"); }
// The length is part of the span's type, so a buffer of another fixed size doesn't compile. There
// is no result to report a failure with.
void GroundRuntime::load_mobility(std::span<const u8, mobility_bytes>) { unwritten("GroundRuntime::load_mobility"); }
bool GroundRuntime::prepare_motion(u8, u16) { unwritten("GroundRuntime::prepare_motion"); }
bool GroundRuntime::drive(simulation_state::Unit&, u32, u8, Host&) { unwritten("GroundRuntime::drive"); }

}  // namespace zq::sim::ground_orders
