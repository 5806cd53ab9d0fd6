// Saved types: whether the kinds of units that a saved game was played with are still there.
#pragma once

#include <string>
#include <vector>

namespace zq::data::persist {

struct Bank;
struct Continuity;

// Empty when a match with units of these names can go on with the saved ones; else what to tell the player. Computer
// players know each kind by its number, so they must all be the same.
std::string unit_types_problem(Bank& bank, const Continuity& saved, const std::vector<std::string>& types);

}  // namespace zq::data::persist
