// The menu of a match, which pauses it for a lone player.
#pragma once

namespace zq::app {

class Runtime;

bool match_menu_shown(const Runtime&);

}  // namespace zq::app
