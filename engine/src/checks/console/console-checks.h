// Checks of the console: lines are typed into the chat of a running match, and must do what they promise.
//
// Each throws with the first thing that is wrong, and else prints what it has seen.
#pragma once

#include <string>

namespace zq::app {

class Runtime;

// In a skirmish against the computer: all that follow, but for the campaign's. The match is left with their traces.
void check_console_commands(Runtime&);

void check_console_cursor_commands(Runtime&);
void check_console_option_commands(Runtime&);
void check_debug_status_line(Runtime&);
void check_console_debug_commands(Runtime&);
void check_console_sound_commands(Runtime&);
std::string check_console_sing_command(Runtime&);  // answers what it heard
void check_console_display_commands(Runtime&);
void check_console_unit_commands(Runtime&);
void check_console_range_overlays(Runtime&);
void check_console_poster_command(Runtime&);
void check_console_skirmish_cheats(Runtime&);
void check_console_campaign_cheats(Runtime&);  // in a mission

// The game's own pages of options, from the menu of single games and from the main menu.
void check_options_gamma(Runtime&);
void check_options_volumes(Runtime&, bool fresh);  // `fresh`: only reads what an earlier run has left

}  // namespace zq::app
