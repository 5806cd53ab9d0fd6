// The focus of the keys: the gadget of the open screen that they operate.
#pragma once

#include "ui/gadgets/layout-input.h"
#include "ui/screens/screen.h"

namespace zq::app {

class Runtime;

bool frame_owned_by_package(Runtime&);  // a screen of an extension draws in place of the main menu
bool frontend_has_keyboard(Runtime&);

i32 frontend_focus(Runtime&);  // -1 for none
void move_frontend_focus(Runtime&, ui::gui_input::FocusDirection direction);
// From `start` on, or from the layout's own choice when it is -1. Answers -1 when nothing can have the focus.
i32 frontend_panel_focus(const ui::gui_layout::Layout& layout, i32 start, ui::gui_input::FocusDirection direction);

}  // namespace zq::app
