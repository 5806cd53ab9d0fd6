// Orders of a unit: two chains, of which the first is worked off one after the other and the second beside it.
#include <optional>
#include <utility>

#include "data/legacy-defs.h"
#include "sim/match-runtime/simulation-state.h"

namespace zq::sim::simulation_state {

namespace {

// No walk looks at more orders than this, so that a broken chain can't hang the game.
constexpr u32 walk_limit = 100000;
constexpr u32 rest_ticks = 30;

// `too_far` is kept apart from `no`, so that a broken chain is reported and not taken for a
// missing order.
enum class Found : u8 { yes, no, too_far };

// The link that leads to `order`.
std::pair<Found, Order**> find_link(Order*& head, const Order& order) {
  // Walking the links instead of the orders lets callers unhook the head and a later order in the
  // same way.
  Order** link = &head;
  for (u32 steps = 0; steps < walk_limit; ++steps, link = &(*link)->next) {
    if (*link == &order) return {Found::yes, link};
    if (!*link) return {Found::no, nullptr};
  }
  return {Found::too_far, nullptr};
}

// Only addresses are compared and `order` itself isn't read, so this may be asked about an order
// that its mission has already destroyed.
bool queued(Order* head, const Order& order) { return find_link(head, order).first == Found::yes; }

void rest(const World& world, Order& order, u32 spread, Host& host) {
  order.wake_tick = static_cast<u32>(world.legacy.game_tick) + rest_ticks + host.random_bounded(spread);
  order.wait_mask |= wake::timer;
}

// The order whose time has come, or none. Each one passed over costs a step of the budget.
Order* first_awake(const World& world, Order* order, u64& budget) {
  // Null means either the end of the chain or a spent budget; the caller has to look at the budget
  // to tell.
  for (; order && budget != 0; order = order->next, --budget) {
    if (order->wait_mask == 0 || order->wake_tick <= static_cast<u32>(world.legacy.game_tick)) return order;
  }
  return nullptr;
}

}  // namespace

// Unhooks the order and then has the host destroy it, so `order` is dead afterwards. An order that
// isn't in its queue is left alone, and that is no fault.
StepFault remove_order(OrderQueue& queue, zq::Unit& unit, Order& order, Host& host) {
  Order*& head = order.class_flags & class_flag::secondary ? queue.secondary : queue.primary;
  // This is asked before the unhooking, after which the next order is already the head.
  const bool current = queue.primary == &order;
  const auto [found, link] = find_link(head, order);
  if (found == Found::too_far) return StepFault::budget;
  if (found == Found::no) return StepFault::none;
  *link = order.next;
  if (!current) order.class_flags |= class_flag::keeps_weapon_targets;
  host.destroy_order(unit, order);
  return StepFault::none;
}

// Moves the order to the end: A, B, C becomes B, C, A when A is rotated. One that is last already
// stays. The end is found before any link changes, so a budget fault leaves the chain as it was.
StepFault rotate_primary(OrderQueue& queue, Order& order) {
  const auto [found, link] = find_link(queue.primary, order);
  if (found == Found::too_far) return StepFault::budget;
  if (found == Found::no) return StepFault::rotated_order_missing;
  if (!order.next) return StepFault::none;
  Order* tail = order.next;
  for (u32 steps = 0; tail->next; tail = tail->next) {
    if (++steps == walk_limit) return StepFault::budget;
  }
  if (tail == &order) return StepFault::none;
  *link = order.next;
  // Without this the chain would close into a ring.
  order.next = nullptr;
  tail->next = &order;
  return StepFault::none;
}

// Standing orders, cloaks and switches take no time: who got one in a pause has it, whatever he is told next.
static bool outlives_new_orders(const Order& order) {
  constexpr u8 at_once = queue_flag::goes_first | queue_flag::keeps_queue;
  // Both bits are needed: cloak_on has them and survives, while guard_no_move only goes first and
  // is dropped.
  return (order.queue_flags & queue_flag::survives_replacing) || (order.queue_flags & at_once) == at_once;
}

// Empties the primary queue, except for the orders that outlive new ones unless `all` is set. The
// secondary queue is cleared only with `all`.
StepFault clear_orders(OrderQueue& queue, zq::Unit& unit, bool all, Host& host) {
  // Remembered before the loop, since the head moves as orders go. Only the order that was being
  // worked off is destroyed without the extra flag.
  const Order* const current = queue.primary;
  Order** link = &queue.primary;
  u32 steps = 0;
  while (Order* order = *link) {
    if (++steps > walk_limit) return StepFault::budget;
    if (!all && outlives_new_orders(*order)) {
      // The link moves on past a survivor only; after a removal it already leads to the next
      // order.
      link = &order->next;
      continue;
    }
    *link = order->next;
    if (order != current) order->class_flags |= class_flag::keeps_weapon_targets;
    host.destroy_order(unit, *order);
  }
  while (all && queue.secondary) {
    // The count runs on from the first loop, and also ends this one if `remove_order` finds
    // nothing to unhook.
    if (++steps > walk_limit) return StepFault::budget;
    const StepFault fault = remove_order(queue, unit, *queue.secondary, host);
    if (fault != StepFault::none) return fault;
  }
  return StepFault::none;
}

// --- Working them off ---

namespace {

StepFault start_default_mission(World& world, zq::Unit& unit, Host& host) {
  if (!locally_simulated(world.legacy, unit)) return StepFault::none;
  // Type numbers count from 1, so the definition lies one place lower.
  if (unit.def_index - 1 >= world.legacy.unit_def_count) return StepFault::unit_without_type;
  if (world.legacy.unit_defs[unit.def_index - 1].default_mission != 0) host.queue_default_mission(world, unit);
  return StepFault::none;
}

// The events that the order waited for, taken from it and its unit. None when it goes on waiting.
std::optional<u32> take_events(const World& world, zq::Unit& unit, Order& order) {
  // A timer that has run out becomes an event like the others. The tick is reset so that it fires
  // once.
  if (order.wake_tick <= static_cast<u32>(world.legacy.game_tick)) {
    order.wake_tick = no_wake_tick;
    order.pending_events |= wake::timer;
  }
  const u32 events = (order.pending_events | unit.work_flags) & order.wait_mask;
  // With an empty mask the order runs at once, with no events. Otherwise at least one awaited
  // event must have come.
  if (order.wait_mask != 0 && events == 0) return {};
  // Only the events handed over are cleared; the others stay for a later wait.
  unit.work_flags = static_cast<u16>(unit.work_flags & ~events);
  order.pending_events &= ~events;
  // A mission that wants to wait again must set a new mask, or it is run again in the same round.
  order.wait_mask = 0;
  return events;
}

StepFault settle_primary(World& world, OrderQueue& queue, zq::Unit& unit, Order& order, u32 result, Host& host) {
  switch (result) {
    case step_restart:
      order.phase = 0;
      return StepFault::none;
    case step_next:
      ++order.phase;
      return StepFault::none;
    case step_keep:
    case step_wait:
      return StepFault::none;
    case step_rest:
      rest(world, order, 15, host);
      return StepFault::none;
    case step_done:
    case step_failed:
      return remove_order(queue, unit, order, host);
    case step_rotate:
      return rotate_primary(queue, order);
    // The order is finished but stays as long as nothing follows it, starting over after each
    // rest.
    case step_done_when_followed:
      order.class_flags |= class_flag::finished;
      if (order.next) return remove_order(queue, unit, order, host);
      order.phase = 0;
      rest(world, order, 30, host);
      return StepFault::none;
    // Giving up, like any unknown result, clears both queues.
    default:
      return clear_orders(queue, unit, true, host);
  }
}

}  // namespace

// Works on the head until it has to wait, the queue is empty or a fault occurs. Each mission step
// costs one of the budget, so missions that never wait end in a budget fault.
StepFault primary_orders(World& world, OrderQueue& queue, zq::Unit& unit, Host& host, u64 budget) {
  for (; budget != 0; --budget) {
    Order* order = queue.primary;
    if (!order) return start_default_mission(world, unit, host);
    const std::optional<u32> events = take_events(world, unit, *order);
    if (!events) return StepFault::none;
    // The targets are dropped before the mission runs.
    if (*events & wake::target_cloaked) {
      for (u32 weapon = 0; weapon < 3; ++weapon) host.clear_weapon_target(unit, weapon);
    }
    const u32 result = host.dispatch_mission(&world, unit, *order, *events);
    // The order may be gone by now, so nothing of it may be touched before this test.
    if (!queued(queue.primary, *order)) continue;  // the mission ended its own order
    const bool last_word = result == step_give_up || result > step_done_when_followed;
    const StepFault fault = settle_primary(world, queue, unit, *order, result, host);
    if (last_word || fault != StepFault::none) return fault;
  }
  return StepFault::budget;
}

// Unlike the primary queue, a waiting order doesn't hold up those behind it: each turn starts
// again at the head and runs the first one awake. Events play no part here; only an empty mask or
// the wake tick wakes an order.
StepFault secondary_orders(World& world, OrderQueue& queue, zq::Unit& unit, Host& host, u64 budget) {
  while (queue.secondary) {
    Order* order = first_awake(world, queue.secondary, budget);
    // This is tested before the null order, since a spent budget gives null too.
    if (budget == 0) return StepFault::budget;
    if (!order) return StepFault::none;
    --budget;
    order->wait_mask = 0;
    const u32 result = host.dispatch_mission(&world, unit, *order, 0);
    if (!queued(queue.secondary, *order)) continue;
    switch (result) {
      case step_restart:
        order->phase = 0;
        break;
      case step_next:
        ++order->phase;
        break;
      case step_keep:
      case step_wait:
        break;
      case step_rest:
        rest(world, *order, 15, host);
        break;
      // Every other result removes the order. After a rotation or giving up the round ends as
      // well; after the rest it goes on.
      default: {
        const StepFault fault = remove_order(queue, unit, *order, host);
        if (fault != StepFault::none || result == step_rotate || result == step_give_up) return fault;
      }
    }
  }
  return StepFault::none;
}

}  // namespace zq::sim::simulation_state
