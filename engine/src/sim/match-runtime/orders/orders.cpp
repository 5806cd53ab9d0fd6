// Orders of a match: who owns each one, and how a new one comes into the queues of its unit.
#include "sim/match-runtime/orders/orders.h"

#include <algorithm>
#include <iterator>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;
namespace class_flag = simulation_state::class_flag;
namespace order_flag = simulation_state::order_flag;
namespace queue_flag = simulation_state::queue_flag;
using simulation_state::Order;

// Creates, owns and links the orders of units. new_order makes one from the bits of its kind and
// hands it to the order book, which owns it; queues hold bare pointers, so runtime_order checks a
// pointer before it is used. The issue functions fill in place, target and values, let make_room
// clear what has to give way, and link the order only then, so that the clearing cannot hit it.
// give_order picks the issue function for a command, while commit_attack_orders and
// insert_ground_order skip make_room and put their orders in front. A refusal comes back as the
// book's spare order.
constexpr u32 most_transient_orders = 256;

bool is_secondary(const Order& order) { return order.class_flags & class_flag::secondary; }

// The bits of the kind decide whether an order has a point. A missing point takes the flag away,
// but a given one does not add it.
void set_point(RuntimeOrder& order, const FixedVec3* point) {
  if (point) {
    order.position = *point;
  } else {
    order.order_flags &= ~order_flag::has_point;
  }
}

}  // namespace

// --- The match owns its orders ---

RuntimeOrder* runtime_order(Match& match, simulation_state::Order* order) {
  // Places count from 1, so place 3 is index 2. Comparing the addresses then shows that this very
  // order sits there. The place is read from the order itself, so the pointer must be null or lead
  // to a live order.
  const auto* const place = order ? base::find_at(match.order_book->owned_orders, order->owned_place - 1) : nullptr;
  return place && place->get() == order ? place->get() : nullptr;
}

const RuntimeOrder* runtime_order(const Match& match, const simulation_state::Order* order) {
  return runtime_order(*const_cast<Match*>(&match), const_cast<simulation_state::Order*>(order));
}

RuntimeOrder* owned_extra(Match& match, simulation_state::Order& order) { return runtime_order(match, &order); }

// An unknown kind raises a fault, while a slot without a unit type gives null quietly, so callers
// have to check. The book owns the new order at once, though no queue holds it yet.
RuntimeOrder* new_order(Match& match, u16 unit, u8 kind) {
  if (kind >= kinds::mission_type_count) {
    match.fault.raise("order kind outside mission table");
    return nullptr;
  }
  simulation_state::Unit& owner = view_of(match, unit);
  if (owner.legacy.type_index == 0) return nullptr;
  auto order = std::make_unique<RuntimeOrder>();
  order->owner = &owner;
  order->kind = kind;
  order->issue_tick = static_cast<u32>(match.world.game_tick);
  const kinds::OrderBits& bits = kinds::order_kind(kind).bits;
  order->queue_flags = bits.queue;
  order->order_flags = bits.order;
  order->class_flags = bits.kind_class;
  return &store_order(match, std::move(order));
}

// Replaces the one refusal that the book keeps, so a reference to an earlier refusal dies here. It
// lies outside owned_orders, and runtime_order answers null for it.
RuntimeOrder& refused_order(Match& match) {
  match.order_book->refused = std::make_unique<RuntimeOrder>();
  return *match.order_book->refused;
}

// The place is the size after the push, so the first order gets 1. runtime_order and free_order
// find the order by it.
RuntimeOrder& store_order(Match& match, std::unique_ptr<RuntimeOrder> order) {
  match.order_book->owned_orders.push_back(std::move(order));
  match.order_book->owned_orders.back()->owned_place = static_cast<u32>(match.order_book->owned_orders.size());
  return *match.order_book->owned_orders.back();
}

// Needs no search: the last order is swapped into the gap. With five orders, freeing place 2 moves
// the fifth to index 1 and renumbers it from 5 to 2. Queues are not touched, so whoever frees an
// order must see to it that none still points there.
void free_order(Match& match, simulation_state::Order& order) {
  if (!runtime_order(match, &order)) return;
  auto& place = match.order_book->owned_orders[order.owned_place - 1];
  std::swap(place, match.order_book->owned_orders.back());
  // The freed order is still alive at the back, so its place can be read until pop_back destroys
  // it. When it was the last one anyway, it just gets its own number again.
  place->owned_place = order.owned_place;
  match.order_book->owned_orders.pop_back();
}

// --- Steps that several ways of giving an order share ---

namespace {

// An order that is not queued takes the place of those before it; what a unit does on its own always gives way.
void make_room(Match& match, RuntimeOrder& order, bool queued) {
  TickHost host(match);
  simulation_state::OrderQueue& queue = order.owner->queue;
  zq::Unit& unit = order.owner->legacy;
  // A queued order leaves what was really ordered alone and skips to the transient orders below. A
  // kind with keeps_queue does the same even when it is not queued, but is still acknowledged.
  if (!queued) {
    order.order_flags |= order_flag::acknowledge;
    if (!(order.queue_flags & queue_flag::keeps_queue)) {
      match.note_step(simulation_state::clear_orders(queue, unit, false, host));
    }
  }
  order.queue_flags |= queue_flag::issued;
  if (is_secondary(order)) return;
  // Works from the head only: stuns are stepped over, transient orders go, and the first order of
  // another sort ends it. Of stun, transient, transient, move, the stun and the move stay.
  Order** link = &queue.primary;
  // After a removal the link stays where it is and is read again, which relies on remove_order to
  // pull the next order up into it. The limit counts stuns, too, so a ring of them cannot hold the
  // loop.
  for (u32 i = 0; *link && i < most_transient_orders; ++i) {
    const RuntimeOrder* const other = runtime_order(match, *link);
    // What the match does not own cuts the queue off here, together with whatever hangs behind it.
    if (!other) {
      *link = nullptr;
      return;
    }
    if (other->kind == kinds::paralyze) {  // a stun has its time, whatever the unit did before on its own
      link = &(*link)->next;
      continue;
    }
    if (!(other->order_flags & order_flag::transient)) return;
    match.note_step(simulation_state::remove_order(queue, unit, **link, host));
  }
}

}  // namespace

// The place is the link itself, be it a queue head or a next field, so one insertion serves both.
// The transient mark is copied because make_room stops at the first order without it: an unmarked
// order in front would shield the old one from removal.
static void link_at(Match& match, Order*& place, RuntimeOrder& order) {
  if (const RuntimeOrder* old = runtime_order(match, place))
    order.order_flags |= old->order_flags & order_flag::transient;
  order.next = place;
  place = &order;
}

static Order*& queue_of(RuntimeOrder& order) {
  return is_secondary(order) ? order.owner->queue.secondary : order.owner->queue.primary;
}

void link_first(Match& match, RuntimeOrder& order) { link_at(match, queue_of(order), order); }

// Behind others of its kind that were given in the same pause: the last one holds.
static void link_state_order(Match& match, RuntimeOrder& order) {
  // Orders count as alike here when their queue flags are equal. With two such orders before a
  // move, a third goes in between them and the move.
  Order** place = &queue_of(order);
  for (RuntimeOrder* other; (other = runtime_order(match, *place)) && other->queue_flags == order.queue_flags;)
    place = &other->next;
  link_at(match, *place, order);
}

static bool is_rally_point(const Order& order) {
  return order.kind == kinds::queued_move || order.kind == kinds::queued_patrol;
}

// Rally points keep together, whatever was ordered between them, so that new units go from one to the next as they were
// given. False for the first one.
static bool link_behind_rally_points(Match& match, RuntimeOrder& order) {
  RuntimeOrder* last = nullptr;
  walk_queue(order.owner->queue.primary, [&](Order& other) {
    if (is_rally_point(other)) last = runtime_order(match, &other);
    return true;
  });
  if (!last) return false;
  // The latest mark moves on only if the last rally point carried it. With rally point A and
  // another order B that is marked, a new rally point C gives A, C, B, and the mark stays on B.
  order.order_flags |= last->order_flags & order_flag::latest;
  last->order_flags &= ~order_flag::latest;
  order.next = last->next;
  last->next = &order;
  return true;
}

void link_latest(Match& match, RuntimeOrder& order) {
  if (is_rally_point(order) && link_behind_rally_points(match, order)) return;
  // The walk takes the mark from the orders it passes and stops behind the one that had it. With A
  // marked and B behind it, C goes in between and is marked: A, C, B. If none is marked, the new
  // order ends up last.
  Order** link = &order.owner->queue.primary;
  walk_queue(*link, [&](Order& other) {
    RuntimeOrder* const owned = runtime_order(match, &other);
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

// Leaves the latest mark alone. While an order further up carries it, link_latest goes on
// inserting before this one.
void link_last(RuntimeOrder& order) {
  Order** link = is_secondary(order) ? &order.owner->queue.secondary : &order.owner->queue.primary;
  walk_queue(*link, [&](Order& other) {
    link = &other.next;
    return true;
  });
  order.next = nullptr;
  *link = &order;
}

namespace {

// Only a kind whose bits include has_target takes the target; for others it is dropped without a
// fault.
void aim_order(Match& match, RuntimeOrder& order, u16 target) {
  if (target == 0) {
    order.order_flags &= ~order_flag::has_target;
  } else if (order.order_flags & order_flag::has_target) {
    order.target = &view_of(match, target);
    link_target_observer(match, order, order.target);
  }
}

}  // namespace

// --- Ways of giving an order ---

bool give_order(Match& match, u16 unit, u8 kind, const OrderAim& aim, bool queued) {
  const auto [aimed_at, ground, feature] = aim;
  const u16 target = aimed_at.index;
  const auto at_unit = [&](RuntimeOrder& (*issue)(Match&, u16, u16, bool)) {
    return target && !issue(match, unit, target, queued).refused();
  };
  const auto at_place = [&](const FixedVec3* place, RuntimeOrder& (*issue)(Match&, u16, const FixedVec3&, bool)) {
    return place && !issue(match, unit, *place, queued).refused();
  };
  // Without a target this reads slot 0, so the place may be used only where a target is known to
  // be given.
  const zq::Unit& other = view_of(match, target).legacy;
  const FixedVec3 there = other.place();
  // Kinds that share a case share an issue function, which is not told the kind. issue_ground_move
  // picks its own from the unit, so vtol_move given to a ground unit becomes move_ground.
  switch (kind) {
    case kinds::move_ground:
    case kinds::vtol_move:
    case kinds::queued_move:
      return at_place(ground, issue_ground_move);
    case kinds::patrol:
    case kinds::vtol_patrol:
    case kinds::repair_patrol:
    case kinds::vtol_repair_patrol:
    case kinds::queued_patrol:
      return at_place(ground, issue_patrol);
    case kinds::ground_unload:
    case kinds::vtol_unload:
      return at_place(ground, issue_unload);
    case kinds::reclaim:
    case kinds::vtol_reclaim:
      return at_place(feature, issue_feature_reclaim);
    case kinds::resurrect:
      return feature && !issue_order(match, unit, kind, queued, 0, feature, 0, 0).refused();
    case kinds::attack_chase:
    case kinds::attack_no_move:
    case kinds::attack_kamikaze:
    case kinds::air_to_ground:
    case kinds::air_to_ground_hover:
    case kinds::air_to_air:
    case kinds::air_strike:
      // A target wins, and the ground point merely goes along with it. Only without a target is
      // the ground itself attacked.
      if (target) return issue_attack_command(match, unit, target, queued, ground);
      return ground && issue_attack_ground(match, unit, *ground, queued);
    case kinds::suppress:
      // The place of the target at this moment wins over a given ground point. For attack_special
      // it is the other way round.
      return (target || ground) && issue_attack_ground(match, unit, target ? there : *ground, queued);
    case kinds::attack_special:
      return (target || ground) &&
             !issue_attack_special(match, unit, ground ? *ground : there, queued, target).refused();
    case kinds::vtol_landing:
      return target && !issue_order(match, unit, kind, queued, target, nullptr, 0, 0).refused();
    case kinds::ground_pickup:
    case kinds::vtol_pickup:
      return at_unit(issue_load);
    case kinds::follow_ground:
    case kinds::vtol_follow:
      return at_unit(issue_guard);
    case kinds::repair_unit:
    case kinds::vtol_repair_unit:
      return at_unit(issue_repair);
    case kinds::help_build:
    case kinds::vtol_help_build:
      return at_unit(issue_help_build);
    case kinds::reclaim_unit:
    case kinds::vtol_reclaim_unit:
      return at_unit(issue_reclaim);
    case kinds::capture:
      return at_unit(issue_capture);
    case kinds::stop:
      return !issue_stop(match, unit).refused();
    default:
      break;
  }
  // All others take their target and their place as they are.
  const u8 takes = kinds::order_kind(kind).bits.order;
  // issue_order would just strip the flag of a missing target or point and go on, so a kind that
  // needs one is turned away before.
  if ((!target && (takes & order_flag::has_target)) || (!ground && (takes & order_flag::has_point))) return false;
  return !issue_order(match, unit, kind, queued, target, ground, 0, 0).refused();
}

// Both values are spread over several fields. When change_queued_count asks for 5 of type 12,
// work_type becomes 12 and work_count 5, which is what the counting in the queues reads.
RuntimeOrder& issue_order(Match& match, u16 unit, u8 kind, bool queued, u16 target, const FixedVec3* point, i32 value,
                          i32 second_value) {
  RuntimeOrder* const order = new_order(match, unit, kind);
  if (!order) return refused_order(match);
  set_point(*order, point);
  order->origin = order->position;
  order->parameter = order->work_counter = order->work_type = value;
  order->parameter2 = order->work_count = second_value;
  aim_order(match, *order, target);
  make_room(match, *order, queued);
  if (!is_secondary(*order) && !(order->queue_flags & queue_flag::goes_first)) {
    link_latest(match, *order);
    return *order;
  }
  // Secondary orders and those that go first are put at the head, but only if it is empty or
  // owned. Otherwise a fault is raised and the order stays out of the queue.
  Order* const head = is_secondary(*order) ? order->owner->queue.secondary : order->owner->queue.primary;
  if (head && !runtime_order(match, head)) {
    match.fault.raise("order insert encounters an unowned order");
  } else {
    link_first(match, *order);
  }
  return *order;
}

// Unlike issue_order, this leaves origin and the values as they are, and it links behind the
// latest order of the primary queue whatever the bits of the kind say.
RuntimeOrder& issue_queued_command(Match& match, u16 unit, u8 kind, const FixedVec3& point, bool queued) {
  RuntimeOrder* const order = new_order(match, unit, kind);
  if (!order) return refused_order(match);
  order->position = point;
  make_room(match, *order, queued);
  link_latest(match, *order);
  return *order;
}

// Without make_room nothing is cleared: the whole queue waits behind the new order, which becomes
// transient if the old head was.
RuntimeOrder& insert_ground_order(Match& match, u16 unit, u8 kind, const FixedVec3* point, i32 value, u16 target) {
  RuntimeOrder* const order = new_order(match, unit, kind);
  if (!order) return refused_order(match);
  set_point(*order, point);
  order->parameter = value;
  aim_order(match, *order, target);
  link_first(match, *order);
  return *order;
}

// Goes in as queued so that a change of state does not clear the queue. make_room acknowledges
// only unqueued orders, so the flag is set here.
RuntimeOrder& issue_state_order(Match& match, u16 unit, u8 kind, i32 value) {
  RuntimeOrder* const order = new_order(match, unit, kind);
  if (!order) return refused_order(match);
  order->parameter = order->work_counter = value;
  order->order_flags |= order_flag::acknowledge;
  make_room(match, *order, true);
  link_state_order(match, *order);
  return *order;
}

RuntimeOrder& issue_ground_move(Match& match, u16 unit, const FixedVec3& point, bool queued) {
  // The lookup comes before the check for a free slot, so the unit number must lie within the
  // pool.
  const bool moves = match.movement->ground_runtimes.at(unit) != nullptr;
  const zq::Unit& record = match.state.units[unit];
  if (record.type_index == 0) return refused_order(match);
  // A unit that has no ground runtime but the ability to move gets a rally point instead of a move
  // of its own.
  if (!moves) {
    if (!(match_unit_def(match, record).ability_flags & unit_ability_move)) return refused_order(match);
    return issue_queued_command(match, unit, kinds::queued_move, point, queued);
  }
  const bool flies = match_unit_def(match, record).unit_flags & unit_flag_can_fly;
  return issue_queued_command(match, unit, flies ? kinds::vtol_move : kinds::move_ground, point, queued);
}

// Asks the same as issue_ground_move without giving an order, but a number outside the pool is
// answered for slot 0.
bool takes_move_order(Match& match, u16 unit) {
  const u16 place = unit < match.state.units.size() ? unit : u16{0};
  if (match.state.units[place].type_index == 0) return false;
  return match.movement->ground_runtimes[place] ||
         (match_unit_def(match, match.state.units[place]).ability_flags & unit_ability_move);
}

static bool moves_to_attack(u8 kind) { return kind == kinds::move_ground || kind == kinds::vtol_move; }

// commit_attack_orders raises a fault for a kind refused here, so a new kind of attack has to join
// the list first.
bool may_request_attack(u8 kind) {
  constexpr u8 attacks[] = {kinds::air_strike,          kinds::air_to_air,   kinds::air_to_ground,
                            kinds::air_to_ground_hover, kinds::attack_chase, kinds::attack_no_move,
                            kinds::attack_special,      kinds::suppress,     kinds::vtol_seek_attack};
  return moves_to_attack(kind) || std::find(std::begin(attacks), std::end(attacks), kind) != std::end(attacks);
}

bool commit_attack_orders(Match& match, const combat_state::AttackSource& source,
                          std::span<const combat_state::AttackOrderRequest> requests) {
  // Each order goes to the head, so the last request is carried out first: an attack and then a
  // move give move, attack. An unfit kind ends the loop with false, but orders from earlier
  // requests stay.
  for (const combat_state::AttackOrderRequest& request : requests) {
    const bool moves = moves_to_attack(request.kind);
    if (!may_request_attack(request.kind)) {
      match.fault.raise("attack request descriptor");
      return false;
    }
    RuntimeOrder* const order = new_order(match, source.unit.index, request.kind);
    if (!order) continue;
    // Attacks swap the bits of their kind for these two, so has_point stays off even if the
    // request brings a point. Moves keep their own bits.
    if (!moves) {
      order->queue_flags = queue_flag::attacks;
      order->order_flags = order_flag::has_target;
    }
    if (request.has_point) {
      order->position = order->origin = request.point;
    } else {
      order->order_flags &= order_flag::has_target;
    }
    if (!request.target) {
      order->order_flags &= ~order_flag::has_target;
    } else if (order->order_flags & order_flag::has_target) {
      link_target_observer(match, *order, &view_of(match, request.target.index));
    }
    order->leash = order->work_progress = request.leash;
    order->anchor_x = order->leash_centre[0] = request.anchor_x;
    order->anchor_z = order->leash_centre[1] = request.anchor_z;
    link_first(match, *order);
  }
  return true;
}

}  // namespace zq::sim::match_runtime
