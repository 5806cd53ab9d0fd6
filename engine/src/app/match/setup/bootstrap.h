// Bootstrap: builds a match from the game's files, the selected map and the players who take part.
#pragma once

#include <optional>

#include "app/match/setup/unit-types.h"

namespace zq::app {

class Runtime;
struct SharedStart;

// What the ways to start a match differ in.
struct MatchBootstrap {
  u16 unit_limit = 0;            // of each player
  bool start_positions = false;  // commanders start where the map says
  bool local_plays = false;      // the local player can win and lose
  bool skirmish_roster = false;  // the players are those of the skirmish screen
  bool mission = false;          // of a campaign, which tells who plays and when it is won
  bool network = false;
  bool demo_playback = false;
  bool resuming = false;  // features and units come from a saved game
  UnitMarker marker;
  const SharedStart* shared = nullptr;  // with `network` or `demo_playback`: who plays, and by which rules
};

// The match before it is released. Throws when there can't be one, saying why; look at `Runtime::match` afterwards.
void bootstrap_match(Runtime&, const MatchBootstrap& request);

}  // namespace zq::app
