// How a check finds the scroll bars and lists of the open screen, and moves them with the pointer.
#pragma once

#include <string>

#include "checks/synthetic-clicks.h"
#include "present/world/viewport.h"
#include "ui/gadgets/lists/scroll-lists.h"

namespace zq::app {

class Runtime;

// All throw when the screen has no such bar.
const ui::gui_input::ScrollBar& check_scroll_bar(Runtime&, const std::string& name);
void drag_check_knob(Runtime&, const std::string& name, i32 distance);  // in the panel's pixels
void click_check_arrow(Runtime&, const std::string& name, bool forward);

MapPoint scroll_canvas_point(Runtime&, i32 x, i32 y);  // from the layout's coordinates to those of the frame
const ui::gui_input::ScrollList* bound_list(Runtime&, const std::string& name);  // null when there is none
i32 list_line_height(Runtime&);
MapPoint list_row_point(Runtime&, const std::string& name, i32 row);  // of a row that is seen, in a list that is bound

// Does the frame have the bar's knob, in the art that screens share, where the bar says it is?
bool knob_drawn(Runtime&, const present::world_renderer::Surface& frame, const ui::gui_input::ScrollBar& bar);

}  // namespace zq::app
