/*
 * Answers the system's lifecycle events inside an SDL event watch, which SDL calls as an event is
 * posted and not when the queue is read. On the way to the background or to the end it writes out
 * the preferences, and before the background it first puts a running match on its pause menu. The
 * same events come out of the queue later, where take_lifecycle_event() only tells that they
 * belong here.
 */
#include "app/controls/touch/lifecycle.h"

#include <SDL3/SDL.h>

#include <exception>
#include <iostream>

#include "app/controls/game-code-services.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/frontend/preferences/preference-host.h"

namespace zq::app {
namespace {

bool of_lifecycle(const SDL_Event& event) {
  // SDL numbers these types in a row, so that a range finds them all.
  return event.type >= SDL_EVENT_TERMINATING && event.type <= SDL_EVENT_DID_ENTER_FOREGROUND;
}

void hold_match(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match) return;
  if (outcome_title_shown(runtime) || match_menu_shown(runtime) || keeps_running_inactive(runtime)) return;
  show_match_pause_menu(runtime);
}

void act_on(Runtime& runtime, const SDL_Event& event) {
  switch (event.type) {
    case SDL_EVENT_LOW_MEMORY:
      release_model_images(runtime);
      return;
    case SDL_EVENT_WILL_ENTER_BACKGROUND:
      hold_match(runtime);
      [[fallthrough]];
    case SDL_EVENT_DID_ENTER_BACKGROUND:
    case SDL_EVENT_TERMINATING:
      return flush_preferences(runtime);
    default:
      return;
  }
}

// Nothing may be thrown through SDL.
bool watch(void* runtime, SDL_Event* event) {
  // A watch runs in the thread that posts the event, so whatever other threads post is passed
  // over. SDL ignores what a watch returns.
  if (!event || !of_lifecycle(*event) || !SDL_IsMainThread()) return true;
  try {
    act_on(*static_cast<Runtime*>(runtime), *event);
  } catch (const std::exception& error) {
    std::cerr << "zaqmire: the app lifecycle: " << error.what() << '\n';
  } catch (...) {
    std::cerr << "zaqmire: the app lifecycle: an unknown error\n";
  }
  return true;
}

}  // namespace

void install_lifecycle_watch(Runtime& runtime) {
  // Installing twice leaves one watch, since the old one goes first.
  remove_lifecycle_watch(runtime);
  SDL_AddEventWatch(watch, &runtime);
}

void remove_lifecycle_watch(Runtime& runtime) { SDL_RemoveEventWatch(watch, &runtime); }

bool take_lifecycle_event(const SDL_Event& event) { return of_lifecycle(event); }

}  // namespace zq::app
