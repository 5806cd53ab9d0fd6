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
// As the host has dealt them. Who left just then still counts, though only some of the machines know of it in time.
u32 dealt_positions(const SharedStart&);
bool local_seat_watches(const SharedStart&);
ui::frontend_state::initialization::Rules shared_rules(const SharedStart&);

// In this order. Each machine starts the commanders of its own players only; the last answers how many play.
void seat_shared_players(World&, const SharedStart&);
void bind_shared_alliances(sim::match_runtime::Match&, const SharedStart&, bool replay);
u32 start_shared_commanders(Runtime&, const SharedStart&);

}  // namespace zq::app
