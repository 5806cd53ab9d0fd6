/*
 * Tells whether units can drive out of a factory's yard, by spreading over the plots that their
 * footprint can reach from inside. A WayOut answers for one kind of unit, and gets_out wraps it
 * with the cases that need no search. The public questions combine these answers over the kinds a
 * works builds, with different lists of buildings and different obstacles. For works already
 * standing, building_shuts_yard compares the ways before and after a new building, so that it is
 * blamed only for what it closes itself.
 */
#include "sim/match-runtime/land/yard-exits.h"

#include <algorithm>
#include <cstdlib>
#include <span>
#include <utility>
#include <vector>

#include "base/look-up.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

namespace {

using data::unit_definitions::RuntimeDefinitionMetadata;

constexpr i32 open_yard = 8;  // plots around a yard; who gets that far is out

struct Plots {
  i32 column = 0, row = 0, width = 0, depth = 0;
  bool contain(i32 x, i32 z) const { return x >= column && z >= row && x < column + width && z < row + depth; }
  // True when fewer than 8 plots lie between the two on both axes. From a place at column 0 with
  // width 4, a building at column 11 is near and one at 12 is not.
  bool near(const Plots& other) const {
    return column < other.column + other.width + open_yard && other.column < column + width + open_yard &&
           row < other.row + other.depth + open_yard && other.row < row + depth + open_yard;
  }
  bool operator==(const Plots&) const = default;
};
Plots plots_of(const YardSite& site) { return {site.column, site.row, site.width, site.depth}; }
Plots plots_of(const zq::Unit& unit) {
  return {unit.footprint_x, unit.footprint_z, unit.footprint_width, unit.footprint_depth};
}

// A unit of one kind looks for its way, from all places in the yard at which it may be built.
class WayOut {
 public:
  WayOut(const spatial_state::World& map, const YardSite& site, std::span<const Plots> buildings,
         const RuntimeDefinitionMetadata& limits, i32 width, i32 depth, Obstacles obstacles)
      : map_(map),
        site_(site),
        buildings_(buildings),
        limits_(limits),
        width_(width),
        depth_(depth),
        obstacles_(obstacles) {
    // Positions run from 8 plots before the yard to 8 past its end, both included. A yard 6 wide
    // therefore needs 6 + 16 + 1 = 23 columns, for offsets -8 to 14.
    seen_.resize(static_cast<std::size_t>(columns() * (site.depth + 2 * open_yard + 1)));
  }

  bool exists() {
    // Starts from each place where the footprint fits whole into the yard. If it is larger than
    // the yard, there is no start, no land is met, and the answer is true.
    for (i32 z = site_.row; z <= site_.row + site_.depth - depth_; ++z) {
      for (i32 x = site_.column; x <= site_.column + site_.width - width_; ++x) visit(x, z);
    }
    // Goes by index, and copies the pair, because visit appends to reached_ while the loop runs
    // and may move its memory.
    for (std::size_t i = 0; i < reached_.size(); ++i) {
      const auto [x, z] = reached_[i];
      const i32 across = std::max(site_.column - x, x - site_.column - site_.width);
      const i32 down = std::max(site_.row - z, z - site_.row - site_.depth);
      // The distance is that of the footprint's upper left corner. For a yard at column 10 with
      // width 6, x = 2 and x = 24 both give 8. Steps are one plot long, so 8 can't be jumped over,
      // and returning here keeps visit inside seen_.
      if (std::max(across, down) == open_yard) return true;
      // All eight neighbours are tried, so units may also go diagonally; the middle one is already
      // seen and costs nothing.
      for (i32 row = z - 1; row <= z + 1; ++row) {
        for (i32 column = x - 1; column <= x + 1; ++column) visit(column, row);
      }
    }
    return !land_in_the_way_;  // a yard that is closed all around lets its units out otherwise
  }

 private:
  enum class Ground : u8 { free, yard, land };

  i32 columns() const { return site_.width + 2 * open_yard + 1; }

  void visit(i32 x, i32 z) {
    const auto place = static_cast<std::size_t>((z - site_.row + open_yard) * columns() + x - site_.column + open_yard);
    if (seen_[place]) return;
    seen_[place] = true;
    const Ground ground = footprint_at(x, z);
    if (ground == Ground::free) reached_.emplace_back(x, z);
    // Remembers that land, and not just the yard's own plots, refused a place. Without that,
    // exists lets the unit out even if it reached nothing.
    if (ground == Ground::land) land_in_the_way_ = true;
  }

  // The first plot that isn't free decides for the whole footprint.
  Ground footprint_at(i32 left, i32 top) const {
    for (i32 z = top; z < top + depth_; ++z) {
      for (i32 x = left; x < left + width_; ++x) {
        if (const Ground ground = plot_at(x, z); ground != Ground::free) return ground;
      }
    }
    return Ground::free;
  }

  Ground plot_at(i32 x, i32 z) const {
    const i32 across = x - site_.column, down = z - site_.row;
    const bool in_yard = across >= 0 && down >= 0 && across < site_.width && down < site_.depth;
    // Asked before the land, so that a closed plot of the yard counts as yard and never as land in
    // the way.
    if (in_yard && site_.yard[static_cast<std::size_t>(down * site_.width + across)] &
                       data::unit_definitions::yard_occupied_open) {
      return Ground::yard;
    }
    // The last column and row of the map count as outside: on a map 64 wide, x = 62 is the last
    // that can be free.
    if (x < 0 || z < 0 || x + 1 >= static_cast<i32>(map_.width) || z + 1 >= static_cast<i32>(map_.height))
      return Ground::land;
    // Within the yard, neither the listed buildings nor the occupants of plots count, because the
    // works itself stands there.
    if (!in_yard && std::ranges::any_of(buildings_, [&](const Plots& plots) { return plots.contain(x, z); }))
      return Ground::land;
    const spatial_state::Plot& plot =
        map_.plots[static_cast<std::size_t>(z) * map_.width + static_cast<std::size_t>(x)];
    if (!in_yard && is_taken(plot)) return Ground::land;
    // Among lasting obstacles, a blocking plot stays only if it is indestructible or marked as
    // blocked; otherwise anything that blocks does. Even a plot that is cleared must still suit
    // the unit's limits for land and water.
    const bool stays = plot.blocking && (obstacles_ != Obstacles::lasting || plot.indestructible ||
                                         plot.feature == feature_word::blocked);
    return !stays && land_allows(plot, limits_, map_.sea_level) ? Ground::free : Ground::land;
  }

  bool is_taken(const spatial_state::Plot& plot) const {
    // Here buildings come from the list given to WayOut alone, not from the map.
    if (obstacles_ == Obstacles::lasting) return false;
    if (obstacles_ == Obstacles::expected && plot.has_metal && plot.indestructible) return true;
    // Units that aren't structures don't take a plot, as they can drive on.
    return plot.ground_occupant &&
           (map_.units[plot.ground_occupant.index].record->state_flags & unit_state::structure) != 0;
  }

  const spatial_state::World& map_;
  const YardSite& site_;
  std::span<const Plots> buildings_;
  const RuntimeDefinitionMetadata& limits_;
  i32 width_, depth_;
  Obstacles obstacles_;
  std::vector<bool> seen_;
  std::vector<std::pair<i32, i32>> reached_;
  bool land_in_the_way_ = false;
};

// Those that a works builds and that move.
std::vector<u16> built_kinds(const Match& match, u16 type) {
  // A works without a build list gives no kinds, and its callers treat that as having an exit.
  const UnitDef& works = match.world.unit_defs[type];
  std::vector<u16> kinds;
  for (i32 i = 0; works.build_list && i < works.build_list_count; ++i) {
    const u16 unit = works.build_list[i];
    if (unit != 0 && unit < match.inputs.types.size() && match.inputs.types[unit].bmcode != 0) kinds.push_back(unit);
  }
  return kinds;
}

// Answers true where there is nothing to search: when the yard's bytes don't match its size, when
// the type has no limits, and for units that fly.
bool gets_out(const Match& match, u16 unit, const YardSite& site, std::span<const Plots> buildings,
              Obstacles obstacles = Obstacles::lasting) {
  const RuntimeTypeFields* const fields = base::find_at(match.inputs.type_fields, unit);
  const auto* const limits = fields ? fields->metadata : nullptr;
  if (site.yard.size() != static_cast<std::size_t>(site.width * site.depth) || !limits) return true;
  if (match.world.unit_defs[unit].unit_flags & unit_flag_can_fly) return true;
  const simulation_state::UnitType& kind = match.inputs.types[unit];
  // WayOut keeps references to the site and the limits, so it is used up within this expression.
  return WayOut(match.land->spatial_world, site, buildings, *limits, kind.footprint_width(), kind.footprint_depth(),
                obstacles)
      .exists();
}

YardSite yard_of(Match& match, const zq::Unit& works) {
  return {works.footprint_x, works.footprint_z, works.footprint_width, works.footprint_depth,
          unit_yard(match, match.slots[works.index])};
}

// One of its kinds is enough.
bool has_exit(const Match& match, u16 type, const YardSite& site, std::span<const Plots> buildings) {
  const std::vector<u16> kinds = built_kinds(match, type);
  return kinds.empty() || std::ranges::any_of(kinds, [&](u16 unit) { return gets_out(match, unit, site, buildings); });
}

// What the player has built there, and what his builders are told to build.
std::vector<Plots> buildings_near(Match& match, u8 player, const Plots& place) {
  std::vector<Plots> buildings;
  // Both sources go through the same distance test: structures that stand and sites that are still
  // planned.
  const auto add = [&](const Plots& plots) {
    if (plots.near(place)) buildings.push_back(plots);
  };
  for (const zq::Unit& unit : player_units(match.world, match.world.players[player])) {
    if (unit.type_index != 0 && (unit.state_flags & unit_state::structure)) add(plots_of(unit));
  }
  for (const auto& site : planned_sites(match, player)) add({site.x, site.z, site.width, site.depth});
  return buildings;
}

}  // namespace

// Adds up how far each open plot lies from the middle, doubled so that even sizes need no halves.
// In a yard of 3 by 3 with the bottom row open, east sums to -2 + 0 + 2 = 0 and south to 2 + 2 + 2
// = 6, which gives 0 and 1: the gate is south. Equal sums are decided for north or south.
spatial_state::PlotPair gate_side(const YardSite& site) {
  i32 east = 0, south = 0;  // where the open plots lie, seen from the middle
  for (i32 i = 0; i < static_cast<i32>(site.yard.size()); ++i) {
    if (site.yard[static_cast<std::size_t>(i)] & data::unit_definitions::yard_occupied_open) continue;
    east += 2 * (i % site.width) + 1 - site.width;
    south += 2 * (i / site.width) + 1 - site.depth;
  }
  const auto side = [](i32 sum) { return static_cast<i16>((sum > 0) - (sum < 0)); };
  return std::abs(east) > std::abs(south) ? spatial_state::PlotPair{side(east), 0}
                                          : spatial_state::PlotPair{0, side(south)};
}

bool yard_has_exit(const Match& match, u16 type, const YardSite& site) { return has_exit(match, type, site, {}); }

bool leaves_yard(Match& match, u16 type, const zq::Unit& works) {
  const YardSite yard = yard_of(match, works);
  // No buildings are listed, since Obstacles::present already finds the standing structures on the
  // map.
  const auto leaves = [&](u16 unit) { return gets_out(match, unit, yard, {}, Obstacles::present); };
  return leaves(type) || std::ranges::none_of(built_kinds(match, works.type_index), leaves);
}

// Looks at the new building first as a works of its own, then at the player's works nearby whose
// units it might shut in. The first failure ends the search with true.
bool building_shuts_yard(Match& match, u8 player, u16 type, const YardSite& site, Obstacles obstacles) {
  const Plots place = plots_of(site);
  const std::vector<Plots> around = buildings_near(match, player, place);
  if (!has_exit(match, type, site, around)) return true;
  // Counts only a kind that the bare land would let out, so a kind that could never leave here
  // doesn't forbid the site.
  const auto stays_inside = [&](u16 unit) {
    return !gets_out(match, unit, site, around, obstacles) && gets_out(match, unit, site, {});
  };
  if (obstacles != Obstacles::lasting && std::ranges::any_of(built_kinds(match, type), stays_inside)) return true;
  for (const zq::Unit& works : player_units(match.world, match.world.players[player])) {
    const bool builds = match.world.unit_defs[works.type_index].build_list;  // the places of nobody have none
    if (!builds || !(works.state_flags & unit_state::structure) || !plots_of(works).near(place)) continue;
    const Plots own = plots_of(works);
    const YardSite yard = yard_of(match, works);
    std::vector<Plots> before = buildings_near(match, player, own);
    std::erase(before, own);
    std::vector<Plots> after = before;
    after.push_back(place);
    // A kind that had no way out before doesn't count against the new building. Both searches must
    // use the same obstacles, or the difference would not be due to the building alone.
    const auto shut_in = [&](u16 unit) {
      return !gets_out(match, unit, yard, after, obstacles) && gets_out(match, unit, yard, before, obstacles);
    };
    if (std::ranges::any_of(built_kinds(match, works.type_index), shut_in)) return true;
  }
  return false;
}

}  // namespace zq::sim::match_runtime
