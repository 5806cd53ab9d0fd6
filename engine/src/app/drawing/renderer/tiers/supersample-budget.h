// Supersample budget: how many samples to the pixel the graphics card may draw the battlefield with.
#pragma once

#include "base/numbers.h"

namespace zq::app::render_policy {

u32 supersample_factor(u32 anti_aliasing);  // of the setting: 1, 2, 4, 8 or 16
// Of the picture and the halves that it is reduced through.
u64 supersample_target_pixels(u32 width, u32 height, u32 factor);
// The largest power of two up to `asked` that fits. A limit of 0 is none.
u32 fit_supersample_factor(u32 asked, u32 width, u32 height, u64 pixel_budget, u32 texture_limit);

}  // namespace zq::app::render_policy
