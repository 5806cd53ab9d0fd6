/*
 * Decides what a key does in a match. The routing asks a row of handlers in a fixed order:
 * suspended input, repeats, function keys, the chat line, the whiteboard, panels, digits, and last
 * the keys with Control or alone. Each handler answers with a route, and the first one that has a
 * name ends the search. Whether the key was taken is a separate answer, which tells the caller if
 * the front end may still use it. The order matters, as the same key means different things while
 * the player writes, has a panel open or is in the menu.
 */
#include "app/controls/input/match-hotkeys.h"

#include <SDL3/SDL.h>

#include "app/controls/input/input-trace.h"
#include "app/controls/input/match-pointer.h"
#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/captures.h"
#include "app/match/battle-panels/kill-board.h"
#include "app/match/battle-panels/resource-panel.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/console/chat-line.h"
#include "app/match/console/console-keys.h"
#include "app/match/hud/match-messages.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/menus/team-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/selection-shortcuts.h"
#include "app/match/view/selection/squads.h"
#include "app/match/view/suspended-input.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/profile-layers.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/carry.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// What became of a key: who looked at it, for the trace, and whether it was taken. Without a name it goes on to the
// next who may want it.
struct KeyRoute {
  const char* name = nullptr;
  // An empty route has this set as well, so the name has to be looked at first. A name with false
  // here ends the search, yet leaves the key to the caller.
  bool taken = true;
};

// Holds a reference to the event, so a Key must not outlive the event that it was made from.
struct Key {
  const SDL_KeyboardEvent& event;

  bool is(SDL_Keycode code) const { return event.key == code; }
  // The place is for keyboards without Latin letters. On others it may have another one: S lies in the place of D.
  bool is(SDL_Keycode code, SDL_Scancode place) const { return is(code) || (event.scancode == place && !letter()); }
  // Only the codes of a to z count. On a Cyrillic keyboard the key in the place of T gives none of
  // them, so its place decides.
  bool letter() const { return event.key >= SDLK_A && event.key <= SDLK_Z; }
  bool enter() const { return is(SDLK_RETURN) || is(SDLK_KP_ENTER); }
  bool control() const { return event.mod & SDL_KMOD_CTRL; }
  bool shift() const { return event.mod & SDL_KMOD_SHIFT; }
  bool alt() const { return event.mod & SDL_KMOD_ALT; }
};

bool builds(const UnitDef& definition) { return (definition.unit_flags & unit_flag_builder) != 0; }
// Control with B and Control with F divide the builders by this: those that move, and the
// factories that don't.
bool moves(const UnitDef& definition) { return definition.bmcode != 0; }

void show_selected_count(Runtime& runtime) {
  const std::size_t count = selected_local_ids(runtime).size();
  runtime.state.status_text = count ? std::to_string(count) + " selected" : std::string("No units");
}

// --- Keys that work while the player writes, too ---

void toggle_pause(Runtime& runtime) {
  if (outcome_title_shown(runtime)) return;
  const bool paused = !match_clock(runtime).paused;
  match_clock(runtime).paused = paused;
  // The hook runs when the clock already has its new value, and it may set that back. The clock is
  // therefore read again below, and a refused change writes no status text.
  call_hook_or_report(runtime.extension, &Extension::pause_changed, hook_error_report(runtime), runtime, paused);
  const bool refused = match_clock(runtime).paused != paused;  // which is told elsewhere
  if (!refused && !match_menu_shown(runtime)) runtime.state.status_text = paused ? "Game paused" : "Resumed";
}

// Asked before the chat line, so these keys work in the middle of a message. F9 without Control
// matches nothing here and goes on to the next handler.
KeyRoute press_function_key(Runtime& runtime, const Key& key) {
  if (key.is(SDLK_F4, SDL_SCANCODE_F4)) {
    // The resource panel has the first say on F4, and the kill board is pinned or let go only when
    // the panel declines.
    if (!resource_panel_f4_key(runtime)) toggle_kill_board_pin(runtime.view.get());
    return {"resource_or_console"};
  }
  if (key.is(SDLK_F1, SDL_SCANCODE_F1)) {
    if (key.shift()) {
      runtime.view->pinned_unit = runtime.view->hover_unit;
    } else {
      open_unit_info(runtime);
    }
    return {"unit_info_or_pin"};
  }
  if (key.is(SDLK_F2, SDL_SCANCODE_F2)) {
    match_menu_shown(runtime) ? resume_match_pause(runtime) : show_match_pause_menu(runtime);
    return {"pause_menu"};
  }
  if (key.is(SDLK_F3, SDL_SCANCODE_F3)) {
    sim::messages::cycle_reported_units(*runtime.view, message_hooks(runtime));
    return {"reported_unit"};
  }
  if (key.is(SDLK_F12, SDL_SCANCODE_F12)) {
    sim::messages::clear_messages(*runtime.view);
    return {"clear_messages"};
  }
  if (key.control() && key.is(SDLK_F9, SDL_SCANCODE_F9)) {
    capture_screenshot(runtime);
    return {"screenshot"};
  }
  if (key.is(SDLK_PAUSE, SDL_SCANCODE_PAUSE)) {
    toggle_pause(runtime);
    return {"simulation_pause"};
  }
  return {};
}

// --- Panels and menus ---

KeyRoute press_panel_key(Runtime& runtime, const Key& key) {
  if (megamap_key(runtime, key.event)) return {"view_overlay"};
  // An open unit panel has to catch Enter here, or the routing would go on and open the chat line.
  if (unit_info_open(runtime) && (key.enter() || key.is(SDLK_ESCAPE))) {
    press_unit_info_done(runtime);
    return {"unit_info_default"};
  }
  if (handle_console_hotkey(runtime, key.event)) return {"console_hotkey"};
  // Alt with Tab is passed on. Shift with Tab is taken even when no team menu is offered, but then
  // it does nothing.
  if (key.is(SDLK_TAB, SDL_SCANCODE_TAB) && !key.alt()) {
    if (team_menu_offered(runtime)) {
      toggle_team_menu(runtime);
    } else if (!key.shift()) {
      show_match_pause_menu(runtime);
    }
    return {"console_hotkey"};
  }
  // Comes after the chat line, the whiteboard and the panels above, so those can use Escape before
  // it opens or closes the menu.
  if (key.is(SDLK_ESCAPE)) {
    match_menu_shown(runtime) ? resume_match_pause(runtime) : show_match_pause_menu(runtime);
    return {"escape"};
  }
  return {};
}

// --- Selections ---

// Digits alone open build pages, with Alt they select squads; or the other way round, as the player likes it.
KeyRoute press_digit(Runtime& runtime, const Key& key) {
  const i32 digit = squad_from_key(key.event);
  // Zero stands for a key that is no squad digit, so no squad can have that number.
  if (digit == 0) return {};
  if (key.control()) {
    assign_squad(runtime, digit);
    return {"assign_squad"};
  }
  const u16 visuals = runtime.view->display_flags;
  const bool squads_without_alt = (visuals & ui::frontend_state::initialization::visual::switch_alt) != 0;
  // Alt and the option cancel each other. Alt with the option off, or no Alt with it on, selects a
  // squad; both or neither open a build page. Pages count from 0, so the digit 1 opens page 0.
  if (key.alt() != squads_without_alt) {
    select_squad(runtime, digit, key.shift());
  } else {
    show_match_page_by_key(runtime, static_cast<u32>(digit - 1));
  }
  return {"squad_or_build_page"};
}

void select_same_types(Runtime& runtime) {
  constexpr u32 plain_types = 512, all_types = 65536;
  const auto& shortcuts = ui_rules(runtime).selection_shortcuts;
  // The larger limit needs both switches: with the shortcuts off, the fix alone changes nothing.
  const bool whole = shortcuts.on && shortcuts.same_type_bitset_fix;
  sim::selection::select_matching_types(*runtime.view, selection_hooks(runtime), whole ? all_types : plain_types);
  adopt_selected_units(runtime);
  show_selected_count(runtime);
}

KeyRoute press_with_control(Runtime& runtime, const Key& key) {
  // Without a primary unit this falls through, so the key may still be a selection shortcut, and
  // otherwise ends as unhandled.
  if (key.is(SDLK_D, SDL_SCANCODE_D) && pointer_state(runtime).primary_unit != 0) {
    toggle_self_destruct(*runtime.match, selected_local_ids(runtime));
    runtime.state.status_text = "Self-destruct";
    return {"self_destruct"};
  }
  // Asked before the fixed letters below, so a shortcut can take one of them over. The switch then
  // goes by the character alone, and the place of the key no longer counts.
  if (selection_shortcut_key(runtime, key.event.key, key.shift())) return {"selection_shortcut"};
  switch (key.event.key) {
    case SDLK_A:
      select_units_matching(runtime, [](const Unit&, const UnitDef&) { return true; });
      return {"select_all"};
    case SDLK_B:
      select_units_matching(runtime, [](const Unit&, const UnitDef& type) { return builds(type) && moves(type); });
      return {"select_builders"};
    case SDLK_C:
      select_and_follow_commander(runtime, key.shift());
      adopt_selected_units(runtime);
      return {"select_commander"};
    case SDLK_F:
      select_units_matching(runtime, [](const Unit&, const UnitDef& type) { return builds(type) && !moves(type); });
      return {"select_factories"};
    case SDLK_S:
      sim::selection::select_visible_units(*runtime.view, on_screen_lists(runtime), selection_hooks(runtime));
      adopt_selected_units(runtime);
      return {"select_visible"};
    case SDLK_V:
      select_units_matching(
          runtime, [](const Unit&, const UnitDef& type) { return (type.unit_flags & unit_flag_can_fly) != 0; });
      return {"select_aircraft"};
    case SDLK_Z:
      select_same_types(runtime);
      return {"select_same_types"};
    default:
      return {"unhandled", false};
  }
}

// --- The view ---

void center_on_selection(Runtime& runtime) {
  // A reference, so the primary unit that is read for the camera is the one that was adopted just
  // before, if the commander had to be selected first.
  PointerState& pointer = pointer_state(runtime);
  if (pointer.primary_unit == 0) {
    select_local_commander(runtime);
    adopt_selected_units(runtime);
  }
  stop_match_tracking(runtime);
  center_camera_on_unit(runtime, pointer.primary_unit);
  runtime.state.status_text = "Center";
}

void select_next_unit(Runtime& runtime) {
  sim::selection::cycle_next_unit(*runtime.view, on_screen_lists(runtime), selection_hooks(runtime));
  adopt_selected_units(runtime);
  const u16 next = runtime.view->info_unit;
  // When the cycle ends on no unit that is present, the status text stays as it was.
  if (!match_unit_present(runtime, next)) return;
  runtime.state.status_text = "Next " + unit_info_name(runtime, next);
}

KeyRoute press_alone(Runtime& runtime, const Key& key) {
  if (key.is(SDLK_T, SDL_SCANCODE_T)) {
    cycle_match_tracking(runtime, key.shift());
    return {"tracking"};
  }
  // Two keys do this: Space by its character, and Home by its place.
  if (key.is(SDLK_SPACE, SDL_SCANCODE_HOME)) {
    center_on_selection(runtime);
    return {"center_camera"};
  }
  if (key.is(SDLK_N)) {
    select_next_unit(runtime);
    return {"next_unit"};
  }
  if (key.is(SDLK_H)) {
    open_team_share_panel(runtime);
    return {"multiplayer_h"};
  }
  if (const i32 step = game_speed_key_step(key.event)) {
    // A locked speed still takes the key, so it can't go on and press a button of the unit panel.
    if (!game_speed_locked(runtime)) adjust_game_speed(runtime, step);
    return {"game_speed"};
  }
  // Where the full stop needs Shift, its place counts.
  const bool back = key.is(SDLK_COMMA), forward = !back && key.is(SDLK_PERIOD, SDL_SCANCODE_PERIOD);
  if (forward || back) {
    turn_match_panel_page(runtime, forward);
    return {forward ? "build_page_forward" : "build_page_back"};
  }
  // The unit panel comes last, so its quick keys can't take over the ones above. Codes from 128 up
  // are kept out before the cast, which would cut them down to some other character.
  const bool taken = key.event.key < 128 && press_match_quick_key(runtime, static_cast<char>(key.event.key));
  return {taken ? "unit_panel_quick_key" : "unhandled", taken};
}

KeyRoute route_key(Runtime& runtime, const Key& key) {
  // Such a key counts as taken, so it doesn't reach the front end either.
  if (net_input_suspended(runtime) && !key_passes_suspension(runtime, key.event)) return {"network_suspended"};
  const WhiteboardState* board = runtime.whiteboard.get();
  // A held key repeats only for writing and for the speed of the game. Otherwise it would run its
  // command over and over.
  if (key.event.repeat && !writes_in_match(runtime) && game_speed_key_step(key.event) == 0)
    return {"repeat_ignored", false};
  // While a note is being typed, the whiteboard comes even before the function keys. At other
  // times it waits until the chat line has declined.
  if (board && board->typing && whiteboard_key(runtime, key.event)) return {"annotation"};
  // Repeats get this far while the player writes, and are kept from these keys, or a held Pause
  // would switch back and forth.
  if (const KeyRoute route = key.event.repeat ? KeyRoute{} : press_function_key(runtime, key); route.name) return route;
  if (chat_line_key(runtime, key.event)) return {"chat_focus"};
  if (whiteboard_key(runtime, key.event)) return {"view_overlay"};
  if (const KeyRoute route = press_panel_key(runtime, key); route.name) return route;
  if (key.enter() && !match_menu_shown(runtime) && !outcome_title_shown(runtime)) {
    open_chat_line(runtime);
    return {"chat"};
  }
  // With the menu up, nothing below may run: no squads, no selections, no quick keys.
  if (match_menu_shown(runtime)) return {"paused_unhandled", false};
  if (const KeyRoute route = press_digit(runtime, key); route.name) return route;
  return key.control() ? press_with_control(runtime, key) : press_alone(runtime, key);
}

}  // namespace

void clear_or_cancel_match_command(Runtime& runtime) {
  if (!runtime.match) return;
  // Kept from before the reset, as the status text at the end has to tell which of the two was
  // done.
  const bool armed = command_armed(runtime);
  if (armed) {
    drop_match_presses(runtime);  // they were for this command
    reset_match_command(runtime);
  } else {
    clear_local_selection(runtime);
  }
  apply_match_hud_for_selection(runtime);
  runtime.state.status_text = armed ? "Command cancelled" : "Selection cleared";
}

// Modifiers aren't looked at, so F9 counts here with or without Control. This only answers the
// question and runs nothing.
bool works_in_match_menu(const SDL_KeyboardEvent& event) {
  const Key key{event};
  return key.is(SDLK_F2, SDL_SCANCODE_F2) || key.is(SDLK_F3, SDL_SCANCODE_F3) || key.is(SDLK_F4, SDL_SCANCODE_F4) ||
         key.is(SDLK_F9, SDL_SCANCODE_F9) || key.is(SDLK_F12, SDL_SCANCODE_F12) ||
         key.is(SDLK_PAUSE, SDL_SCANCODE_PAUSE) || key.is(SDLK_GRAVE, SDL_SCANCODE_GRAVE);
}

bool handle_match_hotkey(Runtime& runtime, const SDL_KeyboardEvent& key) {
  SDL_Event event;
  // The trace wants a whole event. The type comes along with the copy, as it is the first field of
  // the key event, too.
  event.key = key;
  trace_keyboard_input(runtime, event, "hotkey_begin", "unhandled");
  const bool in_match = runtime.match && runtime.state.screen == Screen::match;
  // Outside a match nothing is taken, and the press goes on to the front end. Each way out of the
  // routing carries a name, which the trace relies on.
  const KeyRoute route = in_match ? route_key(runtime, {key}) : KeyRoute{"unhandled", false};
  trace_keyboard_input(runtime, event, "hotkey_end", route.name);
  return route.taken;
}

}  // namespace zq::app
