// Picture shift: how far a picture has moved sideways against an earlier one, to a sixteenth of a pixel.
#pragma once

#include <vector>

#include "checks/frames/frame-comparison.h"

namespace zq::app {

struct LumaPicture {
  u32 width = 0;
  std::vector<f32> values;
};
LumaPicture luma_of(const FramePicture& frame);

// Above 0 when it moved left, by `reach` at most. `area` must keep more than that away from the pictures' sides.
f64 picture_shift(const LumaPicture& now, const LumaPicture& before, const Area& area, const Area& left_out, i32 reach);

}  // namespace zq::app
