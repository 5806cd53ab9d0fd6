// The gadgets of a team panel, as the rules of these panels see them.
#pragma once

#include <string_view>

#include "app/match/menus/team-session.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/hud/players/team-panels.h"

namespace zq::app {

class Runtime;
struct MatchMenus;

// Over the panels that are open. Null when the game lacks it: then all stays as it was.
ui::frontend_dialogs::Dialog* load_team_panel(Runtime&, TeamPanelKind kind, const char* layout, u32 flags);
ui::frontend_dialogs::Dialog& team_dialog(const MatchMenus&);
TeamPanelSession& team_session(Runtime&);

ui::hud::PanelControls team_panel_controls(Runtime&);
ui::hud::HudEvents team_panel_events();
ui::hud::TeamPanelHost team_host(Runtime&);  // as extensions fill it

bool team_box_ticked(Runtime&, std::string_view box);
void tick_team_box(Runtime&, std::string_view box, bool ticked);
void present_team_panel(const MatchMenus&);  // shows the values of its gadgets

}  // namespace zq::app
