// Trials that several tables play: going somewhere, patrolling and guarding.
#pragma once

#include "proving-ground/ground.h"

namespace zq::test {

Trial arrives(const char* kind, Land land = Land::flat);
Trial patrols(const char* kind);  // comes by both ends, twice
Trial guards(const char* guard, const char* guarded);

}  // namespace zq::test
