// Saved state hash: a match as one number.
#pragma once

#include "base/numbers.h"

namespace zq::base::game_loop {
struct Timing;
}
namespace zq::sim::match_runtime {
class Match;
}
namespace zq::sim::world_environment {
struct MeteorState;
}

namespace zq::sim::trace {

// Over what a saved game keeps, so that a restored match can be compared with the one that was saved.
u64 match_state_hash(const match_runtime::Match& match, const base::game_loop::Timing& timing, i32 view_x, i32 view_y,
                     const world_environment::MeteorState* meteors);

}  // namespace zq::sim::trace
