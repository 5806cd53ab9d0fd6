// Mission units in a match: they are created in it, and ordered about by the rules for the pointer.
#pragma once

#include <span>
#include <string>

#include "sim/rules/scenario/mission-units.h"

namespace zq::sim::match_runtime {

class Match;

struct MissionUnitBinding {
  Match& match;
  std::string report;  // the first thing that went wrong
};
// They hold as long as the binding.
mission_units::Hooks mission_unit_hooks(MissionUnitBinding& binding);

// With those hooks. What is reported becomes the match's fault.
bool create_mission_units(Match& match, std::span<const data::campaign::MissionUnit> units);

}  // namespace zq::sim::match_runtime
