/*
 * Resamples 24-bit pictures by mapping the centre of each target pixel back through the placement
 * into the source. The smooth filters first work out one LinearTap for each target column and row,
 * then mix the four neighbouring source pixels with those weights; nearest_rgb24 copies a single
 * pixel instead. Taps may point outside the source, because the mixing clamps them and so repeats
 * the edge. The reference functions average the exact area under a target pixel, and `shimmer`
 * compares filtered frames with such averages over time. Nothing is kept between calls.
 */
#include "present/world/scaling-filters.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace zq::present::world_renderer {
namespace {

// Which two neighbours of the source make a target pixel, and how much of the second.
struct LinearTap {
  // May be -1 or lie past the last pixel; mix clamps it and its neighbour index + 1 separately.
  i64 index = 0;
  f64 weight = 0;
};

// The stride counts pixels, so the factor 3 applies to the whole sum. There is no range check:
// callers clamp first or stay within the size.
const u8* pixel(const RgbSource& source, i64 x, i64 y) {
  return source.data + (static_cast<std::size_t>(y) * source.stride + static_cast<std::size_t>(x)) * 3;
}

// `size` must be at least 1, or the upper bound would fall below the lower one.
i64 clamped(i64 index, u32 size) { return std::clamp<i64>(index, 0, i64{size} - 1); }
// Floors before the conversion, since truncation alone would turn -0.5 into 0 instead of -1 and
// shift taps left of the picture.
i64 floored(f64 value) { return trunc_i64(std::floor(value), 0); }
u8 rounded(f64 value) { return static_cast<u8>(std::clamp(std::floor(value + 0.5), 0.0, 255.0)); }

// A scale that is not a number fails the comparison too. An empty target passes and simply gets no
// pixels; strides are not checked.
bool is_sound(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target) {
  return source.data && source.width && source.height && target.data && placement.scale_x > 0 && placement.scale_y > 0;
}

template <class Pixel>
void each_pixel(const RgbTarget& target, Pixel&& write) {
  for (u32 y = 0; y < target.height; ++y) {
    // Each row starts from the stride, so any padding behind a row stays untouched.
    u8* out = target.data + std::size_t{y} * target.stride * 3;
    for (u32 x = 0; x < target.width; ++x, out += 3) write(x, y, out);
  }
}

// `sample(x, y, channel)` answers a pixel inside the size.
template <class Sample>
f64 mix(Sample&& sample, u32 width, u32 height, const LinearTap& x, const LinearTap& y, u32 channel) {
  // Both neighbours are clamped on their own, so beyond an edge they become the same pixel and the
  // weight no longer matters.
  const i64 x0 = clamped(x.index, width), x1 = clamped(x.index + 1, width);
  const i64 y0 = clamped(y.index, height), y1 = clamped(y.index + 1, height);
  const f64 top = sample(x0, y0, channel) * (1 - x.weight) + sample(x1, y0, channel) * x.weight;
  const f64 bottom = sample(x0, y1, channel) * (1 - x.weight) + sample(x1, y1, channel) * x.weight;
  return top * (1 - y.weight) + bottom * y.weight;
}

// Columns and rows don't depend on each other, so a target of 640 x 480 needs 1120 taps instead of
// 307,200.
template <class Tap>
std::vector<LinearTap> taps(u32 count, Tap&& tap) {
  std::vector<LinearTap> all(count);
  for (u32 i = 0; i < count; ++i) all[i] = tap(i);
  return all;
}

void mix_all(const RgbSource& source, const RgbTarget& target, const std::vector<LinearTap>& columns,
             const std::vector<LinearTap>& rows) {
  const auto sample = [&](i64 x, i64 y, u32 channel) { return f64{static_cast<f64>(pixel(source, x, y)[channel])}; };
  each_pixel(target, [&](u32 x, u32 y, u8* out) {
    for (u32 channel = 0; channel < 3; ++channel)
      out[channel] = rounded(mix(sample, source.width, source.height, columns[x], rows[y], channel));
  });
}

// The overlap-weighted sum of a channel under [left, right) x [top, bottom).
template <class Value>
f64 area_sum(f64 left, f64 right, f64 top, f64 bottom, Value&& value) {
  f64 sum = 0;
  for (f64 y = std::floor(top); y < bottom; ++y) {
    // The part of this source row inside the range: from 1.5 to 3, row 1 counts 0.5 and row 2
    // counts 1. Columns are weighted the same way.
    const f64 height = std::min(y + 1, bottom) - std::max(y, top);
    for (f64 x = std::floor(left); x < right; ++x)
      sum += value(static_cast<i64>(x), static_cast<i64>(y)) * height * (std::min(x + 1, right) - std::max(x, left));
  }
  return sum;
}

}  // namespace

void nearest_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target) {
  if (!is_sound(source, placement, target)) return;
  each_pixel(target, [&](u32 x, u32 y, u8* out) {
    // With scale 3 and no offset, target column 2 reads 2.5 / 3 = 0.83, source column 0, and
    // column 3 reads 1.17, column 1. Positions outside the source take its edge pixel.
    const i64 column = clamped(floored((x + 0.5 - placement.offset_x) / placement.scale_x), source.width);
    const i64 row = clamped(floored((y + 0.5 - placement.offset_y) / placement.scale_y), source.height);
    std::memcpy(out, pixel(source, column, row), 3);
  });
}

void bilinear_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target) {
  // With factor 1 the next repeated pixel is always another source pixel, so no weight is forced
  // to 0 and plain bilinear remains.
  sharp_bilinear_rgb24(source, placement, 1, target);
}

void sharp_bilinear_rgb24(const RgbSource& source, const ScenePlacement& placement, u32 factor,
                          const RgbTarget& target) {
  if (!is_sound(source, placement, target) || !factor) return;
  const f64 k = factor;
  const auto tap = [k](f64 scale, f64 offset, u32 size) {
    return [=](u32 i) {
      // Position among the repeated pixels, counted from the centre of the first. The clamp keeps
      // it between 0 and size * k - 1, so the border isn't mixed with anything outside.
      const f64 at = std::clamp((i + 0.5 - offset) / scale, 0.5 / k, size - 0.5 / k) * k - 0.5;
      const f64 whole = std::floor(at);
      const f64 index = std::floor(whole / k);
      // If the next repeated pixel belongs to the same source pixel, there is nothing to mix. With
      // factor 4 and scale 5, column 2 is at 1.5, inside source pixel 0, and gets weight 0; column
      // 4 is at 3.1, across the seam, and takes 0.1 of pixel 1.
      return LinearTap{static_cast<i64>(index), std::floor((whole + 1) / k) == index ? 0 : at - whole};
    };
  };
  mix_all(source, target, taps(target.width, tap(placement.scale_x, placement.offset_x, source.width)),
          taps(target.height, tap(placement.scale_y, placement.offset_y, source.height)));
}

void pixelart_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target) {
  if (!is_sound(source, placement, target)) return;
  const auto tap = [](f64 scale, f64 offset) {
    // Width of a target pixel measured in source pixels. The cap of 1 means it touches at most two
    // of them, even when the picture shrinks; the lower bound keeps the division below away from
    // 0.
    const f64 width = std::clamp(1 / scale, 0.00001, 1.0);
    return [=](u32 i) {
      const f64 left = (i + 0.5 - offset) / scale - width / 2;
      const i64 index = floored(left);
      // How much of the target pixel lies past the next seam. At scale 2.5 the width is 0.4, and
      // column 2 covers 0.8 to 1.2, so its share is (0.8 - 0.6) / 0.4 = 0.5.
      const f64 share = std::clamp((left - static_cast<f64>(index) - (1 - width)) / width, 0.0, 1.0);
      // Smooths the share while 0, 0.5 and 1 stay as they are: 0.25 becomes 0.0625 * 2.5 = 0.156.
      return LinearTap{index, share * share * (3 - 2 * share)};
    };
  };
  mix_all(source, target, taps(target.width, tap(placement.scale_x, placement.offset_x)),
          taps(target.height, tap(placement.scale_y, placement.offset_y)));
}

void two_level_rgb24(const RgbSource& source, const ScenePlacement& placement, const RgbTarget& target) {
  if (!is_sound(source, placement, target)) return;
  // Rounds up, so an odd last column or row keeps a place in the half copy; the clamping below
  // then averages it with itself.
  const u32 half_width = (source.width + 1) / 2, half_height = (source.height + 1) / 2;
  // Kept as fractions, so the averages are rounded only once, in the final pixel.
  std::vector<f64> half(std::size_t{half_width} * half_height * 3);
  for (u32 y = 0; y < half_height; ++y) {
    for (u32 x = 0; x < half_width; ++x) {
      const i64 x0 = 2 * i64{x}, x1 = clamped(x0 + 1, source.width), y0 = 2 * i64{y},
                y1 = clamped(y0 + 1, source.height);
      for (u32 channel = 0; channel < 3; ++channel)
        half[(std::size_t{y} * half_width + x) * 3 + channel] =
            (pixel(source, x0, y0)[channel] + pixel(source, x1, y0)[channel] + pixel(source, x0, y1)[channel] +
             pixel(source, x1, y1)[channel]) *
            0.25;
    }
  }
  const auto full_sample = [&](i64 x, i64 y, u32 channel) { return static_cast<f64>(pixel(source, x, y)[channel]); };
  const auto half_sample = [&](i64 x, i64 y, u32 channel) {
    return half[(static_cast<std::size_t>(y) * half_width + static_cast<std::size_t>(x)) * 3 + channel];
  };
  const auto tap = [](f64 scale, f64 offset, f64 size) {
    return [=](u32 i) {
      // `size` is 1 for the full picture and 0.5 for the half copy. At scale 0.5, column 0 lies at
      // 0.5 in the full one, midway between pixels 0 and 1, and at 0 in the half one, exactly on
      // their mean.
      const f64 at = (i + 0.5 - offset) / scale * size - 0.5;
      const i64 index = floored(at);
      return LinearTap{index, at - static_cast<f64>(index)};
    };
  };
  const auto columns = taps(target.width, tap(placement.scale_x, placement.offset_x, 1));
  const auto half_columns = taps(target.width, tap(placement.scale_x, placement.offset_x, 0.5));
  const auto rows = taps(target.height, tap(placement.scale_y, placement.offset_y, 1));
  const auto half_rows = taps(target.height, tap(placement.scale_y, placement.offset_y, 0.5));
  // Only the horizontal scale decides: from 1 upward the full picture alone counts, 0.75 takes
  // 0.415 of the half copy, and from 0.5 down the half copy alone counts.
  const f64 blend = std::clamp(std::log2(1 / placement.scale_x), 0.0, 1.0);
  each_pixel(target, [&](u32 x, u32 y, u8* out) {
    for (u32 channel = 0; channel < 3; ++channel) {
      const f64 fine = mix(full_sample, source.width, source.height, columns[x], rows[y], channel);
      const f64 coarse = mix(half_sample, half_width, half_height, half_columns[x], half_rows[y], channel);
      out[channel] = rounded(coarse * blend + fine * (1 - blend));
    }
  });
}

void overlay_rgb24(const RgbTarget& target, const u32* argb, u32 row_step) {
  if (!target.data || !argb) return;
  each_pixel(target, [&](u32 x, u32 y, u8* out) {
    const u32 value = argb[std::size_t{y} * row_step + x];
    // Alpha is a switch, not a weight: anything short of 255 leaves the target pixel as it was.
    if (value >> 24 != 255) return;
    out[0] = static_cast<u8>(value >> 16);
    out[1] = static_cast<u8>(value >> 8);
    out[2] = static_cast<u8>(value);
  });
}

// Not called by the engine.
f64 area_sample_reference(const RgbSource& source, f64 scale, u32 x, u32 y, u32 channel) {
  if (!(scale > 0) || channel >= 3 || !source.data) return 0;
  // Cutting the area at the source's edge while still dividing by the full footprint makes the
  // outside count as black. At scale 0.5 and width 3, column 1 covers 2 to 4 but sums only 2 to 3,
  // so it comes out half as bright.
  const f64 sum = area_sum(x / scale, std::min((x + 1.0) / scale, f64{static_cast<f64>(source.width)}), y / scale,
                           std::min((y + 1.0) / scale, f64{static_cast<f64>(source.height)}),
                           [&](i64 column, i64 row) { return pixel(source, column, row)[channel]; });
  return sum * scale * scale;
}

f64 footprint_sample_reference(const RgbSource& source, const ScenePlacement& placement, u32 x, u32 y, u32 channel) {
  if (!source.data || !source.width || !source.height || !(placement.scale_x > 0) || !(placement.scale_y > 0) ||
      channel > 2)
    return 0;
  const f64 left = (x - placement.offset_x) / placement.scale_x,
            right = (x + 1 - placement.offset_x) / placement.scale_x;
  const f64 top = (y - placement.offset_y) / placement.scale_y,
            bottom = (y + 1 - placement.offset_y) / placement.scale_y;
  // Here the area isn't cut; cells outside read the nearest edge pixel, and the divisor is the
  // full area.
  const f64 sum = area_sum(left, right, top, bottom, [&](i64 column, i64 row) {
    return pixel(source, clamped(column, source.width), clamped(row, source.height))[channel];
  });
  return sum / ((right - left) * (bottom - top));
}

// Not called by the engine.
ExactChannel exact_channel(const RgbSource& source, const ScenePlacement& placement, u32 width, u32 height,
                           u32 channel) {
  ExactChannel exact{std::vector<f64>(std::size_t{width} * height), width, height};
  auto out = exact.values.begin();
  for (u32 y = 0; y < height; ++y)
    for (u32 x = 0; x < width; ++x) *out++ = footprint_sample_reference(source, placement, x, y, channel);
  return exact;
}

// Not called by the engine.
f64 line_energy(const RgbSource& source, u32 channel) {
  if (channel >= 3 || !source.data) return 0;
  f64 sum = 0;
  for (u32 y = 0; y < source.height; ++y)
    for (u32 x = 0; x < source.width; ++x) sum += pixel(source, x, y)[channel];
  // Two pixels of 255 and one of 51 give 561 / 255 = 2.2.
  return sum / 255;
}

// Not called by the engine.
f64 shimmer(std::span<const RgbSource> frames, std::span<const ExactChannel> exact, u32 channel) {
  if (frames.size() < 2 || exact.size() != frames.size() || channel > 2) return 0;
  const u32 width = frames[0].width, height = frames[0].height;
  const std::size_t size = std::size_t{width} * height;
  if (!size) return 0;
  // Frames and exact values are compared pixel by pixel, so a single mismatch in size makes the
  // whole result 0.
  for (std::size_t i = 0; i < frames.size(); ++i)
    if (!frames[i].data || frames[i].width != width || frames[i].height != height || exact[i].width != width ||
        exact[i].height != height || exact[i].values.size() != size)
      return 0;
  const auto error = [&](std::size_t frame, u32 x, u32 y) {
    return pixel(frames[frame], x, y)[channel] - exact[frame].values[std::size_t{y} * width + x];
  };
  f64 sum = 0;
  for (std::size_t i = 1; i < frames.size(); ++i)
    for (u32 y = 0; y < height; ++y)
      for (u32 x = 0; x < width; ++x) sum += std::abs(error(i, x, y) - error(i - 1, x, y));
  return sum / static_cast<f64>(size * (frames.size() - 1));
}

}  // namespace zq::present::world_renderer
