// Where units stand: their records among the plots, moving them by hand, and what joins two of them in view.
#include <string>

#include "data/definitions/unit-definitions.h"
#include "data/mission-types.h"
#include "formats/objects3d.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

namespace {

// Where a footprint begins when its middle stands at `position`.
i16 footprint_origin(i32 position, i16 plots) { return static_cast<i16>((position - plots * 0x80000 + 0x80000) >> 20); }

FixedVec3 position_of(const zq::Unit& unit) { return {unit.x, unit.y, unit.z}; }

}  // namespace

// --- Among the plots ---

spatial_state::Unit& Match::project_spatial(Slot& slot) {
  const zq::Unit& unit = slot.legacy;
  spatial_state::Unit& place = spatial_world.units[unit.index];
  if (unit.index < vicinity.places.size()) {
    vicinity.places[unit.index] = {static_cast<i16>(unit.x >> 16), static_cast<i16>(unit.z >> 16)};
  }
  place.mobile = ground_runtimes[unit.index] != nullptr;
  place.yard = unit_yard(slot);
  if (unit.type_index >= inputs.types.size()) return place;
  place.bmcode = inputs.types[unit.type_index].bmcode;
  if (const auto* limits = inputs.type_fields[unit.type_index].metadata) {
    place.max_slope = limits->max_slope;
    place.max_water_slope = limits->max_water_slope;
    place.max_water_depth = limits->max_water_depth;
    place.min_water_depth = limits->min_water_depth;
  }
  return place;
}

spatial_state::Unit& Match::begin_spatial_change(Slot& slot) {
  spatial_world.tick = static_cast<u32>(world.game_tick);
  return project_spatial(slot);
}

void Match::register_occupancy(Slot& slot) {
  spatial_state::Unit& record = begin_spatial_change(slot);
  const auto error = spatial_state::register_unit(record, spatial_world, map_listeners);
  if (ground_orders::GroundRuntime* runtime = ground_runtimes[slot.index].get(); runtime && slot.legacy.has_movement) {
    runtime->motion.last_move_tick = record.footprint_stamp;
  }
  if (error == spatial_state::Error::none) return;
  fault.raise("unit spatial registration rejected branch/state", std::to_string(static_cast<u32>(error)));
}

void Match::refresh_restored_footprint(zq::Unit& unit) {
  spatial_state::Unit& record = begin_spatial_change(slots[unit.index < slots.size() ? unit.index : 0]);
  const auto error = spatial_state::refresh_footprint_occupancy(record, spatial_world, map_listeners);
  if (error != spatial_state::Error::none) fault.raise("restored footprint refresh rejected spatial state");
}

// --- Moving a unit by hand ---

void Match::place_unit(Slot& slot, i32 x, i32 y, i32 z, u8 layer) {
  zq::Unit& unit = slot.legacy;
  const i16 column = footprint_origin(x, unit.footprint_width), row = footprint_origin(z, unit.footprint_depth);
  const bool same_plots =
      column == unit.footprint_x && row == unit.footprint_z && (unit.state_flags & unit_state::layer_mask) == layer;
  if (!same_plots) {
    spatial_state::Unit& record = begin_spatial_change(slot);
    const auto error = spatial_state::remove_occupancy(record, spatial_world, map_listeners);
    if (error != spatial_state::Error::none) return fault.raise("occupancy removal rejected spatial state");
  }
  unit.x = x;
  unit.y = y;
  unit.z = z;
  if (!same_plots) {
    unit.state_flags = (unit.state_flags & ~unit_state::layer_mask) | (layer & unit_state::layer_mask);
    unit.footprint_x = column;
    unit.footprint_z = row;
    register_occupancy(slot);
  }
  unit.state_flags |= unit_state::moved;
  if (!same_plots) update_moving_sight(slot);
  reset_modern_unit(slot.index);
}

void Match::begin_commander_placement() {
  commander_placement = CommanderPlacement::none;
  if (world.local_player >= player_count) return;
  const std::span<zq::Unit> units = player_units(world, world.players[world.local_player]);
  if (!units.empty() && (units[0].state_flags & unit_state::in_play)) commander_placement = CommanderPlacement::placing;
}

bool Match::place_commander(i32 x, i32 z) {
  if (commander_placement != CommanderPlacement::placing) return false;
  if (x < 0 || z < 0 || x >= world.scroll_width || z >= world.scroll_height) return false;
  const std::span<zq::Unit> units = player_units(world, world.players[world.local_player]);
  if (units.empty() || units[0].type_index == 0) return false;
  const zq::Unit& commander = units[0];
  place_unit(slots[commander.index], x * 65536 + (commander.x & 0xFFFF), commander.y,
             z * 65536 + (commander.z & 0xFFFF), static_cast<u8>(commander.state_flags & unit_state::layer_mask));
  return true;
}

void Match::finish_commander_placement() {
  if (commander_placement != CommanderPlacement::placing) return;
  commander_placement = CommanderPlacement::placed;
  if (replication_hooks.commander_placed) replication_hooks.commander_placed(replication_hooks.user);
}

void Match::end_local_game() {
  outcome_state.flags =
      static_cast<u16>((outcome_state.flags | scenario::outcome_flag::over) & ~scenario::outcome_flag::shown);
  outcome = 2;
  outcome_settings.finished = true;
}

// --- Questions ---

const formats::objects3d::UnitTypeBounds* Match::bounds_for(const UnitView& unit) {
  const std::optional<u32> type = type_entry(inputs.types, unit);
  return type && *type < type_bounds.size() && type_bounds[*type] ? &*type_bounds[*type] : nullptr;
}

u32 Match::loaded_child_count(const zq::Unit& unit) {
  const bool inside = unit.index < state.units.size();
  if (!inside) fault.raise("unit slot outside the match pool");
  return unit_spawn::attached_child_count(world, state.units[inside ? unit.index : 0]);
}

std::vector<Match::NanoLaser> Match::nano_lasers() {
  std::vector<NanoLaser> beams;
  const auto add = [&](const UnitView& from, const UnitView& to) {
    NanoLaser beam{.source = position_of(from.legacy), .box_start = position_of(to.legacy), .box_extent = {}};
    if (UnitInstance* posed = instance(from.legacy.index)) beam.source = posed->query_nano_world();
    if (const auto* bounds = bounds_for(to)) {
      beam.box_start.x += bounds->minimum.x + static_cast<i32>(i64{bounds->size.x} * 4 / 11);
      beam.box_start.y += bounds->minimum.y + static_cast<i32>(i64{bounds->size.y} * 4 / 11);
      beam.box_start.z += bounds->minimum.z + static_cast<i32>(i64{bounds->size.z} * 4 / 11);
      beam.box_extent = {static_cast<i32>(i64{bounds->size.x} * 3 / 11), static_cast<i32>(i64{bounds->size.y} * 3 / 11),
                         static_cast<i32>(i64{bounds->size.z} * 3 / 11)};
    }
    beams.push_back(beam);
  };

  for (const auto& order : owned_orders) {
    if (!order->owner || !order->target) continue;
    const bool told_to_be_built = order->kind == data::mission_types::get_built;
    add(told_to_be_built ? *order->target : *order->owner, told_to_be_built ? *order->owner : *order->target);
  }
  for (u32 p = 0; p < player_count; ++p) {
    const std::span<UnitView> units = world_view.players[p].units;
    for (const UnitView& frame : units) {
      if (frame.legacy.type_index == 0 || frame.legacy.build_remaining == 0) continue;
      for (const UnitView& builder : units) {
        const bool building =
            builder.legacy.type_index != 0 && (builder.legacy.activation_extra & script_mark::in_build_stance);
        if (building && &builder != &frame) add(builder, frame);
      }
    }
  }
  return beams;
}

}  // namespace zq::sim::match_runtime
