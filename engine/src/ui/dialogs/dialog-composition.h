// Dialog composition: open dialogs as pixels, over a frame or on a layer of their own.
#pragma once

#include "ui/dialogs/dialog-stack.h"

namespace zq::ui::frontend_dialogs {

// The lowest first, each over what it darkens.
void compose_dialogs(present::world_renderer::Surface& frame);

// Red, green, blue and opacity; where no dialog is, nothing.
std::vector<u8> dialog_layer(u32 width, u32 height);

}  // namespace zq::ui::frontend_dialogs
