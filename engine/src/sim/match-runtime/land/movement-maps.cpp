// Movement maps of a match: one for each movement class in use, kept up to date as footprints change.
#include "sim/match-runtime/land/movement-maps.h"

#include "data/definitions/unit-definitions.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

// Builds one movement map for each distinct movement class among the unit types and keeps them
// current. Each MovementClassMap is handed to its own map to classify cells, and reads the plots
// through its owner, so the spatial world has to be filled before the maps are built. Changes of
// footprints arrive at MapListeners, which updates every map first and then tells match.services.
void build_movement_maps(Match& match) {
  std::size_t used = 0;
  // Looks only among the places filled in this run, so places left from an earlier one are
  // overwritten and not taken for known. Types of the classes 3, 3 and 5 give two maps.
  const auto known = [&](u64 key) {
    for (std::size_t i = 0; i < used; ++i) {
      if (match.routes->movement_class_maps[i].key == key) return true;
    }
    return false;
  };
  for (const RuntimeTypeFields& type : match.inputs.type_fields) {
    if (type.movement_class == 0 || !type.metadata || known(type.movement_class)) continue;
    if (used == match.routes->movement_class_maps.size()) match.routes->movement_class_maps.emplace_back();
    MovementClassMap& place = match.routes->movement_class_maps[used++];
    // Owner, key and limits must be set before the map exists, because classify_cell and
    // classify_plot depend on owner and limits.
    place.owner = &match;
    place.key = type.movement_class;
    place.limits = {*type.metadata};
    place.map.emplace(match.land->spatial_world.width, match.land->spatial_world.height, place.limits.footprint_x,
                      place.limits.footprint_z, place);
    place.map->rebuild();
  }
}

MovementClassMap* movement_class_map(Match& match, u64 key) {
  for (MovementClassMap& place : match.routes->movement_class_maps) {
    // A place without a map is passed over, and a class that no type uses gives null.
    if (place.map && place.key == key) return &place;
  }
  return nullptr;
}

const ground_orders::MovementMap* movement_map(const Match& match, u64 key) {
  for (const MovementClassMap& place : match.routes->movement_class_maps) {
    if (place.map && place.key == key) return &*place.map;
  }
  return nullptr;
}

namespace {

void refresh_movement_maps(Match& match, spatial_state::PlotPair origin, spatial_state::PlotPair size) {
  for (MovementClassMap& place : match.routes->movement_class_maps) {
    if (place.map) place.map->refresh({origin.x, origin.z, size.x, size.z});
  }
}

}  // namespace

spatial_state::CellClassifier MovementClassMap::classifier() const {
  spatial_state::CellClassifier result = limits;
  // Once the map exists its threshold takes the place of the one in limits, and it is read anew
  // for each classification.
  if (map) result.stamp_threshold = map->threshold;
  return result;
}

u8 MovementClassMap::classify_cell(i32 column, i32 row) const {
  return spatial_state::classify_movement_cell(classifier(), column, row, owner->land->spatial_world);
}

u8 MovementClassMap::classify_plot(i32 column, i32 row) const {
  return spatial_state::classify_movement_plot(classifier(), column, row, owner->land->spatial_world);
}

// --- What the map of footprints tells ---

void MapListeners::refresh_plot_height_range(spatial_state::PlotPair origin, spatial_state::PlotPair size) {
  match.services.refresh_plot_height_range(origin, size);
}

void MapListeners::notify_footprint_changed(spatial_state::PlotPair origin, spatial_state::PlotPair size) {
  // Done before the services are told, so that whatever they ask of the movement maps already
  // reflects the change.
  refresh_movement_maps(match, origin, size);
  match.services.notify_footprint_changed(origin, size);
}

void MapListeners::notify_object_footprint_removed(spatial_state::Unit& unit, u32 previous_stamp) {
  for (MovementClassMap& place : match.routes->movement_class_maps) {
    if (!place.map) continue;
    // Every class has its own map, so the unit's stamp has to be released in each of them.
    // unit.record is read here and must not be null.
    place.map->release_unit(ground_orders::occupancy_rectangle(*unit.record), previous_stamp);
  }
  match.services.notify_object_footprint_removed(unit, previous_stamp);
}

}  // namespace zq::sim::match_runtime
