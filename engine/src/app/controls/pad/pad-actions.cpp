/*
 * Carries out the action that a button is bound to. Many actions become made key, wheel or mouse
 * input, while others call the match, the rings or the select sheet directly. act_press first
 * gives an action to act_in_match, if there is a match, and then to menu_step, which knows the
 * sheet steps, the wheel and the key tables. For an action that repeats it also starts the timer
 * in the pad state, by which advance_holds calls menu_step again. act_release ends what has to be
 * let go: the mouse, a ring or the minimap.
 */
#include "app/controls/pad/pad-actions.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/game-code-services.h"
#include "app/controls/input/frontend-pointer.h"
#include "app/controls/input/match-hotkeys.h"
#include "app/controls/pad/pad-motion.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/pad/pad-rings.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/fingers/select-sheet.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/suspended-input.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/settings/dialog-actions.h"
#include "base/scoped-value.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/multiplayer/screen-input.h"
#include "ui/touch/hud-texts.h"

namespace zq::app::pad_access {
namespace {

namespace touch = touch_dispatch_access;
using touch_hud::ActionClass;
using touch_hud::Latch;
using touch_hud::Sheet;

struct KeyAction {
  Action action;
  SDL_Keycode key;
  SDL_Keymod modifiers = SDL_KMOD_NONE;
};
// These go out through press_match_key and those of the next table through send_key. An action in
// neither table presses no key.
constexpr KeyAction match_keys[] = {{Action::centre, SDLK_SPACE},
                                    {Action::stop, SDLK_S},
                                    {Action::next_unit, SDLK_N},
                                    {Action::reported_unit, SDLK_F3},
                                    {Action::game_menu, SDLK_F2},
                                    {Action::page_previous, SDLK_COMMA},
                                    {Action::page_next, SDLK_PERIOD},
                                    {Action::resources, SDLK_F4},
                                    {Action::pause, SDLK_PAUSE},
                                    {Action::console_key, SDLK_GRAVE},
                                    {Action::faster, SDLK_PLUS},
                                    {Action::slower, SDLK_MINUS},
                                    {Action::clear_messages, SDLK_F12},
                                    {Action::tab_key, SDLK_TAB},
                                    {Action::screenshot, SDLK_F9, SDL_KMOD_LCTRL},
                                    {Action::fire_orders, SDLK_F},
                                    {Action::move_orders, SDLK_V},
                                    {Action::cloak, SDLK_K},
                                    {Action::on_off, SDLK_X},
                                    {Action::self_destruct, SDLK_D, SDL_KMOD_LCTRL}};
constexpr KeyAction menu_keys[] = {
    {Action::menu_up, SDLK_UP},          {Action::menu_down, SDLK_DOWN},
    {Action::menu_left, SDLK_LEFT},      {Action::menu_right, SDLK_RIGHT},
    {Action::menu_next_field, SDLK_TAB}, {Action::menu_previous_field, SDLK_TAB, SDL_KMOD_LSHIFT},
    {Action::menu_back, SDLK_ESCAPE},    {Action::menu_enter, SDLK_RETURN}};

void send_key(Runtime& runtime, SDL_Keycode key, SDL_Keymod modifiers = SDL_KMOD_NONE) {
  // The modifiers are in place for both the press and the release, since a handler may read them
  // from the touch state and not from the event.
  const base::ScopedValue held{touch_state(runtime).virtual_modifiers, u16{modifiers}};
  for (const bool down : {true, false}) {
    SDL_Event event = made_key_event(key, modifiers, down);
    // The id marks the key as one that the pad made, as turn_wheel does for the wheel.
    event.key.which = pad_input_id;
    event.key.windowID = runtime.sdl.window ? SDL_GetWindowID(runtime.sdl.window) : 0;
    dispatch_made_event(runtime, event, pad_state(runtime).running);
  }
}

// Questions and messages know no arrows.
Action in_dialog(Action action) {
  using ui::frontend_dialogs::DialogKind;
  // Without a dialog, or in a panel, the arrows stay as they are. Elsewhere left and up go back a
  // field and right and down go forward: menu_left turns into menu_previous_field, which the table
  // sends as Shift and Tab.
  const DialogKind kind = ui::frontend_dialogs::dialog_kind();
  if (kind == DialogKind::none || kind == DialogKind::panel) return action;
  if (action == Action::menu_up || action == Action::menu_left) return Action::menu_previous_field;
  return action == Action::menu_down || action == Action::menu_right ? Action::menu_next_field : action;
}

void press_key_of(Runtime& runtime, Action action) {
  // This has to come before the search, as the action that it puts in place has a row of its own.
  action = in_dialog(action);
  for (const KeyAction& row : match_keys) {
    if (row.action == action) press_match_key(runtime, row.key, row.modifiers);
  }
  for (const KeyAction& row : menu_keys) {
    if (row.action == action) send_key(runtime, row.key, row.modifiers);
  }
}

// The grip of QUEUE is Shift for these keys.
void press_with_queue_grip(Runtime& runtime, SDL_Keycode key) {
  // The grip is read once, so the key goes out with Shift exactly when the latch is told that an
  // order has used it.
  const bool shift = action_held(pad_state(runtime), Action::queue_latch);
  press_match_key(runtime, key, shift ? SDL_KMOD_LSHIFT : SDL_KMOD_NONE);
  if (shift) use_latch(runtime, ActionClass::order);
}

// Picks one of three latches: ADD for its two actions, and for QUEUE the times-five latch if the
// pointer is on a build button, else the queue latch.
void press_latch(Runtime& runtime, PadButton button, Action action) {
  const bool adds = action == Action::add_latch || action == Action::add_toggle;
  const Latch latch = adds ? Latch::add : pointer_on_build_button(runtime) ? Latch::times_five : Latch::queue;
  touch_hud::Latches& latches = touch_state(runtime).hud.latches;
  const u64 now = now_ms(runtime);
  latches.press(latch, now);
  if (action == Action::add_toggle || action == Action::queue_toggle) {
    // A toggle is pressed and released at the same moment, so the latch sees a hold of 0 ms,
    // however long the button stays down.
    latches.release(latch, now, pad_settings(runtime).hold_ms);
  } else {
    // The button remembers its latch, so that its release lets go of the same one even if the
    // pointer has left the build button by then.
    pad_state(runtime)[button].latch = latch;
  }
  refresh_pointer_modifiers(runtime);
}

// One press takes back one thing: typing comes first, then the unit info, and only then the
// command or the selection of the match.
void clear(Runtime& runtime) {
  if (chat_open(runtime) || (runtime.sdl.window && SDL_TextInputActive(runtime.sdl.window))) {
    return send_key(runtime, SDLK_ESCAPE);
  }
  unit_info_open(runtime) ? press_unit_info_done(runtime) : clear_or_cancel_match_command(runtime);
}

void select_same_type(Runtime& runtime) {
  const FramePoint at = sync_pointer(runtime);
  // The pointer is moved before cursor_unit is read, so that the unit is the one under the place
  // where the pad points now.
  touch::move_pointer(runtime, at);
  const World& world = runtime.match->world;
  const u16 unit = pointer_state(runtime).cursor_unit;
  // A unit number of 0 means that there is none. Over nothing, or over a unit of another player,
  // Ctrl and Z is pressed instead.
  if (unit == 0 || world.units[unit].player_id != world.local_player) {
    return press_match_key(runtime, SDLK_Z, SDL_KMOD_LCTRL);
  }
  select_match_unit(runtime, at.x, at.y, 2);
  use_latch(runtime, ActionClass::selection);
}

void sheet_action(Runtime& runtime, Action action) {
  touch_hud::HudState& hud = touch_state(runtime).hud;
  // The focus is taken away at the start, so it lasts only where a branch sets it anew: on opening
  // the sheet and on stepping through it.
  const auto focus = std::exchange(hud.sheet_focus, std::nullopt);
  if (hud.sheet != Sheet::select) {
    if (action != Action::select_sheet) return;
    touch::open_sheet(runtime, Sheet::select);
    hud.sheet_focus = u8{0};
  } else if (action == Action::sheet_previous || action == Action::sheet_next) {
    // A step back is a step of items - 1 forward, which keeps the sum from going below zero: with
    // 5 items, back from item 0 gives (0 + 4) % 5 = 4. Without a focus, either direction starts at
    // item 0.
    const i32 items = menu_item_count(Sheet::select), step = action == Action::sheet_next ? 1 : items - 1;
    hud.sheet_focus = focus ? static_cast<u8>((*focus + step) % items) : u8{0};
  } else if (action != Action::sheet_choose) {
    // The sheet is open here and the action is no step and no choice, so select_sheet closes it on
    // a second press just as sheet_close does.
    touch::close_sheet(runtime, true);
  } else if (focus) {
    // A choice without a focus does nothing and leaves the sheet open.
    touch::select_item(runtime, *focus);
  }
}

// Enter presses the usual button of a dialog or a screen wherever the focus is, and Space the one that has it.
bool space_confirms(Runtime& runtime) {
  // The settings dialog is asked before the dialogs and the screen, and there any focused control
  // takes Space.
  if (const auto* settings = engine_settings_dialog(runtime)) {
    return settings->focused != ui::engine_settings::control::none;
  }
  const auto* dialog = ui::frontend_dialogs::dialog_top();
  // Where a dialog takes typing, Space could end up in the text, so Enter is sent. A screen gets
  // Enter, too, while it does not have the keyboard.
  if (dialog ? dialog->on_typing != nullptr : !frontend_has_keyboard(runtime)) return false;
  const auto& layout = dialog ? dialog->resources.layout : frontend_view(runtime).resources.layout;
  const i32 focus = dialog ? dialog->focus : frontend_focus(runtime);
  // The focus may lie outside the layout, so its range is checked before it serves as an index.
  // Only a button gets Space.
  return focus >= 0 && focus < std::ssize(layout) &&
         layout[static_cast<std::size_t>(focus)].common.id == ui::gui_layout::kinds::button;
}

// A step of 1 turns the wheel up and -1 down. The event carries the place of the synced pointer,
// so what lies under it scrolls.
void turn_wheel(Runtime& runtime, i32 step) {
  const FramePoint at = sync_pointer(runtime);
  SDL_Event event{};
  event.type = SDL_EVENT_MOUSE_WHEEL;
  event.wheel.timestamp = SDL_GetTicksNS();
  event.wheel.which = pad_input_id;
  event.wheel.y = static_cast<f32>(step);
  event.wheel.integer_y = step;
  event.wheel.mouse_x = at.x;
  event.wheel.mouse_y = at.y;
  dispatch_made_event(runtime, event, pad_state(runtime).running);
}

// act_press calls menu_step after this in any case, so an action that is handled here must have no
// row in the key tables unless both are wanted. The default case is no error: such actions are
// left to menu_step.
void act_in_match(Runtime& runtime, PadButton button, Action action) {
  switch (action) {
    case Action::queue_latch:
    case Action::add_latch:
    case Action::queue_toggle:
    case Action::add_toggle:
      return press_latch(runtime, button, action);
    case Action::order_ring:
      return open_order_ring(runtime, button);
    case Action::build_ring:
      return open_build_ring(runtime, button);
    case Action::ring_arm:
    case Action::ring_give:
      return give_ring(runtime, action == Action::ring_arm, false);
    case Action::ring_close:
      return close_ring(runtime);
    case Action::ring_reduce:
      return reduce_ring(runtime);
    case Action::follow:
      return press_with_queue_grip(runtime, SDLK_T);
    case Action::info:
      return press_with_queue_grip(runtime, SDLK_F1);
    case Action::clear:
      return clear(runtime);
    case Action::same_type:
      return select_same_type(runtime);
    case Action::commander:
      return touch::select_commander(runtime);
    case Action::select_sheet:
    case Action::sheet_choose:
    case Action::sheet_close:
      return sheet_action(runtime, action);
    case Action::chat:
      return open_chat_line(runtime);
    case Action::h_or_back_tab:
      return keeps_running_inactive(runtime) ? press_match_key(runtime, SDLK_H)
                                             : press_match_key(runtime, SDLK_TAB, SDL_KMOD_LSHIFT);
    // Only the haptic is given here; Ctrl and D follows from the key table.
    case Action::self_destruct:
      return play_haptic(runtime, Haptic::tap);
    case Action::minimap:
      return minimap(runtime, true);
    default:
      return;
  }
}

// The range leans on the order of Action: whatever stands from menu_up to menu_right repeats.
bool repeats(Action action) {
  return action == Action::sheet_previous || action == Action::sheet_next ||
         (action >= Action::menu_up && action <= Action::menu_right);
}

}  // namespace

void act_press(Runtime& runtime, PadButton button, Action action) {
  // Presses are dropped while the match waits, but act_release goes on, so that nothing stays held
  // from before.
  if (match_suspended(runtime)) return;
  if (action == Action::click || action == Action::order_click) {
    return pointer_button(runtime, action == Action::click, true);
  }
  // The key is chosen at the press, by what has the focus at that moment. The action ends here and
  // never repeats.
  if (action == Action::menu_confirm) return send_key(runtime, space_confirms(runtime) ? SDLK_SPACE : SDLK_RETURN);
  if (in_match(runtime)) act_in_match(runtime, button, action);
  menu_step(runtime, action);
  if (!repeats(action)) return;
  pad_state(runtime).menu_repeat.press(now_ms(runtime));  // the time that the step took does not count
  // advance_holds repeats the binding of this button until it comes up. Another repeating press
  // takes its place.
  pad_state(runtime).repeat_button = button;
}

void act_release(Runtime& runtime, PadButton button, Action action) {
  // The ring is closed before release_ring is reached, so letting go of its button finds no open
  // ring while the match waits.
  if (match_suspended(runtime)) close_ring(runtime);
  if (action == Action::click || action == Action::order_click) pointer_button(runtime, action == Action::click, false);
  if (action == Action::order_ring || action == Action::build_ring) release_ring(runtime, button);
  if (action == Action::minimap) minimap(runtime, false);
}

// Repeats enter here and not in act_press, which would start the timer anew with each step.
void menu_step(Runtime& runtime, Action action) {
  if (action == Action::sheet_previous || action == Action::sheet_next) return sheet_action(runtime, action);
  if (action == Action::scroll_up || action == Action::scroll_down) {
    return turn_wheel(runtime, action == Action::scroll_up ? 1 : -1);
  }
  press_key_of(runtime, action);
}

bool match_suspended(Runtime& runtime) { return in_match(runtime) && net_input_suspended(runtime); }

}  // namespace zq::app::pad_access
