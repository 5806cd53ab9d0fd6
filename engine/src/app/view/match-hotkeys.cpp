/*
 * Turns key presses in a match into menu, pause, squad, selection, speed and panel actions.
 * handle_match_hotkey asks in a fixed order: keys that work under the menu, the pause key, digits,
 * then letters with Control or keys alone. True means that the key was used up. Selections made
 * directly through sim::selection are followed by adopt_selected_units before the selection is
 * read again.
 */
#include "app/view/match-hotkeys.h"

#include <SDL3/SDL.h>

#include "app/frontend/frontend-session.h"
#include "app/hud/build-pages.h"
#include "app/menus/pause-menu.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/view/armed-commands.h"
#include "app/view/match-camera.h"
#include "app/view/match-pointer-state.h"
#include "app/view/selected-units.h"
#include "app/view/squads.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/messages.h"
#include "sim/rules/speed.h"

namespace zq::app {
namespace {

constexpr u32 same_type_set = 512;  // unit types

// Matches the letter or its place on the keyboard. Where a layout has T elsewhere, both the key
// that types T and the one at T's usual place count.
bool is(const SDL_KeyboardEvent& key, SDL_Keycode code, SDL_Scancode place) {
  return key.key == code || key.scancode == place;
}

bool builds(const UnitDef& definition) { return (definition.unit_flags & unit_flag_builder) != 0; }
bool moves(const UnitDef& definition) { return definition.max_velocity != 0; }

void toggle_self_destruct(Runtime& runtime) {
  const std::vector<u16> units = selected_local_ids(runtime);
  runtime.match->toggle_self_destruct(units);
  runtime.state.status_text = "Self-destruct";
}

// Digits alone open build pages, with Alt they select squads; or the other way round, as the player likes it.
void press_digit(Runtime& runtime, const SDL_KeyboardEvent& key, i32 digit) {
  // Control is asked first and wins over Alt: Control+Alt+3 assigns squad 3.
  if ((key.mod & SDL_KMOD_CTRL) != 0) return assign_squad(runtime, digit);
  const bool alt = (key.mod & SDL_KMOD_ALT) != 0;
  const u16 visuals = frontend_session(runtime).preferences.visual_flags;
  const bool squads_without_alt = (visuals & ui::frontend_state::initialization::visual::switch_alt) != 0;
  // Squads are chosen when exactly one of the two is true. With the setting off, Alt+3 selects
  // squad 3 and 3 opens a page; with it on, 3 selects the squad and Alt+3 opens the page.
  if (alt != squads_without_alt) return select_squad(runtime, digit, (key.mod & SDL_KMOD_SHIFT) != 0);
  // Pages count from 0, so digit 3 asks for page 2.
  show_match_page_by_key(runtime, static_cast<u32>(digit - 1));
}

bool press_with_control(Runtime& runtime, SDL_Keycode key) {
  World& world = runtime.match->world;
  switch (key) {
    case SDLK_A:
      select_units_matching(runtime, [](const Unit&, const UnitDef&) { return true; });
      return true;
    case SDLK_B:
      // Builders that can move; F below takes those with a top speed of 0, which stay in place.
      select_units_matching(runtime, [](const Unit&, const UnitDef& type) { return builds(type) && moves(type); });
      return true;
    case SDLK_C:
      select_units_matching(runtime, [&world](const Unit& unit, const UnitDef&) {
        return sim::match_runtime::side_commander(world, unit);
      });
      // The primary unit is read after the selection, so that the camera goes to the newly
      // selected commander.
      center_camera_on_unit(runtime, pointer_state(runtime).primary_unit);
      return true;
    case SDLK_D:
      toggle_self_destruct(runtime);
      return true;
    case SDLK_F:
      select_units_matching(runtime, [](const Unit&, const UnitDef& type) { return builds(type) && !moves(type); });
      return true;
    case SDLK_S:
      sim::selection::select_visible_units(world, on_screen_lists(runtime), selection_hooks(runtime));
      adopt_selected_units(runtime);
      return true;
    case SDLK_V:
      select_units_matching(
          runtime, [](const Unit&, const UnitDef& type) { return (type.unit_flags & unit_flag_can_fly) != 0; });
      return true;
    case SDLK_Z: {
      // The limit counts unit types, not units, so the number reported below may be larger.
      sim::selection::select_matching_types(world, selection_hooks(runtime), same_type_set);
      adopt_selected_units(runtime);
      const std::size_t count = selected_local_ids(runtime).size();
      runtime.state.status_text = count ? std::to_string(count) + " selected" : std::string("No units");
      return true;
    }
    default:
      return false;
  }
}

void center_on_selection(Runtime& runtime) {
  // With nothing selected this acts as Control+C first, so it can change the selection as well as
  // the view.
  if (pointer_state(runtime).primary_unit == 0) press_with_control(runtime, SDLK_C);
  center_camera_on_unit(runtime, pointer_state(runtime).primary_unit);
  runtime.state.status_text = "Center";
}

void select_next_unit(Runtime& runtime) {
  sim::selection::cycle_next_unit(runtime.match->world, on_screen_lists(runtime), selection_hooks(runtime));
  adopt_selected_units(runtime);
}

bool press_alone(Runtime& runtime, const SDL_KeyboardEvent& key) {
  if (const i32 step = game_speed_key_step(key)) {
    // When only watching, the speed stays as it is, but the key still counts as used and goes no
    // further.
    if ((current_extension_state(runtime) & watching_only) == 0) adjust_game_speed(runtime, step);
    return true;
  }
  if (is(key, SDLK_T, SDL_SCANCODE_T)) {
    cycle_match_tracking(runtime, (key.mod & SDL_KMOD_SHIFT) != 0);
    return true;
  }
  if (key.key == SDLK_SPACE || key.scancode == SDL_SCANCODE_HOME) {
    center_on_selection(runtime);
    return true;
  }
  if (key.key == SDLK_N) {
    select_next_unit(runtime);
    return true;
  }
  if (key.key == SDLK_PERIOD || key.key == SDLK_COMMA) {
    turn_match_panel_page(runtime, key.key == SDLK_PERIOD);
    return true;
  }
  // SDL codes below 128 are plain ASCII, so the cast to char loses nothing; arrows and function
  // keys lie above and are refused.
  return key.key < 128 && press_match_quick_key(runtime, static_cast<char>(key.key));
}

}  // namespace

// Gives -1 for slower, 1 for faster and 0 for other keys. Plus is often Shift with the equals key,
// so both codes count. handle_match_hotkey also uses this to tell which keys may repeat.
i32 game_speed_key_step(const SDL_KeyboardEvent& key) {
  if (is(key, SDLK_MINUS, SDL_SCANCODE_MINUS) || is(key, SDLK_KP_MINUS, SDL_SCANCODE_KP_MINUS)) return -1;
  if (key.key == SDLK_PLUS || is(key, SDLK_EQUALS, SDL_SCANCODE_EQUALS) ||
      is(key, SDLK_KP_PLUS, SDL_SCANCODE_KP_PLUS)) {
    return 1;
  }
  return 0;
}

// The simulation changes the speed, then the results are copied to the preferences and the match
// clock to keep all three alike. The chosen setting and the speed in use are copied apart, since
// they are separate values in the world.
void adjust_game_speed(Runtime& runtime, i32 step) {
  if (!runtime.match || step == 0) return;
  World& world = runtime.match->world;
  const u16 before = world.game_speed;
  const sim::messages::Hooks hooks;
  if (step < 0) {
    sim::speed::lower_speed(world, hooks, {});
  } else {
    sim::speed::raise_speed(world, hooks, {});
  }
  auto& preferences = frontend_session(runtime).preferences;
  preferences.game_speed = world.speed_setting;
  preferences.game_speed_in_use = world.game_speed;
  match_clock(runtime).timing.chosen_speed = world.speed_setting;
  match_clock(runtime).timing.speed = world.game_speed;
  // The extension hears only of a real change: a step that leaves the speed in use as it was calls
  // no hook.
  if (world.game_speed != before) {
    call_hook_or_report(runtime.extension, &Extension::speed_changed, hook_error_report(runtime), runtime,
                        world.game_speed);
  }
}

// Works in two stages. An armed command or a building type is cancelled first and the selection
// kept; only a call with neither pending clears the selection.
void clear_or_cancel_match_command(Runtime& runtime) {
  if (!runtime.match) return;
  CommandState& command = command_state(runtime);
  if (command.armed != ArmedCommand::none || command.build_type != 0) {
    reset_match_command(runtime);
    command.build_type = 0;
    // The world keeps its own pointer command, so it must be set back too, or the next click would
    // still carry the old one.
    sim::gameplay_input::set_pointer_command(runtime.match->world, sim::gameplay_input::OrderCommand::click);
    runtime.state.status_text = "Command cancelled";
  } else {
    clear_local_selection(runtime);
    runtime.state.status_text = "Selection cleared";
  }
  apply_match_hud_for_selection(runtime);
}

bool handle_match_hotkey(Runtime& runtime, const SDL_KeyboardEvent& key) {
  if (!runtime.match || runtime.state.screen != Screen::match) return false;
  // Only the speed keys may repeat. A held Escape would otherwise open and close the menu over and
  // over.
  if (key.repeat && game_speed_key_step(key) == 0) return false;
  if (is(key, SDLK_F2, SDL_SCANCODE_F2) || key.key == SDLK_ESCAPE) {
    match_menu_shown(runtime) ? resume_match_pause(runtime) : show_match_pause_menu(runtime);
    return true;
  }
  if (is(key, SDLK_F3, SDL_SCANCODE_F3)) {
    sim::messages::cycle_reported_units(runtime.match->world, {});
    return true;
  }
  if (is(key, SDLK_F12, SDL_SCANCODE_F12)) {
    sim::messages::clear_messages(runtime.match->world);
    return true;
  }
  // The keys above work even under the menu; those below must not act on the match behind it.
  if (match_menu_shown(runtime)) return false;
  // Has to stand before the test for a paused match, or the same key could not end the pause.
  if (is(key, SDLK_PAUSE, SDL_SCANCODE_PAUSE)) {
    bool& paused = match_clock(runtime).paused;
    paused = !paused;
    runtime.state.status_text = paused ? "Game paused" : "Resumed";
    return true;
  }
  if (match_clock(runtime).paused) return false;
  // A result of 0 means that the key is no squad digit.
  if (const i32 digit = squad_from_key(key)) {
    press_digit(runtime, key, digit);
    return true;
  }
  // With Control held, an unknown letter ends as unused and is not tried alone: Control+N doesn't
  // select the next unit.
  return (key.mod & SDL_KMOD_CTRL) != 0 ? press_with_control(runtime, key.key) : press_alone(runtime, key);
}

}  // namespace zq::app
