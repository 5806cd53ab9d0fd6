// Units that carry other units. A carried one stands in no bucket of the map; its carrier's list holds it instead.
#include "sim/match-runtime/units/carry.h"

#include <algorithm>
#include <array>
#include <utility>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;
using unit_state::in_play, unit_state::selected;

// Reports the carrier that was asked for beside the link that the unit has now. The two are
// counted differently: for carrier 7 the first word is 7 and the last is 8, the index + 1. A piece
// of -1 shows as 0xFFFFFFFF.
void observe_link(const zq::Unit& unit, const char* label, u16 carrier, i8 piece, u8 mode) {
  if (!motion_observer || !motion_observer->state_event) return;
  const std::array<u32, 4> words{carrier, static_cast<u32>(piece), mode, unit.carried_by.number()};
  motion_observer->state_event(motion_observer->data, unit.index, label, words);
}

// What a script or another machine may name: a unit that is in play.
bool valid_passenger(const Match& match, u16 unit) { return view_of(match, unit).legacy.state_flags & in_play; }

// True where this machine simulates the carrier, the condition for its script to change who is on
// board.
bool carries_here(const Match& match, u16 carrier) {
  return simulation_state::locally_simulated(match.world, match.state.units[carrier]);
}

// Looks through the secondary queue and asks the walk to go on only while nothing is found. Null
// when the unit has no such order.
const simulation_state::Order* self_destruct_order(const simulation_state::Unit& unit) {
  const simulation_state::Order* found = nullptr;
  walk_queue<const simulation_state::Order>(unit.queue.secondary, [&](const simulation_state::Order& order) {
    if (order.kind == kinds::self_destruct) found = &order;
    return !found;
  });
  return found;
}

}  // namespace

// Both ways of linking pass through here before anything changes. Together the tests keep carrying
// one level deep: if 5 carries 3, then 5 cannot board 9, and 3 can take nobody on board. A carrier
// of 0 means setting down, which asks only about the passenger.
bool carry_link_accepted(Match& match, u16 unit, u16 carrier) {
  if (!valid_passenger(match, unit)) return false;
  const zq::Unit& passenger = match.state.units[unit];
  if ((passenger.state_flags & unit_state::structure) || passenger.first_carried != no_unit) return false;
  if (carrier == 0) return true;
  return carrier != unit && valid_passenger(match, carrier) && match.state.units[carrier].carried_by == no_unit;
}

namespace {

void link_carried_unit(Match& match, u16 index, u16 carrier, i8 piece, u8 mode);

}  // namespace

// For links decided on this machine. The hook hears of the change before the lists are touched,
// and a refused link reaches neither the hook nor the lists.
void set_carry_link(Match& match, u16 unit, u16 carrier, i8 piece, u8 mode) {
  if (!carry_link_accepted(match, unit, carrier)) return;
  const ReplicationHooks& hooks = match.listeners->replication_hooks;
  if (hooks.carry_link_changed) hooks.carry_link_changed(hooks.user, unit, carrier, piece, mode);
  link_carried_unit(match, unit, carrier, piece, mode);
  observe_link(match.state.units[unit], "carry-link", carrier, piece, mode);
}

// The piece of -1 does not mark the unit as inside here, since that flag is set only when there is
// a carrier.
void set_down(Match& match, u16 unit) { set_carry_link(match, unit, 0, -1, unit_state::on_ground); }

// The same as set_carry_link but without the replication hook, so that a link that was heard is
// not told onward. It is tested again, because this match may be in another state than the
// sender's.
void apply_carry_link(Match& match, u16 unit, u16 carrier, i8 piece, u8 mode) {
  if (!carry_link_accepted(match, unit, carrier)) return;
  link_carried_unit(match, unit, carrier, piece, mode);
  observe_link(match.state.units[unit], "applied-carry-link", carrier, piece, mode);
}

// --- One link ---

namespace {

// Walks the address of each link rather than the units, so the head and the middle of the list are
// cut out alike. With 4, 7, 9 on board and 7 leaving, `link` ends at the next_carried of 4, which
// then becomes 9. On false the list is as it was.
bool leave_carrier(Match& match, zq::Unit& unit) {
  UnitRef* link = &match.state.units[unit.carried_by.index].first_carried;
  for (std::size_t steps = 0; *link != UnitRef{unit.index}; ++steps) {
    // A list cannot hold more units than the pool, so that many steps without a find mean that it
    // runs in a circle.
    if (steps == match.state.units.size()) {
      match.fault.raise("attachment sibling cycle");
      return false;
    }
    // Tested before the link is followed: the list has ended without the unit, or names a slot
    // outside the pool.
    if (*link == no_unit || link->index >= match.state.units.size()) {
      match.fault.raise("attachment sibling index outside pool");
      return false;
    }
    link = &match.state.units[link->index].next_carried;
  }
  *link = unit.next_carried;
  return true;
}

// A fault here does not stop the caller, which goes on to link the unit. in_bucket is cleared only
// after the unlinking has succeeded, so that the mark agrees with the bucket.
void leave_bucket(Match& match, unit_spawn::Slot& slot) {
  spatial_state::Unit& record = begin_spatial_change(match, slot);
  spatial_state::Bucket* const bucket = spatial_state::recorded_bucket(record, match.land->spatial_world);
  if (!bucket) {
    match.fault.raise("attachment bucket outside world");
  } else if (spatial_state::bucket_unlink(*bucket, record, match.land->spatial_world) == spatial_state::Error::none) {
    record.in_bucket = 0;
  }
}

// Back into the bucket that its record names: the next step moves it on from there.
void enter_bucket(Match& match, unit_spawn::Slot& slot) {
  spatial_state::Unit& record = begin_spatial_change(match, slot);
  if (spatial_state::Bucket* const bucket = spatial_state::recorded_bucket(record, match.land->spatial_world)) {
    spatial_state::bucket_push_front(*bucket, record);
    record.in_bucket = 1;
  } else {
    match.fault.raise("attachment bucket outside world");
  }
}

void install_be_carried(Match& match, u16 unit) {
  zq::Unit& record = match.state.units[unit];
  if (record.carried_by == no_unit) return;
  TickHost host(match);
  // The old orders go first; the other way round the new be_carried order would be cleared with
  // them.
  match.note_step(simulation_state::clear_orders(match.unit_views[unit].queue, record, false, host));
  insert_ground_order(match, unit, kinds::be_carried, nullptr, 0, 0);
}

// Orders are changed only for a passenger simulated on this machine. One that is put on an air
// base keeps the orders it has.
void attachment_local_update(Match& match, u16 unit, u16 carrier) {
  if (carrier == 0 || !simulation_state::locally_simulated(match.world, match.state.units[unit])) return;
  const bool lands_on_base = match_unit_def(match, match.state.units[carrier]).unit_flags & unit_flag_air_base;
  if (!lands_on_base) install_be_carried(match, unit);
}

// Drops the selection of a unit that can no longer be selected as it now stands, and tells the
// listener only when a selection was really lost.
void finalize_attachment(Match& match, u16 unit) {
  zq::Unit& record = match.state.units[unit];
  if (!(record.state_flags & selected) || simulation_state::unit_selectable(match.world, record)) return;
  record.state_flags &= ~selected;
  const SelectionHook& hook = match.listeners->selection_hook;
  if (hook.unit_left) hook.unit_left(hook.user);
}

// Moves a unit between its bucket and the carriers' lists; it has to leave the one before it
// enters the other, as it may stand in only one. Acceptance is left to the callers.
void link_carried_unit(Match& match, u16 index, u16 carrier, i8 piece, u8 mode) {
  unit_spawn::Slot& slot = match.slots[index];
  zq::Unit& unit = slot.legacy;
  if (unit.carried_by == no_unit) {
    // A unit without a carrier still stands on the map. If leaving an old carrier fails, nothing
    // has been written yet and the old link stays.
    leave_bucket(match, slot);
  } else if (!leave_carrier(match, unit)) {
    return;
  }
  unit.carried_piece = piece;
  unit.carried_by = UnitRef{carrier};
  unit.next_carried = no_unit;
  // Cleared for every new link, so that a unit moved from the inside to a visible piece does not
  // keep the flag. Piece -1 sets it again below.
  unit.state_flags &= ~unit_state::carried_inside;
  if (carrier != 0) {
    // The newcomer becomes the head: with 4 first on board and 7 joining, 7 points to 4 and the
    // carrier to 7.
    unit.next_carried = std::exchange(match.state.units[carrier].first_carried, UnitRef{index});
    if (piece == -1) unit.state_flags |= unit_state::carried_inside;
  } else {
    enter_bucket(match, slot);
  }
  // Only the layer bits come from `mode`; the other motion flags stay. Units without a ground
  // runtime have no flags to change.
  if (ground_orders::GroundRuntime* runtime = match.movement->ground_runtimes[index].get()) {
    runtime->motion.flags =
        static_cast<u8>((runtime->motion.flags & ~unit_state::layer_mask) | (mode & unit_state::layer_mask));
  }
  // Has to follow the writing of carried_by, which install_be_carried reads.
  attachment_local_update(match, index, carrier);
  finalize_attachment(match, index);
}

}  // namespace

// --- Setting down ---

bool can_set_down(Match& match, const zq::Unit& cargo, const FixedVec3& place) {
  // Only x and z count; the height of the place is not looked at.
  return site_clear_for(match, cargo.type_index, first_plot(place.x, cargo.footprint_width),
                        first_plot(place.z, cargo.footprint_depth), 0, 1, 0);
}

std::optional<FixedVec3> place_to_set_down(Match& match, const zq::Unit& cargo, const FixedVec3& wanted, i32 reach) {
  // Only plots of the map: places far beyond its edge have no number.
  const spatial_state::World& map = match.land->spatial_world;
  const i32 column = plot_of(wanted.x), row = plot_of(wanted.z);
  const i32 east = std::min(reach, static_cast<i32>(map.width) - column);
  const i32 south = std::min(reach, static_cast<i32>(map.height) - row);
  // One more than the square of the reach, so a place straight ahead at full reach still counts.
  // With a reach of 12 the limit is 145: 12 plots east gives 144 and passes, 12 east and 1 south
  // gives 145 and does not.
  i32 nearest = reach * reach + 1;
  std::optional<FixedVec3> found;
  // Starting no lower than -row keeps the search on the map: from row 3 it begins at dz = -3,
  // which is row 0.
  for (i32 dz = std::max(-reach, -row); dz <= south; ++dz) {
    for (i32 dx = std::max(-reach, -column); dx <= east; ++dx) {
      const i32 away = dx * dx + dz * dz;
      const FixedVec3 place{wanted.x + dx * fixed_plot, wanted.y, wanted.z + dz * fixed_plot};
      // The cheap distance test spares the site test for places that could not win. Of two equally
      // near places the one met first stays, which is the one with the lower z, then the lower x.
      if (away >= nearest || !can_set_down(match, cargo, place)) continue;
      nearest = away;
      found = place;
    }
  }
  return found;
}

// Looks for room before the link is cut, so a unit that finds none stays on board unchanged.
// set_down first returns it to the bucket in its record, and place_unit then brings it to the new
// place.
bool get_off_pad(Match& match, u16 unit) {
  const zq::Unit& passenger = match.state.units[unit];
  const auto beside = place_to_set_down(match, passenger, passenger.place());
  if (!beside) return false;
  set_down(match, unit);
  place_unit(match, match.slots[unit], beside->x, beside->y, beside->z, unit_state::on_ground);
  return true;
}

// --- Scripts. Whom the units of another machine carry, that machine tells by itself ---

void script_attach_unit(Match& match, u16 carrier, i32 unit, i32 piece, i32 mode) {
  const u16 passenger = static_cast<u16>(unit);
  if (!valid_passenger(match, passenger) || !carries_here(match, carrier)) return;
  const UnitRef carried_by = match.state.units[passenger].carried_by;
  // A script may attach its own passenger again, for instance to another piece, but cannot take
  // one from another carrier.
  if (carried_by != no_unit && carried_by != UnitRef{carrier}) return;
  set_carry_link(match, passenger, carrier, static_cast<i8>(piece), static_cast<u8>(mode));
}

void script_drop_unit(Match& match, u16 carrier, i32 unit) {
  const u16 passenger = static_cast<u16>(unit);
  if (!valid_passenger(match, passenger) || !carries_here(match, carrier)) return;
  const zq::Unit& record = match.state.units[passenger];
  if (record.carried_by != UnitRef{carrier}) return;
  // The ground is tested at the plots in the passenger's own record. When they are taken, the unit
  // stays on board and the script is not told.
  if (!site_clear_for(match, record.type_index, record.footprint_x, record.footprint_z, passenger, 1, 0)) return;
  set_down(match, passenger);
}

// --- Switches that belong to the same panel ---

void toggle_activation(Match& match, u16 unit, u8 bits) {
  // The bits switch as a group: if even one is on, all go off. With bits 3 and an activation of 1
  // the test gives false.
  unit_spawn::Slot& slot = base::at_or_first(match.slots, unit);
  match.set_activation(slot, bits, (slot.legacy.activation & bits) == 0);
}

// One press does one thing for the whole group. If any unit has the order, the orders found are
// removed and nobody gets a new one: of three units with one counting down, that one stops and the
// other two are left alone.
void toggle_self_destruct(Match& match, std::span<const u16> units) {
  bool cancelled = false;
  for (u16 unit : units) {
    if (unit >= match.unit_views.size()) continue;
    const simulation_state::Order* order = self_destruct_order(match.unit_views[unit]);
    if (!order) continue;
    cancelled = true;
    TickHost host(match);
    // The search hands out a const order, but it lies in a queue of this match that may be
    // changed.
    match.note_step(simulation_state::remove_order(match.unit_views[unit].queue, match.state.units[unit],
                                                   const_cast<simulation_state::Order&>(*order), host));
  }
  if (cancelled) return;
  for (u16 unit : units) insert_ground_order(match, unit, kinds::self_destruct, nullptr, 0, 0);
}

// Before the countdown starts, the seconds come from the unit's definition; after that, from the
// word in the order. 0xF0000004 gives 5, and 0xF0000000 still gives 1, so a running countdown
// never reads as 0.
u32 self_destruct_remaining(Match& match, u16 unit) {
  const simulation_state::Unit& view = view_of(match, unit);
  const RuntimeOrder* order = runtime_order(match, self_destruct_order(view));
  if (!order || order->parameter != 0) return 0;
  const u32 left = static_cast<u32>(order->parameter2);
  // The whole mark goes, or what is left of it would count as seconds.
  if (left & countdown_started) return (left & countdown_seconds) + 1;
  return (match_unit_def(match, view.legacy).ability_flags & unit_ability_countdown) >> unit_ability_countdown_shift;
}

// An index outside the pool raises a fault and is then answered for slot 0, where nobody stands,
// so the array is not read past its end.
bool selectable(Match& match, u16 unit) {
  const bool inside = unit < match.state.units.size();
  if (!inside) match.fault.raise("unit slot outside the match pool");
  return simulation_state::unit_selectable(match.world, match.state.units[inside ? unit : 0]);
}

}  // namespace zq::sim::match_runtime
