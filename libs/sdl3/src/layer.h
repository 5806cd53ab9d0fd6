// What the rooms of this layer share.
#pragma once

#include <memory>
#include <string>

#include "sdl2.h"

namespace layer {

// Keeps SDL 2's error text under SDL 3's way of answering: 0 was success.
inline bool ok(int sdl2_result) { return sdl2_result == 0; }

bool windowless();              // the video driver shows nothing: "dummy" or "offscreen"
bool failed(const char* text);  // sets the error and answers false

void push_window_event(SDL_EventType type, SDL_WindowID window, int data1 = 0, int data2 = 0);
void shield_fingers();  // from SDL 2's renderer; before the first event
// Under a layout without Latin letters, the keys that write have the codes of a US keyboard.
SDL_Keycode latin_key(SDL_Scancode place, SDL_Keycode key);
// What a key there puts on the next letter; 0 for one that writes by itself.
SDL_Keycode accent_key(SDL_Scancode place);
void forget_events();  // at the very end
void forget_audio();   // the last user of sound has gone
bool sound_service_is_empty();
void pump_gamepads();  // reports what changed on virtual pads
void forget_gamepads();
bool take_controller_event(const sdl2::SDL_Event& event);      // true when it was one of a real pad
sdl2::SDL_GameController* real_controller(SDL_JoystickID id);  // null for a pad that a program has attached
SDL_GamepadType type_of_controller(sdl2::SDL_GameController* controller);
void forget_windows();
void tell_least_size(void* x11_display, unsigned long x11_window, int w, int h);

// A stream over one end of a pipe. It closes the descriptor.
SDL_IOStream* open_pipe(int descriptor);

}  // namespace layer
