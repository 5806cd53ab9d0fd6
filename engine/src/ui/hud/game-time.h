// Game time: how long a match has been played, in words.
#pragma once

#include <cstdio>
#include <string>

#include "base/measures.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

// `label` is "Game Time" in the player's language.
inline std::string format_game_time(const World& world, const std::string& label) {
  const i32 seconds = world.game_tick / ticks_a_second;
  char time[32];
  std::snprintf(time, sizeof time, "%02d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return label + " : " + time;
}

}  // namespace zq::ui::hud
