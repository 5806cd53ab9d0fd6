#include "app/controls/input/dispatch.h"

#include <SDL3/SDL.h>

#include <array>

#include "app/controls/game-code-services.h"
#include "app/controls/input/input-trace.h"
#include "app/controls/input/sdl-events.h"
#include "app/controls/input/window-menu.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/finger-dispatch.h"
#include "app/controls/touch/lifecycle.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/match/menus/menu-keys.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/stray-clicks.h"
#include "app/match/view/view-rules.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/settings/menu-host.h"
#include "app/sound/sounds.h"

namespace zq::app {
namespace {

struct Route {
  const char* name;
  bool (*take)(Runtime& runtime, SDL_Event& event, bool& running);
  bool screen_request;  // carry out what the route wished for
};

// The first that takes an event ends the search; the last takes every event.
constexpr std::array<Route, 13> routes{{
    {"stray_click", [](Runtime& r, SDL_Event& e, bool&) { return take_stray_click(r, e); }, false},
    {"window_menu", [](Runtime& r, SDL_Event& e, bool&) { return take_window_menu_key(r, e); }, false},
    {"lifecycle", [](Runtime&, SDL_Event& e, bool&) { return take_lifecycle_event(e); }, false},
    {"cinematic", [](Runtime& r, SDL_Event& e, bool&) { return take_cinematic_pointer_event(r, e); }, false},
    {"touch", [](Runtime& r, SDL_Event& e, bool& running) { return take_touch_event(r, e, running); }, true},
    {"gamepad", [](Runtime& r, SDL_Event& e, bool& running) { return take_pad_event(r, e, running); }, true},
    {"renderer", [](Runtime& r, SDL_Event& e, bool&) { return take_render_event(r, e); }, false},
    {"full_screen", [](Runtime& r, SDL_Event& e, bool&) { return take_full_screen_event(r, e); }, false},
    {"engine_settings", [](Runtime& r, SDL_Event& e, bool&) { return take_engine_settings_request(r, e); }, true},
    {"view_rule", [](Runtime& r, SDL_Event& e, bool&) { return handle_view_rule_key(r, e); }, true},
    {"match_menu", [](Runtime& r, SDL_Event& e, bool&) { return take_match_menu_key(r, e); }, true},
    {"screen_package", [](Runtime& r, SDL_Event& e, bool&) { return dispatch_screen_input(r, e); }, true},
    {"built_in",
     [](Runtime& r, SDL_Event& e, bool& running) {
       handle_sdl_event(r, e, running);
       return true;
     },
     true},
}};

}  // namespace

// Only what is there already: an event's work may bring new ones, as a warped pointer does, and so on without end.
// SDL tells the modifiers of now; a click counts with those that were held when it came.
void dispatch_events(Runtime& runtime, bool& running) {
  const SeenScreen seen = open_screen(runtime);
  std::optional<u16>& held = runtime.state.event_modifiers;
  held = static_cast<u16>(SDL_GetModState());
  SDL_PumpEvents();
  int waiting = SDL_PeepEvents(nullptr, 0, SDL_PEEKEVENT, SDL_EVENT_FIRST, SDL_EVENT_LAST);
  for (SDL_Event event; waiting > 0 && SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_EVENT_FIRST, SDL_EVENT_LAST) > 0;
       --waiting) {
    if (event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP) held = static_cast<u16>(event.key.mod);
    dispatch_event(runtime, event, running);
    if (open_screen(runtime) != seen) ignore_waiting_clicks(pointer_state(runtime));
  }
  held.reset();
}

void dispatch_event(Runtime& runtime, SDL_Event& event, bool& running) {
  trace_keyboard_input(runtime, event, "raw", "dispatch");
  note_window_activation(runtime.cursors.get(), runtime.state, runtime.sdl.window, event);
  note_input_activity(frame_clock(runtime), event);
  note_lost_sound_device(runtime, event);
  remap_command_key(runtime, event);

  const char* taken = "unhandled";
  try {
    for (const Route& route : routes) {
      if (!route.take(runtime, event, running)) continue;
      taken = route.name;
      if (route.screen_request) apply_screen_request(runtime);
      break;
    }
  } catch (...) {
    trace_keyboard_input(runtime, event, "resolved", taken);
    throw;
  }
  trace_keyboard_input(runtime, event, "resolved", taken);
}

}  // namespace zq::app
