/*
 * Keeps a program-wide table of named actions and offers it as a form of buttons on Ctrl, left Alt
 * and M. The chosen action runs after the form has closed. Showing a form over the game window,
 * with the pointer released meanwhile, is a separate function that other forms can use too.
 */
#include "app/input/window-menu.h"

#include <SDL3/SDL.h>

#include <iostream>
#include <map>
#include <optional>
#include <string_view>
#include <vector>

#include "app/frontend/frontend-services.h"
#include "app/pad/pad-devices.h"
#include "app/runtime/runtime.h"
#include "app/startup/host-window.h"
#include "app/touch/touch-state.h"
#include "platform/forms/loop.h"

namespace zq::app {
namespace {

namespace forms = platform::forms;
using Chosen = std::function<void(SDL_Window*)>;

std::map<std::string, Chosen>& items() {
  // The table is created on first use, so items may be added at any time. It is sorted by text,
  // which sets the order of the buttons.
  static std::map<std::string, Chosen> all;
  return all;
}

// Under Wayland a form is a window of its own, which doesn't know the game's.
bool on_a_desktop(SDL_Window* window) {
  const char* driver = SDL_GetCurrentVideoDriver();
  return native_window(window) || (window && driver && driver == std::string_view{"wayland"});
}

// Nothing when the menu can't be shown.
std::optional<Chosen> ask(SDL_Window* window) {
  // Two results differ here: no value means that the form couldn't be shown, and an empty function
  // means that it was closed without a choice.
  constexpr int first_item = 100, margin = 12, width = 240, height = 32, pitch = height + 8;
  const int count = static_cast<int>(items().size());
  // Two items need 24 for margins, 80 for their rows and 32 for Close, 136 in all.
  forms::Form form{{"Window menu", width + 2 * margin, 2 * margin + count * pitch + height}};
  int row = 0;
  for (const auto& item : items()) {
    form.add(first_item + row, forms::Kind::button, {margin, margin + row * pitch, width, height}, item.first);
    ++row;
  }
  form.add(forms::cancel_id, forms::Kind::button, {margin, margin + row * pitch, width, height}, "Close");
  Chosen chosen;
  form.on_command = [&](int id, forms::Notice) {
    // The caption doubles as the key of the table, so it must stay equal to the item's text.
    if (id >= first_item) chosen = items().at(form.at(id).text);
    form.hide();
  };
  if (!run_over_game_window(window, form)) return {};
  return chosen;
}

}  // namespace

// Zero stands for no window or one without an X11 number.
std::uintptr_t native_window(SDL_Window* window) {
  if (!window) return 0;
  return static_cast<std::uintptr_t>(
      SDL_GetNumberProperty(SDL_GetWindowProperties(window), SDL_PROP_WINDOW_X11_WINDOW_NUMBER, 0));
}

// Adding the same text again replaces its action.
void add_window_menu_item(const std::string& text, Chosen chosen) { items()[text] = std::move(chosen); }

bool take_window_menu_key(Runtime& runtime, const SDL_Event& event) {
  if (event.type != SDL_EVENT_KEY_DOWN || event.key.key != SDLK_M) return false;
  if (!(event.key.mod & SDL_KMOD_CTRL) || !(event.key.mod & SDL_KMOD_LALT))
    return false;  // the right one types letters
  if (items().empty() || !on_a_desktop(runtime.sdl.window)) return false;
  const std::optional<Chosen> chosen = ask(runtime.sdl.window);
  constexpr i32 message_width = 320;
  if (!chosen) show_frontend_message(runtime, "The window menu needs an X11 display, such as Xwayland.", message_width);
  if (chosen && *chosen) (*chosen)(runtime.sdl.window);
  // Touch and pad are told even if nothing was chosen.
  touch_screen_changed(runtime);
  pad_screen_changed(runtime);
  return true;
}

bool run_over_game_window(SDL_Window* window, forms::Form& form) {
  if (!on_a_desktop(window) || !form.show(native_window(window))) {
    std::cerr << "warning: cannot create the window \"" << form.setup().title << "\"\n";
    return false;
  }
  release_pointer(window);
  forms::run_modal(form, [] {
    SDL_PumpEvents();
    SDL_FlushEvents(SDL_EVENT_KEY_DOWN, SDL_EVENT_MOUSE_WHEEL);  // they were not meant for the game
    // Quit and close requests are only looked at, so they end the form and stay queued for the
    // game.
    return !SDL_HasEvent(SDL_EVENT_QUIT) && !SDL_HasEvent(SDL_EVENT_WINDOW_CLOSE_REQUESTED);
  });
  keep_pointer_on_screen(window);
  return true;
}

}  // namespace zq::app
