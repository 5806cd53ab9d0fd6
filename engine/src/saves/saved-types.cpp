/*
 * Compares the types named in a save with those the game has now, whatever their letter case, and
 * joins the missing names with commas; the text is empty when none is lost.
 */
#include "saves/saved-types.h"

#include <set>

#include "base/ascii.h"
#include "saves/saved-units.h"

namespace zq::data::persist {
namespace {

struct InAnyCase {
  bool operator()(const std::string& a, const std::string& b) const { return base::lower(a) < base::lower(b); }
};
using Names = std::set<std::string, InAnyCase>;

}  // namespace

std::string lost_unit_types(Bank& bank, const std::vector<std::string>& types) {
  const Names now{types.begin(), types.end()};
  const auto in_use = save_unit_types_in_use(bank);
  std::string lost;
  // Names that differ only in case become one.
  for (const std::string& name : Names{in_use.begin(), in_use.end()}) {
    if (!now.contains(name)) lost += (lost.empty() ? "" : ", ") + name;
  }
  return lost;
}

}  // namespace zq::data::persist
