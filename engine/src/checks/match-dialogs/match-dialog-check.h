// The check of a match's dialogs: what they show and how they answer, in real skirmishes and missions.
#pragma once

#include <span>

namespace zq::app {

class Runtime;
struct MapSize;

// All throw std::runtime_error at the first fault, and leave pictures in the folder of reports.
void check_match_dialogs(Runtime&);

// Its stages, which each start their own match.
void check_help_dialog(Runtime&);
void check_in_game_briefing(Runtime&, std::span<const MapSize> windows);
void check_placed_dialogs(Runtime&, std::span<const MapSize> windows);
void check_close_confirmation(Runtime&);
void check_save_by_pointer(Runtime&);
void check_match_options(Runtime&);
void check_captioned_speech(Runtime&);
void check_return_label(Runtime&);
void check_final_quit(Runtime&);

// Stages of the checks of the navigation and of the console.
void check_game_settings_sheet(Runtime&);
void check_pause_key(Runtime&);
void check_team_panels(Runtime&);

}  // namespace zq::app
