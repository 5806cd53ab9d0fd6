/*
 * Drains the events that SDL has queued and offers each to a fixed order of routes until one takes
 * it; handle_sdl_event, the last, accepts whatever is left. While a click on the match is under
 * way and nothing is being written there, key events are set aside in the pointer state, to go out
 * when it is over or has lasted too long. The modifiers that count for the event at work stand in
 * runtime.state.event_modifiers for the length of a drain. The end of the program travels back
 * through `running`, which is passed down by reference.
 */
#include "app/controls/input/dispatch.h"

#include <SDL3/SDL.h>

#include <array>
#include <string_view>
#include <utility>

#include "app/controls/game-code-services.h"
#include "app/controls/input/frontend-pointer.h"
#include "app/controls/input/input-trace.h"
#include "app/controls/input/keys.h"
#include "app/controls/input/match-pointer.h"
#include "app/controls/input/second-presses.h"
#include "app/controls/input/window-menu.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/finger-dispatch.h"
#include "app/controls/touch/lifecycle.h"
#include "app/core/runtime/end-signals.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/match-menus.h"
#include "app/match/menus/menu-keys.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/right-press.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/suspended-input.h"
#include "app/match/view/view-rules.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/frontend/options-screens.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/settings/menu-host.h"
#include "app/sound/sounds.h"
#include "base/ascii.h"
#include "ui/controls/keyboard-profile.h"

namespace zq::app {
namespace {

// `take` returns true when the event is used up. It is a plain function pointer, so the entries
// below cannot capture anything and get all they need as arguments.
struct Route {
  const char* name;
  bool (*take)(Runtime& runtime, SDL_Event& event, bool& running);
  bool screen_request;  // carry out what the route wished for
};

// The first that takes an event ends the search; the last takes every event.
constexpr std::array<Route, 12> routes{{
    {"second_press", [](Runtime& r, SDL_Event& e, bool&) { return ignores_press(r, e); }, false},
    {"window_menu", [](Runtime& r, SDL_Event& e, bool&) { return take_window_menu_key(r, e); }, false},
    {"lifecycle", [](Runtime&, SDL_Event& e, bool&) { return take_lifecycle_event(e); }, false},
    {"cinematic", [](Runtime& r, SDL_Event& e, bool&) { return take_cinematic_pointer_event(r, e); }, false},
    {"touch", [](Runtime& r, SDL_Event& e, bool& running) { return take_touch_event(r, e, running); }, true},
    {"gamepad", [](Runtime& r, SDL_Event& e, bool& running) { return take_pad_event(r, e, running); }, true},
    {"renderer", [](Runtime& r, SDL_Event& e, bool&) { return take_render_event(r, e); }, false},
    {"full_screen", [](Runtime& r, SDL_Event& e, bool&) { return take_full_screen_event(r, e); }, false},
    {"engine_settings", [](Runtime& r, SDL_Event& e, bool&) { return take_engine_settings_request(r, e); }, true},
    {"view_rule", [](Runtime& r, SDL_Event& e, bool&) { return handle_view_rule_key(r, e); }, true},
    {"screen_package",
     [](Runtime& r, SDL_Event& e, bool&) { return take_match_menu_event(r, e) || dispatch_screen_input(r, e); }, true},
    {"built_in",
     [](Runtime& r, SDL_Event& e, bool& running) {
       // handle_sdl_event reports nothing back, so the route claims the event in any case; this is
       // what makes the search end inside the table.
       handle_sdl_event(r, e, running);
       return true;
     },
     true},
}};

// Only these two are ever held back; text events go straight on, even while keys wait.
bool is_key(const SDL_Event& event) { return event.type == SDL_EVENT_KEY_DOWN || event.type == SDL_EVENT_KEY_UP; }

// Keys that come in the middle of a click wait until it is over: so it counts with what was armed, selected and in view
// at its press.
bool keys_wait(Runtime& runtime) { return match_click_under_way(runtime) && !writes_in_match(runtime); }

// Ticks since the press, with the limit itself counted as too long. It keeps a button that is held
// down from blocking the keyboard for as long as it is held.
bool button_stays_down(Runtime& runtime) {
  return frontend_tick(runtime) - pointer_state(runtime).press.tick >= longest_click;
}

}  // namespace

// Only what is there already: an event's work may bring new ones, as a warped pointer does, and so on without end.
// SDL tells the modifiers of now; a click counts with those that were held when it came.
void dispatch_events(Runtime& runtime, bool& running) {
  // A reference into the state, so what is assigned here is what a handler finds there while it
  // works.
  std::optional<u16>& held = runtime.state.event_modifiers;
  const auto dispatch = [&](SDL_Event& event) { dispatch_event(runtime, event, running); };
  const auto dispatch_waiting_keys = [&] {
    // The list is emptied before the first key goes out: a handler that puts new keys into it does
    // not disturb this loop, and no key is sent twice.
    for (SDL_Event& key : std::exchange(pointer_state(runtime).waiting_keys, {})) {
      held = static_cast<u16>(key.key.mod);
      dispatch(key);
    }
  };
  // Read before the pump, which moves SDL's modifier state on to the newest key. Events ahead of
  // the first key in the queue count with this value.
  held = static_cast<u16>(SDL_GetModState());
  SDL_PumpEvents();
  // Without a buffer SDL only counts what is queued. With 5 waiting and a handler that adds a
  // sixth, the loop ends after 5 and the sixth stays for the next call; an error gives a negative
  // count and no loop.
  int waiting = SDL_PeepEvents(nullptr, 0, SDL_PEEKEVENT, SDL_EVENT_FIRST, SDL_EVENT_LAST);
  for (SDL_Event event; waiting > 0 && SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_EVENT_FIRST, SDL_EVENT_LAST) > 0;
       --waiting) {
    // Asked before each event, so that waiting keys keep their place ahead of what came after the
    // click. For press, K, release, motion: K is set aside, the release ends the click, and K goes
    // out before the motion.
    if (!keys_wait(runtime)) dispatch_waiting_keys();
    // Done for a key that is then set aside as well: Shift let go in mid-click must no longer
    // count for the pointer events behind it.
    if (is_key(event)) held = static_cast<u16>(event.key.mod);
    if (is_key(event) && keys_wait(runtime)) {
      // A key event holds no pointers, so the copy may outlast the queue and even this call.
      pointer_state(runtime).waiting_keys.push_back(event);
    } else {
      dispatch(event);
    }
  }
  // Only now: after a slow frame the release may have been among these events.
  if (!keys_wait(runtime) || button_stays_down(runtime)) dispatch_waiting_keys();
  // Empty again, so that work between two drains is not given the modifiers of the last event.
  held.reset();
}

// The raw trace comes before remap_command_key, so it shows the key as it arrived, while the
// routes get what the remapping leaves. When a route throws, the resolved trace is still written
// and the exception goes on to the caller, past note_press_done.
void dispatch_event(Runtime& runtime, SDL_Event& event, bool& running) {
  trace_keyboard_input(runtime, event, "raw", "dispatch");
  note_window_activation(runtime.cursors.get(), runtime.state, runtime.sdl.window, event);
  note_input_activity(frame_clock(runtime), event);
  remap_command_key(runtime, event);

  const char* taken = "unhandled";
  try {
    for (const Route& route : routes) {
      if (!route.take(runtime, event, running)) continue;
      // Set only once the route has returned: if it throws, the trace says `unhandled`; if the
      // screen request after it throws, the trace names the route.
      taken = route.name;
      if (route.screen_request) apply_screen_request(runtime);
      break;
    }
  } catch (...) {
    trace_keyboard_input(runtime, event, "resolved", taken);
    throw;
  }
  trace_keyboard_input(runtime, event, "resolved", taken);
  note_press_done(runtime, event);
}

// --- What no other route takes ---

namespace {

void fit_to_window(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match) return apply_output_mode(runtime);
  // Must be measured before the output mode changes, since keep_camera_centre needs the old size
  // to hold the same spot in the middle.
  const MapSize before = visible_map_size(runtime);
  apply_output_mode(runtime);
  keep_camera_centre(runtime, before);
  render_match_surface(runtime);
}

// One change of the window can bring several of these, such as a resize and a new pixel size. Each
// fits anew, so the last one decides.
bool take_size_change(Runtime& runtime, const SDL_Event& event) {
  switch (event.type) {
    case SDL_EVENT_WINDOW_RESIZED:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_SAFE_AREA_CHANGED:
    case SDL_EVENT_WINDOW_ENTER_FULLSCREEN:
    case SDL_EVENT_WINDOW_LEAVE_FULLSCREEN:
      fit_to_window(runtime);
      return true;
    default:
      return false;
  }
}

// A pulled map is let go when something else happens, and when the pointer is no longer the player's.
void end_right_drag(Runtime& runtime, const SDL_Event& event) {
  // No pointer state means no drag. The drag is only cancelled here and the event goes on, so a
  // key that ends it still does its own work.
  const PointerState* pointer = runtime.pointer.get();
  if (!pointer || !pointer->right.active) return;
  switch (event.type) {
    case SDL_EVENT_WINDOW_RESIZED:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_HIDDEN:
    case SDL_EVENT_WINDOW_MINIMIZED:
    case SDL_EVENT_WINDOW_MOUSE_LEAVE:
    case SDL_EVENT_WINDOW_FOCUS_LOST:
      return cancel_match_right_drag(runtime);
    case SDL_EVENT_MOUSE_WHEEL:
    case SDL_EVENT_KEY_DOWN:
      return cancel_match_right_drag(runtime);
    default:
      return;
  }
}

// What a quick key of the column writes is not for the text field that it may have opened.
bool written_by_quick_key(Runtime& runtime, const SDL_Event& event) {
  if (event.type != SDL_EVENT_TEXT_INPUT) return false;
  // Taken out whether it matches or not, so one quick key swallows one text at most. With 'b'
  // noted, a typed "B" is lowered, matches and is dropped; the next "b" passes. The noted key has
  // to be lower case, as only the text is lowered.
  const char key = std::exchange(hud_page(runtime).quick_key, '\0');
  const std::string_view text = event.text.text;
  return key && text.size() == 1 && base::lower(text[0]) == key;
}

void end_run(Runtime& runtime, bool& running) {
  if (is_options_screen(runtime.state.screen)) escape_options_screen(runtime);
  running = false;
}

// An extension may keep the window open, and a match asks first.
void close_window(Runtime& runtime, bool& running) {
  // True from either call leaves `running` alone; the run ends only when both decline.
  if (call_hook_or_raise(runtime.extension, &Extension::close_requested, runtime)) return;
  if (!request_match_close(runtime)) end_run(runtime, running);
}

}  // namespace

void handle_sdl_event(Runtime& runtime, const SDL_Event& arrived, bool& running) {
  // A copy, so that the scope below can work on it while the caller's event, which dispatch_event
  // still traces, stays as it was.
  SDL_Event event = arrived;
  const kry::controls::EventScope remapped{event, keys_remapped(runtime)};
  trace_mouse_input(runtime, event, "raw");
  trace_keyboard_input(runtime, event, "mapped", "built_in");
  end_right_drag(runtime, event);
  // The first of the three that takes the event ends the work, and the check of quit_requested at
  // the bottom is not reached.
  if (take_suspended_event(runtime, event) || take_size_change(runtime, event) || take_metal_event(runtime, event))
    return;
  switch (event.type) {
    case SDL_EVENT_QUIT:
      // Without a window, or after a signal to end, nobody is asked and the run ends at once.
      return runtime.sdl.window && !end_signalled() ? close_window(runtime, running) : end_run(runtime, running);
    case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
      return close_window(runtime, running);
    case SDL_EVENT_KEY_DOWN:
      // Cleared before press_key, which may note a new one: a key that writes no text must not
      // leave an old letter behind to swallow a later one.
      hud_page(runtime).quick_key = 0;
      press_key(runtime, event.key);
      break;
    case SDL_EVENT_TEXT_EDITING:
    case SDL_EVENT_TEXT_INPUT:
      if (written_by_quick_key(runtime, event)) return;
      if (!chat_line_text(runtime, event)) whiteboard_text(runtime, event);
      break;
    case SDL_EVENT_MOUSE_WHEEL:
      runtime.state.screen == Screen::match ? turn_match_wheel(runtime, event) : turn_wheel(runtime, event);
      break;
    case SDL_EVENT_MOUSE_MOTION:
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      if (!take_match_pointer(runtime, event)) take_frontend_pointer(runtime, event);
      break;
    default:
      break;
  }
  // The key, text, wheel and pointer handlers above are not given `running`; this is how a request
  // left in the state ends the run.
  if (runtime.state.quit_requested) running = false;
}

}  // namespace zq::app
