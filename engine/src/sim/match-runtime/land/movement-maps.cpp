// Movement maps of a match: one for each movement class in use, kept up to date as footprints change.
#include "data/definitions/unit-definitions.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

namespace {

spatial_state::CellClassifier limits_of(const data::unit_definitions::RuntimeDefinitionMetadata& type) {
  spatial_state::CellClassifier limits;
  limits.footprint_width = type.footprint_x;
  limits.footprint_depth = type.footprint_z;
  limits.max_water_depth = type.max_water_depth;
  limits.min_water_depth = type.min_water_depth;
  limits.max_slope = type.max_slope;
  limits.bad_slope = type.bad_slope;
  limits.max_water_slope = type.max_water_slope;
  limits.bad_water_slope = type.bad_water_slope;
  return limits;
}

}  // namespace

void Match::build_movement_maps() {
  std::size_t used = 0;
  const auto known = [&](u64 key) {
    for (std::size_t i = 0; i < used; ++i) {
      if (movement_class_maps[i].key == key) return true;
    }
    return false;
  };
  for (const RuntimeTypeFields& type : inputs.type_fields) {
    if (type.movement_class == 0 || !type.metadata || known(type.movement_class)) continue;
    if (used == movement_class_maps.size()) {
      fault.raise("more movement classes than the class table holds");
      return;
    }
    MovementClassMap& place = movement_class_maps[used++];
    place.owner = this;
    place.key = type.movement_class;
    place.limits = limits_of(*type.metadata);
    place.map.emplace(spatial_world.width, spatial_world.height, place.limits.footprint_width,
                      place.limits.footprint_depth, place);
    place.map->rebuild();
  }
}

auto Match::movement_class_map(u64 key) -> MovementClassMap* {
  for (MovementClassMap& place : movement_class_maps) {
    if (place.map && place.key == key) return &place;
  }
  return nullptr;
}

const ground_orders::MovementMap* Match::movement_map(u64 key) const {
  for (const MovementClassMap& place : movement_class_maps) {
    if (place.map && place.key == key) return &*place.map;
  }
  return nullptr;
}

void Match::refresh_movement_maps(spatial_state::PlotPair origin, spatial_state::PlotPair size) {
  for (MovementClassMap& place : movement_class_maps) {
    if (place.map) place.map->refresh({origin.x, origin.z, size.x, size.z});
  }
}

spatial_state::CellClassifier Match::MovementClassMap::classifier() const {
  spatial_state::CellClassifier result = limits;
  if (map) result.stamp_threshold = map->threshold;
  return result;
}

u8 Match::MovementClassMap::classify_cell(i32 column, i32 row) const {
  return spatial_state::classify_movement_cell(classifier(), column, row, owner->spatial_world);
}

u8 Match::MovementClassMap::classify_plot(i32 column, i32 row) const {
  return spatial_state::classify_movement_plot(classifier(), column, row, owner->spatial_world);
}

// --- What the map of footprints tells ---

void Match::MapListeners::refresh_plot_height_range(spatial_state::PlotPair origin, spatial_state::PlotPair size) {
  match.services.refresh_plot_height_range(origin, size);
}

void Match::MapListeners::notify_footprint_changed(spatial_state::PlotPair origin, spatial_state::PlotPair size) {
  match.refresh_movement_maps(origin, size);
  match.services.notify_footprint_changed(origin, size);
}

void Match::MapListeners::notify_object_footprint_removed(spatial_state::Unit& unit, u32 previous_stamp) {
  for (MovementClassMap& place : match.movement_class_maps) {
    if (!place.map) continue;
    place.map->release_unit(ground_orders::occupancy_rectangle(*unit.record), previous_stamp);
  }
  match.services.notify_object_footprint_removed(unit, previous_stamp);
}

}  // namespace zq::sim::match_runtime
