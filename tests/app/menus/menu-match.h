// A match whose menus are used with mouse and keys, and an extension that says what kind of match it is.
#pragma once

#include "../match-mouse.h"
#include "app/match/menus/match-menus.h"
#include "checks/match-dialogs/panel-clicks.h"
#include "ui/dialogs/dialog-input.h"

namespace zq::app {

struct MenuMatch : MatchMouse {
  unsigned session = 0;  // bits of `ExtensionState`

  MenuMatch() {
    runtime->extension.user_data = this;
    runtime->extension.state = [](void* user, const Runtime&) { return static_cast<MenuMatch*>(user)->session; };
  }
  ~MenuMatch() override { runtime.reset(); }

  void press(std::initializer_list<const char*> gadgets) {
    for (const char* gadget : gadgets) press_panel_gadget(*runtime, gadget);
  }
  void tap(SDL_Keycode code, bool repeat = false) { key(code, SDL_SCANCODE_UNKNOWN, SDL_KMOD_NONE, repeat); }
  // The names of all dialogs, from the lowest on.
  static std::string panels() {
    std::string names;
    for (const auto& dialog : ui::frontend_dialogs::open_dialogs()) names += (names.empty() ? "" : " ") + dialog.name;
    return names;
  }
  const std::string& status() const { return runtime->state.status_text; }
};

}  // namespace zq::app
