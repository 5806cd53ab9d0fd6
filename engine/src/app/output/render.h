// Output: the window, its renderer, and the pictures that go there each frame.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;
struct RendererHost;

void initialize_sdl(Runtime&);
void take_renderer_names(Runtime&, RendererHost*);
void apply_output_mode(Runtime&);
void render(Runtime&);
bool take_render_event(Runtime&, const SDL_Event&);
bool take_full_screen_event(Runtime&, const SDL_Event&);

}  // namespace zq::app
