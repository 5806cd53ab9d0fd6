// Arms: the weapons of all units, and how they look for targets.
#pragma once

#include <array>
#include <vector>

#include "sim/rules/combat/combat-state.h"

namespace zq::sim::match_runtime {

struct Arms {
  std::vector<combat_state::UnitWeapons> unit_weapons;
  std::vector<combat_state::TargetUnit> target_units;
  struct Vicinity {  // reused by every search for targets
    struct Place {
      i16 x = 0, z = 0;  // world units
    };
    i32 tick = 0;
    std::vector<Place> places;  // of all units
    std::vector<u16> sighted, contacts;
  } vicinity;
  std::vector<combat_state::TargetUnit> nearby_scratch;
  std::array<combat_state::StrategicRefreshState, player_count> strategic_refresh;
  std::array<u16, player_count> sweep_cursors{};  // unit at which each player's weapon sweep goes on, 0 none
};

}  // namespace zq::sim::match_runtime
