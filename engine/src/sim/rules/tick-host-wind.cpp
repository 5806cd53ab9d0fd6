// Wind of the tick host: what a wind generator makes of the wind that blows.
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"

namespace zq::sim::match_runtime {

void TickHost::update_wind_generator(zq::Unit&) {}

}  // namespace zq::sim::match_runtime
