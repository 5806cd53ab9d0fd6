// Seating: the players of the skirmish screen take their places in a match.
#pragma once

namespace zq::app {

class Runtime;

void apply_skirmish_players(Runtime&);  // throws when the match can't be set up

}  // namespace zq::app
