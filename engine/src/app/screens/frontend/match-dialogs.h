// Dialogs over a match, or its outcome: they lie on a layer of their own, as large as the canvas.
#pragma once

#include <vector>

#include "base/numbers.h"
#include "ui/display-layout/match-layout.h"

namespace zq::ui::frontend_dialogs {
struct Dialog;
}

namespace zq::app {

class Runtime;

// Pixels of the canvas to one of theirs. It falls with the largest panel that is open, so that every window shows it.
f64 match_dialog_scale(const Runtime&);
f64 match_dialog_scale(const Runtime&, const ui::frontend_dialogs::Dialog&);             // the column may be narrowed
ui::display_layout::Rect room_of_match_dialogs(const ui::display_layout::MatchLayout&);  // on the canvas

// Draws them into `pixels`, red, green, blue and how opaque. False when there are none.
bool draw_match_dialogs(Runtime&, i32 width, i32 height, std::vector<u8>& pixels);

}  // namespace zq::app
