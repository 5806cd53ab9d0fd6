// Units that carry other units. A carried one stands in no bucket of the map; its carrier's list holds it instead.
#include <array>
#include <utility>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/world-view.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

namespace kinds = data::mission_types;
using unit_state::in_play, unit_state::selected;

constexpr u16 selection_changed = 1u << 4;  // in `hud_flags`

void observe_link(const zq::Unit& unit, const char* label, u16 carrier, i8 piece, u8 mode) {
  if (!motion_observer || !motion_observer->state_event) return;
  const std::array<u32, 4> words{carrier, static_cast<u32>(piece), mode, unit.carried_by.number};
  motion_observer->state_event(motion_observer->data, unit.index, label, words);
}

// What a script or another machine may name: a unit that is in play.
bool valid_passenger(const Match& match, u16 unit) {
  return unit != 0 && unit < match.slots.size() && (match.state.units[unit].state_flags & in_play);
}

const simulation_state::Order* self_destruct_order(const simulation_state::Unit& unit) {
  const simulation_state::Order* found = nullptr;
  walk_queue<const simulation_state::Order>(unit.queue.secondary, [&](const simulation_state::Order& order) {
    if (order.kind == kinds::self_destruct) found = &order;
    return !found;
  });
  return found;
}

}  // namespace

bool Match::carry_link_accepted(u16 unit, u16 carrier) {
  if (!valid_passenger(*this, unit)) return false;
  const zq::Unit& passenger = state.units[unit];
  if ((passenger.state_flags & unit_state::structure) || passenger.first_carried != no_unit) return false;
  if (carrier == 0) return true;
  return carrier != unit && valid_passenger(*this, carrier) && state.units[carrier].carried_by == no_unit;
}

void Match::set_carry_link(u16 unit, u16 carrier, i8 piece, u8 mode) {
  if (!carry_link_accepted(unit, carrier)) return;
  const ReplicationHooks& hooks = replication_hooks;
  if (hooks.carry_link_changed) hooks.carry_link_changed(hooks.user, unit, carrier, piece, mode);
  link_carried_unit(unit, carrier, piece, mode);
  observe_link(state.units[unit], "carry-link", carrier, piece, mode);
}

void Match::apply_carry_link(u16 unit, u16 carrier, i8 piece, u8 mode) {
  if (!carry_link_accepted(unit, carrier)) return;
  link_carried_unit(unit, carrier, piece, mode);
  observe_link(state.units[unit], "applied-carry-link", carrier, piece, mode);
}

// --- One link ---

bool Match::leave_carrier(zq::Unit& unit) {
  UnitRef* link = &state.units[unit.carried_by.index()].first_carried;
  for (std::size_t steps = 0; *link != UnitRef::to(unit.index); ++steps) {
    if (steps == state.units.size()) {
      fault.raise("attachment sibling cycle");
      return false;
    }
    if (*link == no_unit || link->index() >= state.units.size()) {
      fault.raise("attachment sibling index outside pool");
      return false;
    }
    link = &state.units[link->index()].next_carried;
  }
  *link = unit.next_carried;
  return true;
}

void Match::leave_bucket(Slot& slot) {
  spatial_state::Unit& record = begin_spatial_change(slot);
  spatial_state::Bucket* const bucket = spatial_state::recorded_bucket(record, spatial_world);
  if (!bucket) {
    fault.raise("attachment bucket outside world");
  } else if (spatial_state::bucket_unlink(*bucket, record, spatial_world) == spatial_state::Error::none) {
    record.in_bucket = 0;
  }
}

// Back into the bucket that its record names: the next step moves it on from there.
void Match::enter_bucket(Slot& slot) {
  spatial_state::Unit& record = begin_spatial_change(slot);
  if (spatial_state::Bucket* const bucket = spatial_state::recorded_bucket(record, spatial_world)) {
    spatial_state::bucket_push_front(*bucket, record);
    record.in_bucket = 1;
  } else {
    fault.raise("attachment bucket outside world");
  }
}

void Match::link_carried_unit(u16 index, u16 carrier, i8 piece, u8 mode) {
  Slot& slot = slots[index];
  zq::Unit& unit = slot.legacy;
  if (unit.carried_by == no_unit) {
    leave_bucket(slot);
  } else if (!leave_carrier(unit)) {
    return;
  }
  unit.carried_piece = piece;
  unit.carried_by = UnitRef::to(carrier);
  unit.next_carried = no_unit;
  unit.state_flags &= ~unit_state::carried_inside;
  if (carrier != 0) {
    unit.next_carried = std::exchange(state.units[carrier].first_carried, UnitRef::to(index));
    if (piece == -1) unit.state_flags |= unit_state::carried_inside;
  } else {
    enter_bucket(slot);
  }
  if (ground_orders::GroundRuntime* runtime = ground_runtimes[index].get()) {
    runtime->motion.flags =
        static_cast<u8>((runtime->motion.flags & ~unit_state::layer_mask) | (mode & unit_state::layer_mask));
  }
  attachment_local_update(index, carrier);
  finalize_attachment(index);
}

// --- What follows from it ---

void Match::attachment_local_update(u16 unit, u16 carrier) {
  if (carrier == 0 || !simulation_state::locally_simulated(world, state.units[unit])) return;
  const bool lands_on_base = match_unit_def(*this, state.units[carrier]).unit_flags & unit_flag_air_base;
  if (!lands_on_base) install_be_carried(unit);
}

void Match::install_be_carried(u16 unit) {
  zq::Unit& record = state.units[unit];
  if (record.carried_by == no_unit) return;
  TickHost host(*this);
  note_step(simulation_state::clear_orders(unit_views[unit].queue, record, false, host));
  insert_ground_order(unit, kinds::be_carried, nullptr, 0, 0);
}

void Match::finalize_attachment(u16 unit) {
  zq::Unit& record = state.units[unit];
  if (!(record.state_flags & selected) || simulation_state::unit_selectable(world, record)) return;
  record.state_flags &= ~selected;
  world.view.panel_unit = 0;
  world.view.hud_flags |= selection_changed;
}

// --- Scripts ---

void Match::script_attach_unit(u16 carrier, i32 unit, i32 piece, i32 mode) {
  const u16 passenger = static_cast<u16>(unit);
  if (!valid_passenger(*this, passenger)) return;
  const UnitRef carried_by = state.units[passenger].carried_by;
  if (carried_by != no_unit && carried_by != UnitRef::to(carrier)) return;
  set_carry_link(passenger, carrier, static_cast<i8>(piece), static_cast<u8>(mode));
}

void Match::script_drop_unit(u16 carrier, i32 unit) {
  const u16 passenger = static_cast<u16>(unit);
  if (!valid_passenger(*this, passenger)) return;
  const zq::Unit& record = state.units[passenger];
  if (record.carried_by != UnitRef::to(carrier)) return;
  if (!site_clear_for(record.type_index, record.footprint_x, record.footprint_z, passenger, 1, 0)) return;
  set_carry_link(passenger, 0, -1, 1);
}

// --- Switches that belong to the same panel ---

void Match::toggle_activation(u16 unit, u8 bits) {
  Slot& slot = slots[unit < slots.size() ? unit : 0];
  set_activation(slot, bits, (slot.legacy.activation & bits) == 0);
}

void Match::toggle_self_destruct(std::span<const u16> units) {
  bool cancelled = false;
  for (u16 unit : units) {
    if (unit >= unit_views.size()) continue;
    const simulation_state::Order* order = self_destruct_order(unit_views[unit]);
    if (!order) continue;
    cancelled = true;
    TickHost host(*this);
    note_step(simulation_state::remove_order(unit_views[unit].queue, state.units[unit],
                                             const_cast<simulation_state::Order&>(*order), host));
  }
  if (cancelled) return;
  for (u16 unit : units) insert_ground_order(unit, kinds::self_destruct, nullptr, 0, 0);
}

u32 Match::self_destruct_remaining(u16 unit) {
  constexpr u32 counting = 0xF0000000;  // marks a countdown that has begun
  const UnitView& view = unit_views[unit < unit_views.size() ? unit : 0];
  const RuntimeOrder* order = runtime_order(self_destruct_order(view));
  if (!order || order->parameter != 0) return 0;
  const u32 left = static_cast<u32>(order->parameter2);
  // The whole mark goes, or what is left of it would count as seconds.
  if (left & counting) return (left & ~counting) + 1;
  return (match_unit_def(*this, view.legacy).ability_flags & unit_ability_countdown) >> unit_ability_countdown_shift;
}

bool Match::selectable(u16 unit) {
  const bool inside = unit < state.units.size();
  if (!inside) fault.raise("unit slot outside the match pool");
  return simulation_state::unit_selectable(world, state.units[inside ? unit : 0]);
}

}  // namespace zq::sim::match_runtime
