// Saved orders: the orders of a unit as saved games keep them, and how they come back.
#include "sim/match-runtime/orders/saved-orders.h"

#include <algorithm>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "data/persist/persist-records.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match-teardown.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/air/air.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::sim::match_runtime {

namespace {

using namespace data::persist;
using namespace data::mission_types;
using ground_orders::Goal;

// The length is deduced from the braces at the call, so a list of kinds can grow without a count
// to keep in step.
template <std::size_t count>
constexpr bool one_of(u8 kind, const Kind (&kinds)[count]) {
  return std::find(std::begin(kinds), std::end(kinds), kind) != std::end(kinds);
}

// Which of an order's fields matter depends on its kind.
bool attacks_from_air(u8 kind) {
  // For these kinds the saved point is `origin` instead of `position`.
  return one_of(kind, {air_strike, air_to_air, air_to_ground, air_to_ground_hover, vtol_evade, vtol_seek_attack,
                       vtol_seek_guard});
}
// These kinds fill the two saved parameters from `leash_centre`, the others from `anchor_x` and
// `anchor_z`.
bool keeps_leash_centre(u8 kind) { return attacks_from_air(kind) || kind == attack_chase; }
// The saved value of these kinds is `work_counter`. This list and `names_type` share no kind, so
// the order in which `saved_order` asks them doesn't matter.
bool counts_down(u8 kind) {
  return keeps_leash_centre(kind) ||
         one_of(kind, {attack_no_move, attack_special, build_weapon, guard_no_move, suppress});
}
// For these kinds the saved value is `work_type` and the saved count is `work_count`.
bool names_type(u8 kind) {
  return one_of(kind, {attack_unit_type, building_build, capture, help_build, mobile_build, reclaim_unit, repair_unit,
                       repair_unit_no_move, resurrect, vtol_help_build, vtol_mobile_build, vtol_reclaim,
                       vtol_reclaim_unit, vtol_repair_unit});
}
// The saved request is `work_progress` for these kinds and `leash` for the rest.
bool keeps_progress(u8 kind) { return one_of(kind, {build_weapon, mobile_build, vtol_help_build, vtol_mobile_build}); }

void copy(i32 (&out)[3], const FixedVec3& v) { out[0] = v.x, out[1] = v.y, out[2] = v.z; }
FixedVec3 vector(const i32 (&v)[3]) { return {v[0], v[1], v[2]}; }

// Units are saved by number, since a pointer means nothing in a later run. No unit becomes 0.
u16 number_of(const zq::Unit* unit) { return unit ? unit->index : u16{0}; }

// A saved order has fewer words than a runtime order, so several fields share one word and the
// kind decides which of them is written. A mobile_build keeps `work_type`, `work_count` and
// `work_progress`, where a move_ground keeps `parameter`, `parameter2` and `leash`. A field that a
// mission starts to need across a save must be the one chosen here for its kind.
SavedOrder saved_order(const RuntimeOrder& order) {
  SavedOrder saved;
  saved.unit = order.owner->legacy.index;
  // There is room for one unit only: the second target wins over the first, and
  // `restore_saved_order` brings it back as `target`. A unit that is out of play isn't written.
  const simulation_state::Unit* aim = order.second_target ? order.second_target : order.target;
  if (aim && (aim->legacy.state_flags & unit_state::in_play)) saved.target = aim->legacy.index;
  saved.kind = order.kind;
  saved.phase = order.phase;
  saved.wait_mask = order.wait_mask;
  saved.wake_tick = order.wake_tick;
  copy(saved.point, attacks_from_air(order.kind) ? order.origin : order.position);
  const bool copied = keeps_leash_centre(order.kind);
  saved.parameter[0] = copied ? order.leash_centre[0] : order.anchor_x;
  saved.parameter[1] = copied ? order.leash_centre[1] : order.anchor_z;
  // Both halves go through u16 first, or the sign of a negative x would spill into z. Cell x 3, z
  // 2 gives 0x00020003, and x -1, z 0 gives 0x0000FFFF.
  saved.sighting_cell = static_cast<u16>(order.sighting_x) | u32{static_cast<u16>(order.sighting_z)} << 16;
  const bool typed = names_type(order.kind);
  saved.value = counts_down(order.kind) ? order.work_counter : typed ? order.work_type : order.parameter;
  saved.count = typed || order.kind == build_weapon ? order.work_count : order.parameter2;
  saved.request = keeps_progress(order.kind) ? order.work_progress : order.leash;
  // The names are shifted between the two records: the saved `queue_flags` hold the class flags,
  // and the runtime `queue_flags` go to `command_flags`. `restore_saved_order` undoes exactly this
  // mapping, so change both together.
  saved.command_flags = order.queue_flags;
  saved.runtime_flags = order.order_flags;
  saved.queue_flags = order.class_flags;
  saved.mission_flags = static_cast<u8>(mission_flags(order.kind));
  saved.event_bits = order.pending_events;
  saved.issue_tick = order.issue_tick;
  return saved;
}

// An order's ground goal comes first; its air goal is looked at only when there is none. The kind
// is cast from one enumeration to the other, so their numbers have to agree.
SavedGoal saved_goal(const RuntimeOrder& order) {
  SavedGoal saved;
  if (const Goal* goal = order.goal.get()) {
    saved.kind = static_cast<SavedGoalKind>(goal->kind);
    if (goal->kind == ground_orders::goal_disc) {
      saved.circle = {goal->centre_x, goal->centre_z, goal->radius, goal->radius_cells_sq};
    } else if (goal->kind == ground_orders::goal_ring) {
      saved.ring = {goal->centre_x, goal->centre_z,       goal->inner_radius,
                    goal->radius,   goal->inner_cells_sq, goal->radius_cells_sq};
    } else if (goal->kind == ground_orders::goal_outline) {
      saved.outline = {goal->x0, goal->x1, goal->z0, goal->z1};
    }
    // A ground goal of another kind keeps its kind alone, and `ground_goal` makes no goal of it.
    return saved;
  }
  const air::AirGoal& goal = order.air_goal;
  saved.kind = static_cast<SavedGoalKind>(goal.kind);
  if (saved.kind == SavedGoalKind::air_target) {
    saved.air_target = {.owner = number_of(goal.owner),
                        .target = number_of(goal.target_unit),
                        .goal_flags = goal.goal_flags,
                        .arrival_radius = goal.arrival_radius,
                        .altitude = goal.altitude,
                        .bearing = goal.bearing,
                        .piece = goal.piece,
                        .words = {goal.point_x, goal.point_y, goal.point_z, goal.offset}};
  } else if (saved.kind == SavedGoalKind::air_seek) {
    // Only the middle one of the three angles is used, for the heading; `air_goal` reads the same
    // place back.
    saved.air_seek = {.owner = number_of(goal.owner),
                      .goal_flags = goal.goal_flags,
                      .point = {goal.point_x, goal.point_y, goal.point_z},
                      .velocity = {goal.velocity_x, goal.velocity_y, goal.velocity_z},
                      .angles = {0, goal.seek_heading, 0}};
  } else {
    saved.kind = SavedGoalKind::none;
  }
  return saved;
}

// Rebuilds the goal from the saved numbers as they are. Radii in cells are read back too, not
// worked out again from the plain radius. Any kind but the three shapes gives null, and the order
// then has no ground goal.
std::unique_ptr<Goal> ground_goal(const SavedGoal& saved, RuntimeOrder& order) {
  auto goal = std::make_unique<Goal>();
  // The goal points back at its order, so it may be made only once the order has the address that
  // it keeps.
  goal->order = &order;
  goal->kind = static_cast<u8>(saved.kind);
  switch (saved.kind) {
    case SavedGoalKind::circle:
      goal->centre_x = saved.circle.centre_x;
      goal->centre_z = saved.circle.centre_z;
      goal->radius = saved.circle.radius;
      goal->radius_cells_sq = saved.circle.radius_cells_sq;
      return goal;
    case SavedGoalKind::ring:
      goal->centre_x = saved.ring.centre_x;
      goal->centre_z = saved.ring.centre_z;
      goal->inner_radius = saved.ring.inner_radius;
      goal->radius = saved.ring.radius;
      goal->inner_cells_sq = saved.ring.inner_cells_sq;
      goal->radius_cells_sq = saved.ring.radius_cells_sq;
      return goal;
    case SavedGoalKind::outline:
      goal->x0 = saved.outline.x0;
      goal->x1 = saved.outline.x1;
      goal->z0 = saved.outline.z0;
      goal->z1 = saved.outline.z1;
      return goal;
    default:
      return nullptr;
  }
}

// Fills the air goal from the variant that the kind names. Any other kind returns early, before
// `kind` and `events` are set.
air::AirGoal air_goal(const SavedGoal& saved, RuntimeOrder& order, Match& match) {
  const auto unit = [&](u16 number) {
    // A saved number may name a unit that isn't in play; the goal then gets null instead of a dead
    // record.
    zq::Unit& named = base::at_or_first(match.state.units, number);
    return named.state_flags & unit_state::in_play ? &named : nullptr;
  };
  air::AirGoal goal;
  const auto set_point = [&](const i32* words) {
    goal.point_x = words[0], goal.point_y = words[1], goal.point_z = words[2];
  };
  if (saved.kind == SavedGoalKind::air_target) {
    goal.goal_flags = saved.air_target.goal_flags;
    goal.arrival_radius = saved.air_target.arrival_radius;
    goal.altitude = saved.air_target.altitude;
    goal.bearing = saved.air_target.bearing;
    goal.piece = saved.air_target.piece;
    goal.owner = unit(saved.air_target.owner);
    goal.target_unit = unit(saved.air_target.target);
    set_point(saved.air_target.words);
    goal.offset = saved.air_target.words[3];
  } else if (saved.kind == SavedGoalKind::air_seek) {
    goal.goal_flags = saved.air_seek.goal_flags;
    goal.owner = unit(saved.air_seek.owner);
    set_point(saved.air_seek.point);
    const i32* velocity = saved.air_seek.velocity;
    goal.velocity_x = velocity[0], goal.velocity_y = velocity[1], goal.velocity_z = velocity[2];
    goal.seek_heading = saved.air_seek.angles[1];
  } else {
    return goal;
  }
  goal.kind = static_cast<u8>(saved.kind);
  // The goal reports into the order's own event bits, which ties it to the address of this order.
  goal.events = &order.pending_events;
  return goal;
}

}  // namespace

// Visits the primary queue first and then the secondary, each from its head, which is the order in
// which `restore_saved_order` has to get them back. Both records live on the stack and are gone
// after the call, so the visitor must copy what it wants to keep.
void visit_saved_orders(const Match& match, u16 unit, SavedOrderVisitor visitor, void* user) {
  const simulation_state::OrderQueue& queue = view_of(match, unit).queue;
  for (const simulation_state::Order* head : {queue.primary, queue.secondary}) {
    walk_queue(head, [&](const simulation_state::Order& order) {
      // An order that the match doesn't own is passed over.
      if (const RuntimeOrder* owned = runtime_order(match, &order)) {
        const SavedGoal goal = saved_goal(*owned);
        SavedOrder saved = saved_order(*owned);
        saved.goal_kind = goal.kind;
        visitor(user, &saved, &goal);
      }
      return true;
    });
  }
}

// The tails start at the heads themselves, so the first order restored to a queue replaces
// whatever its head held. Call this once for each unit, while its queues are empty, and hand the
// same tails to every restore for that unit.
SavedOrderTails saved_order_tails(Match& match, u16 unit) {
  simulation_state::OrderQueue& queue = view_of(match, unit).queue;
  return {&queue.primary, &queue.secondary};
}

// Makes the order, gives it to the match, then ties target and goals to the stored object, and
// last hangs it behind the earlier ones. Movement isn't told of the goal yet; `install_head_goal`
// does that.
RuntimeOrder& restore_saved_order(Match& match, u16 unit, const SavedOrder& saved, const SavedGoal& goal,
                                  SavedOrderTails& tails) {
  auto order = std::make_unique<RuntimeOrder>();
  order->owner = &view_of(match, unit);
  order->kind = saved.kind;
  order->phase = saved.phase;
  order->wait_mask = saved.wait_mask;
  order->wake_tick = saved.wake_tick;
  order->sighting_x = static_cast<i16>(saved.sighting_cell);
  order->sighting_z = static_cast<i16>(saved.sighting_cell >> 16);
  order->queue_flags = saved.command_flags;
  order->order_flags = saved.runtime_flags;
  order->class_flags = saved.queue_flags;
  order->pending_events = saved.event_bits;
  // The order counts as issued at the present tick of the match, not at the one in the record.
  order->issue_tick = static_cast<u32>(match.world.game_tick);
  order->position = order->origin = vector(saved.point);
  // Each saved word goes to all the fields that could have supplied it, so the kind needn't be
  // asked. A saved value of 12 sets `parameter`, `work_counter` and `work_type` to 12, and the
  // mission reads the one it uses.
  order->anchor_x = order->leash_centre[0] = saved.parameter[0];
  order->anchor_z = order->leash_centre[1] = saved.parameter[1];
  order->parameter = order->work_counter = order->work_type = saved.value;
  order->parameter2 = order->work_count = saved.count;
  order->leash = order->work_progress = saved.request;

  // From here on `order` is empty and `kept` is the one to use.
  RuntimeOrder& kept = store_order(match, std::move(order));
  simulation_state::Unit& target = base::at_or_first(match.unit_views, saved.target);
  if (target.legacy.state_flags & unit_state::in_play) {
    // The pointer alone isn't enough: the order must also be linked as an observer of its target.
    kept.target = &target;
    link_target_observer(match, kept, kept.target);
  }
  kept.goal = ground_goal(goal, kept);
  kept.air_goal = air_goal(goal, kept, match);
  // The class flag picks the queue, as it does in `remove_order`, so flag and queue always agree.
  // `tail` is a reference: moving it on to `next` makes the following call append behind this
  // order.
  simulation_state::Order**& tail =
      kept.class_flags & simulation_state::class_flag::secondary ? tails.secondary : tails.primary;
  *tail = &kept;
  tail = &kept.next;
  return kept;
}

// Only the head of the primary queue gets its goal installed, so this belongs after the unit's
// orders are all back.
void install_head_goal(Match& match, u16 unit) {
  if (unit >= match.slots.size()) return;
  if (RuntimeOrder* head = runtime_order(match, match.unit_views[unit].queue.primary)) {
    TickHost(match).install_order_goal(match.slots[unit], *head);
  }
}

// The ground goal is used if the unit has a ground runtime as well, otherwise the air goal if its
// kind isn't 0. Movement is handed a pointer into the order, not a goal of its own making.
void TickHost::install_order_goal(Slot& slot, RuntimeOrder& order) {
  ground_orders::GroundRuntime* runtime = match.movement->ground_runtimes.at(slot.index).get();
  if (order.goal && runtime) {
    ground_orders::UnitView seen = view(slot, *runtime);
    ground_orders::install_goal(seen, order.goal.get(), static_cast<u32>(match.world.game_tick), *this);
  } else if (order.air_goal.kind != 0) {
    air::air_driver_set_goal(match.movement->air_drivers.at(slot.index), &order.air_goal);
  }
}

bool side_commander(const zq::World& world, const zq::Unit& unit) { return scenario::is_side_commander(world, unit); }

}  // namespace zq::sim::match_runtime
