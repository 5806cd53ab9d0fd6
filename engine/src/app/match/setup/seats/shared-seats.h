// How a match between machines, or the replay of one, is seated: as told from outside, not by the skirmish screen.
#pragma once

#include <array>
#include <functional>

#include "sim/match-runtime/legacy-records.h"

namespace zq::app {

struct SharedStart {
  // In the host's order, which is the same on every machine. Of each player count `active`, `controller`, `network_id`,
  // the names, `team`, the alliances and `link`. In a replay every controller is `remote`.
  std::array<Player, player_count> seats{};
  std::array<PlayerSetupInfo, player_count> setups{};  // by seat; the host's holds the rules and the resources
  u8 local_seat = 0;                                   // whose view is shown
  u32 seed = 0;
  std::array<i8, player_count> start_positions{};  // by seat, from 0; -1 for one who has none
  // Called when the match stands and its players are seated, before its first unit is made.
  std::function<void()> bind;
};

}  // namespace zq::app
