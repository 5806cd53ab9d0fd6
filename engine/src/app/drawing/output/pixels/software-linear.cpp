/*
 * Scales an RGB24 picture with bilinear smoothing in whole-number arithmetic. `samples_along`
 * works out beforehand, for each output column and row, which two source positions are mixed and
 * how strongly; the pixel loop then mixes four source pixels for each output pixel that lies
 * inside the target. Empty sizes and a zero factor draw nothing.
 */
#include "app/drawing/output/pixels/software-linear.h"

#include <vector>

namespace zq::app {
namespace {

struct Sample {
  u32 first = 0, second = 0;  // source pixels, after they were repeated
  u32 weight = 0;             // of the second, out of 128
};

// Positions are 16.16 fixed point, taken at pixel centres. For length 4 and output 8 the step is
// 32768: output 1 has centre 16384, so pixels 0 and 1 with weight 32; output 7 has centre 212992,
// past the last pair, so pixel 3 twice.
std::vector<Sample> samples_along(u32 length, i32 output) {
  std::vector<Sample> samples(static_cast<std::size_t>(output));
  if (length <= 1) return samples;
  const i64 step = i64{length} * 65536 / output;
  for (i64 i = 0; i < output; ++i) {
    const i64 centre = step * i + ((step * 32768 + 32768) >> 16) - 32768;
    // Before the first centre the sample keeps its zeros, which means pixel 0 unmixed.
    if (centre < 0) continue;
    Sample& sample = samples[static_cast<std::size_t>(i)];
    sample.first = static_cast<u32>(centre >> 16);
    if (sample.first > length - 2) {
      sample.first = sample.second = length - 1;
    } else {
      sample.second = sample.first + 1;
      sample.weight = static_cast<u32>(centre >> 9) & 127;
    }
  }
  return samples;
}

}  // namespace

void software_linear_rgb24(const present::world_renderer::RgbSource& source, u32 factor, const SDL_Rect& output,
                           const present::world_renderer::RgbTarget& target) {
  if (!source.width || !source.height || !factor || output.w <= 0 || output.h <= 0) return;
  const std::vector<Sample> columns = samples_along(source.width * factor, output.w);
  const std::vector<Sample> rows = samples_along(source.height * factor, output.h);
  // The repeated picture is not built in memory; dividing by `factor` leads back to the source
  // pixel.
  const auto pixel = [&](u32 x, u32 y) {
    return source.data + (std::size_t{y / factor} * source.stride + x / factor) * 3;
  };
  for (i32 row = 0; row < output.h; ++row) {
    const i32 to_y = output.y + row;
    if (to_y < 0 || to_y >= static_cast<i32>(target.height)) continue;
    const Sample& y = rows[static_cast<std::size_t>(row)];
    for (i32 column = 0; column < output.w; ++column) {
      const i32 to_x = output.x + column;
      if (to_x < 0 || to_x >= static_cast<i32>(target.width)) continue;
      const Sample& x = columns[static_cast<std::size_t>(column)];
      const u8 *p00 = pixel(x.first, y.first), *p01 = pixel(x.first, y.second), *p10 = pixel(x.second, y.first),
               *p11 = pixel(x.second, y.second);
      u8* out = target.data + (static_cast<std::size_t>(to_y) * target.stride + static_cast<std::size_t>(to_x)) * 3;
      for (std::size_t c = 0; c < 3; ++c) {
        const u32 left = p00[c] * (128 - y.weight) + p01[c] * y.weight;
        const u32 right = p10[c] * (128 - y.weight) + p11[c] * y.weight;
        // Each pair of weights adds up to 128, so the sum is 1 << 14 times the colour, and an even
        // area keeps its value.
        out[c] = static_cast<u8>((left * (128 - x.weight) + right * x.weight) >> 14);
      }
    }
  }
}

}  // namespace zq::app
