// Meteors: showers and where they fall.
#include "base/unwritten.h"
#include "sim/rules/world-environment.h"

namespace zq::sim::world_environment {

// Each of the six functions here does no more than hand its own name to `unwritten`. The
// parameters have no names because no body reads them, so state, world and host stay untouched.
void configure_meteors(MeteorState&, const MeteorSettings&) { unwritten("configure_meteors"); }
void enable_meteors(MeteorState&) { unwritten("enable_meteors"); }
void disable_meteors(MeteorState&) { unwritten("disable_meteors"); }
void reset_meteors(MeteorState&, const World&, const MeteorHost&) { unwritten("reset_meteors"); }
void start_meteor_strike(MeteorState&, const World&, const MeteorHost&) { unwritten("start_meteor_strike"); }
void step_meteors(MeteorState&, const World&, const MeteorHost&) { unwritten("step_meteors"); }

}  // namespace zq::sim::world_environment
