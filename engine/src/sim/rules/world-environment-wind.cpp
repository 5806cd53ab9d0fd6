// Wind: drawn anew every few seconds.
#include "base/unwritten.h"
#include "sim/rules/world-environment.h"

namespace zq::sim::world_environment {

// As in the rest of this file, the body only passes the function's name to `unwritten`; neither
// generator nor seed is read.
void seed_wind_generator(WindGenerator&, u32) { unwritten("seed_wind_generator"); }
// A u32 is due but there is no return statement, so this relies on `unwritten` not coming back.
// The same holds for the functions below that have a result.
u32 draw_wind_generator(WindGenerator&) { unwritten("draw_wind_generator"); }
bool wind_generator_valid(const WindGenerator&) { unwritten("wind_generator_valid"); }
u32 shared_wind_seed(const World&, u32) { unwritten("shared_wind_seed"); }
WindState wind_state(const World&) { unwritten("wind_state"); }
void store_wind_state(World&, const WindState&) { unwritten("store_wind_state"); }
WindRefresh initialize_wind(WindState&, WindRandomHost&) { unwritten("initialize_wind"); }
WindRefresh initialize_shared_wind(WindState&, WindGenerator&, u32) { unwritten("initialize_shared_wind"); }
WindRefresh refresh_wind(WindState&, WindRandomHost&) { unwritten("refresh_wind"); }
WindRefresh refresh_shared_wind(WindState&, WindGenerator&, u32) { unwritten("refresh_shared_wind"); }
// Passes the same text as the overload on `WindState`, so the name alone doesn't tell which was
// called.
WindRefresh initialize_wind(Game&, WindRandomHost&) { unwritten("initialize_wind"); }
WindRefresh refresh_wind(Game&, WindRandomHost&) { unwritten("refresh_wind"); }

}  // namespace zq::sim::world_environment
