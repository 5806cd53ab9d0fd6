// The next game: what the menus have settled for it, and its limits on units and paths.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// Of one player, 0 for none yet. An extension with menus of its own may keep it; throws when that fails.
u16& next_game_unit_limit(Runtime&);
u16 run_unit_limit(Runtime&);        // units of one player in the next match
void keep_run_unit_limit(Runtime&);  // settles it, unless it is settled
u16 restart_unit_limit(Runtime&);    // in the running match, when it starts again

// Starts a match with the players of the skirmish screen. Throws when it can't be started.
void start_skirmish(Runtime&, u16 unit_limit);

// How much a new match may spend on paths.
void start_path_credit(Runtime&, bool shared);
void hold_path_credit(Runtime&);  // once others take part, for the rest of the match

}  // namespace zq::app
