// Covered edges: how far the controls of a phone come in over the battlefield.
#pragma once

#include "ui/touch/viewport.h"

namespace zq::ui::touch_hud {

// By the controls that always show, and by `reach` around them, where a finger still means the control.
display_layout::Insets covered_edges(const Viewport& view, i32 reach);

}  // namespace zq::ui::touch_hud
