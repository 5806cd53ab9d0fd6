/*
 * Hands its name to `unwritten` and gathers no words itself.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

std::vector<u32> Match::future_state_words() const { unwritten("future_state_words"); }

}  // namespace zq::sim::match_runtime
