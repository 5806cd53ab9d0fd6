// Clicks of the program itself on its menus, for checks and runs without a window.
#pragma once

#include <SDL3/SDL.h>

#include <string_view>

#include "app/match/view/camera/match-camera.h"
#include "base/numbers.h"

namespace zq::app {

class Runtime;

// Throws when there is no such button, or when it does not take the click.
void exercise_click(Runtime&, std::string_view name);
// After a check has played a skirmish that was set up there.
void return_to_skirmish_menu(Runtime&);

// Events as the system sends them, at a point of the frame. Throws when one ends the run.
void send_check_pointer(Runtime&, u32 type, MapPoint at, u8 button = 0, u8 clicks = 1);
void click_check_point(Runtime&, MapPoint at, u8 button = SDL_BUTTON_LEFT);  // moves there, presses and releases it
void drag_check_pointer(Runtime&, MapPoint from, MapPoint to);               // with the left button
SDL_Event check_wheel_event(const Runtime&, f32 x, f32 y, f32 notches, bool flipped = false);
bool goes_on_after(Runtime&, SDL_Event event);  // false when it ends the run
bool goes_on_after(Runtime&, u32 type);         // an event that is nothing but its type
// By the character on the key.
SDL_Event check_key_event(const Runtime&, u32 key, bool down = true, u16 modifiers = 0);
void press_check_key(Runtime&, u32 key);
void release_check_key(Runtime&, u32 key);
void tap_check_key(Runtime&, u32 key);
void type_check_text(Runtime&, const char* text);

}  // namespace zq::app
