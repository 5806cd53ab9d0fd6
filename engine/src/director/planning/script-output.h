// Script output: planned shots as a script that compiles at its frame rate, whatever has to be left out for that.
#pragma once

#include "director/planning/planner.h"

namespace zq::media::director::planning {

formats::zqscript::Script script_of(std::span<const PlannedShot> shots, u32 end_tick, const PlannerSettings&);

}  // namespace zq::media::director::planning
