// The team menu of a shared match, and the panels that it leads to: gifts, alliances, and the host's control.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// --- team-menu.cpp ---

bool team_panel_open(const Runtime&);
bool team_menu_offered(const Runtime&);  // in network matches, and wherever a mod wants it
void toggle_team_menu(Runtime&);
void click_team_panel(Runtime&, std::string_view gadget);
void escape_team_panel(Runtime&);  // does nothing that the panel offers

void open_control_team_panel(Runtime&);
void open_removal_question(Runtime&, u8 player);

// --- share-panel.cpp ---

void open_team_share_panel(Runtime&);  // not when nobody could take a gift
void click_share_panel(Runtime&, std::string_view gadget);
void give_selected_units_to(Runtime&, u8 player);

}  // namespace zq::app
