// Units for a match that is checked: kinds by their names, and places for them.
#pragma once

#include <string_view>

#include "sim/match-runtime/match.h"

namespace zq::app {

class Runtime;

u16 type_named(Runtime&, std::string_view name);                      // 0: the game has none
FixedVec3 on_ground(sim::match_runtime::Match& match, i32 x, i32 z);  // of whole world units
u16 add_runner(Runtime&, const FixedVec3& place);                     // a fast unit of the local player; 0: none

}  // namespace zq::app
