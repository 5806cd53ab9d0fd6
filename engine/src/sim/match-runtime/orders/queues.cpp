// Queues of orders: what a unit still has to do, how many units a factory builds, and taking orders back.
#include "sim/match-runtime/orders/queues.h"

#include <cstdlib>

#include "base/measures.h"
#include "data/mission-types.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;
namespace class_flag = simulation_state::class_flag;
namespace order_flag = simulation_state::order_flag;
using simulation_state::Order;

// Reads and changes what is already queued. Searches walk the raw chain of a queue and turn each
// link into an owned order with runtime_order; links that the match does not own are passed over.
// Cancelling finds the first order that fits and hands it to the simulation for removal, while
// production counts grow at the tail of a queue and shrink from its end. The views copy orders out
// for callers without changing them. The rest are short lookups of squads, definitions and
// alliances.
constexpr i32 cancel_reach = fixed_plot;

// The second target goes first here, while visit_primary_queue prefers the first one.
const simulation_state::Unit* aimed_at(const RuntimeOrder& order) {
  return order.second_target ? order.second_target : order.target;
}

// Compares x and z apart, so the reach is a square, and height does not count. The fine test
// widens to 64 bits because the difference of two far coordinates can overflow 32.
bool near_point(const RuntimeOrder& order, const FixedVec3& point, bool coarse) {
  const auto near = [coarse](i32 given, i32 ordered) {
    if (!coarse) return std::abs(i64{given} - ordered) <= cancel_reach;
    // Dropping 16 bits leaves whole units, and the window is lopsided: for an order at 100, given
    // values from 93 to 108 fit, 92 and 109 do not.
    const i32 plots = (ordered >> 16) - (given >> 16);
    return plots >= -8 && plots <= 7;
  };
  return near(point.x, order.position.x) && near(point.z, order.position.z);
}

// Answers the first fit from the head. Target 0 and a null point each match anything, so with both
// missing the kind alone decides.
RuntimeOrder* queued_order(Match& match, u16 unit, u8 kind, u16 target, const FixedVec3* point, bool coarse) {
  RuntimeOrder* found = nullptr;
  walk_queue(view_of(match, unit).queue.primary, [&](Order& order) {
    RuntimeOrder* const owned = runtime_order(match, &order);
    if (!owned || owned->kind != kind) return true;
    const simulation_state::Unit* aim = aimed_at(*owned);
    if (target != 0 && (!aim || aim->legacy.index != target)) return true;
    if (point && !near_point(*owned, *point, coarse)) return true;
    found = owned;
    return false;
  });
  return found;
}

}  // namespace

// Passes true to clear_orders, where make_room passes false for a new order that is not queued.
void stop_orders(Match& match, u16 unit) {
  simulation_state::Unit& view = view_of(match, unit);
  TickHost host(match);
  match.note_step(simulation_state::clear_orders(view.queue, view.legacy, true, host));
}

namespace {

void take_order_back(Match& match, RuntimeOrder& order) {
  TickHost host(match);
  match.note_step(simulation_state::remove_order(order.owner->queue, order.owner->legacy, order, host));
}

}  // namespace

// --- Production ---

i32 queued_build_count(Match& match, u16 unit, i32 type) {
  // Adds up both queues, since kinds differ in which one they use. Orders for 3 and for 2 of the
  // type give 5.
  simulation_state::OrderQueue& queue = view_of(match, unit).queue;
  i32 count = 0;
  for (Order* head : {queue.primary, queue.secondary}) {
    walk_queue(head, [&](Order& order) {
      const RuntimeOrder* owned = runtime_order(match, &order);
      if (owned && (owned->order_flags & order_flag::build) && owned->work_type == type) count += owned->work_count;
      return true;
    });
  }
  return count;
}

void change_queued_count(Match& match, u16 unit, u8 kind, u16 type, i32 delta) {
  // The check must come before order_kind reads the table with this kind.
  if (kind >= kinds::mission_type_count) return match.fault.raise("order kind outside mission table");
  simulation_state::OrderQueue& queue = view_of(match, unit).queue;
  const bool secondary = kinds::order_kind(kind).bits.kind_class & class_flag::secondary;
  const auto produces = [&](const RuntimeOrder* order) {
    return order && order->kind == kind && order->work_type == type;
  };
  // Goes through the whole queue and keeps the last hit. The test also gets null for links that
  // the match does not own, so it has to cope with that.
  const auto last = [&](auto matches) {
    RuntimeOrder* found = nullptr;
    walk_queue(secondary ? queue.secondary : queue.primary, [&](Order& order) {
      RuntimeOrder* const owned = runtime_order(match, &order);
      if (matches(owned)) found = owned;
      return true;
    });
    return found;
  };

  // Only the very last order may grow, so that the sequence holds: after 2 of A and 1 of B, one
  // more A becomes an order of its own. An empty queue or an unowned tail gives null and leads to
  // a new order as well.
  if (delta > 0) {
    RuntimeOrder* const tail = last([](const RuntimeOrder*) { return true; });
    if (produces(tail)) {
      tail->work_count += delta;
    } else {
      issue_order(match, unit, kind, true, 0, nullptr, type, delta);
    }
    return;
  }
  // Takes away from the end and carries the rest forward. With A 2, B 1, A 1 and a delta of -2,
  // the last A goes, -1 is left, and the first A drops to 1. What exceeds the queued number is
  // forgotten.
  while (RuntimeOrder* const order = last(produces)) {
    // Worked out before take_order_back, because the order is not to be read after its removal.
    const i32 left = order->work_count + delta;
    if (left > 0) {
      order->work_count = left;
      return;
    }
    take_order_back(match, *order);
    delta = left;
  }
}

void queue_factory_build(Match& match, u16 unit, u16 type, i32 delta) {
  change_queued_count(match, unit, kinds::building_build, type, delta);
}

// --- Taking orders back ---

bool cancel_queued_order(Match& match, u16 unit, u8 kind, u16 target, const FixedVec3* point, bool coarse) {
  // The order is found first and removed after the walk has ended, so the walk does not step on
  // from a removed order.
  RuntimeOrder* const found = queued_order(match, unit, kind, target, point, coarse);
  if (found) take_order_back(match, *found);
  return found != nullptr;
}

void issue_or_cancel_order(Match& match, u16 unit, u8 kind, bool queued, u16 target, const FixedVec3* point, i32 value,
                           i32 second_value) {
  // Giving the same queued order twice takes the first one back. An order that is not queued skips
  // this and is always issued anew.
  if (queued && cancel_queued_order(match, unit, kind, target, point, false)) return;
  issue_order(match, unit, kind, queued, target, point, value, second_value);
}

// --- Views ---

void visit_primary_queue(const Match& match, u16 unit, QueuedCommandVisitor visitor, void* user) {
  walk_queue<const Order>(view_of(match, unit).queue.primary, [&](const Order& order) {
    const RuntimeOrder* owned = runtime_order(match, &order);
    // What the unit does on its own is hidden from the visitor; queue_records does list it.
    if (!owned || (owned->order_flags & order_flag::transient)) return true;
    QueuedCommandView view{owned->kind, owned->position, static_cast<u32>(owned->work_type)};
    const simulation_state::Unit* aim = owned->target ? owned->target : owned->second_target;
    // The view shows where the target is now. Without a target, a position with x and z both zero
    // counts as unset and gives way to origin.
    if (aim) {
      view.point = aim->legacy.place();
    } else if (view.point.x == 0 && view.point.z == 0) {
      view.point = owned->origin;
    }
    visitor(user, view);
    return true;
  });
}

u32 queue_records(const Match& match, u16 unit, bool secondary, std::span<OrderRecordView> out) {
  const simulation_state::OrderQueue& queue = view_of(match, unit).queue;
  u32 count = 0;
  walk_queue<const Order>(secondary ? queue.secondary : queue.primary, [&](const Order& order) {
    // Stops when the span is full, so the result is the number written, not the length of the
    // queue.
    if (count == out.size()) return false;
    const RuntimeOrder* owned = runtime_order(match, &order);
    if (!owned) return true;
    const simulation_state::Unit* aim = aimed_at(*owned);
    // The sighting cell packs x into the low 16 bits and z into the high ones. Each goes through
    // u16 first, or a negative x would spill its sign over z: x -1 and z 2 give 0x2FFFF.
    out[count++] = {
        .kind = owned->kind,
        .queue_flags = owned->queue_flags,
        .order_flags = owned->order_flags,
        .class_flags = owned->class_flags,
        .target = aim ? UnitRef{aim->legacy.index} : no_unit,
        .point = owned->position,
        .value = static_cast<u32>(owned->work_type),
        .count = owned->work_count,
        .sighting_cell = static_cast<u16>(owned->sighting_x) | u32{static_cast<u16>(owned->sighting_z)} << 16,
        .issue_tick = owned->issue_tick};
    return true;
  });
  return count;
}

// The index counts from 0 at the head and includes links that queue_records leaves out. With index
// 2 the third order is marked; past the end nothing happens.
void note_order_target_seen(Match& match, u16 unit, u64 index, i16 cell_x, i16 cell_z) {
  walk_queue(view_of(match, unit).queue.primary, [&](Order& order) {
    if (index-- != 0) return true;
    order.sighting_x = cell_x;
    order.sighting_z = cell_z;
    order.class_flags |= class_flag::target_seen;
    return false;
  });
}

// Not called by the engine.
u8 primary_order_command_flags(const Match& match, u16 unit) {
  // An empty queue and a head that the match does not own both answer 0.
  const RuntimeOrder* head = runtime_order(match, view_of(match, unit).queue.primary);
  return head ? head->order_flags : u8{0};
}

// --- Small questions ---

const data::unit_definitions::UnitDefinition* unit_definition(const Match& match, u16 type) {
  return match.inputs.type_fields[type].definition;
}

// The player must be below player_count. The span looks straight into the book's list, so it holds
// only until that squad changes; an unknown squad gives an empty one.
std::span<const u16> squad_members(const Match& match, u8 player, u32 squad) {
  const auto found = match.order_book->squads[player].find(static_cast<i32>(squad));
  return found == match.order_book->squads[player].end() ? std::span<const u16>() : std::span<const u16>(found->second);
}

void set_unit_squad(Match& match, u16 unit, i32 squad) {
  // Slot 0 and numbers outside the pool are passed over without a fault.
  if (unit != 0 && unit < match.slots.size()) match.assign_squad(match.slots[unit], squad);
}

void destroy_player_units(Match& match, u8 player) { TickHost(match).destroy_player_units(player); }

// Reads only the row of a, so swapping the two may change the answer. Until that row is resolved,
// a player is allied with itself alone; a number out of range is allied with nobody, not even
// itself.
bool allied(const Match& match, u8 a, u8 b) {
  if (a >= player_count || b >= player_count) return false;
  return match.contest->alliances[a].resolved ? match.contest->alliances[a].row[b] != 0 : a == b;
}

}  // namespace zq::sim::match_runtime
