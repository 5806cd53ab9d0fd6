/*
 * Hands one SDL event to the part of the program that takes it. The event is first remapped and
 * traced and may end a pulled map; then suspended input, a change of size or Metal can swallow it
 * before the switch sends it on to keys, text, wheel or pointer. Pointer events are offered to the
 * match first and go to the frontend when it declines them. The program is told to end through the
 * caller's flag, which is only ever cleared here.
 */
#include "app/controls/input/sdl-events.h"

#include <SDL3/SDL.h>

#include <string_view>
#include <utility>

#include "app/controls/input/frontend-pointer.h"
#include "app/controls/input/input-trace.h"
#include "app/controls/input/keys.h"
#include "app/controls/input/match-pointer.h"
#include "app/core/runtime/end-signals.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/match-menus.h"
#include "app/match/view/key-bindings.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/right-press.h"
#include "app/match/view/suspended-input.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/campaign/end-panel.h"
#include "app/screens/frontend/options-screens.h"
#include "base/ascii.h"
#include "ui/controls/keyboard-profile.h"
#include "ui/services/clipboard.h"

namespace zq::app {
namespace {

// True ends the handling of the event. The match surface is drawn after the output mode has been
// applied, and only when there is a match behind its screen.
bool take_size_change(Runtime& runtime, const SDL_Event& event) {
  switch (event.type) {
    case SDL_EVENT_WINDOW_RESIZED:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_SAFE_AREA_CHANGED:
    case SDL_EVENT_WINDOW_ENTER_FULLSCREEN:
    case SDL_EVENT_WINDOW_LEAVE_FULLSCREEN:
      apply_output_mode(runtime);
      if (runtime.state.screen == Screen::match && runtime.match) render_match_surface(runtime);
      return true;
    default:
      return false;
  }
}

// A pulled map is let go when something else happens, and when the pointer is no longer the player's.
void end_right_drag(Runtime& runtime, const SDL_Event& event) {
  const PointerState* pointer = runtime.pointer.get();
  if (!pointer || !pointer->right.active) return;
  switch (event.type) {
    case SDL_EVENT_WINDOW_RESIZED:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_HIDDEN:
    case SDL_EVENT_WINDOW_MINIMIZED:
    case SDL_EVENT_WINDOW_MOUSE_LEAVE:
    case SDL_EVENT_WINDOW_FOCUS_LOST:
    case SDL_EVENT_MOUSE_WHEEL:
    // Any key ends the pull, a repeated one too, but the event isn't used up and still does its
    // own work afterwards.
    case SDL_EVENT_KEY_DOWN:
      return cancel_match_right_drag(runtime);
    default:
      return;
  }
}

// What a quick key of the column writes is not for the text field that it may have opened.
bool written_by_quick_key(Runtime& runtime, const SDL_Event& event) {
  if (event.type != SDL_EVENT_TEXT_INPUT) return false;
  // The key is forgotten at the first text, whether it matches or not. With 'b' noted, "B" is
  // swallowed, while "bc" passes, and so does the next "b".
  const char key = std::exchange(hud_page(runtime).quick_key, '\0');
  const std::string_view text = event.text.text;
  return key && text.size() == 1 && base::lower(text[0]) == key;
}

// It comes to the chat line and to the whiteboard as if the player had typed it.
void paste_into_line(Runtime& runtime, const SDL_KeyboardEvent& key) {
  if (!ui::services::pastes(static_cast<i32>(key.key), key.mod)) return;
  // The event made below only points into this string, so it must live until both calls have
  // returned.
  const std::string line = ui::services::clipboard_line();
  SDL_Event typed{};
  typed.type = SDL_EVENT_TEXT_INPUT;
  typed.text.text = line.c_str();
  if (!chat_line_text(runtime, typed)) whiteboard_text(runtime, typed);
}

// Asks nobody: callers have either asked already or come here because nothing may hold up the end.
void end_run(Runtime& runtime, bool& running) {
  if (is_options_screen(runtime.state.screen)) escape_options_screen(runtime);
  running = false;
}

// An extension may keep the window open, and a match asks first, as does a victory that would be lost.
void close_window(Runtime& runtime, bool& running) {
  // True from the extension keeps the window open, and neither the match nor the campaign is
  // asked.
  if (call_hook_or_raise(runtime.extension, &Extension::close_requested, runtime)) return;
  if (!request_match_close(runtime) && !request_campaign_close(runtime)) end_run(runtime, running);
}

}  // namespace

void handle_sdl_event(Runtime& runtime, const SDL_Event& arrived, bool& running) {
  SDL_Event event = arrived;
  // It needs its name: an unnamed scope would end with this statement, before any handler ran.
  const kry::controls::EventScope remapped{event, keys_remapped(runtime)};
  trace_mouse_input(runtime, event, "raw");
  trace_keyboard_input(runtime, event, "mapped", "built_in");
  // Must come before the next line, which returns on a resize and would leave the map pulled.
  end_right_drag(runtime, event);
  if (take_suspended_event(runtime, event) || take_size_change(runtime, event) || take_metal_event(runtime, event))
    return;
  switch (event.type) {
    case SDL_EVENT_QUIT:
      return runtime.sdl.window && !end_signalled() ? close_window(runtime, running) : end_run(runtime, running);
    case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
      return close_window(runtime, running);
    case SDL_EVENT_KEY_DOWN:
      // Cleared before the key acts, so that a letter noted for an earlier key can't swallow the
      // text of this one.
      hud_page(runtime).quick_key = 0;
      // Pasting comes before press_key, so the text goes to the line that was open before this key
      // did anything.
      paste_into_line(runtime, event.key);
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
  // Handlers don't get the flag, so they leave their wish to quit in the state.
  if (runtime.state.quit_requested) running = false;
}

}  // namespace zq::app
