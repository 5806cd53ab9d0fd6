// The checks of saved games. They throw std::runtime_error at the first fault, and leave the player's games alone.
#pragma once

#include <span>

namespace zq::app {

class Runtime;
struct MapSize;

void check_paused_save(Runtime&);  // a game that was saved while it was paused runs when it is loaded

// The dialogs that load and save: over the menus, over a match in windows of several sizes, and after a mission.
void check_load_save(Runtime&);
void check_load_save_at(Runtime&, std::span<const MapSize> windows);
void check_end_panel_load_cancel(Runtime&);  // on the panel of a mission's end

}  // namespace zq::app
