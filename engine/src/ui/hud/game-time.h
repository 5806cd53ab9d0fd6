// Game time: how long a match has been played, or goes on, in words.
#pragma once

#include <cstdio>
#include <string>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

inline std::string format_clock(const std::string& label, i32 seconds) {
  char time[32];
  std::snprintf(time, sizeof time, " : %02d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return label + time;
}

// `label` is "Game Time" in the player's language.
inline std::string format_game_time(const World& world, const std::string& label) {
  return format_clock(label, world.game_tick / 30);
}

}  // namespace zq::ui::hud
