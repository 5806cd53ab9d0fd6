// Tier cases: the blocks of the render tiers check that look at a running match. Each throws at its first failure.
#pragma once

namespace zq::app {

struct TierCheck;

void check_native_density(const TierCheck&);
void check_unscaled_zooms(const TierCheck&);  // and leaves pictures of both tiers
void check_scaled_zooms(const TierCheck&);
void check_zoom_ease(const TierCheck&);
void check_smooth_panning(const TierCheck&);
void check_scaled_hud(const TierCheck&);
void check_map_end(const TierCheck&);

}  // namespace zq::app
