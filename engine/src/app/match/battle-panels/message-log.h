// The message log over the battlefield: what units and players say, in its upper left corner.
#pragma once

#include "ui/display-layout/match-layout.h"

namespace zq::app {

class Runtime;

void draw_match_message_log(Runtime&);
ui::display_layout::Rect message_log_rect(Runtime&, i32 rows);  // on the canvas, as far as there is room

}  // namespace zq::app
