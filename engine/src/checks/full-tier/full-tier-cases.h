// Full tier cases: the blocks of the render tiers check in which the graphics card draws the battlefield. Each throws
// at its first failure.
#pragma once

namespace zq::app {

struct TierCheck;

void check_full_loading(const TierCheck&);  // right after the match was loaded in that tier
void check_full_models(const TierCheck&);   // after a frame at zoom 1 in any tier
void check_full_render_tier(const TierCheck&);

}  // namespace zq::app
