// What a mod lacks that a match would need, and how a start that fails is told.
#pragma once

#include "ui/frontend-state/main-menu.h"

namespace zq::app {

class Runtime;

void tell_incomplete_mod(Runtime&);
// True when the match must not start. The reason is told now, or on the main menu with `later`.
bool refuse_incomplete_mod_start(Runtime&, bool later);

// Hands a press to the skirmish screen. True when a match starts; a failure is told, and the screen comes back.
bool start_skirmish_from_setup(Runtime&, const ui::frontend_state::main_menu::Event& event);

}  // namespace zq::app
