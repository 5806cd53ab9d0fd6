// --check-navigation: from the main menu into a skirmish and its console, and back to the dialogs of the front end.
#pragma once

#include <filesystem>

namespace zq::app {

class Runtime;

// Both leave pictures in the folder of reports, and throw at the first thing that is wrong.
void check_navigation(Runtime&);
// For a game that has no maps for skirmishes: the menus must refuse what it cannot offer, and say why.
void check_navigation_without_maps(Runtime&, const std::filesystem::path& reports);

}  // namespace zq::app
