// The highest dialog as a player meets it: where it is on the canvas, what it says, and clicks on it.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "app/match/view/camera/match-camera.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::app {

class Runtime;

bool top_panel_is(std::string_view name);                      // as its file is called, without the ending
const ui::gui_layout::Gadget* panel_gadget(std::string_view);  // the first that is shown; null for none
std::string panel_file();                                      // with its folder
std::vector<std::string> panel_buttons();                      // that are shown, from the top down
std::string panel_text(std::string_view gadget);               // of a label or button; empty for none
bool panel_gadget_greyed(std::string_view gadget);

i32 first_canvas_pixel(i32 own, f64 scale);  // of those that show a dialog's column or row

// Both draw the dialogs first, which places them. They throw without a dialog, or without that gadget.
Rect32 open_panel_rect(Runtime&);
Rect32 panel_gadget_rect(Runtime&, std::string_view gadget);

inline MapPoint middle_of(const Rect32& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }
void press_panel_gadget(Runtime&, std::string_view gadget);  // with the pointer, in its middle

}  // namespace zq::app
