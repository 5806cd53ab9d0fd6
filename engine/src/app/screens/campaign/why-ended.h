// Why a match was won or lost, as its last screen tells it.
#pragma once

#include <string>
#include <string_view>

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

// Both are empty where the match doesn't know it, as when a command ended it.
std::string why_won(const sim::match_runtime::Match& match, bool campaign);  // in the player's language
std::string_view why_lost(const sim::match_runtime::Match& match, bool campaign);

}  // namespace zq::app
