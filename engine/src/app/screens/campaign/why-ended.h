// Why a match was won or lost, as its last screen tells it.
#pragma once

#include <string>

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

// In the player's language. Both are empty where the match doesn't know it, as when a command ended it.
std::string why_won(const sim::match_runtime::Match& match, bool campaign);
std::string why_lost(const sim::match_runtime::Match& match, bool campaign);

}  // namespace zq::app
