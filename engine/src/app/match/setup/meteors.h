// Meteor showers: what falls from the sky of a map, as its description or the game's defaults have it.
#pragma once

#include "sim/rules/environment/world-environment.h"

namespace zq::app {

class Runtime;

void reset_meteors(Runtime&);  // for each new match; throws for damaged defaults
void step_meteors(Runtime&);   // once a tick
void start_meteor_strike(Runtime&);
sim::world_environment::MeteorState& match_meteors(Runtime&);

}  // namespace zq::app
