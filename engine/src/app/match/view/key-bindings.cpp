/*
 * Loads the player's keyboard profile, offers the panel that edits it, and answers whether a key
 * is held. The questions build on each other: writes_in_match feeds keys_remapped, which tells
 * match_key_down whether the profile counts at this moment, and the control keys are looked up
 * through that. So a change to the conditions in keys_remapped reaches all of them.
 */
#include "app/match/view/key-bindings.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <memory>
#include <optional>

#include "app/controls/input/window-menu.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/chat-line.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/whiteboard.h"
#include "ui/controls/keyboard-file.h"
#include "ui/controls/keyboard-panel.h"

namespace zq::app {
namespace {

using kry::controls::KeyboardPanel;
using ui::gui_input::ControlKey;

constexpr const char* menu_item = "Keyboard controls\u2026";

}  // namespace

void load_key_bindings(const std::filesystem::path& folder) {
  const std::filesystem::path file = folder / kry::controls::profile_file_name;
  kry::controls::Profile profile;
  std::string error;
  // The profile is put to use only if it loaded. What went wrong stays in `error`, which the panel
  // is given later.
  if (load_profile(file, profile, error)) set_profile(profile, error);
  // It is made when it is first asked for, in the language that is spoken by then.
  const auto panel = std::make_shared<std::optional<KeyboardPanel>>();
  // The callback outlives this function, so it holds copies of the path and the error. Its own
  // copies share one panel through the pointer.
  add_window_menu_item(menu_item, [file, error, panel](SDL_Window* window) {
    // Made at the first opening only; later ones begin the same panel anew.
    if (!*panel) panel->emplace(file, error);
    (*panel)->begin();
    run_over_game_window(window, (*panel)->form());
  });
}

bool writes_in_match(const Runtime& runtime) {
  const WhiteboardState* board = runtime.whiteboard.get();
  return chat_open(runtime) || (board && board->typing);
}

bool keys_remapped(const Runtime& runtime) {
  return runtime.state.screen == Screen::match && !match_menu_shown(runtime) && !writes_in_match(runtime);
}

bool match_key_down(const Runtime& runtime, int scancode) {
  return kry::controls::key_down(static_cast<SDL_Scancode>(scancode), keys_remapped(runtime));
}

bool control_key_down(const Runtime& runtime, ControlKey key) {
  // One key of the list is enough, so left and right Shift count alike, and each goes through the
  // profile.
  const auto any_down = [&runtime](std::initializer_list<SDL_Scancode> codes) {
    return std::ranges::any_of(codes, [&runtime](SDL_Scancode code) { return match_key_down(runtime, code); });
  };
  switch (key) {
    case ControlKey::shift:
      return any_down({SDL_SCANCODE_LSHIFT, SDL_SCANCODE_RSHIFT});
    case ControlKey::control:
      return any_down({SDL_SCANCODE_LCTRL, SDL_SCANCODE_RCTRL});
    case ControlKey::alt:
      return any_down({SDL_SCANCODE_LALT, SDL_SCANCODE_RALT});
    case ControlKey::space:
      return any_down({SDL_SCANCODE_SPACE});
    case ControlKey::left:
      return any_down({SDL_SCANCODE_LEFT});
    case ControlKey::up:
      return any_down({SDL_SCANCODE_UP});
    case ControlKey::right:
      return any_down({SDL_SCANCODE_RIGHT});
    case ControlKey::down:
      return any_down({SDL_SCANCODE_DOWN});
  }
  // Reached only by a value that is none of the named keys.
  return false;
}

bool boards_key_down(const Runtime& runtime) {
  // match_key_down still answers while the player writes, merely without the profile. The first
  // test keeps a space typed in chat from showing the boards.
  return keys_remapped(runtime) && match_key_down(runtime, SDL_SCANCODE_SPACE);
}

}  // namespace zq::app
