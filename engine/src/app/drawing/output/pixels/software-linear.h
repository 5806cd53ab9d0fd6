// Software linear: what SDL's own renderer makes of a picture that is enlarged and then smoothed, to the last bit.
#pragma once

#include <SDL3/SDL.h>

#include "present/world/scaling-filters.h"

namespace zq::app {

// `factor` repeats each source pixel before the smoothing. What leaves the target is cut.
void software_linear_rgb24(const present::world_renderer::RgbSource& source, u32 factor, const SDL_Rect& output,
                           const present::world_renderer::RgbTarget& target);

}  // namespace zq::app
