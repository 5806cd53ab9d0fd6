// Panel drawing: opens, draws and closes the top layout of a panel, and brings the faces of all of them together.
#pragma once

#include "ui/gadget-render/gadget-renderer.h"

namespace zq::ui::gadget_render {

// What `gui_input::panel_flag` says. False when the layout doesn't fit the display, or too many are open.
bool draw_panel(GadgetRenderer& renderer, GadgetPanel& panel, u32 flags);

// What the display shows below becomes the ground that the next drawing begins with.
void take_ground(GadgetPanel& panel);

// Null without a layout, or before it was opened.
const Surface* panel_face(const GadgetPanel& panel);
// The lowest layout first, each when it was drawn anew or when the given part of the target has to be.
void blit_panel_stack(GadgetPanel& panel, const Surface& target, const Rect32* changed);

}  // namespace zq::ui::gadget_render
