// The screens that lead to a mission: the single player menu, a new campaign, and any mission.
#pragma once

namespace zq::app {

class Runtime;

bool offers_any_mission(const Runtime&);           // the game has that screen
void store_all_missions(Runtime&, bool unlocked);  // and the player may use it

void enter_single_player_panel(Runtime&);
void check_single_player_code(Runtime&);  // after each typed letter
void enter_new_game_panel(Runtime&, bool any_mission);

void show_chosen_difficulty(Runtime&);
void step_difficulty(Runtime&);  // the next one, which is kept
void activate_campaign_gadget(Runtime&);
void start_campaign_setup(Runtime&);  // to the briefing of the chosen mission

}  // namespace zq::app
