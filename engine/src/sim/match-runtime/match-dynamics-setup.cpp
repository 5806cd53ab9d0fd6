/*
 * Takes the calls that configure the modern dynamics, ask what they support and fingerprint their
 * configuration; each hands its name to `unwritten`, and neither configuration nor mode is stored.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match-dynamics.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

bool Match::configure_modern_dynamics(const rigid_dynamics::WorldConfig&, ModernDynamicsMode) {
  unwritten("configure_modern_dynamics");
}
bool Match::supported_physical_type(u16) const { unwritten("supported_physical_type"); }
bool Match::physical_support_available(u16) const { unwritten("physical_support_available"); }
u64 Match::modern_configuration_fingerprint() const { unwritten("modern_configuration_fingerprint"); }

}  // namespace zq::sim::match_runtime
