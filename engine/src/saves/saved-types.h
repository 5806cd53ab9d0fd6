// Saved types: whether the kinds of units that a saved game holds are still there.
#pragma once

#include <string>
#include <vector>

namespace zq::data::persist {

struct Bank;

// Empty when `types` has them all; else what to tell the player, whose units would silently be missing.
std::string unit_types_problem(Bank& bank, const std::vector<std::string>& types);

}  // namespace zq::data::persist
