/*
 * Keeps the player's input from the match while the match has it suspended. Pointer events are
 * taken here, though motion still moves the pointer, so what lies under it stays current. Key
 * events are not taken; a second function tells which keys may still act, mainly those for menus
 * and the view.
 */
#include "app/match/view/suspended-input.h"

#include <SDL3/SDL.h>

#include "app/controls/input/input-trace.h"
#include "app/controls/input/match-pointer.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/event-conversion.h"

namespace zq::app {
namespace {

// The pointer still moves, and shows what lies under it.
void follow_motion(Runtime& runtime, SDL_Event event) {
  // The event is a copy because the conversion changes its coordinates in place. If that fails,
  // the motion is dropped.
  if (runtime.sdl.renderer && !convert_event_to_frame(runtime, event)) return;
  trace_mouse_input(runtime, event, "converted");
  update_pointer(runtime, event.motion.x, event.motion.y);
  // SDL also makes mouse events out of touches, and these must not count as a mouse.
  pointer_state(runtime).mouse = event.motion.which != SDL_TOUCH_MOUSEID;
}

}  // namespace

bool net_input_suspended(const Runtime& runtime) { return current_extension_state(runtime) & input_suspended; }

bool take_suspended_event(Runtime& runtime, const SDL_Event& event) {
  if (runtime.state.screen != Screen::match || !runtime.match || !net_input_suspended(runtime)) return false;
  // Done for every event, also those passed on, so a press begun before the suspension can't end
  // as a click or a band after it.
  drop_match_presses(runtime);
  switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
      follow_motion(runtime, event);
      return true;
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
    case SDL_EVENT_FINGER_DOWN:
    case SDL_EVENT_FINGER_UP:
    case SDL_EVENT_FINGER_MOTION:
    case SDL_EVENT_TEXT_EDITING:
    case SDL_EVENT_TEXT_INPUT:
    case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
    case SDL_EVENT_GAMEPAD_BUTTON_UP:
      return true;
    // Keys, window events and the rest go on to the caller.
    default:
      return false;
  }
}

bool key_passes_suspension(Runtime& runtime, const SDL_KeyboardEvent& key) {
  switch (key.key) {
    case SDLK_ESCAPE:
    case SDLK_F2:
      return true;
    case SDLK_HOME:
    case SDLK_LEFT:
    case SDLK_RIGHT:
    case SDLK_UP:
    case SDLK_DOWN:
      // While a menu is shown the keys that move the view are held back.
      return !match_menu_shown(runtime);
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
      // Enter passes only to answer an open question.
      return match_question_open(runtime);
    default:
      // Also finds F2 by its position, where the layout gives that key another code.
      return key.scancode == SDL_SCANCODE_F2;
  }
}

}  // namespace zq::app
