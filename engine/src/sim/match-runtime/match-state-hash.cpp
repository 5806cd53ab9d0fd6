#include "base/unwritten.h"
#include "sim/match-runtime/trace.h"

namespace zq::sim::trace {

u64 match_state_hash(const match_runtime::Match&, const base::game_loop::Timing&, i32, i32,
                     const world_environment::MeteorState*) {
  unwritten("match_state_hash");
}

}  // namespace zq::sim::trace
