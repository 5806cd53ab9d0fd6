// The picture of the touch controls.
#pragma once

#include "app/controls/touch/layer/paint-context.h"

namespace zq::app::touch_paint {

void paint_controls(const PaintContext&);  // all of the frame

// Its parts.
void paint_control(const PaintContext&, const ControlRect& control);
void paint_rings(const PaintContext&);

}  // namespace zq::app::touch_paint
