// How the player's view of a match behaves.
#pragma once

union SDL_Event;

namespace zq::app {

class Runtime;

void load_view_settings(Runtime&);
bool handle_view_rule_key(Runtime&, const SDL_Event&);

}  // namespace zq::app
