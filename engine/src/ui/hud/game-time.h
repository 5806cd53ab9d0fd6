// Game time: how long a match has been played, or goes on, in words.
#pragma once

#include <cstdio>
#include <string>

#include "base/measures.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

inline std::string format_clock(i32 seconds) {
  char time[32];
  std::snprintf(time, sizeof time, "%02d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return time;
}

// `label` is "Game Time" in the player's language.
inline std::string format_game_time(const World& world, const std::string& label) {
  return label + " : " + format_clock(world.game_tick / ticks_a_second);
}

}  // namespace zq::ui::hud
