// Frame painter: who draws this frame.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

enum class FramePainter : u8 {
  processor,
  processor_and_card,  // the card scales what the processor has drawn
  card,
  metal_view,  // the card, in 3D
};
FramePainter frame_painter(const Runtime&);
FramePainter flat_painter(const Runtime&);  // of menus, the interface, and a battlefield that isn't shown in 3D

// What these two are made of. Everybody else asks them.
bool metal_active(const Runtime&);              // the metal view is live
bool accelerated_presentation(const Runtime&);  // the card scales or draws
bool full_presentation(const Runtime&);         // it draws the battlefield, too

}  // namespace zq::app
