// Contest: who is allied with whom, what is to be reached, and who has won.
#pragma once

#include <array>

#include "sim/match-runtime/match-outcome.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::sim::match_runtime {

struct Contest {
  scenario::Controller scenario;
  scenario::OutcomeState outcome_state;
  i32 outcome = 0;  // 0 none, 1 victory, 2 defeat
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
