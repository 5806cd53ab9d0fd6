/*
 * Offers the settings dialog over the menus: a button on the main menu, a shortcut and an event
 * from the application menu all lead to one opening routine, or to the match's own during a match.
 * The state remembers the screen on which the dialog was opened, and only there does it take input
 * and get drawn. A tick cancels it once another screen has come. Two overlays share that state,
 * one for the button and one for the dialog.
 */
#include "app/screens/settings/menu-host.h"

#include <SDL3/SDL.h>

#include <cmath>

#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/mods/running-installs.h"
#include "app/screens/notices/player-notices.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/match-host.h"
#include "app/screens/settings/menu-item.h"
#include "app/screens/settings/settings-state.h"
#include "app/sound/sounds.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/drawing/draw-dialog.h"
#include "ui/engine-settings/drawing/zq-button.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {

namespace {

using ui::engine_settings::ButtonLook;
using ui::engine_settings::DialogAction;
using ui::engine_settings::DialogKind;
using ui::frontend_renderer::Placement;
using ui::frontend_renderer::SourceRect;

constexpr i32 button_size = 32;

EngineSettingsMenuState& host(const ScreenContext& context) { return context.runtime->settings_menu_host.make(); }

// In the corner at the top where something else stands in the lower one.
SourceRect button_rect(Runtime& runtime) {
  // At most 436 + 32 = 468 down and 596 + 32 = 628 across, so the button fits the 640 by 480 that
  // button_shown asks for.
  return {596, runtime.state.main_menu_overlay ? 12 : 436, button_size, button_size};
}

bool menu_allows(const RunState& state) {
  switch (state.screen) {
    case Screen::main_menu:
    case Screen::single_player:
    case Screen::skirmish:
    case Screen::map_selection:
    case Screen::new_campaign:
    case Screen::any_mission:
      return true;
    default:
      return false;
  }
}

bool button_shown(Runtime& runtime) {
  const auto& frame = frontend_view(runtime).frame;
  return runtime.state.screen == Screen::main_menu && !frame_owned_by_package(runtime) && frame.width >= 640 &&
         frame.height >= 480 && engine_settings_fonts(runtime);
}

// Anything that already lies over the menu keeps the settings away, and so does a settings dialog
// that is open already.
bool menu_free(Runtime& runtime) {
  const bool covered = runtime.state.screen == Screen::main_menu && frame_owned_by_package(runtime);
  return !covered && !ui::frontend_dialogs::dialog_top() && !player_notice_shown(runtime.player_notices.get()) &&
         !mod_install_shown(runtime.mod_install.get()) && !engine_settings_dialog(runtime) &&
         engine_settings_fonts(runtime);
}

void open_from_menu(Runtime& runtime) {
  // Relies on the order of the screens' values: those after the briefing count as an extension's.
  // A new screen placed there could open the settings too.
  const bool of_extension = runtime.state.screen > Screen::briefing;  // whose own button opens it
  if (!(menu_allows(runtime.state) || of_extension) || !menu_free(runtime)) return;
  open_engine_settings_dialog(runtime, DialogKind::engine);
  // Replaces the whole state, so hover, press and a held key from before are forgotten.
  runtime.settings_menu_host.make() = {.dialog_open = true, .opened_on = runtime.state.screen};
  play_interface_sound(runtime, "Options");
}

bool pointer_input(const ScreenInput& input) {
  return input.kind == ScreenInputKind::motion || input.kind == ScreenInputKind::button_down ||
         input.kind == ScreenInputKind::button_up;
}

i32 button_event(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  EngineSettingsMenuState& state = host(context);
  const ScreenInput& input = *context.input;
  if (state.dialog_open || !button_shown(runtime)) {
    // Cleared while the dialog is open, so that the button isn't still pressed when it closes.
    state.hovered = state.pressed = false;
    return 0;
  }
  if (!pointer_input(input)) return 0;
  // Floored first, so that -0.5 becomes -1 and not 0.
  const bool inside = button_rect(runtime).contains(trunc_i32(std::floor(input.x)), trunc_i32(std::floor(input.y)));
  if (input.kind == ScreenInputKind::motion) {
    state.hovered = inside;
    return 0;
  }
  if (input.button != SDL_BUTTON_LEFT) return 0;
  if (input.kind == ScreenInputKind::button_down) {
    // Hover is set here too, as a press may come without a motion before it, from a touch for
    // instance.
    state.hovered = state.pressed = inside;
    return inside;
  }
  // Only a release whose press began on the button is taken. It opens the dialog if it is still
  // inside, and is used up either way.
  if (!state.pressed) return 0;
  state.pressed = false;
  if (inside) open_from_menu(runtime);
  return 1;
}

void draw_button(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  if (!context.frame || !button_shown(runtime)) return;
  const EngineSettingsMenuState& state = host(context);
  const SourceRect rect = button_rect(runtime);
  // At rest while the dialog is open, whatever the pointer did last.
  const ButtonLook look = state.dialog_open || !state.hovered ? ButtonLook::rest
                          : state.pressed                     ? ButtonLook::pressed
                                                              : ButtonLook::hovered;
  const Placement placement{rect.x, rect.y, 1, {}};
  const ui::engine_settings::TextBrush brush{*context.frame, placement, *engine_settings_fonts(runtime)};
  draw_zq_button(brush, button_size, look, engine_settings_icon(runtime));
}

void take_action(Runtime& runtime, DialogAction action, i32 key) {
  // A redraw needs nothing here, since the dialog is drawn straight into the frame and no picture
  // of it is kept.
  if (action == DialogAction::none || action == DialogAction::redraw) return;
  if (action == DialogAction::cancel) play_interface_sound(runtime, "Previous");
  if (action == DialogAction::ok || action == DialogAction::switch_mod) play_interface_sound(runtime, "Options");
  EngineSettingsMenuState& state = runtime.settings_menu_host.make();
  // False leaves the dialog open, and the state as it was.
  if (!take_engine_settings_action(runtime, action)) return;
  // Everything but the screen is reset, which closes the dialog here. The key that did it is kept
  // for dialog_event to swallow; 0 means that none did.
  state = {.opened_on = state.opened_on, .held_key = key};
}

i32 dialog_event(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  EngineSettingsMenuState& state = host(context);
  const ScreenInput& input = *context.input;
  // Comes before the test for an open dialog, because the key is still held after the dialog has
  // closed. Its repeats would otherwise act on the menu, until the release ends the wait.
  if (state.held_key && input.key == state.held_key &&
      (input.kind == ScreenInputKind::key_down || input.kind == ScreenInputKind::key_up)) {
    if (input.kind == ScreenInputKind::key_up) state.held_key = 0;
    return 1;
  }
  if (!state.dialog_open || context.screen != state.opened_on) return 0;
  // Closed from elsewhere: the flag follows, and this input goes on to the menu.
  if (!engine_settings_dialog(runtime)) {
    state.dialog_open = false;
    return 0;
  }
  // Menus show the dialog unscaled, so taking off its corner is enough: a pointer at 80, 78 is the
  // dialog's 0, 0.
  const i32 x = trunc_i32(std::floor(input.x)) - menu_dialog_x, y = trunc_i32(std::floor(input.y)) - menu_dialog_y;
  const i32 key = input.kind == ScreenInputKind::key_down ? input.key : 0;
  take_action(runtime, settings_dialog_input(runtime, input, x, y, 1), key);
  // Taken even if the dialog had no use for it, so the menu beneath stays still.
  return 1;
}

void dialog_tick(const ScreenContext& context, void*) {
  EngineSettingsMenuState& state = host(context);
  if (!state.dialog_open) return;
  if (context.screen == state.opened_on) {
    refresh_engine_settings_dialog(*context.runtime);
  } else {
    // Leaving the screen discards the changes, where leaving a match's menu keeps them. The flag
    // goes down first, so the dialog counts as closed here whatever the action answers.
    state.dialog_open = false;
    take_action(*context.runtime, DialogAction::cancel, 0);
  }
}

void draw_menu_dialog(const ScreenContext& context, void*) {
  Runtime& runtime = *context.runtime;
  const EngineSettingsMenuState& state = host(context);
  const auto* dialog = engine_settings_dialog(runtime);
  if (!state.dialog_open || context.screen != state.opened_on || !context.frame || !dialog) return;
  // Dimmed before the dialog is drawn, or the dialog would be dimmed as well.
  dim_frontend(frontend_view(runtime));
  draw_dialog(*context.frame, {menu_dialog_x, menu_dialog_y, 1, {}}, *dialog, *engine_settings_fonts(runtime),
              engine_settings_icon(runtime));
}

}  // namespace

SourceRect settings_menu_button(Runtime& runtime) {
  return button_shown(runtime) ? button_rect(runtime) : SourceRect{};
}

// The button's order lies below the dialog's, and it belongs to the main menu alone. The dialog's
// entry names no screen, as it may open on several and must notice when its screen is left.
void register_engine_settings_overlays(ScreenRegistry& registry) {
  overlay_register(registry, {.name = "engine_settings_button",
                              .screen = Screen::main_menu,
                              .order = -100,
                              .input = button_event,
                              .draw = draw_button});
  overlay_register(registry, {.name = "engine_settings_menu_dialog",
                              .order = 100,
                              .input = dialog_event,
                              .tick = dialog_tick,
                              .draw = draw_menu_dialog});
}

bool menu_opens_engine_settings(Runtime& runtime) { return menu_allows(runtime.state) && menu_free(runtime); }

// Tells only whether this kind of screen has the settings; opening them can still be refused by
// something that lies over it.
bool screen_offers_engine_settings(const RunState& state) {
  return menu_allows(state) || state.screen == Screen::match;
}

void request_engine_settings(Runtime& runtime) {
  if (runtime.state.screen == Screen::match) {
    open_engine_settings_in_match(runtime, DialogKind::engine);
  } else {
    open_from_menu(runtime);
  }
}

// True means that the event was a request, not that the dialog opened.
bool take_engine_settings_request(Runtime& runtime, const SDL_Event& event) {
  // Noted for every event, so this must stay ahead of the tests that follow.
  note_pointer_source(engine_settings_state(runtime), event);
  // Repeats are left out, or a held shortcut would ask again and again.
  const bool shortcut = event.type == SDL_EVENT_KEY_DOWN && !event.key.repeat &&
                        engine_settings_shortcut(static_cast<i32>(event.key.key), static_cast<u16>(event.key.mod)) &&
                        screen_offers_engine_settings(runtime.state);
  const bool asked = shortcut || is_engine_settings_menu_event(event);
  if (asked) request_engine_settings(runtime);
  return asked;
}

}  // namespace zq::app
