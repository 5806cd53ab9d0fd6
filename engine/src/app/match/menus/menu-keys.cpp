/*
 * Sorts the keys and the wheel while a match menu is shown, before the dialogs get them. True
 * means that an event is used up, even if nothing came of it; false passes it on. The order of the
 * tests matters: repeats go first, then keys that work behind the menu, then Enter, and Escape
 * last. Escape and Enter answer an open question with No through the same gadget press as a click.
 */
#include "app/match/menus/menu-keys.h"

#include <SDL3/SDL.h>

#include "app/controls/input/match-hotkeys.h"
#include "app/controls/input/match-pointer.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/menus/team-menu.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/profile-layers.h"
#include "ui/dialogs/dialog-input.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;

bool is_enter(const SDL_KeyboardEvent& key) { return key.key == SDLK_RETURN || key.key == SDLK_KP_ENTER; }

// SDL gives letter keys their lower-case code whether or not Shift is held, so one range will do.
bool is_letter(const SDL_KeyboardEvent& key) { return key.key >= SDLK_A && key.key <= SDLK_Z; }

// The blank and the quick keys. What they write comes as text, too.
bool presses_buttons(const SDL_KeyboardEvent& key) { return is_enter(key) || key.key == SDLK_SPACE || is_letter(key); }

// The name in escdefault counts only if the panel really has such a gadget.
bool names_escape_button(const dialogs::Dialog* dialog) {
  const auto* panel = dialog ? std::get_if<ui::gui_layout::PanelFields>(&dialog->root().fields) : nullptr;
  return panel && dialog_find(*dialog, panel->escdefault) >= 0;
}

// A key that is held must not press its way through one panel after another.
bool presses_again(const SDL_KeyboardEvent& key, bool panel_on_top) {
  if (!key.repeat) return false;
  if (presses_buttons(key) || key.key == SDLK_ESCAPE) return true;
  // Held arrows may go on repeating; other repeats stop here only while no further dialog lies
  // over the menu.
  return panel_on_top && key.key != SDLK_UP && key.key != SDLK_DOWN && key.key != SDLK_LEFT && key.key != SDLK_RIGHT;
}

}  // namespace

bool take_match_menu_event(Runtime& runtime, const SDL_Event& event) {
  if (runtime.state.screen != Screen::match || !match_menu_shown(runtime) || engine_settings_dialog(runtime))
    return false;
  const MatchMenus& menus = *runtime.menus.get();
  // False when another dialog, opened later, lies above the menu's panels.
  const bool on_top = dialogs::dialog_count() <= menus.end;
  if (event.type == SDL_EVENT_MOUSE_WHEEL && on_top) {
    if (!take_metal_event(runtime, event)) turn_match_wheel(runtime, event);
    return true;
  }
  const SDL_KeyboardEvent& key = event.key;
  // The type is tested first, because event.key holds a key only for key events.
  if (event.type != SDL_EVENT_KEY_DOWN ||
      opens_mod_options(ui_rules(runtime), static_cast<i32>(key.key), static_cast<u16>(key.mod))) {
    return false;
  }
  // Comes before the test of on_top, so that a held Enter, blank, letter or Escape can't press
  // through a dialog above the menu either.
  if (presses_again(key, on_top)) return true;
  if (!on_top) return false;
  if (take_metal_event(runtime, event)) return true;
  if (works_in_match_menu(key)) return handle_match_hotkey(runtime, key);
  if (is_enter(key) && enter_match_menu(runtime)) return true;
  const bool command = key.mod & (SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI);
  if (command && (is_enter(key) || key.key == SDLK_SPACE)) return true;  // which presses no button
  if (is_enter(key)) return false;
  const bool pad = key.which == pad_access::pad_input_id;  // it has no letters
  // Over a battle that was interrupted, Space, Tab and the arrows are swallowed, while letters,
  // Escape and the pad's keys go on.
  if (question_interrupts_battle(runtime) && !pad && !is_letter(key) && key.key != SDLK_ESCAPE) return true;
  if (key.key == SDLK_TAB && team_panel_open(runtime)) {
    toggle_team_menu(runtime);
    return true;
  }
  if (key.key != SDLK_ESCAPE) return false;
  // Escape is left to the panel if that names a button for it, unless a question or the team panel
  // is open, which have their own way out.
  if (!match_question_open(runtime) && !team_panel_open(runtime) && names_escape_button(dialogs::dialog_top()))
    return false;
  escape_match_menu(runtime);
  return true;
}

void escape_match_menu(Runtime& runtime) {
  if (team_panel_open(runtime)) return escape_team_panel(runtime);
  // Goes back to play only if there was no question to answer.
  if (!enter_match_menu(runtime)) resume_match_pause(runtime);
}

bool enter_match_menu(Runtime& runtime) {
  if (!match_question_open(runtime)) return false;
  activate_pause_gadget(runtime, "CHOICE2");
  return true;
}

bool question_interrupts_battle(const Runtime& runtime) {
  const MatchMenus* menus = runtime.menus.get();
  return menus && menus->opened_by_close && !menus->menu_shown_before_close;
}

}  // namespace zq::app
