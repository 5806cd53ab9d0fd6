// Window menu: what other desktops offer in the menu of the game's window. X11 has none, so Ctrl+Alt+M opens one.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

union SDL_Event;
struct SDL_Window;

namespace zq::platform::forms {
class Form;
}

namespace zq::app {

class Runtime;

bool shows_forms(SDL_Window* window);              // whether there is a desktop for them
std::uintptr_t native_window(SDL_Window* window);  // as forms know it; 0 where it isn't one of X11

// For the whole process. It replaces an item of the same text.
void add_window_menu_item(const std::string& text, std::function<void(SDL_Window*)> chosen);
bool take_window_menu_key(Runtime&, const SDL_Event&);

// The game stands still until the form is closed. In a session with other machines it runs on, and this returns at
// once: the form must outlive the call. False when there is no desktop to show it on.
bool run_over_game_window(SDL_Window* window, platform::forms::Form& form);

}  // namespace zq::app
