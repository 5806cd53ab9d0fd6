// Host window: its size and place on the display, full screen, and the pointer that stays inside then.
#pragma once

#include <SDL3/SDL.h>

#include "base/numbers.h"
#include "ui/engine-settings/screen-size.h"

namespace zq::app {

using ui::engine_settings::ScreenSize;

// The switch to full screen and back, which the display confirms some time later.
struct FullScreenSwitch {
  bool target = false;  // as last asked for
  bool pending = false;
  u64 requested_at = 0;                          // milliseconds of SDL's clock
  SDL_Scancode held_key = SDL_SCANCODE_UNKNOWN;  // the Enter of Alt+Enter, while it is down
  SDL_DisplayID display = 0;                     // where the window was last in full screen
  bool restore = false;                          // the window is still to be brought onto its display
  u64 restore_since = 0;
};

// True when the event was Alt+Enter, its repetition or its end. The window may be null.
bool take_full_screen_event(SDL_Window* window, FullScreenSwitch& full_screen, const SDL_Event& event);
bool switch_full_screen(SDL_Window* window, FullScreenSwitch& full_screen);  // false when SDL refuses

void keep_pointer_on_screen(SDL_Window* window);  // while it is full screen and has the focus
void release_pointer(SDL_Window* window);

// Moves what is not wholly inside the bounds, and makes it smaller where that is allowed.
SDL_Rect window_on_display(SDL_Rect window, const SDL_Rect& bounds, bool resizable);
// False when it is too early; true when nothing is left to do.
bool bring_window_on_display(SDL_Window* window, SDL_DisplayID display);

ScreenSize desktop_size();
ScreenSize usable_window_area();
ScreenSize default_window_size(ScreenSize usable);
void report_window_size(SDL_Window* window, ScreenSize desktop, bool in_game_mode);
// The display's mode for full screen, and full screen itself when it is asked for.
void take_screen_size(SDL_Window* window, ScreenSize size, bool full_screen);

}  // namespace zq::app
