/*
 * Clears the running flag on a quit event; other events and key tracing do nothing.
 */
#include "app/input/sdl-events.h"

#include <SDL3/SDL.h>

namespace zq::app {

void handle_sdl_event(Runtime&, const SDL_Event& event, bool& running) {
  if (event.type == SDL_EVENT_QUIT) running = false;
}
void trace_keyboard_input(Runtime&, const SDL_Event&, const char*, const char*) {}

}  // namespace zq::app
