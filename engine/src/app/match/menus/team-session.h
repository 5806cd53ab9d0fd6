// The team panel that is open, and what the player has set on it so far.
#pragma once

#include <string>
#include <vector>

#include "ui/hud/players/resource-sharing.h"

namespace zq::app {

enum class TeamPanelKind : u8 { none, team_menu, share, allies, control, removal_question };

struct TeamPanelSession {
  TeamPanelKind kind = TeamPanelKind::none;
  std::vector<i32> values;  // of its gadgets: the picture of a sign, 1 for a box that is ticked
  u8 removal_player = 0;

  ui::hud::SharePanel share;
  ui::hud::ShareChoice choice;
  std::string names;                 // of the list, a line for each
  std::optional<i32> thresholds[2];  // of metal and energy, once their bars were moved
};

}  // namespace zq::app
