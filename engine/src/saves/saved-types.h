// Saved types: which kinds of units a saved game was played with, and whether they are still there.
#pragma once

#include <string>
#include <vector>

namespace zq::sim::match_runtime {
class Match;
}

namespace zq::data::persist {

struct Bank;
struct Continuity;

// With what is written of the match. Its continuity reads them back.
void save_write_types(const sim::match_runtime::Match& match, Bank& bank);

// Empty when a match with units of these names can go on with the saved ones; else what to tell the player. Computer
// players know each kind by its number, so they must all be the same.
std::string unit_types_problem(Bank& bank, const Continuity& saved, const std::vector<std::string>& types);

}  // namespace zq::data::persist
