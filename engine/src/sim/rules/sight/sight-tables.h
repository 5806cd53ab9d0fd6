// Sight tables: the patterns along which ground hides what lies behind it.
#pragma once

#include <vector>

#include "sim/rules/sight/visibility-state.h"

namespace zq::data::defs {
struct Files;
}

namespace zq::sim::visibility_state {

// Throws when the game's table is missing or damaged, naming the pattern.
std::vector<AltitudeSightPattern> load_sight_tables(const data::defs::Files& files);

}  // namespace zq::sim::visibility_state
