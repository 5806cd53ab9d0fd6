// Saved types: the kinds of units that a saved game holds and the game no longer has.
#pragma once

#include <string>
#include <vector>

namespace zq::data::persist {

struct Bank;

// Their names, of units and of what is to be built, when `types` lacks them.
std::string lost_unit_types(Bank& bank, const std::vector<std::string>& types);

}  // namespace zq::data::persist
