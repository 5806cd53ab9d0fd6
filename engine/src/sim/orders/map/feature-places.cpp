// Features by their place on the map.
#include "base/look-up.h"
#include "base/measures.h"
#include "sim/orders/map/map-runtime.h"

namespace zq::sim::map_runtime {

// Not called by the engine.
u16 feature_word_at(std::span<const CollisionPlot> plots, u32 index, u32 width) {
  // An index past the end gives none, as does a plot that has no feature.
  if (index >= plots.size()) return feature_word::none;
  const CollisionPlot& plot = plots[index];
  if (plot.feature <= feature_word::last_feature) return plot.feature;
  if (plot.feature != feature_word::covered) return feature_word::none;
  // dx and dy count back from a covered plot to the first plot of its feature: at width 100, index
  // 305 with dx 2 and dy 1 leads to 305 - 102 = 203.
  const i64 anchor = i64{index} - (i64{plot.dy} * width + plot.dx);
  return anchor < 0 ? feature_word::none : plots[static_cast<std::size_t>(anchor)].feature;
}

u16 feature_at_position(i32 x, i32 z, std::span<const CollisionPlot> plots, u32 width, u32 height,
                        std::span<const FeatureTerrain> terrains, FeaturePlace* place) {
  i32 column = plot_of(x), row = plot_of(z);
  // Reads column and row by reference, so the second call below checks the first plot against the
  // map's edges as well.
  const auto plot_at = [&]() -> const CollisionPlot* {
    if (column < 0 || row < 0 || static_cast<u32>(column) >= width || static_cast<u32>(row) >= height) return nullptr;
    const std::size_t index = std::size_t{static_cast<u32>(row)} * width + static_cast<u32>(column);
    return base::find_at(plots, index);
  };
  const CollisionPlot* plot = plot_at();
  if (plot && plot->feature == feature_word::covered) {
    row -= plot->dy;
    column -= plot->dx;
    plot = plot_at();
  }
  // Reached with no id for a place off the map, an empty plot, or a word that only marks the plot.
  if (!plot || plot->feature > feature_word::last_feature) return feature_word::none;
  if (place) {
    place->column = column;
    place->row = row;
    // Without an entry in the table the footprint in place keeps what the caller put there.
    if (const FeatureTerrain* const terrain = base::find_at(terrains, plot->feature)) {
      place->footprint_x = terrain->footprint_x;
      place->footprint_z = terrain->footprint_z;
    }
  }
  return plot->feature;
}

FixedVec3 feature_center(i32 column, i32 row, i16 footprint_x, i16 footprint_z,
                         const std::function<i32(i32 x, i32 z)>& height) {
  const i32 x = middle_of_plots(column, footprint_x), z = middle_of_plots(row, footprint_z);
  return {x, height(x, z) << 16, z};
}

bool step_feature_animation(u16& frame, u16& timer, bool loops, std::span<const u16> frame_ticks) {
  if (frame_ticks.empty()) return false;
  // A frame lasts as many calls as it has ticks: with ticks {3, 2} and a timer of 3, two calls
  // count down to 1 and the third moves on to frame 1.
  if (timer > 1) {
    --timer;
    return true;
  }
  if (std::size_t{frame} + 1 < frame_ticks.size()) {
    ++frame;
  } else if (loops) {
    frame = 0;
  } else {
    // The last frame stays, also when frame was beyond the end, and later calls answer false
    // again.
    frame = static_cast<u16>(frame_ticks.size() - 1);
    timer = 0;
    return false;
  }
  timer = frame_ticks[frame];
  return true;
}

i16 burnt_feature(const FeatureDef& definition) { return definition.burnt_feature; }
i16 reclamate_feature(const FeatureDef& definition) { return definition.reclamate_feature; }

}  // namespace zq::sim::map_runtime
