// Session: the options of a game that its match must know before it starts.
#pragma once

#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::session {

// Bit 0 of the last three sets one sight rule each.
void apply_session_flags(Game& game, i32 commander_rule, u32 mapping, u32 line_of_sight, u32 altitude);

}  // namespace zq::sim::session
