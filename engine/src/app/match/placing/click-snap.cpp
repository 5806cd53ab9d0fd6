/*
 * Moves a click onto what it was probably meant for: metal or a vent for a building, a reclaimable
 * feature for a reclaim order. Both kinds go through snap_cell, which scores the plots of a square
 * and keeps the best, so they differ mainly in the score they pass. For a building the search
 * counts in middle plots of the footprint, and site_at makes a full site of the winner. Nothing is
 * moved when the rule is off, the radius is 0 or the override key is held.
 */
#include "app/match/placing/click-snap.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/reclaim-point.h"
#include "app/match/view/view-settings.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/profile-layers.h"
#include "base/measures.h"
#include "data/definitions/unit-definitions.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::app {
namespace {

// The first plot of a footprint, counted from its middle one, and the last.
constexpr i32 first_offset(i32 plots) { return -(plots / 2); }
// Both offsets together span the whole side: 3 plots run from -1 to 1, and 4 from -2 to 1.
constexpr i32 last_offset(i32 plots) { return (plots - 1) / 2; }

// Of the site whose middle plot is that one.
std::optional<PendingBuildSite> site_at(Runtime& runtime, const PendingBuildSite& size, const SnapCell& cell) {
  // An odd side has its middle inside a plot, an even one on a plot's edge: plot 7 gives 7.5 plots
  // for a side of 3 and 7 for a side of 4.
  const auto middle = [](i32 plot, i32 plots) { return plot * fixed_plot + (plots % 2 != 0 ? half_plot : 0); };
  return pending_build_site(runtime, {middle(cell.x, size.width), 0, middle(cell.z, size.depth)});
}

// Keeps references to the world and the plain site, so it must not outlive the call that made
// them.
struct SnapSearch {
  const World& world;
  const PendingBuildSite& site;  // the plain one
  i32 radius;
  f64 pointer_x, pointer_z;  // world units

  SnapCell start() const { return {site.cell_x + site.width / 2, site.cell_z + site.depth / 2}; }
  // Compares the plots only, as the start has no score and == would count that too.
  bool moves(const std::optional<SnapCell>& to) const { return to && (to->x != start().x || to->z != start().z); }

  // A plot that isn't the best around itself would make clicks jump between neighbouring deposits.
  std::optional<SnapCell> metal(i32 surface_metal) const {
    // Counts the plots under the footprint that hold more metal than the plain surface, not how
    // much they hold. Plots off the map add nothing.
    const auto richness = [&](i32 x, i32 z) {
      i32 rich = 0;
      for (i32 row = z + first_offset(site.depth); row <= z + last_offset(site.depth); ++row) {
        for (i32 column = x + first_offset(site.width); column <= x + last_offset(site.width); ++column) {
          if (column < 0 || row < 0 || column >= world.width_cells || row >= world.height_cells) continue;
          rich += world.plots[row * world.width_cells + column].metal > surface_metal;
        }
      }
      return rich;
    };
    const auto best = snap_cell(start(), radius, pointer_x, pointer_z, richness);
    if (!moves(best)) return best;
    // Searches again around the winner with the pointer set on its middle. There it wins each tie,
    // so only a higher score near by can unseat it, and then nothing snaps.
    const auto again = snap_cell(*best, std::max(site.width, site.depth), (best->x + 0.5) * plot_size,
                                 (best->z + 0.5) * plot_size, richness);
    return again && again->x == best->x && again->z == best->z ? best : std::nullopt;
  }

  std::optional<SnapCell> vent(sim::match_runtime::Match& match, u16 type) const {
    const auto best = snap_cell(start(), radius, pointer_x, pointer_z, [&](i32 x, i32 z) {
      // The search walks middle plots but building_site wants the first one: a middle of 11 with a
      // width of 3 begins at 10. With scores of just 1 and 0, the nearest fitting plot wins.
      const i32 column = x - site.width / 2, row = z - site.depth / 2;
      return building_site(match, type, column, row, 0, world.local_player, {}) != 0 ? 1 : 0;
    });
    return moves(best) ? best : std::nullopt;
  }
};

}  // namespace

std::optional<SnapCell> snap_cell(SnapCell start, i32 radius, f64 pointer_x, f64 pointer_z,
                                  const std::function<i32(i32 x, i32 z)>& score) {
  std::optional<SnapCell> best;
  f64 least = 0;
  for (i32 x = start.x - radius; x <= start.x + radius; ++x) {
    for (i32 z = start.z - radius; z <= start.z + radius; ++z) {
      const i32 found = score(x, z);
      if (found <= 0 || (best && found < best->score)) continue;
      // Measured in plots from the middle of the plot, and left squared, as it is only compared.
      const f64 across = x + 0.5 - pointer_x / plot_size, down = z + 0.5 - pointer_z / plot_size;
      const f64 distance = across * across + down * down;
      // At the same score the nearer plot wins. At the same distance too, the one visited first
      // stays, which has the lower x and then the lower z.
      if (best && found == best->score && distance >= least) continue;
      best = {x, z, found};
      least = distance;
    }
  }
  return best;
}

// A building that lives on metal or on a vent finds it there.
std::optional<PendingBuildSite> snapped_build_site(Runtime& runtime, f32 x, f32 y) {
  const i32 radius = view_settings(runtime).mex_snap_radius;
  if (radius <= 0 || !ui_rules(runtime).click_snap.on || !placing_building(runtime) || snap_override_held(runtime))
    return {};
  const auto point = build_cursor_point(runtime, x, y);
  const auto site = point ? pending_build_site(runtime, *point) : std::nullopt;
  if (!site) return {};

  auto& match = *runtime.match;
  const u16 type = command_state(runtime).build_type;
  const SnapSearch search{match.world, *site, radius, static_cast<f64>(point->x >> 16),
                          static_cast<f64>(point->z >> 16)};
  std::optional<SnapCell> cell;
  if (match.world.unit_defs[type].extracts_metal != 0) {
    cell = search.metal(schema_integer(runtime, "SurfaceMetal", 0));
  }
  const auto needs_vent = [](u8 plot) { return (plot & data::unit_definitions::yard_needs_vent) != 0; };
  // The vent search has the last word: if a plot of the yard needs a vent, its answer replaces
  // that for metal, even with nothing.
  if (std::ranges::any_of(build_yard(match, type, 0), needs_vent)) cell = search.vent(match, type);
  return cell ? site_at(runtime, *site, *cell) : std::nullopt;
}

std::optional<FixedVec3> snapped_reclaim_point(Runtime& runtime, const FixedVec3& point) {
  using sim::gameplay_input::feature_at_position;
  const i32 radius = view_settings(runtime).wreck_snap_radius;
  if (radius <= 0 || !ui_rules(runtime).click_snap.on || !runtime.match || snap_override_held(runtime)) return {};
  const World& world = runtime.match->world;
  // A click that already hit a feature means that one.
  if (feature_at_position(world, point)) return {};

  const auto middle = [&](i32 x, i32 z) {
    return FixedVec3{x * fixed_plot + half_plot, point.y, z * fixed_plot + half_plot};
  };
  // Whatever can be reclaimed for metal or energy counts alike, so the nearest wins and not the
  // richest.
  const auto worth = [&](i32 x, i32 z) {
    const FeatureDef* const def = feature_at_position(world, middle(x, z));
    return def && (def->flags & feature_flag_reclaimable) && (def->metal > 0 || def->energy > 0) ? 1 : 0;
  };
  const auto cell = snap_cell({plot_of(point.x), plot_of(point.z)}, radius, point.x >> 16, point.z >> 16, worth);
  return cell ? feature_reclaim_point(runtime, middle(cell->x, cell->z)) : std::nullopt;
}

}  // namespace zq::app
