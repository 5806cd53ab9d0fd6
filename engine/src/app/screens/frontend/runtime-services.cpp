/*
 * Fills the one table of function pointers through which callbacks reach the program, each entry
 * turning its untyped first argument back into the Runtime. Requests for another screen, for a
 * pass of the front end or for quitting only leave marks in the run state, so the caller's screen
 * is not replaced under it. Other entries act at once, such as those for sounds and for closing or
 * reloading the menu panel. Preferences go to the same store that the front end uses, and reach
 * the disk only when that is flushed.
 */
#include "app/screens/frontend/runtime-services.h"

#include <SDL3/SDL.h>

#include <cstring>

#include "app/core/runtime/runtime.h"
#include "app/core/window/text-input.h"
#include "app/drawing/output/render.h"
#include "app/match/view/key-bindings.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/main-menu-screen.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/sound/sounds.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

// The cast checks nothing, so callers must hand back the very pointer to the Runtime, not one to
// some part of it.
Runtime& of(void* runtime) { return *static_cast<Runtime*>(runtime); }
const char* text_or_empty(const char* text) { return text ? text : ""; }

// A name that the game's list of sounds lacks is that of a file.
void play_sound(void* runtime, const char* name) {
  if (!name) return;
  if (sounds(of(runtime)).registry.find(name) >= 0) return play_interface_sound(of(runtime), name);
  // This path does not go through play_interface_sound(), so it asks for itself whether sounds are
  // on.
  if (sounds_on(of(runtime))) play_sound_resource(of(runtime), audio::game_audio::sound_resource(name));
}

bool read_number(void* runtime, const char* section, const char* key, u32* value) {
  const auto number = read_preference_number(of(runtime), section, key);
  // Without a valid number the caller's value stays untouched, so a default put there beforehand
  // survives.
  if (number) *value = *number;
  return number.has_value();
}

bool read_string(void* runtime, const char* section, const char* key, char* buffer, u32 capacity) {
  const auto text = read_preference_text(of(runtime), section, key);
  // The ending zero needs room too: a capacity of 8 takes at most 7 characters. A longer text
  // fails as a whole and leaves the buffer as it was.
  if (!text || text->size() >= capacity) return false;
  std::memcpy(buffer, text->c_str(), text->size() + 1);
  return true;
}

// Both marks refer to gadgets of the current layout, so they must go whenever that layout is
// cleared or replaced.
void release_buttons(Runtime& runtime) {
  FrontendView& view = frontend_view(runtime);
  view.selected_gadget = FrontendView::none;
  view.hovered_gadget.reset();
}

void close_main_menu_panel(void* runtime) {
  frontend_view(of(runtime)).resources.layout.clear();
  frontend_view(of(runtime)).sparks = {};
  release_buttons(of(runtime));
}

void reload_main_menu_panel(void* runtime) {
  load_main_menu_panel(of(runtime));
  prepare_presentation_menu(of(runtime));
  // After the new layout is in, so that no button of the old panel stays selected or hovered in
  // it.
  release_buttons(of(runtime));
  apply_output_mode(of(runtime));
}

void quit(void* runtime, const char* message, i32 exit_code) {
  RunState& state = of(runtime).state;
  // Only noted here. When it is called again before the program ends, the later message and exit
  // code replace the earlier ones.
  state.quit_requested = true;
  state.quit_message = text_or_empty(message);
  state.exit_code = exit_code;
}

}  // namespace

// The entries must stand in the order in which RuntimeServices declares them, or this does not
// compile. One left out would be a null pointer to its callers.
const RuntimeServices runtime_services{
    .request_screen =
        [](void* runtime, u16 screen) {
          // There is room for a single wish: a second request made before the first is carried out
          // replaces it.
          of(runtime).state.requested_screen = static_cast<Screen>(screen);
          of(runtime).state.screen_requested = true;
        },
    .play_sound = play_sound,
    .read_number = read_number,
    .write_number = [](void* runtime, const char* section, const char* key,
                       u32 value) { write_preference_number(of(runtime), section, key, value); },
    .read_string = read_string,
    .write_string = [](void* runtime, const char* section, const char* key,
                       const char* text) { write_preference_text(of(runtime), section, key, text_or_empty(text)); },
    .set_status = [](void* runtime, const char* text) { of(runtime).state.status_text = text_or_empty(text); },
    .set_frontend_signal =
        [](void* runtime, u8 signal) {
          auto& state = frontend_session(of(runtime)).state;
          state.signal = state.pending_signal = signal;
        },
    .set_frontend_state = [](void* runtime, u8 state) { frontend_session(of(runtime)).state.state = state; },
    .close_main_menu_panel = close_main_menu_panel,
    .reload_main_menu_panel = reload_main_menu_panel,
    .set_text_input =
        [](void* runtime, i32 on) {
          if (on) return start_text_input(of(runtime), std::nullopt);
          // While the player is writing in the match, switching off is ignored, so that a closing
          // overlay does not end that input.
          if (!writes_in_match(of(runtime))) stop_text_input(of(runtime));
        },
    .current_tick = [](void* runtime) { return frontend_tick(of(runtime)); },
    .register_sound =
        [](void* runtime, const char* name, const char* resource) {
          if (name && resource) sounds(of(runtime)).registry.add(name, resource);
        },
    .pointer_position =
        [](void* runtime, i32* x, i32* y) {
          *x = trunc_i32(of(runtime).state.pointer_x);
          *y = trunc_i32(of(runtime).state.pointer_y);
        },
    .set_main_menu_overlay = [](void* runtime, i32 on) { of(runtime).state.main_menu_overlay = on != 0; },
    .quit = quit,
    .stop_sounds = [](void* runtime) { sounds(of(runtime)).player.stop_all(); },
    .play_sound_alternate =
        [](void* runtime, const char* name) {
          if (name) play_alternate_sound(of(runtime), name);
        },
    .run_frontend = [](void* runtime) { of(runtime).state.frontend_run_requested = true; },
};

}  // namespace zq::app
