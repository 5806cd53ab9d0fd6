// Pad pointer: a gamepad moves the game's pointer and clicks with it, by the events that a mouse would send.
#pragma once

#include "app/controls/pad/pad-state.h"

namespace zq::app::pad_access {

// Of the mouse and the keyboard that a pad stands for.
inline constexpr u32 pad_input_id = 0x70AD;

FramePoint sync_pointer(Runtime&);  // where it is; a real mouse may have moved it
void place_pointer(Runtime&, FramePoint at);
void apply_step(Runtime&, const PointerStep& step, bool with_feel);

// Several buttons of a pad may hold one of the mouse: the first press and the last release count.
void pointer_button(Runtime&, bool primary, bool down);
bool pointer_on_build_button(Runtime&);

}  // namespace zq::app::pad_access
