// Drive controller: forces and torques towards the speed and heading wanted.
#include "sim/orders/drive-controller.h"

#include "base/unwritten.h"

namespace zq::sim::unit_movement {

// Answers that no body is bound, and passes the name of any other request to unwritten. The answer
// of bound is a constant that reads no member, so neither bind nor unbind can alter it, and a
// caller that tests it first takes its unbound path.
bool DriveController::bind(rigid_dynamics::World&, u32, const rigid_dynamics::BodyProfile&, const DriveProfile&) {
  unwritten("DriveController::bind");
}
void DriveController::unbind() { unwritten("DriveController::unbind"); }
bool DriveController::bound() const { return false; }
bool DriveController::reset(Unit&, Movement&, bool) { unwritten("DriveController::reset"); }
// An empty optional and one that holds 0 are different inputs, so a caller without a value must
// pass std::nullopt.
bool DriveController::prepare(Unit&, Movement&, i32, i16, bool, std::optional<i32>) {
  unwritten("DriveController::prepare");
}
bool DriveController::publish(Unit&, Movement&, u32, bool, Host&) { unwritten("DriveController::publish"); }
bool DriveController::publish_restored(Unit&, Movement&, Host&) { unwritten("DriveController::publish_restored"); }
std::vector<u8> DriveController::save_state() const { unwritten("DriveController::save_state"); }
// The span only views the bytes: a vector from save_state converts to it, but must stay alive and
// keep its size during the call.
bool DriveController::restore_state(std::span<const u8>) { unwritten("DriveController::restore_state"); }

}  // namespace zq::sim::unit_movement
