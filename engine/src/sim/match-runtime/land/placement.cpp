// Where units stand: their records among the plots, moving them by hand, and what joins two of them in view.
#include "sim/match-runtime/land/placement.h"

#include <string>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/mission-types.h"
#include "formats/objects3d.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/players.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

// Where a footprint begins when its middle stands at `position`.
i16 footprint_origin(i32 position, i16 plots) { return static_cast<i16>(first_plot(position, plots)); }

}  // namespace

// --- Among the plots ---

spatial_state::Unit& project_spatial(Match& match, unit_spawn::Slot& slot) {
  const zq::Unit& unit = slot.legacy;
  spatial_state::Unit& place = match.land->spatial_world.units[unit.index];
  // The vicinity table may be shorter than the unit list, and a unit past its end gets no entry.
  // Positions go in as whole world units: 6586368, which is 100.5 in 16.16, becomes 100.
  if (unit.index < match.arms->vicinity.places.size()) {
    match.arms->vicinity.places[unit.index] = {static_cast<i16>(unit.x >> 16), static_cast<i16>(unit.z >> 16)};
  }
  place.mobile = match.movement->ground_runtimes[unit.index] != nullptr;
  place.yard = unit_yard(match, slot);
  place.bmcode = match.inputs.types[unit.type_index].bmcode;
  // A type without metadata leaves the slope and depth limits in the record as they were.
  if (const auto* limits = match.inputs.type_fields[unit.type_index].metadata) {
    place.max_slope = limits->max_slope;
    place.max_water_slope = limits->max_water_slope;
    place.max_water_depth = limits->max_water_depth;
    place.min_water_depth = limits->min_water_depth;
  }
  return place;
}

spatial_state::Unit& begin_spatial_change(Match& match, unit_spawn::Slot& slot) {
  match.land->spatial_world.tick = static_cast<u32>(match.world.game_tick);
  return project_spatial(match, slot);
}

void Match::register_occupancy(Slot& slot) {
  spatial_state::Unit& record = begin_spatial_change(*this, slot);
  const auto error = spatial_state::register_unit(record, land->spatial_world, land->map_listeners);
  if (ground_orders::GroundRuntime* runtime = movement->ground_runtimes[slot.index].get();
      runtime && slot.legacy.has_movement) {
    // Read after register_unit, so the motion gets the footprint stamp as registration left it.
    // This happens on failure too, as the error is looked at only afterwards.
    runtime->motion.last_move_tick = record.footprint_stamp;
  }
  if (error == spatial_state::Error::none) return;
  fault.raise("unit spatial registration rejected branch/state", std::to_string(static_cast<u32>(error)));
}

void refresh_restored_footprint(Match& match, zq::Unit& unit) {
  spatial_state::Unit& record = begin_spatial_change(match, match.slots[unit.index]);
  const auto error =
      spatial_state::refresh_footprint_occupancy(record, match.land->spatial_world, match.land->map_listeners);
  if (error != spatial_state::Error::none) match.fault.raise("restored footprint refresh rejected spatial state");
}

// --- Moving a unit by hand ---

void stand_at(Match& match, unit_spawn::Slot& slot, const FixedVec3& point, u8 layer) {
  // A move that keeps footprint origin and layer changes only the exact place and the moved flag.
  // Otherwise the unit leaves its old plots, takes the new place, footprint and layer, registers
  // again and has its sight updated.
  zq::Unit& unit = slot.legacy;
  const i16 column = footprint_origin(point.x, unit.footprint_width);
  const i16 row = footprint_origin(point.z, unit.footprint_depth);
  const bool same_plots =
      column == unit.footprint_x && row == unit.footprint_z && (unit.state_flags & unit_state::layer_mask) == layer;
  if (!same_plots) {
    spatial_state::Unit& record = begin_spatial_change(match, slot);
    // The old plots are given up while the unit still has its old footprint and layer. On failure
    // the function returns before the unit's place changes, so it stays where it stood.
    const auto error = spatial_state::remove_occupancy(record, match.land->spatial_world, match.land->map_listeners);
    if (error != spatial_state::Error::none) return match.fault.raise("occupancy removal rejected spatial state");
  }
  unit.set_place(point);
  if (!same_plots) {
    unit.state_flags = (unit.state_flags & ~unit_state::layer_mask) | (layer & unit_state::layer_mask);
    unit.footprint_x = column;
    unit.footprint_z = row;
    // Projects the record a second time, which gives the vicinity table the new position; the
    // projection before the removal still saw the old one.
    match.register_occupancy(slot);
  }
  unit.state_flags |= unit_state::moved;
  if (!same_plots) update_moving_sight(match, slot);
}

void place_unit(Match& match, unit_spawn::Slot& slot, i32 x, i32 y, i32 z, u8 layer) {
  stand_at(match, slot, {x, y, z}, layer);
  reset_modern_unit(match, slot.index);
}

void begin_commander_placement(Match& match) {
  // Back to none first, so that without a valid local player, or when that player's first unit is
  // not in play, there is nothing to place.
  match.commander_placement = Match::CommanderPlacement::none;
  const zq::Player* const player = base::find_at(all_players(match.world), match.world.local_player);
  if (player && player_units(match.world, *player)[0].state_flags & unit_state::in_play)
    match.commander_placement = Match::CommanderPlacement::placing;
}

bool place_commander(Match& match, i32 x, i32 z) {
  if (match.commander_placement != Match::CommanderPlacement::placing) return false;
  if (x < 0 || z < 0 || x >= match.world.scroll_width || z >= match.world.scroll_height) return false;
  const zq::Unit& commander = player_units(match.world, match.world.players[match.world.local_player])[0];
  if (commander.type_index == 0) return false;
  // Whole units replace the upper 16 bits and the old fraction stays: from x 100.5, a call with
  // 300 leads to 300.5, or 19693568. Height and layer are kept. The state stays placing, so the
  // commander can be moved again until finish_commander_placement.
  place_unit(match, match.slots[commander.index], x * 65536 + (commander.x & 0xFFFF), commander.y,
             z * 65536 + (commander.z & 0xFFFF), static_cast<u8>(commander.state_flags & unit_state::layer_mask));
  return true;
}

void finish_commander_placement(Match& match) {
  if (match.commander_placement != Match::CommanderPlacement::placing) return;
  // Set before the hook runs, so a hook that calls back in here finds the placement finished and
  // is not called twice.
  match.commander_placement = Match::CommanderPlacement::placed;
  if (match.listeners->replication_hooks.commander_placed)
    match.listeners->replication_hooks.commander_placed(match.listeners->replication_hooks.user);
}

void end_local_game(Match& match) {
  match.contest->outcome_state.flags = static_cast<u16>(
      (match.contest->outcome_state.flags | scenario::outcome_flag::over) & ~scenario::outcome_flag::shown);
  match.contest->outcome = 2;
  match.contest->outcome_settings.finished = true;
}

// --- Questions ---

const formats::objects3d::UnitTypeBounds* bounds_for(Match& match, const simulation_state::Unit& unit) {
  // Null when the unit has no entry in the type table or its type has no bounds. The pointer leads
  // into match.land, which owns the bounds.
  const std::optional<u32> type = match.type_entry(match.inputs.types, unit);
  return type && match.land->type_bounds[*type] ? &*match.land->type_bounds[*type] : nullptr;
}

u32 loaded_child_count(Match& match, const zq::Unit& unit) {
  return unit_spawn::attached_child_count(match.world, unit);
}

std::vector<NanoLaser> nano_lasers(Match& match) {
  std::vector<NanoLaser> beams;
  // The beam starts at the builder's nano point, or at its place when it has no instance. Without
  // bounds for the target, the box is a mere point at the target's place.
  const auto add = [&](const simulation_state::Unit& from, const simulation_state::Unit& to) {
    NanoLaser beam{.source = from.legacy.place(), .box_start = to.legacy.place(), .box_extent = {}};
    if (UnitInstance* posed = match.instance(from.legacy.index)) beam.source = posed->query_nano_world();
    if (const auto* bounds = bounds_for(match, to)) {
      // The box is the middle of the bounds: a side of 22 world units gives a start of 8 and a
      // length of 6, which leaves 8 beyond it. The product needs i64, since 8192 units in 16.16
      // times 4 is already 2^31.
      beam.box_start.x += bounds->minimum.x + static_cast<i32>(i64{bounds->size.x} * 4 / 11);
      beam.box_start.y += bounds->minimum.y + static_cast<i32>(i64{bounds->size.y} * 4 / 11);
      beam.box_start.z += bounds->minimum.z + static_cast<i32>(i64{bounds->size.z} * 4 / 11);
      beam.box_extent = {static_cast<i32>(i64{bounds->size.x} * 3 / 11), static_cast<i32>(i64{bounds->size.y} * 3 / 11),
                         static_cast<i32>(i64{bounds->size.z} * 3 / 11)};
    }
    beams.push_back(beam);
  };

  for (const auto& order : match.order_book->owned_orders) {
    if (!order->owner || !order->target) continue;
    // A get_built order belongs to the unit being built and targets its builder, so the ends are
    // swapped to keep the beam running from builder to frame.
    const bool told_to_be_built = order->kind == data::mission_types::get_built;
    add(told_to_be_built ? *order->target : *order->owner, told_to_be_built ? *order->owner : *order->target);
  }
  // Orders aside, each unit in build stance is joined with each unfinished unit of the same player
  // except itself: two builders and three other frames give six beams. A pair already found among
  // the orders gets a second beam.
  for (const simulation_state::Player& player : match.world_view.players) {
    for (const simulation_state::Unit& frame : player.units) {
      if (frame.legacy.type_index == 0 || frame.legacy.build_remaining == 0) continue;
      for (const simulation_state::Unit& builder : player.units) {
        const bool building =
            builder.legacy.type_index != 0 && (builder.legacy.activation_extra & script_mark::in_build_stance);
        if (building && &builder != &frame) add(builder, frame);
      }
    }
  }
  return beams;
}

}  // namespace zq::sim::match_runtime
