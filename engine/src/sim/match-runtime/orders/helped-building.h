// Help with a frame from another machine, whose player has paid for it there.
#pragma once

#include "base/numbers.h"

namespace zq::sim::match_runtime {

class Match;

// `progress`: 1 is the whole of the frame. Both units must be slots of the pool.
void take_building_help(Match& match, u16 frame, u16 builder, f32 progress);

}  // namespace zq::sim::match_runtime
