// The keys of a match: squads, selections, the camera, the speed of the game, its menu.
#pragma once

struct SDL_KeyboardEvent;

namespace zq::app {

class Runtime;

bool handle_match_hotkey(Runtime&, const SDL_KeyboardEvent& key);  // true when it took the key

// Lets go of the armed command, or of the selected units when none is armed.
void clear_or_cancel_match_command(Runtime&);

bool works_in_match_menu(const SDL_KeyboardEvent& key);

}  // namespace zq::app
