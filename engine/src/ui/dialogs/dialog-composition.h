// Dialog composition: open dialogs as pixels, over a frame or on a layer of their own.
#pragma once

#include "present/world/viewport.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::ui::frontend_dialogs {

enum class DialogsDrawn : u8 { all, column, others, top };

// The lowest first, each over what it darkens. One that can't be drawn is reported and closed. Pixels of exactly the
// `key` colour count as nothing; null for none.
void compose_stack(present::world_renderer::Surface& frame, const u8* key = nullptr,
                   DialogsDrawn which = DialogsDrawn::all);

// Red, green, blue and opacity; where no dialog is, nothing.
std::vector<u8> dialog_draw_layer(u32 width, u32 height, DialogsDrawn which = DialogsDrawn::all);
// Puts black below the layer in a part of it, if the lowest dialog darkens what lies below. 255 is all black.
void dialog_shade_layer_below(std::vector<u8>& layer, i32 width, i32 height, const Rect32& rect, u8 amount);

}  // namespace zq::ui::frontend_dialogs
