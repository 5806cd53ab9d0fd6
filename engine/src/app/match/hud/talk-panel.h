// Talk panel: where the line that the player is writing is shown, in place of the bottom bar's readout.
#pragma once

#include "ui/display-layout/match-layout.h"

namespace zq::app {

class Runtime;

// On the picture of column and bars, when the line is open and has room there.
void draw_chat_entry(Runtime&);
// On the battlefield, along its lower edge: for letters too tall for the panel, and for a screen without bars.
void draw_risen_chat_line(Runtime&);

i32 risen_chat_line_height(Runtime&);               // 0 while there is none
ui::display_layout::Rect chat_text_area(Runtime&);  // on the canvas, wherever the line is shown

}  // namespace zq::app
