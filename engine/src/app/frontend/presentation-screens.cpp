/*
 * Rewrites an SDL event in place to the coordinates of the runtime's renderer; the other calls
 * leave the runtime alone, and no native front end is reported.
 */
#include "app/frontend/presentation-screens.h"

#include <SDL3/SDL.h>

#include "app/runtime/runtime.h"

namespace zq::app {

void start_presentation_pack(Runtime&) {}
void prepare_presentation_menu(Runtime&) {}
void prepare_presentation_panel(Runtime&) {}
bool native_frontend_shown(Runtime&) { return false; }
bool convert_event_to_frame(Runtime& runtime, SDL_Event& event) {
  return SDL_ConvertEventToRenderCoordinates(runtime.sdl.renderer, &event);
}

}  // namespace zq::app
