// Panel opening: finds the art of every gadget when a layout opens, and makes room for it.
#pragma once

#include "ui/gadget-render/gadget-renderer.h"

namespace zq::ui::gadget_render {

void find_gadget_art(GadgetRenderer& renderer, GadgetPanel& panel);
void forget_gadget_art(GadgetPanel& panel);

}  // namespace zq::ui::gadget_render
