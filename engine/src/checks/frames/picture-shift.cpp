/*
 * Turns frames into brightness values and tries sideways shifts of the earlier picture, keeping
 * the one with the least sum of absolute differences. Whole pixels are tried first, then
 * sixteenths around the best of them.
 */
#include "checks/frames/picture-shift.h"

#include <cmath>
#include <limits>

namespace zq::app {
namespace {

// Every third row is enough.
f64 mismatch(const LumaPicture& now, const LumaPicture& before, const Area& area, const Area& left_out, f64 shift) {
  // Rounds down for negative shifts too, so `part` is from 0 up to 1. A shift of -1.25 gives -2
  // and 0.75: a quarter of the value two columns left and three quarters of the one beside it.
  const f64 whole = std::floor(shift);
  const auto part = static_cast<f32>(shift - whole);
  f64 sum = 0;
  for (i32 y = area.y; y < area.y + area.height; y += 3) {
    const f32* row = now.values.data() + y * i64{now.width};
    // Uses the width of `now`, so both pictures must be equally wide.
    const f32* earlier = before.values.data() + y * i64{now.width} + static_cast<i32>(whole);
    for (i32 x = area.x; x < area.x + area.width; ++x)
      if (!left_out.contains(x, y)) sum += std::abs(row[x] - (earlier[x] * (1 - part) + earlier[x + 1] * part));
  }
  return sum;
}

}  // namespace

LumaPicture luma_of(const FramePicture& frame) {
  LumaPicture luma{frame.width, std::vector<f32>(frame.pixels.size() / 3)};
  const u8* pixel = frame.pixels.data();
  for (f32& value : luma.values) {
    // The Rec. 601 luma weights add up to 1, so values stay within 0 to 255.
    value = 0.299f * pixel[0] + 0.587f * pixel[1] + 0.114f * pixel[2];
    pixel += 3;
  }
  return luma;
}

f64 picture_shift(const LumaPicture& now, const LumaPicture& before, const Area& area, const Area& left_out,
                  i32 reach) {
  f64 best = 0, least = std::numeric_limits<f64>::infinity();
  const auto consider = [&](f64 shift) {
    const f64 found = mismatch(now, before, area, left_out, shift);
    // On a tie the shift that was tried first stays.
    if (found >= least) return;
    least = found;
    best = shift;
  };
  for (i32 shift = -reach; shift <= reach; ++shift) consider(shift);
  const f64 coarse = best;
  // Goes a whole pixel to either side, so it can look one pixel beyond `reach`.
  for (i32 sixteenths = -16; sixteenths <= 16; ++sixteenths) consider(coarse + sixteenths / 16.0);
  return best;
}

}  // namespace zq::app
