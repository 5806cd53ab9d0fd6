// The way of an 8-bit frame to the window.
#pragma once

#include "present/surface.h"

namespace zq::app {

class Runtime;

struct IndexedFrame {
  const u8* pixels = nullptr;
  i32 pitch = 0, width = 0, height = 0;
};
void present_indexed_frame(Runtime&, const IndexedFrame& frame, const Palette& palette);

}  // namespace zq::app
