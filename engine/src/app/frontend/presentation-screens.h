// High-resolution screens, where the player has them.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void start_presentation_pack(Runtime&);
void prepare_presentation_menu(Runtime&);
void prepare_presentation_panel(Runtime&);
bool native_frontend_shown(Runtime&);
// Window to frame coordinates; false when the event lies outside.
bool convert_event_to_frame(Runtime&, SDL_Event& event);

}  // namespace zq::app
