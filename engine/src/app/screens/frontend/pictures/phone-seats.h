// Phone seats: how a phone shows who plays a skirmish or sits in a battle room, and with how many units.
#pragma once

#include "formats/gui-layout.h"
#include "ui/display-layout/menu-pieces.h"

namespace zq::app {

// Between the rows of a skirmish's players and between its rules is room, which fingers need.
void heighten_skirmish(ui::gui_layout::Layout& layout);

// They stay where they are whoever plays.
void keep_players_together(const ui::gui_layout::Layout& layout, ui::display_layout::PhoneMenu& menu);

// A battle room's seats without the rest, and the button that leads back to it. Held upright, they are a table in two
// parts.
ui::display_layout::PhoneMenu menu_of_seats(const ui::gui_layout::Layout& layout, bool upright);

// The limits of units: what stands on a row is one thing. Only the empty middle, behind the names, is left out.
void keep_rows_of_units(const ui::gui_layout::Layout& layout, ui::display_layout::PhoneMenu& menu);

}  // namespace zq::app
