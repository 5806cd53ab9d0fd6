/*
 * Finds the one thing that a key press does outside the controls of a match. The press is offered
 * to the match first, then noted as typed text, and then runs down a chain of screen defaults,
 * focus moves, the focused button, Escape and quick keys, where the first taker ends it. The focus
 * is an index into the layout of the frontend view, negative when nothing has it. The typed
 * characters sit in a window of that same view, which the hidden codes are read from.
 */
#include "app/controls/input/keys.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/input/frontend-pointer.h"
#include "app/controls/input/match-hotkeys.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/campaign/briefing.h"
#include "app/screens/campaign/campaign-panels.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/map-list-host.h"
#include "app/screens/frontend/options-screens.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/saves/load-screen.h"
#include "base/ascii.h"
#include "ui/campaign/campaign-setup.h"

namespace zq::app {
namespace {

using ui::gui_input::FocusDirection;

// With one of these held, a key presses no button here. Shift is left out, so Shift with Return
// still does.
constexpr SDL_Keymod commands = SDL_KMOD_CTRL | SDL_KMOD_ALT | SDL_KMOD_GUI;

// Null for a gadget of another kind, an inactive one or a grayed one. The result points into the
// gadget itself, so it lasts no longer than the layout does.
const ui::gui_layout::ButtonFields* pressable_button(const ui::gui_layout::Gadget& gadget) {
  const auto* button = std::get_if<ui::gui_layout::ButtonFields>(&gadget.fields);
  return button && gadget.common.active && !button->grayedout ? button : nullptr;
}

// The sign is tested before the cast, as a focus of -1 would turn into a huge index.
bool button_focused(Runtime& runtime) {
  const i32 focus = frontend_focus(runtime);
  return focus >= 0 && pressable_button(frontend_view(runtime).resources.layout[static_cast<std::size_t>(focus)]);
}

// Looks the character up from the key's place and modifiers, so that Shift counts. Only 32 to 126
// are kept, and small letters become capitals: c is 99, and 99 - 97 + 65 gives 67, which is C.
void note_typed_character(Runtime& runtime, const SDL_KeyboardEvent& key) {
  if (frontend_view(runtime).typed_keys == TypedKeys::ignored) return;
  const SDL_Keycode typed = SDL_GetKeyFromScancode(key.scancode, key.mod, false);
  if (typed < 32 || typed > 126) return;
  record_typed_key(runtime, static_cast<u8>(typed >= 'a' && typed <= 'z' ? typed - 'a' + 'A' : typed));
}

bool campaign_lists_open(const Runtime& runtime) {
  return runtime.state.screen == Screen::new_campaign || runtime.state.screen == Screen::any_mission;
}

// The arrows leave a list or a surface alone. Those of a gamepad would be stuck there, so they lead on, and to nothing
// that it can't press.
bool move_focus(Runtime& runtime, const SDL_KeyboardEvent& key) {
  const bool pad = key.which == pad_access::pad_input_id;
  // Tab moves the focus from anywhere, but an arrow of the keyboard does so only from a button
  // that can be pressed, or when nothing has the focus.
  const bool plain = pad || frontend_focus(runtime) < 0 || button_focused(runtime);
  FocusDirection direction;
  if (key.key == SDLK_TAB) {
    direction = (key.mod & SDL_KMOD_SHIFT) ? FocusDirection::previous : FocusDirection::next;
  } else if (plain && key.key == SDLK_LEFT) {
    direction = FocusDirection::previous;
  } else if (plain && key.key == SDLK_RIGHT) {
    direction = FocusDirection::next;
  } else if (plain && key.key == SDLK_UP) {
    direction = FocusDirection::up;
  } else if (plain && key.key == SDLK_DOWN) {
    direction = FocusDirection::down;
  } else {
    return false;
  }
  // A keyboard stops after one step. A gamepad goes on until it reaches a button that it can
  // press, and the count of gadgets bounds the search on a screen that has none.
  for (std::size_t i = 0; i < frontend_view(runtime).resources.layout.size(); ++i) {
    move_frontend_focus(runtime, direction);
    if (!pad || button_focused(runtime) || campaign_lists_open(runtime)) break;
  }
  rebuild_surface(runtime);
  return true;
}

// Return and Space press the focused button. With no focus, Return only places it, and Space is
// left to the caller. Repeats are refused, so a Return held across a change of screen doesn't
// press a button on the next one.
bool press_frontend_focus_key(Runtime& runtime, const SDL_KeyboardEvent& key) {
  const bool enter = key.key == SDLK_RETURN || key.key == SDLK_KP_ENTER;
  if ((!enter && key.key != SDLK_SPACE) || key.repeat || (key.mod & commands)) return false;
  if (button_focused(runtime)) {
    press_frontend_button(runtime, static_cast<std::size_t>(frontend_focus(runtime)));
    return true;
  }
  if (frontend_focus(runtime) >= 0 || !enter) return false;
  move_frontend_focus(runtime, FocusDirection::next);
  rebuild_surface(runtime);
  return true;
}

// Such a letter presses no button, or the word could not be typed where a button has one of its letters.
bool spells_hidden_word(Runtime& runtime) {
  const FrontendView& view = frontend_view(runtime);
  return view.typed_keys == TypedKeys::single_player_code && offers_any_mission(runtime) &&
         ui::campaign::goes_on_with_cheat_code({reinterpret_cast<const char*>(view.typed.data()), view.typed.size()});
}

bool press_frontend_quick_key(Runtime& runtime, const SDL_KeyboardEvent& key) {
  // The range is checked before the key is cut down to a char. F1 is 0x4000003A, and its low byte
  // alone would pass for a colon.
  if (key.repeat || (key.mod & commands) || key.key < 1 || key.key > 126) return false;
  const auto& layout = frontend_view(runtime).resources.layout;
  // Gadget 0 is passed over, and of two buttons with the same letter the earlier one wins.
  for (std::size_t i = 1; i < layout.size(); ++i) {
    const auto* button = pressable_button(layout[i]);
    if (!button || !button->quickkey) continue;
    if (base::lower(static_cast<char>(button->quickkey)) != base::lower(static_cast<char>(key.key))) continue;
    press_frontend_button(runtime, i);
    return true;
  }
  return false;
}

void escape(Runtime& runtime) {
  switch (runtime.state.screen) {
    case Screen::main_menu:
    case Screen::match:
      return;
    case Screen::map_selection:
      return close_map_modal(runtime);
    case Screen::new_campaign:
    case Screen::any_mission:
      return load(runtime, Screen::single_player);
    case Screen::campaign_end:
      return load(runtime, Screen::main_menu);
    case Screen::load_game:
      return click_load_screen(runtime, "CANCEL");
    case Screen::options:
    case Screen::sound:
    case Screen::visuals:
    case Screen::speeds:
    case Screen::music:
      return escape_options_screen(runtime);
    default:
      return load(runtime, Screen::main_menu);
  }
}

}  // namespace

void press_key(Runtime& runtime, const SDL_KeyboardEvent& key) {
  // A key that the match takes ends here, and is never noted as typed.
  if (handle_match_hotkey(runtime, key)) return;
  // This comes before the chain below, so a letter counts for a code even when it also presses
  // something.
  note_typed_character(runtime, key);
  const Screen screen = runtime.state.screen;
  const bool enter = key.key == SDLK_RETURN || key.key == SDLK_KP_ENTER, escapes = key.key == SDLK_ESCAPE;
  const bool briefing = screen == Screen::briefing, after_mission = screen == Screen::campaign_end;
  // An Escape that is still held from the briefing would lose the way through the campaign.
  if (key.repeat && (briefing || after_mission) && (enter || escapes)) return;
  if (briefing && (enter || escapes) && press_briefing_default(runtime, escapes)) return;
  if (after_mission && enter) return activate_end_panel_default(runtime);
  // These lists take Up and Down ahead of the focus, which moves there by Tab, Left and Right.
  if (campaign_lists_open(runtime) && (key.key == SDLK_UP || key.key == SDLK_DOWN))
    return step_campaign_list(runtime, key.key == SDLK_DOWN);
  if (screen == Screen::load_game && enter) return key.repeat ? void() : click_load_screen(runtime, "LOAD");
  const bool keyboard = frontend_has_keyboard(runtime);
  if (keyboard && (move_focus(runtime, key) || press_frontend_focus_key(runtime, key))) return;
  if (escapes) return escape(runtime);
  if (keyboard && !spells_hidden_word(runtime)) press_frontend_quick_key(runtime, key);
}

// Slides the window by one and puts the new character last: a window holding ABCD holds BCDE after
// an E.
void record_typed_key(Runtime& runtime, u8 key) {
  FrontendView& view = frontend_view(runtime);
  std::shift_left(view.typed.begin(), view.typed.end(), 1);
  view.typed.back() = key;
  if (view.typed_keys == TypedKeys::single_player_code) return check_single_player_code(runtime);
  if (view.typed_keys != TypedKeys::player_count_code) return;
  FrontendSession& session = frontend_session(runtime);
  FrontendHosts& hosts = frontend_hosts(runtime);
  handle_player_count_code(session.state, session.skirmish, session.preferences, session.skirmish_ui, view.typed, hosts,
                           hosts);
  rebuild_surface(runtime);
}

// With -1 each bit is set, so a test of the sign and a test of a single bit both find Shift held.
i16 FrontendHosts::shift_key_state() { return (SDL_GetModState() & SDL_KMOD_SHIFT) ? -1 : 0; }

}  // namespace zq::app
