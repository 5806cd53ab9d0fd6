// Frame painter: who draws this frame.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

enum class FramePainter : u8 {
  processor,
  processor_and_card,  // the card scales what the processor has drawn
  card,
  native_view,  // the card, in 3D
};
FramePainter frame_painter(const Runtime&);

}  // namespace zq::app
