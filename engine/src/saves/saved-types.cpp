#include "saves/saved-types.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "base/ascii.h"
#include "saves/saved-units.h"

namespace zq::data::persist {
namespace {

struct InAnyCase {
  bool operator()(const std::string& a, const std::string& b) const { return base::lower(a) < base::lower(b); }
};
using Names = std::set<std::string, InAnyCase>;

constexpr const char* remedy = ". Put the unit files back as they were to load it";

Names without(const Names& names, const Names& others) {
  Names rest;
  std::ranges::set_difference(names, others, std::inserter(rest, rest.end()), InAnyCase{});
  return rest;
}

std::string listed(const Names& names) {
  constexpr std::size_t most = 4;
  std::string text;
  std::size_t count = 0;
  for (const std::string& name : names) {
    if (count++ < most) text += (text.empty() ? "" : ", ") + name;
  }
  return count > most ? text + " and " + std::to_string(count - most) + " more" : text;
}

}  // namespace

std::string unit_types_problem(Bank& bank, const std::vector<std::string>& types) {
  const Names now{types.begin(), types.end()};
  const auto in_use = save_unit_types_in_use(bank);
  const Names lost = without({in_use.begin(), in_use.end()}, now);
  return lost.empty() ? "" : "This game was saved with units that are no longer there: " + listed(lost) + remedy;
}

}  // namespace zq::data::persist
