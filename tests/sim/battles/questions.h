// Questions: what panels, radars and files ask of a match while it goes on. Asking changes nothing.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::test {

std::vector<u32> answers_of(sim::match_runtime::Match& match);  // all that is asked of it, in one row
std::vector<u8> saved_game_of(const sim::match_runtime::Match& match);

}  // namespace zq::test
