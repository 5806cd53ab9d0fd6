// Pixels: where each lies in a frame.
#pragma once

#include "checks/frames/frame-comparison.h"

namespace zq::app {

// Its three channels.
inline const u8* pixel_at(const FramePicture& frame, i32 x, i32 y) {
  return &frame.pixels[(static_cast<std::size_t>(y) * frame.width + static_cast<std::size_t>(x)) * 3];
}
inline u8* pixel_at(FramePicture& frame, i32 x, i32 y) { return const_cast<u8*>(pixel_at(std::as_const(frame), x, y)); }

}  // namespace zq::app
