// Regions: rectangles of the terrain, cell by cell. The ground is told where it is mapped; what can change, only
// where it is in sight.
#include <set>

#include "base/measures.h"
#include "control/adapter/ground.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/orders/routes/ground-orders.h"

namespace zq::app::local_control {
namespace {

Cells read_rectangle(const World& world, const Node& params) {
  const auto x = integer_within(params, "x", 0, world.width_cells),
             z = integer_within(params, "z", 0, world.height_cells);
  // The largest width depends on x: on a map 128 cells wide, x 120 allows 1 to 8. An x equal to
  // the map's width leaves no width that fits. A missing x counts as 0 only to work out this
  // limit, and is refused below.
  const auto width = integer_within(params, "width", 1, world.width_cells - x.value_or(0));
  const auto height = integer_within(params, "height", 1, world.height_cells - z.value_or(0));
  require_params(x && z && width && height && *width * *height <= max_terrain_cells,
                 "The terrain rectangle must be in bounds and contain at most 4096 cells.");
  return {static_cast<i32>(*x), static_cast<i32>(*z), static_cast<i32>(*width), static_cast<i32>(*height)};
}

// `add(record, x, z, visible)` gives each cell what its method tells beyond the ground.
template <class Add>
Node region(const AdapterState& adapter, const Cells& cells, Node answer, Add add) {
  const World& world = adapter.world();
  Node records = array();
  // read_rectangle has capped the area at max_terrain_cells, so neither the product nor the memory
  // reserved can grow large.
  records.items.reserve(static_cast<std::size_t>(cells.width * cells.height));
  for (i32 z = cells.z; z < cells.z + cells.height; ++z) {
    for (i32 x = cells.x; x < cells.x + cells.width; ++x) {
      const bool mapped = known(adapter, {x, z}, Known::mapped), visible = known(adapter, {x, z}, Known::visible);
      // A mapped cell is certain to lie inside the map, so the flag guards the index as well as
      // the secret. Height and metal are null without a plot.
      const MapPlot* plot = mapped ? &world.plots[z * world.width_cells + x] : nullptr;
      Node record = object({{"x", integer(x)},
                            {"z", integer(z)},
                            {"mapped", boolean(mapped)},
                            {"visible", boolean(visible)},
                            {"height", plot ? integer(plot->height) : null()},
                            {"metal", plot ? integer(plot->metal) : null()}});
      if (!mapped) put(record, "reason", string("fog"));
      // The method's own fields must be added before the record is moved into the list.
      add(record, x, z, visible);
      append(records, std::move(record));
    }
  }
  // Width and height are those of the whole map in cells, not of the rectangle asked for; "bounds"
  // gives the same area in world units.
  put(answer, "width", integer(world.width_cells));
  put(answer, "height", integer(world.height_cells));
  put(answer, "sea_level", integer(world.sea_level));
  put(answer, "bounds",
      object({{"x", integer(0)},
              {"z", integer(0)},
              {"width", integer(world.width_cells * plot_size)},
              {"height", integer(world.height_cells * plot_size)},
              {"half_open", boolean(true)}}));
  put(answer, "cells", std::move(records));
  return answer;
}

Node feature_record(const AdapterState& adapter, const Feature& feature) {
  const FeatureDef& definition = *feature.definition;
  const Cells& at = feature.footprint;
  return object({{"type_id", integer(feature.type)},
                 {"name", game_text(adapter, text_of(definition.name))},
                 {"cell", cell(at.x, at.z)},
                 {"position", cell(at.x * plot_size, at.z * plot_size)},
                 {"reclaimable", boolean(definition.flags & feature_flag_reclaimable)},
                 {"metal", number(definition.metal)},
                 {"energy", number(definition.energy)}});
}

}  // namespace

Node terrain_region(AdapterState& adapter, const Node& params) {
  return region(adapter, read_rectangle(adapter.world(), params), object(), [](Node&, i32, i32, bool) {});
}

Node movement_region(AdapterState& adapter, const Node& params) {
  const Cells cells = read_rectangle(adapter.world(), params);
  const auto type = loaded_type(adapter.world(), params);
  require_params(type.has_value(), "A loaded movement type_id is required.");
  const u32 movement_class = adapter.world().unit_defs[*type].movement_class;
  // Class 0 has no movement map. Without a map the cells are still listed, but their movement
  // fields are null with the reason "unavailable".
  const auto* map = movement_class ? movement_map(*adapter.match, movement_class) : nullptr;
  Node head = object({{"type_id", integer(*type)},
                      {"class_id", integer(movement_class)},
                      {"projection_tick", map ? integer(map->threshold) : null()}});
  // The rectangle tested is the class's footprint with one more cell on each side: for a 2 by 2
  // footprint at cell 10, cells 9 to 12 both ways. Cells off the map are never visible, so along
  // the edge, as at x 0, the reason is "fog".
  return region(adapter, cells, std::move(head), [&](Node& record, i32 x, i32 z, bool) {
    // The class of a cell tells of all that a unit standing there would touch.
    const bool told =
        map && known(adapter, {x - 1, z - 1, map->footprint_width + 2, map->footprint_depth + 2}, Known::visible);
    put(record, "class", told ? integer(map->cell(x, z)) : null());
    // Class 0 is the one that can't be passed; any other number counts as passable.
    put(record, "passable", told ? boolean(map->cell(x, z) != 0) : null());
    if (!told) put(record, "movement_reason", string(map ? "fog" : "unavailable"));
  });
}

Node feature_region(AdapterState& adapter, const Node& params) {
  Node features = array();
  // A feature covers several cells but is to be listed once, so the first cell that meets it
  // claims its anchor. The anchor itself may lie outside the rectangle.
  std::set<std::pair<i32, i32>> anchors;
  const auto add = [&](Node& record, i32 x, i32 z, bool visible) {
    put(record, "features_known", boolean(visible));
    // Visibility is asked first, so nothing is looked up on a cell out of sight; that cell says
    // features_known false.
    const auto feature = visible ? feature_under(*adapter.match, {x * fixed_plot, 0, z * fixed_plot}) : std::nullopt;
    if (!feature || !anchors.emplace(feature->footprint.x, feature->footprint.z).second) return;
    // The whole footprint must be in sight, including cells beyond the rectangle. The anchor stays
    // claimed when it isn't, which loses nothing, as the feature's other cells would get the same
    // answer.
    if (known(adapter, feature->footprint, Known::visible)) append(features, feature_record(adapter, *feature));
  };
  // `region` calls `add` for each cell and so fills `features`, which may be moved into the answer
  // only afterwards.
  Node answer = region(adapter, read_rectangle(adapter.world(), params), object(), add);
  put(answer, "features", std::move(features));
  return answer;
}

}  // namespace zq::app::local_control
