// Snapshots: a world of bodies to bytes and back.
#include "base/unwritten.h"
#include "sim/models/rigid-dynamics.h"

namespace zq::sim::rigid_dynamics {

// Sends World's snapshot and fingerprint calls to unwritten, each under its own name. No body here
// reads the bytes it is given, and from_state does not itself write to the error string it takes
// by reference.
std::vector<u8> World::save_state() const { unwritten("World::save_state"); }
bool World::restore_state(std::span<const u8>) { unwritten("World::restore_state"); }
auto World::from_state(std::span<const u8>, std::string&) -> World { unwritten("World::from_state"); }
u64 World::configuration_fingerprint() const { unwritten("World::configuration_fingerprint"); }
u64 World::base_configuration_fingerprint() const { unwritten("World::base_configuration_fingerprint"); }
std::string World::backend_fingerprint() const { unwritten("World::backend_fingerprint"); }

}  // namespace zq::sim::rigid_dynamics
