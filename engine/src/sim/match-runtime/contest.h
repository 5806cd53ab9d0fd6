// Contest: who is allied with whom, what is to be reached, and who has won.
#pragma once

#include <array>
#include <optional>

#include "sim/match-runtime/match-outcome.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::sim::match_runtime {

struct Contest {
  scenario::Controller scenario;
  scenario::OutcomeState outcome_state;
  i32 outcome = 0;  // 0 none, 1 victory, 2 defeat
  // For who watches. The match goes on for some seconds after it is won.
  std::optional<i32> won_since;  // tick
  struct Blow {
    FixedVec3 place;
    i32 tick = 0;
  };
  std::optional<Blow> last_blow;  // that an enemy of the player here has died of
  // A bit for each player who has left with units: to rivals who stayed, or when he had none left.
  u16 gave_up = 0, won_and_left = 0;
  struct AllianceTable {
    AllianceRow row{};
    bool resolved = false;
  };
  std::array<AllianceTable, player_count> alliances;
  scenario::OutcomeView outcome_view;
  struct OutcomeSettings {
    bool configured = false, defeat_applies = false, campaign = false, multiplayer = false;
    bool host_watch = false;  // a defeated host stays, so that the game goes on for the others
    bool finished = false;
  } outcome_settings;
};

}  // namespace zq::sim::match_runtime
