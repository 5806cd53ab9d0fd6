/*
 * Turns the "point", "type_id" and "facing" of a query into fixed-point ground positions and
 * footprints, and answers the two build-site queries. Both queries go through build_site, which
 * checks the parameters, snaps the point, insists that the whole footprint is mapped and only then
 * asks the match about placement. The Site it returns is turned into a record by site_record, and
 * the extractor query adds its metal figures to that. Bad input and fog end in a refusal through
 * `require`, whereas a site that can't be built on is an ordinary answer.
 */
#include "control/adapter/ground.h"

#include <cmath>
#include <limits>

#include "base/measures.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/rules/economy/match-economy.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::app::local_control {
namespace {

// The cell is judged by one point, its centre at the stored plot height. The bounds come first
// because they also guard the row-by-row index into the plots, so a cell off the map is simply not
// known.
bool cell_known(const AdapterState& adapter, i32 x, i32 z, Known how) {
  const World& world = adapter.world();
  if (!world.plots || x < 0 || z < 0 || x >= world.width_cells || z >= world.height_cells) return false;
  const i32 height = world.plots[z * world.width_cells + x].height;
  const FixedVec3 centre{x * fixed_plot + half_plot, height * whole, z * fixed_plot + half_plot};
  return how == Known::visible ? point_visible(*adapter.match, adapter.player, centre)
                               : point_mapped(*adapter.match, centre);
}

// "legal" needs both a free site and room for one more unit of the type, while "height" and
// "reason" follow the placement alone. A free site of a type the player may not add therefore says
// legal false, with a height and no reason.
Node site_record(const AdapterState& adapter, const Site& site) {
  Node record = object({{"type_id", integer(site.type)},
                        {"facing", integer(site.facing)},
                        {"cell", cell(site.footprint.x, site.footprint.z)},
                        {"point", position(site.point)},
                        {"footprint", cell(site.footprint.width, site.footprint.height)},
                        {"legal", boolean(site.legal && type_allowed(adapter, site.type, 1))},
                        {"height", site.legal ? integer(site.point.y >> 16) : null()}});
  if (!site.legal) put(record, "reason", string("shared_placement_refused"));
  return record;
}

}  // namespace

// Both loops are half-open: x 3 with width 2 tests cells 3 and 4. One unknown cell fails the
// rectangle, and an empty rectangle passes, so callers must hand in sides of at least 1.
bool known(const AdapterState& adapter, const Cells& cells, Known how) {
  for (i32 z = cells.z; z < cells.z + cells.height; ++z) {
    for (i32 x = cells.x; x < cells.x + cells.width; ++x) {
      if (!cell_known(adapter, x, z, how)) return false;
    }
  }
  return true;
}

bool on_battlefield(const World& world, i64 x, i64 z) {
  // The map's size is multiplied in 64 bits, since cells times a 16.16 plot can pass the range of
  // an i32.
  return x >= 0 && z >= 0 && x < i64{world.width_cells} * fixed_plot && z < i64{world.height_cells} * fixed_plot;
}

FixedVec3 ground_point(const AdapterState& adapter, const Node* point) {
  constexpr u32 no_height = 32768;
  const World& world = adapter.world();
  require(point && point->kind == NodeKind::mapping, "invalid_point",
          "A point requires numeric x and z world coordinates.");
  const auto coordinate = [&](std::string_view key, i32 cells) {
    // A missing or non-numeric coordinate becomes -1 and falls to the same refusal as one off the
    // map. The limit on the scaled value keeps the later cast to i32 in range.
    const double value = number_value(find(*point, key)).value_or(-1);
    require(value >= 0 && value < cells * plot_size && value * whole <= std::numeric_limits<i32>::max(),
            "invalid_point", "The point is outside the half-open battlefield bounds.");
    return static_cast<i32>(std::llround(value * whole));
  };
  const i32 x = coordinate("x", world.width_cells), z = coordinate("z", world.height_cells);
  // Rounding can carry a point onto the excluded edge, hence the second test. On a map 512 units
  // wide, 511.999999 passes the first one, but times 65536 it rounds to 33554432, which is exactly
  // 512.
  require(on_battlefield(world, x, z), "invalid_point", "The rounded fixed point is outside battlefield bounds.");
  const i32 height = adapter.match->sample_terrain_height(x, z);
  // As unsigned, a negative height becomes a huge number, so one comparison refuses both negative
  // heights and those from 32768 up. What is left can be shifted by 16 bits without leaving an
  // i32.
  require(static_cast<u32>(height) < no_height, "invalid_point",
          "The shared terrain service cannot resolve this ground point.");
  return {x, height << 16, z};
}

std::optional<Feature> feature_under(const Match& match, const FixedVec3& point) {
  i16 x = 0, z = 0;
  const u16 type = feature_word_under(match, point, &x, &z);
  // A word at or past the definition count stands for no feature, and the test also guards the
  // index below. Sides are raised to at least 1 because `known` would accept an empty footprint
  // without looking at a cell.
  if (type >= match.world.feature_def_count) return std::nullopt;
  const FeatureDef& definition = match.world.feature_defs[type];
  return Feature{
      type, &definition, {x, z, std::max<i32>(definition.footprint_x, 1), std::max<i32>(definition.footprint_z, 1)}};
}

Site build_site(const AdapterState& adapter, const Node& params) {
  Match& match = *adapter.match;
  const auto type = loaded_type(match.world, params);
  const auto wanted = integer_within(params, "facing", 0, 3, 0);
  require_params(type && wanted, "A loaded type_id and facing 0..3 are required.");
  const u8 facing = build_facing(match, *type, static_cast<u8>(*wanted));
  i16 width = match.world.unit_defs[*type].footprint_x, depth = match.world.unit_defs[*type].footprint_z;
  // An odd facing turns the footprint on its side: 3 by 5 becomes 5 by 3. This must precede the
  // snapping, which depends on the turned sides.
  if (facing % 2) std::swap(width, depth);
  require(width > 0 && depth > 0, "unavailable", "The type has no valid loaded footprint.");

  FixedVec3 point = sim::match_runtime::snap_build_position(ground_point(adapter, find(params, "point")), width, depth);
  // Going back half a plot for each cell beyond the first leads from the middle of the building to
  // the middle of its first cell. With width 4 and a point at 10 plots that is 8.5, so the
  // footprint covers cells 8 to 11.
  const Cells footprint{plot_of(point.x - (width - 1) * half_plot), plot_of(point.z - (depth - 1) * half_plot), width,
                        depth};
  // This stands before the placement call so that its answer can't tell of unmapped ground. A
  // footprint that sticks out over the map's edge is refused here too, also as fog.
  require(known(adapter, footprint, Known::mapped), "fog",
          "Every footprint cell must be mapped before querying a site.");
  const u16 placement = building_site(match, *type, footprint.x, footprint.z, 0, adapter.player, {.facing = facing});
  const bool is_free = placement & sim::match_runtime::site_is_free;
  // The placement word carries the free flag and the building height together; the height is taken
  // from it only when the site is free.
  if (is_free) point.y = (placement & sim::match_runtime::site_height_mask) << 16;
  return {*type, facing, footprint, point, is_free};
}

Node query_build_site(AdapterState& adapter, const Node& params) {
  return site_record(adapter, build_site(adapter, params));
}

Node query_extractor_yield(AdapterState& adapter, const Node& params) {
  const World& world = adapter.world();
  const Site site = build_site(adapter, params);
  // The sample is the turned footprint of the site. The call below returns the metal sum and
  // leaves the yield in the sample, so metal_extraction is to be read after it.
  sim::visibility_state::SpeedUnit sample{.extracts_metal = world.unit_defs[site.type].extracts_metal,
                                          .column = static_cast<i16>(site.footprint.x),
                                          .row = static_cast<i16>(site.footprint.z),
                                          .width = static_cast<i16>(site.footprint.width),
                                          .depth = static_cast<i16>(site.footprint.height)};
  const bool extracts = sample.extracts_metal > 0;
  const i32 metal = initialize_terrain_speed(
      sample, {world.width_cells, world.height_cells, adapter.match->land->plot_metal}, nullptr);
  Node record = site_record(adapter, site);
  // Null marks a type that doesn't extract, which keeps it apart from an extractor on poor ground.
  // Legality isn't consulted, so a refused site gets its figures as well.
  put(record, "yield", extracts ? number(sample.metal_extraction) : null());
  put(record, "metal_sum", extracts ? integer(metal) : null());
  put(record, "settlement_sample_ticks", integer(sim::match_runtime::settlement_ticks));
  if (!extracts) put(record, "yield_reason", string("not_extractor"));
  return record;
}

}  // namespace zq::app::local_control
