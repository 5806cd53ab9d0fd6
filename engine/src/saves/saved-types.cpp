#include "saves/saved-types.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/persist/bank.h"
#include "data/persist/byte-stream.h"
#include "saves/continuity.h"
#include "saves/saved-units.h"
#include "sim/match-runtime/match.h"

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

void save_write_types(const sim::match_runtime::Match& match, Bank& bank) {
  RuntimeBytesWriter names, movement_classes;
  for (const UnitDef& type : std::span{match.world.unit_defs, match.world.unit_def_count}.subspan(1)) {
    for (const char letter : type.unit_name) names.add(letter);
  }
  for (const auto& type : match.inputs.type_fields) movement_classes.add(static_cast<u32>(type.movement_class));
  bank_open_account(bank, "RuntimeContinuity");
  bank_put_blob(bank, "Unit Types", names.bytes);
  bank_put_blob(bank, "Movement Classes", movement_classes.bytes);
}

std::string unit_types_problem(Bank& bank, const Continuity& saved, const std::vector<std::string>& types) {
  const Names now{types.begin(), types.end()}, then{saved.unit_types.begin(), saved.unit_types.end()};
  const auto in_use = save_unit_types_in_use(bank);
  Names lost = without({in_use.begin(), in_use.end()}, now);
  lost.merge(without(then, now));
  if (!lost.empty()) return "This game was saved with units that are no longer there: " + listed(lost) + remedy;
  if (!then.empty()) {
    const Names added = without(now, then);
    if (!added.empty()) return "This game was saved before there were these units: " + listed(added) + remedy;
  }
  // Games of earlier versions only tell how many there were, and a damaged one may tell another number.
  const std::size_t count = types.size() + 1;  // with "none"
  if (!saved.unit_type_count || saved.unit_type_count == count) return {};
  return "This game was saved with " + std::to_string(saved.unit_type_count - 1) + " types of units, and there are " +
         std::to_string(types.size()) + " now" + remedy;
}

}  // namespace zq::data::persist
