// Restored sight: stamps of a saved game, counted again where they were made and not where their units stand now.
#pragma once

#include "sim/rules/sight/visibility-state.h"

namespace zq::sim::visibility_state {

// Each counts exactly what `clear_unit_sight` or `remove_area_coverage` will take back.
void restore_unit_sight(const Unit& unit, const UnitDef& def, const Player& owner, const SightContext& context);
void restore_area_coverage(const SightStamp& stamp, const SightContext& context);

}  // namespace zq::sim::visibility_state
