// Why a match was lost, as its last screen tells it.
#pragma once

#include <string_view>

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

// Empty where the match doesn't know it, as when a command ended it.
std::string_view why_lost(const sim::match_runtime::Match& match, bool campaign);

}  // namespace zq::app
