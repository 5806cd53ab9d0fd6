/*
 * Translates kinds of order into numbers and numbers into upper-case names. Both directions read
 * one table, built on first use, in which a kind's position is its number.
 */
#include "sim/orders/selection/unit-order.h"

#include <algorithm>
#include <vector>

#include "base/look-up.h"
#include "data/mission-types.h"
#include "data/order-command.h"

namespace zq::sim::gameplay_input {
namespace {

namespace kinds = data::mission_types;
using kinds::Kind;

// Kinds that got a button later follow those that have a number of their own.
const std::vector<Kind>& numbered_orders() {
  static const std::vector<Kind> numbered = [] {
    const auto rows = kinds::order_kinds();
    // Room for numbers 0 up to the highest: if that is 40, there are 41 entries and the first kind
    // appended below gets 41. Entry 0 stays empty. Appended numbers follow the order of the rows,
    // so moving a row can change them.
    std::vector<Kind> all(1 + std::size_t{std::ranges::max(rows, {}, &kinds::OrderKind::number).number});
    for (const kinds::OrderKind& row : rows) {
      if (row.number != 0) all[row.number] = row.kind;
    }
    for (const kinds::OrderKind& row : rows) {
      if (row.button.command == OrderCommand{}) continue;
      for (const Kind kind : {row.kind, row.by_air}) {
        // A kind already in the table keeps its first number.
        if (std::ranges::find(all, kind) == all.end()) all.push_back(kind);
      }
    }
    return all;
  }();
  return numbered;
}

}  // namespace

UnitOrder unit_order_of(u8 kind) {
  const auto& numbered = numbered_orders();
  // An unknown kind gets the number just past the table, for which unit_order_name falls back to
  // kinds::none.
  return static_cast<UnitOrder>(std::ranges::find(numbered, kind) - numbered.begin());
}

// Not called by the engine.
std::string unit_order_name(UnitOrder order) {
  const Kind kind = base::at_or(numbered_orders(), static_cast<std::size_t>(order), kinds::none);
  std::string name{kinds::order_kind(kind).name};
  for (char& c : name) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  return name;
}

}  // namespace zq::sim::gameplay_input
