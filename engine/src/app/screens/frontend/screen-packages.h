// How events, ticks and drawing reach the registered screens, and how their wishes are carried out.
#pragma once

#include "ui/screens/screen-registry.h"

union SDL_Event;

namespace zq::app {

ScreenContext screen_context(Runtime& runtime, const ScreenInput* input = nullptr);

bool dispatch_screen_input(Runtime& runtime, const SDL_Event& event);
void tick_screen_packages(Runtime& runtime);
void draw_screen_packages(Runtime& runtime);

// Carries out what screens wished for: to quit, another screen, a run of the front end's states.
void apply_screen_request(Runtime& runtime);
void finish_quit_request(Runtime& runtime);
void set_extension_overlays_aside(Runtime& runtime, bool aside);

}  // namespace zq::app
