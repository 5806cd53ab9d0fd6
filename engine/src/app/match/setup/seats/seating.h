// Seating: the players of the skirmish screen take their places in a match, with their commanders.
#pragma once

#include "app/match/setup/seats/map-units.h"
#include "ui/frontend-state/game-entry.h"

namespace zq::sim::match_runtime {
class Match;
}
namespace zq::sim::unit_spawn {
struct PlayerSetup;
}

namespace zq::app {

class Runtime;
struct MatchBootstrap;

void apply_skirmish_players(Runtime&);  // throws when the match can't be set up

// Whose view a match opens with: the last human from slot 1 on, else slot 0; with computers alone the first of them.
u8 choose_local_slot(const ui::frontend_state::game_entry::SkirmishSettings& roster, bool spectator);

// The records of the match's players, from the roster.
void bind_player_records(Runtime&);
void seat_roster(World&, const ui::frontend_state::game_entry::SkirmishSettings&, bool mission);

// Whom a player counts as allies. These know of it.
void declare_allies(sim::match_runtime::Match&, u8 player, const std::array<u8, player_count>& allies);
// Who is allied and who can win. Throws for a slot that is neither empty, human nor computer.
void bind_alliances(Runtime&, const MatchBootstrap& request, bool spectator);

// As many as there are up to the last that is taken. The map's schema is chosen for them.
u32 seats_to_last(const ui::frontend_state::game_entry::SkirmishSettings& roster);
// A seat's own, unless the map has too few for the gaps between the players. Random ones are then dealt out anew.
StartPositions start_positions(Runtime&);
// A commander for each player, or what the map has for them, and what the roster gives them to start with. Answers how
// many players there are.
u32 start_commanders(Runtime&);
void start_commander(Runtime&, u8 slot, const sim::unit_spawn::PlayerSetup& setup, i32 start);  // throws on failure

// The local player only looks on.
bool local_player_watches(const Runtime&);

}  // namespace zq::app
