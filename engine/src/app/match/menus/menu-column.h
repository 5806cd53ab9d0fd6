// The look of a menu that stands in the side column: that of the player's side.
#pragma once

#include <string>

namespace zq::ui::frontend_dialogs {
struct Dialog;
}

namespace zq::app {

class Runtime;

void set_into_column(Runtime&, ui::frontend_dialogs::Dialog& menu);  // before it is first drawn
std::string match_menu_title(const Runtime&);                        // tells whether the match waits

}  // namespace zq::app
