// Full tier cases: the blocks of the render tiers check in which the graphics card draws the battlefield. Each throws
// at its first failure.
#pragma once

#include "base/numbers.h"

namespace zq::app {

struct TierCheck;

void check_full_loading(const TierCheck&);               // right after the match was loaded in that tier
void check_full_density(const TierCheck&, u32 density);  // in a window with that many pixels to a point
void check_full_models(const TierCheck&);                // after a frame at zoom 1 in any tier
void check_full_render_tier(const TierCheck&);

}  // namespace zq::app
