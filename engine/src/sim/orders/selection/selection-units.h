// Selection units: who the player's units are, and which of them are free to take orders.
#pragma once

#include <span>

#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::selection {

std::span<Unit> local_units(const World& world);

// Only a landing pad leaves what stands on it free to take orders.
bool free_of_carrier(const World& world, const Unit& unit);

}  // namespace zq::sim::selection
