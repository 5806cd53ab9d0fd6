// The game settings sheet: the rules of a running match as lines that a player can read.
#pragma once

#include <string>
#include <vector>

#include "base/numbers.h"
#include "data/match-rules-view.h"

namespace zq::ui::frontend {

struct GameSettingsView {
  bool network = false;
  i32 commander_death = 0;  // 0 goes on, 1 the game ends, 2 deathmatch
  i32 start_locations = 0;  // 0 random, 1 fixed
  bool unmapped = false, line_of_sight = false, true_line_of_sight = false;
  bool cheats_allowed = false, watching_allowed = false;
  i32 difficulty = 0;  // 0 to 2
  data::match_rules::AiDifficultyNames difficulty_names;
  std::string map_name;
  i32 metal = 0, energy = 0, max_units = 0;
};

struct SettingsLine {
  std::string text;
  i16 x = 0, y = 0, width = 0;
};

std::vector<SettingsLine> ingame_build_game_settings(const GameSettingsView& view);

}  // namespace zq::ui::frontend
