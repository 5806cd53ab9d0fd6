// Phone end: what a phone shows of the screens at the end of a match.
#pragma once

#include "ui/display-layout/menu-pieces.h"

namespace zq::app {

struct EndgameState;

// Who did what in a match that is over is no gadget. Above it stand the columns' names.
void add_scores(const EndgameState& endgame, ui::display_layout::PhoneMenu& menu);

// How a match ended, and below it why. Held sideways, the reason stands beside it.
// `presented`: the end is shown in high resolution.
void head_with_outcome(const EndgameState* endgame, bool presented, bool upright, ui::display_layout::PhoneMenu& menu);

// The picture of a won mission: the side's sign, two lines below it, and how to go on.
ui::display_layout::PhoneMenu menu_of_won_mission(const EndgameState* endgame, bool presented, bool upright);

}  // namespace zq::app
