#include "app/output/render.h"

namespace zq::app {

void initialize_sdl(Runtime&) {}
void take_renderer_names(Runtime&, RendererHost*) {}
void apply_output_mode(Runtime&) {}
void render(Runtime&) {}
bool take_render_event(Runtime&, const SDL_Event&) { return false; }
bool take_full_screen_event(Runtime&, const SDL_Event&) { return false; }

}  // namespace zq::app
