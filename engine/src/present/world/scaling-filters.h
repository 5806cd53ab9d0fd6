// Scaling filters: the ways to enlarge a picture of red, green and blue, exactly as the graphics card does, and the
// measures by which they are judged.
#pragma once

#include <span>
#include <vector>

#include "base/numbers.h"

namespace zq::present::world_renderer {

struct RgbSource {
  const u8* data = nullptr;
  u32 width = 0, height = 0;
  u32 stride = 0;  // pixels from one row to the next
};
struct RgbTarget {
  u8* data = nullptr;
  u32 width = 0, height = 0;
  u32 stride = 0;
};

struct ScenePlacement {
  f64 scale_x = 1, scale_y = 1;    // target pixels to the source pixel
  f64 offset_x = 0, offset_y = 0;  // where the source's left and upper edge lie on the target
};

// They write the whole target, or nothing when the placement or a picture isn't sound.
void nearest_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target);
void bilinear_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target);
// Bilinear of a source whose pixels were repeated `factor` times: only the seams are soft.
void sharp_bilinear_rgb24(const RgbSource& source, const ScenePlacement& placement, u32 factor,
                          const RgbTarget& target);
// Hard pixels, of which only the target's pixels on a seam are mixed.
void pixelart_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target);
// Bilinear, mixed with a copy of half the size as the picture shrinks.
void two_level_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target);
// Covers the target with the opaque pixels of an overlay as large; `row_step` counts its pixels.
void overlay_rgb24(const RgbTarget& target, const u32* argb, u32 row_step);

// The true mean of what lies under a target pixel. Outside the picture there is black in the first, and its edge
// goes on in the second.
f64 area_sample_reference(const RgbSource& source, f64 scale, u32 x, u32 y, u32 channel);
f64 footprint_sample_reference(const RgbSource& source, const ScenePlacement& placement, u32 x, u32 y, u32 channel);

struct ExactChannel {
  std::vector<f64> values;
  u32 width = 0, height = 0;
};
ExactChannel exact_channel(const RgbSource& source, const ScenePlacement& placement, u32 width, u32 height,
                           u32 channel);
f64 line_energy(const RgbSource& source, u32 channel);  // the sum of a channel, 1 for each full pixel
// How much the error of a filter changes from frame to frame, for each pixel.
f64 shimmer(std::span<const RgbSource> frames, std::span<const ExactChannel> exact, u32 channel);

}  // namespace zq::present::world_renderer
