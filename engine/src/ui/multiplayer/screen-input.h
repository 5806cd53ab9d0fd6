// Pointer and keys on the multiplayer screens.
#pragma once

#include "ui/multiplayer/screen-host.h"

namespace zq::app {
struct ScreenInput;
}

namespace zq::ui::frontend_multiplayer {

// Places are those of the 640 x 480 screen; text is UTF-8.
i32 control_at(const ScreenHost& host, i32 x, i32 y);  // of the topmost panel; -1 for none
void screen_event(ScreenHost& host, const app::ScreenInput& input);
// A held arrow repeats, a held knob follows the pointer.
void tick_held_slider(ScreenHost& host);

}  // namespace zq::ui::frontend_multiplayer
