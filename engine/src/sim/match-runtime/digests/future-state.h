// Future state: all of a match that can shape what comes, as words.
#pragma once

#include <vector>

#include "base/numbers.h"

namespace zq::sim::match_runtime {

class Match;

// Everything that can shape what comes; throws when it finds a loose end. A film that is being taken adds the tick
// of its next frame.
std::vector<u32> future_state_words(const Match& match, u32 next_film_tick = 0);

}  // namespace zq::sim::match_runtime
