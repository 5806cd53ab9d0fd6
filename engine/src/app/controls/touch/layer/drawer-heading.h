// Drawer heading: the title and the page dots of the build drawer, wherever its controls leave room for them.
#pragma once

#include "app/controls/touch/layer/paint-context.h"

namespace zq::app::touch_paint {

void paint_drawer_heading(const PaintContext& c);

}  // namespace zq::app::touch_paint
