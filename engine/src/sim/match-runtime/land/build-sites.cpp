// Building sites: how a structure may be turned, and where it may stand.
#include "sim/match-runtime/land/build-sites.h"

#include <algorithm>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/land/yard-exits.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/orders/map/plots.h"

namespace zq::sim::match_runtime {

namespace {

using data::unit_definitions::RuntimeDefinitionMetadata;
namespace yards = data::unit_definitions;

// As `player` in `building_site` it skips the tests on sight and on shutting in a yard.
// `site_clear_for` passes it.
constexpr u8 no_player_yields = 255;
// In plots, either way. A type with a larger footprint gets no turned yards, so it only ever faces
// south.
constexpr i16 widest_turned_yard = 32;
// A plot beyond the yard map asks for all that a plain plot can ask for.
constexpr u8 plot_without_yard = 0x2F;

// South lies at half a turn; then east, north and west.
u8 quadrant(u16 heading) { return static_cast<u8>(static_cast<u16>(heading + 0x2000 - 0x8000) >> 14); }

struct Footprint {
  i32 width = 0, depth = 0;
  bool operator==(const Footprint&) const = default;
};

// Odd facings, east and west, lie across: a type 3 wide and 5 deep takes 5 by 3 plots at facing 1
// or 3, and 3 by 5 at 0 or 2.
Footprint turned(const simulation_state::UnitType& type, u8 facing) {
  const Footprint plain{type.footprint_width(), type.footprint_depth()};
  return facing & 1 ? Footprint{plain.depth, plain.width} : plain;
}

// Appends the yard as it lies at facings 1, 2 and 3, in that order, which `turned_yard` counts on.
// Each copy is as long as the plain yard. A yard 3 wide and 2 deep, abc over def, becomes
// cf/be/ad, then fed/cba, then da/eb/fc. The yard must hold width times depth entries.
void append_turned(std::vector<u8>& out, std::span<const u8> yard, i32 width, i32 depth) {
  const auto at = [&](i32 x, i32 z) { return yard[static_cast<std::size_t>(z * width + x)]; };
  for (i32 row = 0; row < width; ++row) {
    for (i32 column = 0; column < depth; ++column) out.push_back(at(width - 1 - row, column));
  }
  // Half a turn keeps the width and depth, so reading the yard backwards is enough.
  out.insert(out.end(), yard.rbegin(), yard.rend());
  for (i32 row = 0; row < width; ++row) {
    for (i32 column = 0; column < depth; ++column) out.push_back(at(row, depth - 1 - column));
  }
}

std::span<const u8> reuse_bytes(void* match) {
  const auto& ticks = static_cast<Match*>(match)->rule_memory->unit_rules.reuse_ticks;
  return {reinterpret_cast<const u8*>(ticks.data()), ticks.size() * sizeof ticks[0]};
}

// Writes over the ticks in place and never resizes the table. Bytes of another length, as from a
// match with another unit limit, are refused before anything changes.
bool restore_reuse(void* match, std::span<const u8> bytes) {
  auto& ticks = static_cast<Match*>(match)->rule_memory->unit_rules.reuse_ticks;
  if (bytes.size() != ticks.size() * sizeof ticks[0]) return false;
  std::copy(bytes.begin(), bytes.end(), reinterpret_cast<u8*>(ticks.data()));
  return true;
}

// None for a number that stands for no unit, as a saved order may bring it.
const simulation_state::UnitType* buildable(const Match& match, u16 type) {
  return type != 0 ? base::find_at(match.inputs.types, type) : nullptr;
}

}  // namespace

// --- What the match keeps for its whole life ---

void keep_unit_rules(Match& match) {
  const data::match_rules::MatchRules& rules = match.rules_view().rules();
  unit_spawn::SpawnRules& spawn_rules = match.state.tables.rules;
  // A rule that is off leaves the sea rule that `unit_rules` already holds, and that one is handed
  // on to the spawn rules.
  if (rules.units_water_state_rules.on)
    match.rule_memory->unit_rules.sea_rule = rules.units_water_state_rules.start_submerged;
  spawn_rules.sea_rule = match.rule_memory->unit_rules.sea_rule;

  if (rules.units_id_reuse_delay.on && rules.units_id_reuse_delay.ticks > 0) {
    // One tick for each unit slot a player can have, for every player. The table gets its full
    // size before the spawn rules and the rule state are given it.
    match.rule_memory->unit_rules.reuse_ticks.assign(std::size_t{match.inputs.unit_pool_limit} * player_count, 0);
    spawn_rules.reuse_ticks = match.rule_memory->unit_rules.reuse_ticks;
    spawn_rules.reuse_delay = rules.units_id_reuse_delay.ticks;
    if (!add_rule_state(match.rule_memory->rule_state, {"unit-slot-reuse", &match, reuse_bytes, restore_reuse})) {
      match.fault.raise("the unit slot reuse ticks cannot be kept");
    }
  }

  // Without this rule no offsets are written, and `build_facings` takes a missing offset for 0:
  // every type then faces south.
  if (!rules.units_build_rotation.on) return;
  // An offset of 0 means that the type doesn't turn, so the offsets of those that do are stored
  // one too high.
  match.rule_memory->unit_rules.yard_offsets.assign(match.inputs.types.size(), 0);
  for (std::size_t type = 1; type < match.inputs.types.size(); ++type) {
    const simulation_state::UnitType& record = match.inputs.types[type];
    const i16 width = record.footprint_width(), depth = record.footprint_depth();
    const std::span<const u8> yard = match.inputs.type_fields[type].yard;
    // Bits 1 to 3 stand for east, north and west. The bit for south is left out, as south is
    // always allowed and needs no turned yard.
    const bool turns = match.rules_view().unit_type(type).build_facings & 0x0E;
    if (record.bmcode != 0 || !turns || width < 1 || depth < 1) continue;
    if (width > widest_turned_yard || depth > widest_turned_yard) continue;
    // `append_turned` reads by width and depth alone, so a yard of any other length would be read
    // past its end or cut short.
    if (yard.size() != static_cast<std::size_t>(width * depth)) continue;
    // Taken before the append, so it points at the type's own first entry. The first type to turn
    // gets 1; if its yard has 6 entries, 18 are appended and the next type gets 19.
    match.rule_memory->unit_rules.yard_offsets[type] =
        static_cast<u32>(match.rule_memory->unit_rules.turned_yards.size() + 1);
    append_turned(match.rule_memory->unit_rules.turned_yards, yard, width, depth);
  }
}

// --- Facings ---

u8 build_facings(const Match& match, u16 type) {
  // The offset decides, not the definition alone: a type that `keep_unit_rules` passed over has
  // none. With an offset, facings 0x0A become 0x0B, which is south, east and west.
  const bool turns = base::at_or(match.rule_memory->unit_rules.yard_offsets, type, 0) != 0;
  return turns ? static_cast<u8>(1 | (match.rules_view().unit_type(type).build_facings & 0x0E)) : u8{1};
}

// Wraps the facing to 0 to 3 and falls back to south where the type may not face so. A result
// other than 0 therefore promises that turned yards exist, which `turned_yard` needs.
u8 build_facing(const Match& match, u16 type, u8 facing) {
  facing &= 3;
  return build_facings(match, type) >> facing & 1 ? facing : u8{0};
}

// The heading goes to the nearest quarter: 0x6000 to 0x9FFF is south, and 0xC000 is east.
u8 build_facing_of_heading(const Match& match, u16 type, u16 heading) {
  return build_facing(match, type, quadrant(heading));
}

// The heading counts only if the unit's own footprint is turned to match. A type of 3 by 5 that
// heads east but still takes 3 by 5 plots is held to face south. For north, or a square footprint,
// the sizes agree anyway and the heading alone decides.
u8 unit_build_facing(const Match& match, const zq::Unit& unit) {
  const u8 facing = build_facing_of_heading(match, unit.type_index, unit.heading);
  if (facing == 0) return 0;
  const Footprint own{unit.footprint_width, unit.footprint_depth};
  return own == turned(match.inputs.types[unit.type_index], facing) ? facing : u8{0};
}

namespace {

// Only for a type with an offset and a facing from 1 to 3, else the start would wrap below zero.
// With offset 19, length 6 and facing 3 it starts at 18 + 12 = 30. The span points into
// `turned_yards` and doesn't outlive a change of its size.
std::span<const u8> turned_yard(const Match& match, u16 type, u8 facing) {
  const std::size_t length = match.inputs.type_fields[type].yard.size();
  return std::span(match.rule_memory->unit_rules.turned_yards)
      .subspan(match.rule_memory->unit_rules.yard_offsets[type] - 1 + (facing - std::size_t{1}) * length, length);
}

}  // namespace

// The yard comes row by row for the turned footprint. A facing that isn't allowed gives the plain
// yard, and an unknown type an empty one.
std::span<const u8> build_yard(const Match& match, u16 type, u8 facing) {
  if (const u8 allowed = build_facing(match, type, facing)) return turned_yard(match, type, allowed);
  const RuntimeTypeFields* const fields = base::find_at(match.inputs.type_fields, type);
  return fields ? fields->yard : std::span<const u8>();
}

std::span<const u8> unit_yard(Match& match, const unit_spawn::Slot& slot) {
  if (const u8 facing = unit_build_facing(match, slot.legacy))
    return turned_yard(match, slot.legacy.type_index, facing);
  return match.fields(slot).yard;
}

// Not called by the engine.
void set_build_facing(Match& match, simulation_state::Order& order, u8 facing) {
  RuntimeOrder* const owned = runtime_order(match, &order);
  if (!owned) return match.fault.raise("build facing set on an order the match does not own");
  owned->build_facing = facing & 3;
}

// --- Sites ---

namespace {

// Owners are counted from one, so player 2 owns units marked 3. For 255 the sum is 256 and doesn't
// wrap to 0.
bool own_mobile_unit(const Match& match, u16 unit, u8 player) {
  return match.movement->ground_runtimes[unit] && match.state.units[unit].owner_ref == player + 1u;
}

// What the plots of a site have in common, gathered plot by plot.
struct SiteGround {
  // The heights start the wrong way round, so `highest` stays below `lowest` until a plot that
  // counts for height is added. That is how `has_heights` knows.
  i32 highest = 0, lowest = 255, water_top = 0;
  bool needs_vent = false, has_vent = false;

  void add(const spatial_state::Plot& plot, u8 yard) {
    if (yard & yards::yard_counts_for_height) {
      highest = std::max<i32>(highest, plot.height_high);
      lowest = std::min<i32>(lowest, plot.height_low);
    }
    if (yard & yards::yard_on_water) water_top = std::max<i32>(water_top, plot.height_high);
    if (!(yard & yards::yard_needs_vent)) return;
    needs_vent = true;
    // One vent under any of the plots that ask for it will do for the whole site.
    has_vent = has_vent || (plot.geothermal & 1);
  }

  bool has_heights() const { return highest >= lowest; }

  // With the sea at 80 and water depths from 10 to 30, the lowest plot must be at 50 or more and
  // the top at 70 or less. `floor` is the height to build at, and no plot marked as on water may
  // rise above it.
  bool suits(const RuntimeDefinitionMetadata& limits, i32 sea, i32 floor) const {
    const i32 top = std::max(has_heights() ? highest : 0, water_top);
    return (!needs_vent || has_vent) && (!has_heights() || highest - lowest <= limits.max_slope) &&
           lowest >= sea - limits.max_water_depth && floor >= water_top && top <= sea - limits.min_water_depth;
  }
};

}  // namespace

// Stops at the first refusal: edges, mapped ground, single plots, the ground as a whole, then the
// ways out of yards. `own_unit_stands` is only ever set to true, and may be set though a later
// test refuses the site, so the caller must clear it first and read it with the result.
u16 building_site(Match& match, u16 type, i32 column, i32 row, u16 ignored_unit, u8 player,
                  const BuildSiteOptions& options) {
  const simulation_state::UnitType* const record = buildable(match, type);
  if (!record) return 0;
  const u8 facing = build_facing(match, type, options.facing);
  const Footprint size = turned(*record, facing);
  const i32 map_width = static_cast<i32>(match.land->spatial_world.width),
            map_height = static_cast<i32>(match.land->spatial_world.height);
  // A border of plots stays free, which also keeps the plot lookups below inside the map. On a map
  // 64 wide, a site 4 wide may begin at columns 1 to 59.
  if (column < 1 || row < 1 || column + size.width >= map_width || row + size.depth >= map_height) return 0;

  bool seen = true;
  if (player != no_player_yields) {
    const i32 height = match.sample_terrain_height(column * fixed_plot, row * fixed_plot);
    const FixedVec3 centre{middle_of_plots(column, size.width), height * 65536, middle_of_plots(row, size.depth)};
    if (!point_mapped(match, centre)) return 0;
    seen = point_visible(match, player, centre);
  }
  // Units that would step aside don't count, and what the player can't see is no reason to refuse.
  const bool over_own = match.rules_view()->orders_build_site_kickout.place_over_own_units;
  const auto occupied = [&](u16 unit) {
    // Slot 0 is an empty plot and must be sorted out before the number is used to look up a unit.
    if (unit == 0 || own_mobile_unit(match, unit, options.yielding_player)) return false;
    if (over_own && own_mobile_unit(match, unit, player)) {
      if (options.own_unit_stands) *options.own_unit_stands = true;
      return false;
    }
    return unit != ignored_unit;
  };

  const auto is_free = [&](const spatial_state::Plot& plot, u8 wants) {
    constexpr u8 no_unit_there = yards::yard_occupied_open | yards::yard_occupied_closed;
    if (seen && (wants & yards::yard_solid) && (plot.plot_flags & spatial_state::yard_solid_mark)) return false;
    // `occupied` is asked before `seen`, so an own unit is reported through `own_unit_stands` even
    // where the site is out of sight.
    if ((wants & no_unit_there) && occupied(plot.ground_occupant.index) && seen) return false;
    return (!(wants & yards::yard_no_feature) || plot.blocking == 0) &&
           (!(wants & yards::yard_no_second_feature) || plot.indestructible == 0);
  };

  const std::span<const u8> yard = build_yard(match, type, facing);
  SiteGround ground;
  // Counts through the yard in step with the loops, row by row, which fits only because size and
  // yard were turned by the same facing.
  std::size_t place = 0;
  for (i32 z = row; z < row + size.depth; ++z) {
    for (i32 x = column; x < column + size.width; ++x, ++place) {
      const spatial_state::Plot& plot =
          match.land->spatial_world.plots[static_cast<std::size_t>(z) * match.land->spatial_world.width + x];
      const u8 wants = place < yard.size() ? yard[place] : plot_without_yard;
      ground.add(plot, wants);
      if (!is_free(plot, wants)) return 0;
    }
  }
  const RuntimeTypeFields& fields = match.inputs.type_fields[type];
  const i32 sea = match.land->spatial_world.sea_level;
  // Where no plot counts for height the building floats: with the sea at 75 and a waterline of 5
  // it is put at 70.
  const i32 height = ground.has_heights() ? ground.lowest : sea - fields.definition->waterline;
  if (!ground.suits(*fields.metadata, sea, height)) return 0;
  const YardSite site{column, row, size.width, size.depth, yard};
  if (!yard_has_exit(match, type, site)) return 0;
  if (player != no_player_yields && building_shuts_yard(match, player, type, site)) return 0;
  // The extra bit tells a free site at height 0 from a refusal. Height 70 comes back as 0x146.
  return static_cast<u16>(site_is_free | static_cast<u8>(height));
}

// Doesn't ask whether the site is free. An unknown type gives 0, which is also a height that land
// can have.
u8 footprint_height(Match& match, u16 type, i32 column, i32 row, u8 facing) {
  const simulation_state::UnitType* const record = buildable(match, type);
  if (!record) return 0;
  const Footprint size = turned(*record, build_facing(match, type, facing));
  return spatial_state::footprint_build_height(
      static_cast<i16>(size.width), static_cast<i16>(size.depth), build_yard(match, type, facing),
      static_cast<i8>(match.inputs.type_fields[type].definition->waterline), column, row, match.land->spatial_world);
}

bool land_allows(const spatial_state::Plot& plot, const RuntimeDefinitionMetadata& limits, i32 sea_level) {
  const i32 slope = plot.height_high - plot.height_low;
  // The wider slope limit holds only where the plot's lowest point is under the sea. With limits
  // of 10 on land and 30 in water, a rise of 20 passes there and nowhere else.
  return plot.height_low >= sea_level - limits.max_water_depth &&
         plot.height_high <= sea_level - limits.min_water_depth &&
         (slope <= limits.max_slope || (plot.height_low < sea_level && slope <= limits.max_water_slope));
}

// `anywhere` says yes only to an unknown type or a place off the map; a building on the map is
// still tested in full. For other units the plots are looked at only with `where_it_stands`, and
// only there does `ignored_unit` matter.
bool site_clear_for(Match& match, u16 type, i32 column, i32 row, u16 ignored_unit, u8 mode, u8 facing) {
  constexpr u8 anywhere = 2, where_it_stands = 1;
  const simulation_state::UnitType* const record = buildable(match, type);
  if (!record || column < 0 || row < 0) return mode == anywhere;
  const Footprint size = turned(*record, build_facing(match, type, facing));
  if (column + size.width >= static_cast<i32>(match.land->spatial_world.width) ||
      row + size.depth >= static_cast<i32>(match.land->spatial_world.height)) {
    return mode == anywhere;
  }
  if (record->bmcode == 0) return building_site(match, type, column, row, 0, no_player_yields, {.facing = facing}) != 0;
  if (mode != where_it_stands) return true;

  const RuntimeDefinitionMetadata& limits = *match.inputs.type_fields[type].metadata;
  const i32 sea = match.land->spatial_world.sea_level;
  // Stricter than `building_site`: units that move are in the way here too, whoever owns them.
  const auto fits = [&](const spatial_state::Plot& plot) {
    return plot.blocking == 0 && (!plot.ground_occupant || plot.ground_occupant.index == ignored_unit) &&
           land_allows(plot, limits, sea);
  };
  for (i32 z = row; z < row + size.depth; ++z) {
    const auto* plots =
        &match.land->spatial_world.plots[static_cast<std::size_t>(z) * match.land->spatial_world.width + column];
    if (!std::all_of(plots, plots + size.width, fits)) return false;
  }
  return true;
}

u16 feature_word_under(const Match& match, const FixedVec3& point, i16* column, i16* row) {
  const spatial_state::World& map = match.land->spatial_world;
  i32 x = plot_of(point.x), z = plot_of(point.z);
  const spatial_state::Plot* plot = spatial_state::find_plot(map, x, z);
  // A covered plot holds the way back to the plot that carries the feature: from 12, 7 with
  // offsets 2 and 1 that is 10, 6. `column` and `row` get this plot, and are left alone when no
  // feature is found.
  if (plot && plot->feature == feature_word::covered) {
    x -= plot->dx;
    z -= plot->dy;
    plot = spatial_state::find_plot(map, x, z);
  }
  if (!plot || plot->feature > feature_word::last_feature) return feature_word::none;
  if (column) *column = static_cast<i16>(x);
  if (row) *row = static_cast<i16>(z);
  return plot->feature;
}

std::vector<ground_orders::OccupancyRectangle> planned_sites(const Match& match, u8 player) {
  using data::mission_types::mobile_build, data::mission_types::vtol_mobile_build;
  std::vector<ground_orders::OccupancyRectangle> sites;
  for (const auto& order : match.order_book->owned_orders) {
    if (order->kind != mobile_build && order->kind != vtol_mobile_build) continue;
    if (!order->owner || order->owner->legacy.player_id != player) continue;
    const auto* const type = base::find_at(match.inputs.types, static_cast<u16>(order->work_type));
    if (!type) continue;
    // Turned by the facing kept in the order. The order's position is the middle of the building,
    // so the first plot depends on the turned size.
    const Footprint size = turned(*type, order->build_facing);
    sites.push_back({static_cast<i16>(first_plot(order->position.x, size.width)),
                     static_cast<i16>(first_plot(order->position.z, size.depth)), static_cast<i16>(size.width),
                     static_cast<i16>(size.depth)});
  }
  return sites;
}

}  // namespace zq::sim::match_runtime
