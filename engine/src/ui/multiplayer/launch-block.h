// Launch block: what an outside launcher, or the command line, has already decided about a game.
#pragma once

#include <functional>
#include <string>

#include "base/numbers.h"

namespace zq::ui::frontend_multiplayer {

namespace launch_kind {
constexpr i32 none = 0, tcpip = 1, ipx = 2, modem = 3, serial = 4;
}

// Of the numbers, 0 leaves the choice to the players.
struct LaunchBlock {
  i32 kind = launch_kind::none;
  bool hosts = false;
  std::string game_name, address, nickname, password, map_name;
  std::string return_label;  // in place of "Previous Menu"
  u32 player_count = 0;
  bool options_locked = false;
  bool launch_locked = false;  // sides, teams, map and restrictions too
  bool tournament = false;
  u32 unit_limit = 0, energy = 0, metal = 0;
  u32 commander = 0, line_of_sight = 0;  // 1 to 3
  u32 cheats = 0, watching = 0;          // 2 on
  u32 fixed_locations = 0, mapping = 0;  // 1 on
  u32 side = 0, team = 0;                // counted from 1
};

// Every operation may be missing.
struct LaunchLink {
  LaunchBlock* block = nullptr;
  std::function<bool()> launch_active;  // was the game started from outside?
  std::function<void(const char* why)> join_failed;
  std::function<void(i32 mode)> request_app_mode;
  std::function<void(bool with_reason)> leave_launched_game;  // ends the program
};

}  // namespace zq::ui::frontend_multiplayer
