// Orders of a match: who owns each one, and how a new one comes into the queues of its unit.
#include <algorithm>
#include <iterator>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/target-host.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;
namespace class_flag = simulation_state::class_flag;
namespace order_flag = simulation_state::order_flag;
namespace queue_flag = simulation_state::queue_flag;
using simulation_state::Order;

constexpr u32 most_transient_orders = 256;

bool is_secondary(const Order& order) { return order.class_flags & class_flag::secondary; }

void set_point(RuntimeOrder& order, const FixedVec3* point) {
  if (point) {
    order.position = *point;
  } else {
    order.order_flags &= ~order_flag::has_point;
  }
}

}  // namespace

// --- The match owns its orders ---

RuntimeOrder* Match::runtime_order(simulation_state::Order* order) {
  if (!order || order->owned_place - 1 >= owned_orders.size()) return nullptr;
  RuntimeOrder* owned = owned_orders[order->owned_place - 1].get();
  return owned == order ? owned : nullptr;
}

const RuntimeOrder* Match::runtime_order(const simulation_state::Order* order) const {
  return const_cast<Match*>(this)->runtime_order(const_cast<simulation_state::Order*>(order));
}

RuntimeOrder* Match::owned_extra(simulation_state::Order& order) { return runtime_order(&order); }

RuntimeOrder* Match::new_order(u16 unit, u8 kind) {
  if (kind >= kinds::mission_type_count) {
    fault.raise("order kind outside mission table");
    return nullptr;
  }
  UnitView& owner = unit_views[unit < unit_views.size() ? unit : 0];
  if (owner.legacy.type_index == 0) return nullptr;
  auto order = std::make_unique<RuntimeOrder>();
  order->owner = &owner;
  order->kind = kind;
  order->issue_tick = static_cast<u32>(world.game_tick);
  const u32 flags = order_kind_flags()[kind];
  order->queue_flags = static_cast<u8>(flags);
  order->order_flags = static_cast<u8>(flags >> 8);
  order->class_flags = static_cast<u8>(flags >> 16);
  return &store_order(std::move(order));
}

RuntimeOrder& Match::refused_order() {
  refused = std::make_unique<RuntimeOrder>();
  return *refused;
}

RuntimeOrder& Match::store_order(std::unique_ptr<RuntimeOrder> order) {
  owned_orders.push_back(std::move(order));
  owned_orders.back()->owned_place = static_cast<u32>(owned_orders.size());
  return *owned_orders.back();
}

void Match::free_order(simulation_state::Order& order) {
  if (!runtime_order(&order)) return;
  auto& place = owned_orders[order.owned_place - 1];
  std::swap(place, owned_orders.back());
  place->owned_place = order.owned_place;
  owned_orders.pop_back();
}

// --- Steps that several ways of giving an order share ---

// An order that is not queued takes the place of those before it; what a unit does on its own always gives way.
void Match::make_room(RuntimeOrder& order, bool queued) {
  TickHost host(*this);
  simulation_state::OrderQueue& queue = order.owner->queue;
  zq::Unit& unit = order.owner->legacy;
  if (!queued) {
    order.order_flags |= order_flag::acknowledge;
    if (!(order.queue_flags & queue_flag::keeps_queue)) {
      note_step(simulation_state::clear_orders(queue, unit, false, host));
    }
  }
  order.queue_flags |= queue_flag::issued;
  if (is_secondary(order)) return;
  for (u32 i = 0; queue.primary && i < most_transient_orders; ++i) {
    const RuntimeOrder* head = runtime_order(queue.primary);
    if (!head) {
      queue.primary = nullptr;
      return;
    }
    if (!(head->order_flags & order_flag::transient)) return;
    note_step(simulation_state::remove_order(queue, unit, *queue.primary, host));
  }
}

void Match::link_first(RuntimeOrder& order) {
  Order*& head = is_secondary(order) ? order.owner->queue.secondary : order.owner->queue.primary;
  if (const RuntimeOrder* old = runtime_order(head)) order.order_flags |= old->order_flags & order_flag::transient;
  order.next = head;
  head = &order;
}

void Match::link_latest(RuntimeOrder& order) {
  Order** link = &order.owner->queue.primary;
  walk_queue(*link, [&](Order& other) {
    RuntimeOrder* const owned = runtime_order(&other);
    if (!owned) {
      *link = nullptr;  // the queue ends at a stranger
      return false;
    }
    link = &other.next;
    const bool latest = owned->order_flags & order_flag::latest;
    owned->order_flags &= ~order_flag::latest;
    return !latest;
  });
  order.order_flags |= order_flag::latest;
  order.next = *link;
  *link = &order;
}

void Match::link_last(RuntimeOrder& order) {
  Order** link = is_secondary(order) ? &order.owner->queue.secondary : &order.owner->queue.primary;
  walk_queue(*link, [&](Order& other) {
    link = &other.next;
    return true;
  });
  order.next = nullptr;
  *link = &order;
}

void Match::aim_order(RuntimeOrder& order, u16 target) {
  if (target == 0) {
    order.order_flags &= ~order_flag::has_target;
  } else if (order.order_flags & order_flag::has_target) {
    order.target = &unit_views[target < unit_views.size() ? target : 0];
    link_target_observer(order, order.target);
  }
}

// --- Ways of giving an order ---

RuntimeOrder& Match::issue_order(u16 unit, u8 kind, bool queued, u16 target, const FixedVec3* point, i32 value,
                                 i32 second_value) {
  RuntimeOrder* const order = new_order(unit, kind);
  if (!order) return refused_order();
  set_point(*order, point);
  order->origin = order->position;
  order->parameter = order->work_counter = order->work_type = value;
  order->parameter2 = order->work_count = second_value;
  aim_order(*order, target);
  make_room(*order, queued);
  if (!is_secondary(*order) && !(order->queue_flags & queue_flag::goes_first)) {
    link_latest(*order);
    return *order;
  }
  Order* const head = is_secondary(*order) ? order->owner->queue.secondary : order->owner->queue.primary;
  if (head && !runtime_order(head)) {
    fault.raise("order insert encounters an unowned order");
  } else {
    link_first(*order);
  }
  return *order;
}

RuntimeOrder& Match::issue_queued_command(u16 unit, u8 kind, const FixedVec3& point, bool queued) {
  RuntimeOrder* const order = new_order(unit, kind);
  if (!order) return refused_order();
  order->position = point;
  make_room(*order, queued);
  link_latest(*order);
  return *order;
}

RuntimeOrder& Match::insert_ground_order(u16 unit, u8 kind, const FixedVec3* point, i32 value, u16 target) {
  RuntimeOrder* const order = new_order(unit, kind);
  if (!order) return refused_order();
  set_point(*order, point);
  order->parameter = value;
  aim_order(*order, target);
  link_first(*order);
  return *order;
}

RuntimeOrder& Match::issue_state_order(u16 unit, u8 kind, i32 value) {
  RuntimeOrder* const order = new_order(unit, kind);
  if (!order) return refused_order();
  order->parameter = order->work_counter = value;
  order->order_flags |= order_flag::acknowledge;
  make_room(*order, true);
  link_first(*order);
  return *order;
}

RuntimeOrder& Match::issue_ground_move(u16 unit, const FixedVec3& point, bool queued) {
  const bool moves = ground_runtimes.at(unit) != nullptr;
  const zq::Unit& record = state.units[unit];
  if (record.type_index == 0) return refused_order();
  if (!moves) {
    if (!(match_unit_def(*this, record).ability_flags & unit_ability_move)) return refused_order();
    return issue_queued_command(unit, kinds::queued_move, point, queued);
  }
  const bool flies = match_unit_def(*this, record).unit_flags & unit_flag_can_fly;
  return issue_queued_command(unit, flies ? kinds::vtol_move : kinds::move_ground, point, queued);
}

bool Match::takes_move_order(u16 unit) {
  const u16 place = unit < state.units.size() ? unit : u16{0};
  if (state.units[place].type_index == 0) return false;
  return ground_runtimes[place] || (match_unit_def(*this, state.units[place]).ability_flags & unit_ability_move);
}

static bool moves_to_attack(u8 kind) { return kind == kinds::move_ground || kind == kinds::vtol_move; }

bool may_request_attack(u8 kind) {
  constexpr u8 attacks[] = {kinds::air_strike,          kinds::air_to_air,   kinds::air_to_ground,
                            kinds::air_to_ground_hover, kinds::attack_chase, kinds::attack_no_move,
                            kinds::attack_special,      kinds::suppress,     kinds::vtol_seek_attack};
  return moves_to_attack(kind) || std::find(std::begin(attacks), std::end(attacks), kind) != std::end(attacks);
}

bool Match::commit_attack_orders(const combat_state::AttackSource& source,
                                 std::span<const combat_state::AttackOrderRequest> requests) {
  for (const combat_state::AttackOrderRequest& request : requests) {
    const bool moves = moves_to_attack(request.kind);
    if (!may_request_attack(request.kind)) {
      fault.raise("attack request descriptor");
      return false;
    }
    RuntimeOrder* const order = new_order(source.unit, request.kind);
    if (!order) continue;
    if (!moves) {
      order->queue_flags = queue_flag::attacks;
      order->order_flags = order_flag::has_target;
    }
    if (request.has_point) {
      order->position = order->origin = request.point;
    } else {
      order->order_flags &= order_flag::has_target;
    }
    if (request.target == 0) {
      order->order_flags &= ~order_flag::has_target;
    } else if (order->order_flags & order_flag::has_target) {
      link_target_observer(*order, &unit_views[request.target < unit_views.size() ? request.target : 0]);
    }
    order->leash = order->work_progress = request.leash;
    order->anchor_x = order->leash_centre[0] = request.anchor_x;
    order->anchor_z = order->leash_centre[1] = request.anchor_z;
    link_first(*order);
  }
  return true;
}

}  // namespace zq::sim::match_runtime
