// Grayed shade: the colours of what can't be pressed now.
#pragma once

#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::ui::frontend_renderer {

struct ScreenResources;

// Nothing on a screen without a palette for it, or without a whole shade table.
void gray_and_shade(Surface& surface, const Rect32& rect, const ScreenResources& screen);

}  // namespace zq::ui::frontend_renderer
