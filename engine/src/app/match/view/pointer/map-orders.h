// Map orders: to a place or a unit of the map, whether it was pointed at on the battlefield or on the radar.
#pragma once

#include "app/match/view/selection/selection-orders.h"

namespace zq::app {

// By the armed command. The player's own units are no targets. False when nothing was ordered.
bool issue_map_orders(Runtime&, const std::optional<FixedVec3>& ground, u16 unit);
bool issue_radar_orders(Runtime&, f32 x, f32 y);

}  // namespace zq::app
