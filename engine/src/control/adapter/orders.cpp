// The orders that one of the player's own units has queued.
#include <limits>
#include <set>

#include "control/adapter/queries.h"
#include "data/mission-types.h"
#include "data/persist/persist-records.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/saved-orders.h"

namespace zq::app::local_control {
namespace {

namespace kinds = data::mission_types;
using data::persist::SavedOrder;

std::vector<SavedOrder> orders_of(const AdapterState& adapter, const Unit& unit) {
  std::vector<SavedOrder> orders;
  // The visitor takes a plain function and a user pointer, so the lambda captures nothing and
  // reaches the vector through `user`. Each order is copied, in the order of the visit, which is
  // also the index that list_orders reports.
  visit_saved_orders(
      *adapter.match, unit.index,
      [](void* user, const SavedOrder* order, const data::persist::SavedGoal*) {
        static_cast<std::vector<SavedOrder>*>(user)->push_back(*order);
      },
      &orders);
  return orders;
}

bool stockpiles(const SavedOrder& order) { return order.kind == kinds::build_weapon; }
// Stockpiling is ruled out first because `value` means something else there: a weapon slot, where
// a build order has a type id.
bool builds(const SavedOrder& order) {
  return !stockpiles(order) && (order.runtime_flags & sim::simulation_state::order_flag::build);
}

// The point of an order follows its target, so it is hidden with it.
void put_aim(const AdapterState& adapter, const SavedOrder& order, Node& record) {
  // Target 0 is never disclosed, so an order without a target gets a null target here, but goes on
  // to show its own point without a fog reason.
  const bool seen = disclosed(adapter, order.target);
  put(record, "target", seen ? handle_of(adapter, order.target) : null());
  if (order.target != 0 && !seen) {
    put(record, "point", null());
    put(record, "target_reason", string("fog"));
    return;
  }
  const FixedVec3 place{order.point[0], order.point[1], order.point[2]};
  Node point = position(place);
  // On unmapped ground x and z stay and only the height is withheld, as it would tell of the
  // terrain.
  if (!point_mapped(*adapter.match, place)) {
    put(point, "y", null());
    put(point, "y_fixed", null());
    put(record, "point_reason", string("fog"));
  }
  put(record, "point", std::move(point));
}

Node order_record(const AdapterState& adapter, const SavedOrder& order, i64 index) {
  const bool secondary = order.queue_flags & sim::simulation_state::class_flag::secondary;
  // Also guards the index into the registered names; a kind past them is reported by number with a
  // null name.
  const bool named = order.kind < kinds::mission_type_count;
  Node record = object({{"index", integer(index)},
                        {"queue", string(secondary ? "secondary" : "primary")},
                        {"kind", integer(order.kind)},
                        {"name", named ? string(kinds::registered_names()[order.kind]) : null()},
                        {"phase", integer(order.phase)},
                        {"wait_events", integer(order.wait_mask)},
                        {"wake_tick", integer(order.wake_tick)}});
  put_aim(adapter, order, record);
  // The raw numbers are given for each order, and below them their meaning where it is known. A
  // build order with value 12 and count 3 says type_id 12, count 3; a stockpile order with value 1
  // and count 3 says weapon_slot 1, count 3 and a null type_id.
  put(record, "parameter_1", integer(order.value));
  put(record, "parameter_2", integer(order.count));
  put(record, "parameter_3", integer(order.request));
  put(record, "build", boolean(builds(order)));
  put(record, "type_id", builds(order) ? integer(order.value) : null());
  put(record, "count", builds(order) || stockpiles(order) ? integer(order.count) : null());
  put(record, "stockpile", boolean(stockpiles(order)));
  if (stockpiles(order)) put(record, "weapon_slot", integer(order.value));
  return record;
}

Node queued_builds(const AdapterState& adapter, const Unit& unit, const std::vector<SavedOrder>& orders) {
  // The set names each type once, in ascending order: builds of 12, 5 and 12 give entries for 5
  // and 12. The counts come from the match's own queued_build_count and aren't added up here.
  std::set<i32> types;
  for (const SavedOrder& order : orders) {
    if (builds(order) && order.value > 0 && order.value < i64{adapter.world().unit_def_count})
      types.insert(order.value);
  }
  Node list = array();
  for (const i32 type : types) {
    append(list, object({{"type_id", integer(type)},
                         {"count", integer(queued_build_count(*adapter.match, unit.index, type))}}));
  }
  return list;
}

Node stockpile_records(const AdapterState& adapter, const Unit& unit) {
  Node list = array();
  for (i32 slot = 0; slot < std::ssize(unit.weapons); ++slot) {
    // Each weapon that can stockpile is listed, even with nothing queued or held.
    if (!stockpile_weapon(adapter.world(), unit.weapons[slot].weapon_type)) continue;
    append(list, object({{"weapon_slot", integer(slot)},
                         {"queued", integer(stockpile_queued(adapter, unit, slot))},
                         {"held", integer(unit.weapons[slot].stockpile)}}));
  }
  return list;
}

}  // namespace

bool stockpile_weapon(const World& world, u32 weapon) {
  // Weapon numbers start at 1, with 0 for none, so number 1 reads weapon_defs[0]. The range is
  // tested first because it guards that index.
  return weapon >= 1 && weapon <= weapon_type_count && (world.weapon_defs[weapon - 1].flags & weapon_flag_stockpile);
}

i32 stockpile_queued(const AdapterState& adapter, const Unit& unit, i32 weapon_slot) {
  i64 rounds = 0;
  for (const SavedOrder& order : orders_of(adapter, unit)) {
    // A negative count adds nothing: 5, -1 and 3 make 8. The sum is kept in 64 bits and cut to the
    // i32 limit at the end, so that many large orders can't overflow it.
    if (stockpiles(order) && order.value == weapon_slot) rounds += std::max(order.count, 0);
  }
  return static_cast<i32>(std::min<i64>(rounds, std::numeric_limits<i32>::max()));
}

Node list_orders(AdapterState& adapter, const Node& params) {
  const Unit& unit = resolve(adapter, find(params, "handle"));
  // Resolving also lets through units of others that are in sight, so ownership is asked
  // separately. Their orders are answered as not disclosed, which is not an error.
  if (!owned(adapter, unit)) return object({{"orders", null()}, {"reason", string("not_disclosed")}});
  const Page page = read_page(params, "Invalid order pagination.");
  const std::vector<SavedOrder> orders = orders_of(adapter, unit);
  Node records = array();
  // The index counts from the start of the whole queue, not of the page, and an offset past the
  // end gives an empty list. The totals and queued builds below cover the whole queue too.
  for (i64 index = page.offset; index < std::ssize(orders) && page.holds(index); ++index) {
    append(records, order_record(adapter, orders[static_cast<std::size_t>(index)], index));
  }
  Node answer = object({{"handle", handle_of(adapter, unit.index)}, {"orders", std::move(records)}});
  put_pagination(answer, page, std::ssize(orders));
  put(answer, "queued_builds", queued_builds(adapter, unit, orders));
  put(answer, "stockpiles", stockpile_records(adapter, unit));
  return answer;
}

}  // namespace zq::app::local_control
