/*
 * Finds the feature at a clicked point and returns the middle of its footprint, worked out from
 * its plot and its size.
 */
#include "app/match/view/pointer/reclaim-point.h"

#include "app/core/runtime/runtime.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/selection/gameplay-input.h"

namespace zq::app {

std::optional<FixedVec3> feature_reclaim_point(const Runtime& runtime, const FixedVec3& point) {
  if (!runtime.match) return {};
  const World& world = runtime.match->world;
  i16 column = 0, row = 0;
  const auto place = sim::gameplay_input::feature_place(world, point);
  const u16 feature = place ? feature_word_under(*runtime.match, *place, &column, &row) : u16{feature_word::none};
  // A word at or past the count names no definition and must not index the table.
  if (feature >= world.feature_def_count) return {};
  const FeatureDef& definition = world.feature_defs[feature];
  if (!(definition.flags & feature_flag_reclaimable)) return {};
  // The height is left at 0; callers get a place on the map, not on the terrain.
  return FixedVec3{middle_of_plots(column, definition.footprint_x), 0, middle_of_plots(row, definition.footprint_z)};
}

}  // namespace zq::app
