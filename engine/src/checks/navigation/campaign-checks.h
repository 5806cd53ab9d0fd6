// Checks of the way through a campaign: what a mission lets the player build, its saves, and the step to the next one.
#pragma once

#include <string>

#include "ui/frontend/saved-games.h"

namespace zq::app {

struct NavigationWalk;

// All throw at the first thing that is wrong.
void check_campaign_build_page(const NavigationWalk&);  // in a mission, which keeps one more commander
// In a mission or on its end screen, and back there. Answers the game that it has saved.
ui::frontend::SavedGame check_save_dialog(const NavigationWalk&, const std::string& name);
void check_campaign_advance(const NavigationWalk&);  // on the end screen of a won mission, and back there

}  // namespace zq::app
