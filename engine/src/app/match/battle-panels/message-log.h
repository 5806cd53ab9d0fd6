// The message log over the battlefield: what units and players say, in its upper left corner.
#pragma once

#include "ui/display-layout/match-layout.h"

namespace zq {
struct MessageEntry;
}

namespace zq::app {

class Runtime;

void draw_match_message_log(Runtime&);
// At a point of the canvas, or so many pixels above or below it; null for none.
MessageEntry* message_at(Runtime&, f32 x, f32 y, f32 reach);
ui::display_layout::Rect message_log_rect(Runtime&, i32 rows);  // on the canvas, as far as there is room

}  // namespace zq::app
