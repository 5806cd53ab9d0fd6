// Continuity of orders: the values for which their saved records have one place, and whose goal a unit follows.
#include "sim/match-runtime/orders/orders.h"

#include <map>

#include "saves/continuity/blocks.h"
#include "saves/saved-orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::data::persist::continuity {
namespace {

using sim::match_runtime::RuntimeOrder;

// In the order in which they are saved: the first queue, then the second.
template <class AnyMatch>
auto orders_of(AnyMatch& match, u16 unit) {
  // An order's position in the answer is the place by which both blocks name it. Entries without a
  // runtime order are skipped and do not count. With two such orders in the first queue, the first
  // of the second queue has place 2.
  const auto& queue = match.unit_views[unit].queue;
  std::vector<decltype(runtime_order(match, queue.primary))> orders;
  for (auto* head : {queue.primary, queue.secondary}) {
    sim::match_runtime::walk_queue(head, [&](auto& order) {
      if (auto* owned = runtime_order(match, &order)) orders.push_back(owned);
      return true;
    });
  }
  return orders;
}

// --- Details ---

struct Details {
  // The unit and the place find the order again, and the kind confirms that it is the same one.
  u16 unit = 0, place = 0;
  u8 kind = 0;
  FixedVec3 position, origin;
  i16 anchor_x = 0, anchor_z = 0, leash_centre[2] = {};
  i32 parameter = 0, work_counter = 0, work_type = 0, parameter2 = 0, work_count = 0, leash = 0, work_progress = 0;
  u8 build_pad = 0, build_facing = 0;
};

// Used on Details and on RuntimeOrder alike, so the two must name these members the same.
void visit_details(auto& o, auto value) {
  for (auto* point : {&o.position, &o.origin}) value(point->x, point->y, point->z);
  value(o.anchor_x, o.anchor_z, o.leash_centre[0], o.leash_centre[1], o.parameter, o.work_counter, o.work_type,
        o.parameter2, o.work_count, o.leash, o.work_progress, o.build_pad, o.build_facing);
}

void write_details(const Match& match, RuntimeBytesWriter& out) {
  for (const Unit& unit : match.state.units) {
    // Starts anew for each unit; read_details insists on 0, 1, 2 and so on without a gap.
    u16 place = 0;
    for (const RuntimeOrder* order : orders_of(match, unit.index)) {
      out.add(unit.index, place++, order->kind);
      visit_details(*order, adding_to(out));
    }
  }
}

void restore_details(Match& match, const Details& saved, std::size_t saved_orders) {
  if (!lives(match, saved.unit)) return;
  const auto orders = orders_of(match, saved.unit);
  // If three orders were saved and two came back, the places may have shifted, so none of that
  // unit's details are used. The equal sizes also keep saved.place within the list, as
  // read_details has made sure that it is below the saved number.
  if (orders.size() != saved_orders || orders[saved.place]->kind != saved.kind) return;  // one of them was lost
  RuntimeOrder& order = *orders[saved.place];
  // Kept before the copy below overwrites it.
  const i32 type = order.work_type;
  // Members that visit_details does not name, such as the goals, stay as the order came back with
  // them.
  copy_visited(saved, order, [](auto& o, auto value) { visit_details(o, value); });
  // That one was found by its name, and the game may number its types otherwise by now.
  if (save_order_names_type(order.kind) && order.work_type != type) {
    // The type with which the order came back wins over the saved number: with 41 saved and 43
    // now, all three become 43.
    order.work_type = order.parameter = order.work_counter = type;
  }
}

Restoration read_details(Bytes bytes, const MatchOutline&) {
  // Valid facings are 0 to 3.
  constexpr u8 facings = 4;
  RuntimeBytesReader in{bytes, "the saved order details are truncated"};
  std::vector<Details> all;
  std::map<u16, std::size_t> counts;  // of each unit's orders
  while (in.left()) {
    Details& saved = all.emplace_back();
    in.read(saved.unit, saved.place, saved.kind);
    visit_details(saved, reading_from(in));
    // The count for the unit is both the place expected next and, after the last record, the
    // number of its orders. A place that is repeated, skipped or out of order is refused.
    need(saved.build_facing < facings && saved.place == counts[saved.unit]++, "the saved order details are invalid");
  }
  // The counts go along because restore_details compares them with the orders that the match has
  // by then.
  return [all = std::move(all), counts = std::move(counts)](Match& match) {
    for (const Details& saved : all) restore_details(match, saved, counts.at(saved.unit));
  };
}

// --- Goals ---

// Not always the first order's: a unit may have arrived, or be on its way still for an order that had to wait.
struct Followed {
  // Past the end of the list, so restore_goal turns it into a null goal with no test of its own.
  static constexpr u16 none = 0xFFFF;
  u16 unit = 0;
  u16 ground = none, air = none;  // place of the order
};

// The goals are pointers into the unit's orders, so what is saved is the place of the order that
// holds each. The ground and the air goal may belong to different orders.
void write_goals(const Match& match, RuntimeBytesWriter& out) {
  for (const Unit& unit : match.state.units) {
    const auto& ground = match.movement->ground_runtimes[unit.index];
    if (!ground) continue;
    Followed followed;
    u16 place = 0;
    for (const RuntimeOrder* order : orders_of(match, unit.index)) {
      // The order must have a goal at all. Otherwise a unit that follows nothing would match an
      // order without a goal, as both are null.
      if (order->goal && order->goal.get() == ground->navigation.goal) followed.ground = place;
      // The air goal is part of the order itself, so here its address is compared.
      if (&order->air_goal == match.movement->air_drivers[unit.index].goal) followed.air = place;
      ++place;
    }
    out.add(unit.index, followed.ground, followed.air);
  }
}

// Must run when the unit's orders are already there, for it points the navigation at goals that
// they own.
void restore_goal(Match& match, const Followed& saved) {
  if (!lives(match, saved.unit) || !match.movement->ground_runtimes[saved.unit]) return;
  const auto orders = orders_of(match, saved.unit);
  // A place beyond the orders clears the goal, so no pointer from before is kept.
  match.movement->ground_runtimes[saved.unit]->navigation.goal =
      saved.ground < orders.size() ? orders[saved.ground]->goal.get() : nullptr;
  match.movement->air_drivers[saved.unit].goal = saved.air < orders.size() ? &orders[saved.air]->air_goal : nullptr;
}

Restoration read_goals(Bytes bytes, const MatchOutline&) {
  RuntimeBytesReader in{bytes, "the saved followed goals are truncated"};
  std::vector<Followed> all;
  while (in.left()) {
    Followed& saved = all.emplace_back();
    // The places are not checked here, because restore_goal holds them against the orders it
    // finds.
    in.read(saved.unit, saved.ground, saved.air);
  }
  return [all = std::move(all)](Match& match) {
    for (const Followed& saved : all) restore_goal(match, saved);
  };
}

}  // namespace

const Block order_details{"Order Details", write_details, read_details};
const Block followed_goals{"Followed Goals", write_goals, read_goals};

}  // namespace zq::data::persist::continuity
