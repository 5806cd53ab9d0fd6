// Panel focus: which gadget the keys operate, and which one is next in each direction.
#pragma once

#include <string_view>

#include "ui/gadgets/layout-input.h"

namespace zq::ui::gui_input {

struct GadgetPanel;

void set_focus(GadgetPanel& panel, i32 index);
void focus_gadget_by_name(GadgetPanel& panel, std::string_view name);
void focus_text_box(GadgetPanel& panel, i32 index);       // and lets the player type there
void mark_text_box_focus(GadgetPanel& panel, i32 index);  // draws who has the focus
void focus_nearest(GadgetPanel& panel, FocusDirection direction);

}  // namespace zq::ui::gui_input
