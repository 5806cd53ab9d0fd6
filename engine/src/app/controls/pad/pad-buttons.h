// Pad buttons: from the moment one goes down, through its hold, to the moment it comes up.
#pragma once

#include "app/controls/pad/pad-state.h"

namespace zq::app::pad_access {

void take_button(Runtime&, PadButton button, bool down);
void advance_holds(Runtime&);  // each frame

// As if nothing were held, and nothing comes of it. A box that is being drawn ends only with `release_mouse`.
void forget_held(Runtime&, bool release_mouse);

}  // namespace zq::app::pad_access
