/*
 * Runs one pass of the program. run_frame drains SDL's queue through dispatch_event, then
 * idle_tick moves menus, music, extension and match on and draws the result. An event is traced,
 * noted and remapped, then offered to an ordered table of routes until one takes it. Any step may
 * open or close a match or ask to quit, so the match and `state.quit` are tested anew at several
 * points instead of once.
 */
#include "app/runtime/frame.h"

#include <SDL3/SDL.h>

#include <array>

#include "app/campaign/briefing.h"
#include "app/console/match-options.h"
#include "app/frontend/scroll-bindings.h"
#include "app/input/input-trace.h"
#include "app/input/sdl-events.h"
#include "app/input/window-menu.h"
#include "app/menus/menu-keys.h"
#include "app/menus/outcome.h"
#include "app/mods/running-installs.h"
#include "app/native/combat/panel-control.h"
#include "app/output/captures.h"
#include "app/output/render.h"
#include "app/output/renderer-faults.h"
#include "app/pacing/frame-pacing.h"
#include "app/pad/pad-devices.h"
#include "app/renderer/renderer-notices.h"
#include "app/runtime/frame-duties.h"
#include "app/runtime/runtime.h"
#include "app/services/game-code-services.h"
#include "app/settings/menu-host.h"
#include "app/settings/menu-item.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "app/touch/camera-and-modifiers.h"
#include "app/touch/finger-dispatch.h"
#include "app/touch/lifecycle.h"
#include "app/user-folder/player-notices.h"
#include "app/view/pointer.h"
#include "app/view/view-rules.h"
#include "platform/log-files.h"
#include "sim/rules/speed.h"

namespace zq::app {
namespace {

// `take` answers whether it consumed the event. Lambdas without captures convert to this plain
// pointer, which lets the table be constexpr; everything a route needs must therefore come through
// the parameters.
struct Route {
  const char* name;
  bool (*take)(Runtime& runtime, SDL_Event& event, bool& running);
  bool screen_request;  // carry out what the route wished for
};

// The first that takes an event ends the search; the last takes every event.
constexpr std::array<Route, 12> routes{{
    {"window_menu", [](Runtime& r, SDL_Event& e, bool&) { return take_window_menu_key(r, e); }, false},
    {"lifecycle", [](Runtime& r, SDL_Event& e, bool&) { return take_lifecycle_event(r, e); }, false},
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
       // Answers true whatever handle_sdl_event made of the event, so the search can't run off the
       // end of the table.
       return true;
     },
     true},
}};

// Both tests are needed: the screen can be the match's while no match object exists, for instance
// after a load that failed.
bool match_runs(const Runtime& runtime) { return runtime.state.screen == Screen::match && runtime.match; }

void tick_extension_frame(Runtime& runtime) {
  call_hook_or_raise(runtime.extension, &Extension::frame, runtime, FrameStage::network);
}

}  // namespace

void dispatch_event(Runtime& runtime, SDL_Event& event, bool& running) {
  // Traced before remap_command_key, so that the log holds the key as it came; the "resolved"
  // trace below shows it after the remapping.
  trace_keyboard_input(runtime, event, "raw", "dispatch");
  note_window_activation(runtime, event);
  note_input_activity(runtime, event);
  note_lost_sound_device(runtime, event);
  remap_command_key(runtime, event);

  // Still stands in the trace when a route throws before it answers. If apply_screen_request
  // throws, the name is already set and the trace shows the route that took the event.
  const char* taken = "unhandled";
  try {
    for (const Route& route : routes) {
      if (!route.take(runtime, event, running)) continue;
      taken = route.name;
      if (route.screen_request) apply_screen_request(runtime);
      break;
    }
  } catch (...) {
    // Written on this way out too, so that a "raw" entry keeps its "resolved" partner; the
    // exception then goes on to the caller.
    trace_keyboard_input(runtime, event, "resolved", taken);
    throw;
  }
  trace_keyboard_input(runtime, event, "resolved", taken);
}

namespace {

// SDL tells the modifiers of now; a click counts with those that were held when it came.
void take_events(Runtime& runtime, bool& running) {
  std::optional<u16>& held = runtime.state.event_modifiers;
  // Holds until the first key event in the queue. Say Shift down, click and Shift up are all
  // waiting: SDL_GetModState already answers without Shift, but the key-down event sets `held`
  // with it, and the click is dispatched under that value.
  held = static_cast<u16>(SDL_GetModState());
  for (SDL_Event event; SDL_PollEvent(&event);) {
    if (event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP) held = static_cast<u16>(event.key.mod);
    dispatch_event(runtime, event, running);
  }
  // Empty outside the loop, so code that runs later in the frame doesn't mistake the last event's
  // modifiers for current ones.
  held.reset();
}

}  // namespace

void run_frame(Runtime& runtime, bool& running) {
  begin_loop_frame(runtime);
  take_events(runtime, running);
  idle_tick(runtime);
  collect_finished_sounds(runtime);
  platform::log_files::maintain();
}

void idle_tick(Runtime& runtime) {
  RunState& state = runtime.state;
  take_frame_time(runtime);
  poll_cinematic_panel(runtime);
  // Cleared before the steps that follow, so that a mark from the previous pass doesn't last into
  // this one.
  state.view_moved = false;
  tick_screen_packages(runtime);
  sync_engine_settings_menu_item(runtime);
  step_music(runtime);
  present_unit_announcements(runtime);
  if (state.quit) return;

  if (state.screen == Screen::briefing) tick_mission_briefing(runtime);
  move_match_camera(runtime);
  tick_pad(runtime);
  tick_touch(runtime);

  // Remembered, because the hooks below may open or close a match: only a window that was begun
  // gets marks. The later mark asks for `runtime.match` as well, since the match may be gone by
  // then.
  const bool profiled = match_runs(runtime);
  if (profiled) begin_profile_window(runtime);
  tick_extension_frame(runtime);
  if (profiled) mark_profile(runtime, sim::profile::Category::sync);
  call_hook_or_raise(runtime.extension, &Extension::frame, runtime, FrameStage::replay);
  // Comes after both extension stages, so they still run in the frame in which the player quits;
  // the test below then skips the match step and the drawing.
  finish_quit_request(runtime);
  if (state.quit) return;

  if (match_runs(runtime)) pick_cursor_unit(runtime, false);
  tick_scroll_bars(runtime);
  step_match_frame(runtime);
  if (match_runs(runtime)) present_match_outcome(runtime);

  tell_renderer_records(runtime);
  tell_saves_moved(runtime);
  tell_found_install(runtime);
  tell_incomplete_mod(runtime);
  tell_mod_installs(runtime);

  render(runtime);
  // Reset once the frame is drawn, so that a fraction set for this frame doesn't carry over into
  // the next.
  state.tick_alpha = 1.0f;
  if (!runtime.options.windowless_control) capture_film_frame(runtime);
  if (profiled && runtime.match) mark_profile(runtime, sim::profile::Category::render_static);
  // After render, so the frame is drawn before the outcome is finished.
  if (state.screen == Screen::match && !runtime.options.windowless_control) finish_match_outcome(runtime);
}

std::string_view screen_label(Screen screen) {
  static constexpr std::string_view labels[] = {"main menu",   "single player", "skirmish",     "map selection",
                                                "loading",     "match",         "options",      "sound",
                                                "visuals",     "speeds",        "music",        "new campaign",
                                                "any mission", "load game",     "campaign end", "briefing"};
  // The labels must stand in the order of Screen's values: 5 gives "match". A value from 16 on, or
  // a negative one, which turns huge as size_t, falls through to "unnamed screen".
  const auto index = static_cast<std::size_t>(screen);
  return index < std::size(labels) ? labels[index] : "unnamed screen";
}

}  // namespace zq::app
