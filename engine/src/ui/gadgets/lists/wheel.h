// Wheel: how far a turn of the mouse wheel scrolls a list. What is selected stays so.
#pragma once

#include "ui/gadgets/gadget-panel.h"

namespace zq::ui::gui_input {

// By how many lines, down if above 0. Touchpads tell a turn in many small parts; `rest` is kept between them.
i32 lines_turned(f32& rest, f32 turn);
void scroll_first_list(GadgetPanel& panel, i32 lines);  // of those that have more lines than they show

}  // namespace zq::ui::gui_input
