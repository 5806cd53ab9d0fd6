#include "app/controls/input/window-menu.h"

#include <SDL3/SDL.h>

#include <iostream>
#include <map>
#include <memory>
#include <string_view>

#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/runtime/runtime.h"
#include "app/core/window/host-window.h"
#include "app/drawing/output/render.h"
#include "app/match/match-clock.h"
#include "app/outside/control/local-control.h"
#include "app/screens/frontend/frontend-services.h"
#include "base/scoped-value.h"
#include "data/languages.h"
#include "platform/forms/loop.h"

namespace zq::app {
namespace {

namespace forms = platform::forms;
using data::languages::interface_text;
using Chosen = std::function<void(SDL_Window*)>;

std::map<std::string, Chosen>& items() {
  static std::map<std::string, Chosen> all;
  return all;
}

// The game stands still under a form, but without a compositor it has to paint again what the form uncovers.
class Repainter {
 public:
  explicit Repainter(Runtime& runtime) : runtime_(runtime) { SDL_AddEventWatch(watch, &runtime_); }
  ~Repainter() { SDL_RemoveEventWatch(watch, &runtime_); }
  Repainter(const Repainter&) = delete;
  Repainter& operator=(const Repainter&) = delete;

 private:
  static bool watch(void* runtime, SDL_Event* event) {
    if (event->type != SDL_EVENT_WINDOW_EXPOSED) return true;
    try {
      render(*static_cast<Runtime*>(runtime));
    } catch (const std::exception& error) {  // it must not pass through SDL
      std::cerr << "warning: cannot paint the game under a window: " << error.what() << '\n';
    }
    return true;
  }

  Runtime& runtime_;
};

// The other machines of a session do not wait, so there the menu and what it opens stand beside the running game.
bool game_runs_on = false;
Runtime* waiting_game = nullptr;  // under the menu and what it opens

std::unique_ptr<forms::Form> make_menu(std::function<void(const Chosen&)> take) {
  constexpr int first_item = 100, margin = 12, width = 240, height = 32, pitch = height + 8;
  const int count = static_cast<int>(items().size());
  auto menu = std::make_unique<forms::Form>(forms::Setup{std::string{interface_text("Window menu")}, width + 2 * margin,
                                                         2 * margin + count * pitch + height});
  forms::Form& form = *menu;
  int row = 0;
  for (const auto& item : items()) {
    form.add(first_item + row, forms::Kind::button, {margin, margin + row * pitch, width, height},
             interface_text(item.first));
    ++row;
  }
  form.add(forms::cancel_id, forms::Kind::button, {margin, margin + row * pitch, width, height},
           interface_text("Close"));
  form.on_command = [&form, take = std::move(take)](int id, forms::Notice) {
    form.hide();
    if (id >= first_item) take(std::next(items().begin(), id - first_item)->second);
  };
  return menu;
}

// Both are false when the menu can't be shown.
bool ask_beside_game(Runtime& runtime) {
  static std::unique_ptr<forms::Form> menu;
  menu = make_menu([&runtime](const Chosen& chosen) { chosen(runtime.sdl.window); });
  return run_over_game_window(runtime.sdl.window, *menu);
}

bool ask_over_game(SDL_Window* window) {
  Chosen chosen;
  if (!run_over_game_window(window, *make_menu([&](const Chosen& item) { chosen = item; }))) return false;
  if (chosen) chosen(window);
  return true;
}

// Keys that come to the game were not meant for it. Where no desktop gives a form the keyboard, Escape is among them.
bool left_by_key() {
  bool left = false;
  for (SDL_Event event; SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_EVENT_KEY_DOWN, SDL_EVENT_KEY_DOWN) > 0;) {
    left |= event.key.key == SDLK_ESCAPE;
  }
  return left;
}

// Who has only a pad leaves with B. Its other buttons do nothing here, nor in the game afterwards.
bool left_by_pad() {
  bool left = false;
  for (SDL_Event event;
       SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_EVENT_GAMEPAD_BUTTON_DOWN, SDL_EVENT_GAMEPAD_BUTTON_DOWN) > 0;) {
    left |= event.gbutton.button == SDL_GAMEPAD_BUTTON_EAST;
  }
  return left;
}

void open_window_menu(Runtime& runtime) {
  const Repainter repainter{runtime};
  const base::ScopedValue waiting{waiting_game, &runtime};
  game_runs_on = current_extension_state(runtime) & network_session;
  constexpr i32 message_width = 320;
  if (!(game_runs_on ? ask_beside_game(runtime) : ask_over_game(runtime.sdl.window)))
    show_frontend_message(runtime, "The window menu needs an X11 display, such as Xwayland.", message_width);
  touch_screen_changed(runtime);
  pad_screen_changed(runtime);
}

}  // namespace

// Under Wayland a form is a window of its own, which doesn't know the game's.
bool shows_forms(SDL_Window* window) {
  const char* driver = SDL_GetCurrentVideoDriver();
  return native_window(window) || (window && driver && driver == std::string_view{"wayland"});
}

std::uintptr_t native_window(SDL_Window* window) {
  if (!window) return 0;
  return static_cast<std::uintptr_t>(
      SDL_GetNumberProperty(SDL_GetWindowProperties(window), SDL_PROP_WINDOW_X11_WINDOW_NUMBER, 0));
}

void add_window_menu_item(const std::string& text, Chosen chosen) {
  forms::use_dark_colours();  // as the game's own dialogs have them
  items()[text] = std::move(chosen);
}

bool take_window_menu_key(Runtime& runtime, const SDL_Event& event) {
  if (event.type != SDL_EVENT_KEY_DOWN || event.key.key != SDLK_M) return false;
  if (!(event.key.mod & SDL_KMOD_CTRL) || !(event.key.mod & SDL_KMOD_LALT))
    return false;  // the right one types letters
  if (items().empty() || !shows_forms(runtime.sdl.window)) return false;
  open_window_menu(runtime);
  return true;
}

bool run_over_game_window(SDL_Window* window, forms::Form& form) {
  release_pointer(window);  // before the form is there to be clicked
  if (!shows_forms(window) || !form.show(native_window(window))) {
    std::cerr << "warning: cannot create the window \"" << form.setup().title << "\"\n";
    keep_pointer_on_screen(window);
    return false;
  }
  if (game_runs_on) return true;
  forms::run_modal(form, [] {
    if (waiting_game) answer_local_control(*waiting_game);
    SDL_PumpEvents();
    const bool left = left_by_key() || left_by_pad();
    SDL_FlushEvents(SDL_EVENT_KEY_DOWN, SDL_EVENT_MOUSE_WHEEL);
    SDL_FlushEvents(SDL_EVENT_FINGER_DOWN, SDL_EVENT_FINGER_CANCELED);
    return !left && !SDL_HasEvent(SDL_EVENT_QUIT) && !SDL_HasEvent(SDL_EVENT_WINDOW_CLOSE_REQUESTED);
  });
  keep_pointer_on_screen(window);
  return true;
}

}  // namespace zq::app
