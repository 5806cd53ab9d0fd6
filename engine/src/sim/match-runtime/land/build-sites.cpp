// Building sites: how a structure may be turned, and where it may stand.
#include <algorithm>

#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

namespace {

using data::unit_definitions::RuntimeDefinitionMetadata;
namespace yards = data::unit_definitions;

constexpr u8 no_player_yields = 255;
constexpr i16 widest_turned_yard = 32;
// A plot beyond the yard map asks for all that a plain plot can ask for.
constexpr u8 plot_without_yard = 0x2F;

// South lies at half a turn; then east, north and west.
u8 quadrant(u16 heading) { return static_cast<u8>(static_cast<u16>(heading + 0x2000 - 0x8000) >> 14); }

struct Footprint {
  i32 width = 0, depth = 0;
};

Footprint turned(const simulation_state::UnitType& type, u8 facing) {
  const Footprint plain{type.footprint_width(), type.footprint_depth()};
  return facing & 1 ? Footprint{plain.depth, plain.width} : plain;
}

void append_turned(std::vector<u8>& out, std::span<const u8> yard, i32 width, i32 depth) {
  const auto at = [&](i32 x, i32 z) { return yard[static_cast<std::size_t>(z * width + x)]; };
  for (i32 row = 0; row < width; ++row) {
    for (i32 column = 0; column < depth; ++column) out.push_back(at(width - 1 - row, column));
  }
  out.insert(out.end(), yard.rbegin(), yard.rend());
  for (i32 row = 0; row < width; ++row) {
    for (i32 column = 0; column < depth; ++column) out.push_back(at(row, depth - 1 - column));
  }
}

std::span<const u8> reuse_bytes(void* match) {
  const auto& ticks = static_cast<Match*>(match)->unit_rules.reuse_ticks;
  return {reinterpret_cast<const u8*>(ticks.data()), ticks.size() * sizeof ticks[0]};
}

bool restore_reuse(void* match, std::span<const u8> bytes) {
  auto& ticks = static_cast<Match*>(match)->unit_rules.reuse_ticks;
  if (bytes.size() != ticks.size() * sizeof ticks[0]) return false;
  std::copy(bytes.begin(), bytes.end(), reinterpret_cast<u8*>(ticks.data()));
  return true;
}

const RuntimeDefinitionMetadata& limits_of(const OfflineInputs& inputs, u16 type) {
  static const RuntimeDefinitionMetadata none;
  const bool known = type < inputs.type_fields.size() && inputs.type_fields[type].metadata;
  return known ? *inputs.type_fields[type].metadata : none;
}

i32 waterline_of(const OfflineInputs& inputs, u16 type) {
  const bool known = type < inputs.type_fields.size() && inputs.type_fields[type].definition;
  return known ? inputs.type_fields[type].definition->waterline : 0;
}

}  // namespace

// --- What the match keeps for its whole life ---

void Match::keep_unit_rules() {
  const data::match_rules::MatchRules& rules = inputs.rules;
  unit_spawn::SpawnRules& spawn_rules = state.tables.rules;
  if (rules.units_water_state_rules.on) unit_rules.sea_rule = rules.units_water_state_rules.start_submerged;
  spawn_rules.sea_rule = unit_rules.sea_rule;

  if (rules.units_id_reuse_delay.on && rules.units_id_reuse_delay.ticks > 0) {
    unit_rules.reuse_ticks.assign(std::size_t{inputs.unit_pool_limit} * player_count, 0);
    spawn_rules.reuse_ticks = unit_rules.reuse_ticks;
    spawn_rules.reuse_delay = rules.units_id_reuse_delay.ticks;
    if (!add_rule_state(rule_state, {"unit-slot-reuse", this, reuse_bytes, restore_reuse})) {
      fault.raise("the unit slot reuse ticks cannot be kept");
    }
  }

  if (!rules.units_build_rotation.on) return;
  unit_rules.yard_offsets.assign(inputs.types.size(), 0);
  for (std::size_t type = 1; type < inputs.types.size(); ++type) {
    const simulation_state::UnitType& record = inputs.types[type];
    const i16 width = record.footprint_width(), depth = record.footprint_depth();
    const std::span<const u8> yard = inputs.type_fields[type].yard;
    const bool turns = rules_view().unit_type(type).build_facings & 0x0E;
    if (record.bmcode != 0 || !turns || width < 1 || depth < 1) continue;
    if (width > widest_turned_yard || depth > widest_turned_yard) continue;
    if (yard.size() != static_cast<std::size_t>(width * depth)) continue;
    unit_rules.yard_offsets[type] = static_cast<u32>(unit_rules.turned_yards.size() + 1);
    append_turned(unit_rules.turned_yards, yard, width, depth);
  }
}

// --- Facings ---

u8 Match::build_facings(u16 type) const {
  const bool turns = type < unit_rules.yard_offsets.size() && unit_rules.yard_offsets[type] != 0;
  return turns ? static_cast<u8>(1 | (rules_view().unit_type(type).build_facings & 0x0E)) : u8{1};
}

u8 Match::build_facing(u16 type, u8 facing) const {
  facing &= 3;
  return build_facings(type) >> facing & 1 ? facing : u8{0};
}

u8 Match::build_facing_of_heading(u16 type, u16 heading) const { return build_facing(type, quadrant(heading)); }

u8 Match::unit_build_facing(const zq::Unit& unit) const {
  const u8 facing = build_facing_of_heading(unit.type_index, unit.heading);
  if (facing == 0) return 0;
  const Footprint footprint = turned(inputs.types[unit.type_index], facing);
  return unit.footprint_width == footprint.width && unit.footprint_depth == footprint.depth ? facing : u8{0};
}

std::span<const u8> Match::turned_yard(u16 type, u8 facing) const {
  const std::size_t length = inputs.type_fields[type].yard.size();
  return std::span(unit_rules.turned_yards)
      .subspan(unit_rules.yard_offsets[type] - 1 + (facing - std::size_t{1}) * length, length);
}

std::span<const u8> Match::build_yard(u16 type, u8 facing) const {
  if (const u8 allowed = build_facing(type, facing)) return turned_yard(type, allowed);
  return type < inputs.type_fields.size() ? inputs.type_fields[type].yard : std::span<const u8>();
}

std::span<const u8> Match::unit_yard(const Slot& slot) {
  if (const u8 facing = unit_build_facing(slot.legacy)) return turned_yard(slot.legacy.type_index, facing);
  return fields(slot).yard;
}

// Not called by the engine.
void Match::set_build_facing(simulation_state::Order& order, u8 facing) {
  RuntimeOrder* const owned = runtime_order(&order);
  if (!owned) return fault.raise("build facing set on an order the match does not own");
  owned->build_facing = facing & 3;
}

// --- Sites ---

bool Match::own_mobile_unit(u16 unit, u8 player) const {
  if (player == no_player_yields || unit >= ground_runtimes.size() || !ground_runtimes[unit]) return false;
  return state.units[unit].owner_ref == player + 1u;
}

namespace {

// What the plots of a site have in common, gathered plot by plot.
struct SiteGround {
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
    has_vent = has_vent || (plot.geothermal & 1);
  }
};

}  // namespace

u16 Match::building_site(u16 type, i32 column, i32 row, u16 ignored_unit, u8 player, const BuildSiteOptions& options) {
  if (type == 0 || type >= inputs.types.size()) return 0;
  const u8 facing = build_facing(type, options.facing);
  const Footprint size = turned(inputs.types[type], facing);
  const i32 map_width = static_cast<i32>(spatial_world.width), map_height = static_cast<i32>(spatial_world.height);
  if (column < 1 || row < 1 || column + size.width >= map_width || row + size.depth >= map_height) return 0;

  bool seen = true;
  if (player != no_player_yields) {
    const i32 height = sample_terrain_height(column << 20, row << 20);
    const FixedVec3 centre{(column * 16 + size.width * 8) * 65536, height * 65536, (row * 16 + size.depth * 8) * 65536};
    if (!point_mapped(centre)) return 0;
    seen = point_visible(player, centre);
  }
  // Units that would step aside don't count, and what the player can't see is no reason to refuse.
  const bool over_own =
      inputs.rules.orders_build_site_kickout.on && inputs.rules.orders_build_site_kickout.place_over_own_units;
  const auto occupied = [&](u16 unit) {
    if (unit == 0 || own_mobile_unit(unit, options.yielding_player)) return false;
    if (over_own && own_mobile_unit(unit, player)) {
      if (options.own_unit_stands) *options.own_unit_stands = true;
      return false;
    }
    return unit != ignored_unit;
  };

  const RuntimeDefinitionMetadata& limits = limits_of(inputs, type);
  const std::span<const u8> yard = build_yard(type, facing);
  SiteGround ground;
  std::size_t place = 0;
  for (i32 z = row; z < row + size.depth; ++z) {
    for (i32 x = column; x < column + size.width; ++x, ++place) {
      const spatial_state::Plot& plot = spatial_world.plots[static_cast<std::size_t>(z) * spatial_world.width + x];
      const u8 wants = place < yard.size() ? yard[place] : plot_without_yard;
      ground.add(plot, wants);
      if (seen && (wants & yards::yard_solid) && (plot.plot_flags & spatial_state::yard_solid_mark)) return 0;
      if ((wants & (yards::yard_occupied_open | yards::yard_occupied_closed)) && occupied(plot.ground_occupant) &&
          seen) {
        return 0;
      }
      if ((wants & yards::yard_no_feature) && plot.blocking != 0) return 0;
      if ((wants & yards::yard_no_second_feature) && plot.indestructible != 0) return 0;
    }
  }
  if (ground.needs_vent && !ground.has_vent) return 0;

  const i32 sea = spatial_world.sea_level;
  i32 height = sea - waterline_of(inputs, type), top = 0;
  if (ground.highest >= ground.lowest) {
    if (ground.highest - ground.lowest > limits.max_slope) return 0;
    height = ground.lowest;
    top = ground.highest;
  }
  if (height < ground.water_top || ground.lowest < sea - limits.max_water_depth) return 0;
  if (std::max(top, ground.water_top) > sea - limits.min_water_depth) return 0;
  return static_cast<u16>(0x100 | static_cast<u8>(height));
}

u8 Match::footprint_height(u16 type, i32 column, i32 row, u8 facing) {
  if (type == 0 || type >= inputs.types.size()) return 0;
  const Footprint size = turned(inputs.types[type], build_facing(type, facing));
  return spatial_state::footprint_build_height(static_cast<i16>(size.width), static_cast<i16>(size.depth),
                                               build_yard(type, facing), static_cast<i8>(waterline_of(inputs, type)),
                                               column, row, spatial_world);
}

bool Match::site_clear_for(u16 type, i32 column, i32 row, u16 ignored_unit, u8 mode, u8 facing) {
  constexpr u8 anywhere = 2, where_it_stands = 1;
  if (type == 0 || type >= inputs.types.size() || column < 0 || row < 0) return mode == anywhere;
  const simulation_state::UnitType& record = inputs.types[type];
  const Footprint size = turned(record, build_facing(type, facing));
  if (column + size.width >= static_cast<i32>(spatial_world.width) ||
      row + size.depth >= static_cast<i32>(spatial_world.height)) {
    return mode == anywhere;
  }
  if (record.bmcode == 0) return building_site(type, column, row, 0, no_player_yields, {.facing = facing}) >= 0x100;
  if (mode != where_it_stands) return true;

  const RuntimeDefinitionMetadata& limits = limits_of(inputs, type);
  const i32 sea = spatial_world.sea_level;
  const auto fits = [&](const spatial_state::Plot& plot) {
    const i32 slope = plot.height_high - plot.height_low;
    return plot.blocking == 0 && (plot.ground_occupant == 0 || plot.ground_occupant == ignored_unit) &&
           plot.height_low >= sea - limits.max_water_depth && plot.height_high <= sea - limits.min_water_depth &&
           (slope <= limits.max_slope || (plot.height_low < sea && slope <= limits.max_water_slope));
  };
  for (i32 z = row; z < row + size.depth; ++z) {
    const auto* plots = &spatial_world.plots[static_cast<std::size_t>(z) * spatial_world.width + column];
    if (!std::all_of(plots, plots + size.width, fits)) return false;
  }
  return true;
}

u16 Match::feature_word_under(const FixedVec3& point, i16* column, i16* row) const {
  const auto plot_at = [&](i32 x, i32 z) -> const spatial_state::Plot* {
    if (x < 0 || z < 0 || x >= static_cast<i32>(spatial_world.width) || z >= static_cast<i32>(spatial_world.height)) {
      return nullptr;
    }
    return &spatial_world.plots[static_cast<std::size_t>(z) * spatial_world.width + x];
  };
  i32 x = point.x >> 20, z = point.z >> 20;
  const spatial_state::Plot* plot = plot_at(x, z);
  if (plot && plot->feature == feature_word::covered) {
    x -= plot->dx;
    z -= plot->dy;
    plot = plot_at(x, z);
  }
  if (!plot || plot->feature > feature_word::last_feature) return feature_word::none;
  if (column) *column = static_cast<i16>(x);
  if (row) *row = static_cast<i16>(z);
  return plot->feature;
}

}  // namespace zq::sim::match_runtime
