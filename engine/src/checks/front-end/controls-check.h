// The check of the front end's controls: each shows its setting, its help and what the player has chosen.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq::app {

class Runtime;
class ScreenDriver;

void check_frontend_controls(Runtime&);  // throws with all that was wrong

// Its sections, in their order. Each begins on the screen on which the one before it ends.
namespace controls_check {

void main_menu(ScreenDriver& driver);
void skirmish_set_up(ScreenDriver& driver);
void new_campaign(ScreenDriver& driver);
void campaign_choice(ScreenDriver& driver);
void settings_overlay(ScreenDriver& driver);
void window_switching(ScreenDriver& driver);  // ends in a match
void rows_after_saved_game(ScreenDriver& driver);

// What several of them do.
void cycle_stages(ScreenDriver& driver, const std::string& button);  // once round
void require_catalogue(ScreenDriver& driver, i32 side);              // the listed campaigns are the installed ones

}  // namespace controls_check

}  // namespace zq::app
