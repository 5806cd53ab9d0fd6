// Dialogs over a match: they lie on a layer of their own, as large as the canvas.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

f64 match_dialog_scale(const Runtime&);  // pixels of the canvas to one of theirs

// Draws the open dialogs into `pixels`, red, green, blue and how opaque. False when none is open.
bool draw_match_dialogs(Runtime&, i32 width, i32 height, std::vector<u8>& pixels);

}  // namespace zq::app
