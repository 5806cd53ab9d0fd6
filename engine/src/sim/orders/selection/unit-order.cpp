#include "sim/orders/selection/unit-order.h"

#include <algorithm>
#include <iterator>
#include <vector>

#include "base/look-up.h"
#include "data/mission-types.h"
#include "data/order-command.h"

namespace zq::sim::gameplay_input {
namespace {

namespace kinds = data::mission_types;
using kinds::Kind;

// A place in this list is a `UnitOrder`. Kinds that got a button later follow these.
constexpr Kind first_orders[] = {kinds::none,
                                 kinds::move_ground,
                                 kinds::vtol_move,
                                 kinds::queued_move,
                                 kinds::attack_chase,
                                 kinds::attack_no_move,
                                 kinds::attack_kamikaze,
                                 kinds::suppress,
                                 kinds::air_to_ground,
                                 kinds::air_to_ground_hover,
                                 kinds::air_to_air,
                                 kinds::air_strike,
                                 kinds::attack_special,
                                 kinds::ground_unload,
                                 kinds::vtol_unload,
                                 kinds::vtol_landing,
                                 kinds::ground_pickup,
                                 kinds::vtol_pickup,
                                 kinds::follow_ground,
                                 kinds::vtol_follow,
                                 kinds::repair_unit,
                                 kinds::vtol_repair_unit,
                                 kinds::help_build,
                                 kinds::vtol_help_build,
                                 kinds::patrol,
                                 kinds::vtol_patrol,
                                 kinds::repair_patrol,
                                 kinds::vtol_repair_patrol,
                                 kinds::queued_patrol,
                                 kinds::stop,
                                 kinds::teleport,
                                 kinds::reclaim,
                                 kinds::vtol_reclaim,
                                 kinds::reclaim_unit,
                                 kinds::vtol_reclaim_unit,
                                 kinds::resurrect,
                                 kinds::capture,
                                 kinds::mobile_build,
                                 kinds::vtol_mobile_build};

const std::vector<Kind>& numbered_orders() {
  static const std::vector<Kind> numbered = [] {
    std::vector<Kind> all(std::begin(first_orders), std::end(first_orders));
    for (const kinds::OrderKind& row : kinds::order_kinds()) {
      if (row.button.command == OrderCommand{}) continue;
      for (const Kind kind : {row.kind, row.by_air}) {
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
  return static_cast<UnitOrder>(std::ranges::find(numbered, kind) - numbered.begin());
}

u8 unit_order_kind(UnitOrder order) {
  const auto place = static_cast<std::size_t>(order);
  return base::at_or(numbered_orders(), place, kinds::none);
}

// Not called by the engine.
std::string unit_order_name(UnitOrder order) {
  std::string name{kinds::registered_names()[unit_order_kind(order)]};
  for (char& c : name) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
  return name;
}

}  // namespace zq::sim::gameplay_input
