// Made input: events of the mouse and the keyboard that fingers and gamepads send in their own place.
#pragma once

#include "app/controls/touch/touch-state.h"

union SDL_Event;

namespace zq::app {

// Sends it down the road of all events. `running` is the flag of the event that caused it, if one did.
void dispatch_made_event(Runtime&, SDL_Event& event, bool* running);

// It belongs to no window, so that its place is taken as one on the frame. `button` of a motion: those that are held.
SDL_Event made_mouse_event(u32 type, u32 mouse, FramePoint at, u8 button, u8 clicks);
SDL_Event made_key_event(u32 key, u16 modifiers, bool down);

// A key for the match itself, past whatever lies over it.
void press_match_key(Runtime&, u32 key, u16 modifiers = 0);

namespace touch_dispatch_access {

void send_mouse(Runtime&, u32 type, FramePoint at, u8 clicks = 1);  // with the left button
void send_click(Runtime&, FramePoint at, u8 clicks);
void move_pointer(Runtime&, FramePoint to);  // over a match, without an event

}  // namespace touch_dispatch_access
}  // namespace zq::app
