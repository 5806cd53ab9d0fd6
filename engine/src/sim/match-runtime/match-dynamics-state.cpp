/*
 * Saving and restoring the modern dynamics both end in `unwritten`; the bytes offered for
 * restoring are not read.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

std::vector<u8> Match::modern_dynamics_state() const { unwritten("modern_dynamics_state"); }
bool Match::restore_modern_dynamics(std::span<const u8>) { unwritten("restore_modern_dynamics"); }

}  // namespace zq::sim::match_runtime
