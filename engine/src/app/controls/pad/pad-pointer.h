// Pad pointer: a gamepad moves the game's pointer and clicks with it, by the events that a mouse would send.
#pragma once

#include "app/controls/pad/pad-state.h"

namespace zq::app::pad_access {

// Of the mouse and the keyboard that a pad stands for.
inline constexpr u32 pad_input_id = 0x70AD;

FramePoint sync_pointer(Runtime&);  // where it is; a real mouse may have moved it
void place_pointer(Runtime&, FramePoint at);
void apply_step(Runtime&, const PointerStep& step, bool with_feel);
// Moves the one in the hand onto metal or a vent that is near. Where a push of the stick has led away from, only a
// press takes it back to.
void settle_building(Runtime&, bool pressed);

// Several buttons of a pad may hold one of the mouse: the first press and the last release count.
void pointer_button(Runtime&, bool primary, bool down);
void note_named_enemy(Runtime&, u16 enemy);  // by the line above the field, which says that a click attacks him
bool pointer_on_build_button(Runtime&);
touch_hud::PointerOn what_pointer_is_on(Runtime&);

}  // namespace zq::app::pad_access
