/*
 * Refuses every attempt to seat skirmish players by throwing std::runtime_error.
 */
#include "app/match-setup/seating.h"

#include <stdexcept>

namespace zq::app {

void apply_skirmish_players(Runtime&) { throw std::runtime_error("matches cannot be played yet"); }

}  // namespace zq::app
