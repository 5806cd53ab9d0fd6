// Mirrored movement: units that other machines move.
#pragma once

#include "base/numbers.h"

namespace zq::sim::air {
struct AirGoal;
}
namespace zq::sim::ground_orders {
struct GroundRuntime;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;

void step_mirrored_movement(Match& match, u16 unit);
void refresh_mirrored_height(Match& match, u16 unit);
// The goal pointed to is copied, so it need not outlive the call; null takes the present goal
// away. Drivers without a unit and drivers marked local are left as they are.
void set_mirrored_air_goal(Match& match, u16 unit, const air::AirGoal* goal);
void set_movement_layer(Match& match, u16 unit, u8 layer);
void set_movement_layer(Match& match, unit_spawn::Slot& slot, ground_orders::GroundRuntime& runtime, u8 layer);

}  // namespace zq::sim::match_runtime
