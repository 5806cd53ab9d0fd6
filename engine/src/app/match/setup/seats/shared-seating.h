// Shared seating: the players of a battle room, or of a recording, take their places in a match.
#pragma once

#include "app/match/setup/seats/shared-seats.h"
#include "ui/frontend-state/preferences.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

const PlayerSetupInfo& host_setup(const SharedStart&);
u32 playing_count(const SharedStart&);  // without those who only watch
bool local_seat_watches(const SharedStart&);
ui::frontend_state::initialization::Rules shared_rules(const SharedStart&);

// In this order. Each machine starts the commanders of its own players only; the last answers how many play.
void seat_shared_players(World&, const SharedStart&);
void bind_shared_alliances(sim::match_runtime::Match&, const SharedStart&, bool replay);
u32 start_shared_commanders(Runtime&, const SharedStart&);

}  // namespace zq::app
