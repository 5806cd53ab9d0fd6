/*
 * Works out for one plot where its feature goes on the classic screen and which pictures make it
 * up. A plot outside the map, or one whose feature number has no definition, gives an empty plan.
 * Otherwise the position is set even when no layer follows, so callers must look at the empty mark
 * or the layer count.
 */
#include "present/world/feature-plans.h"

#include "base/measures.h"
#include "data/legacy-defs.h"
#include "present/model/model-renderer.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "view/world-view.h"

namespace zq::present::model {
namespace {

const MapPlot* plot_at(const World& world, i32 column, i32 row) {
  if (!world.plots || column < 0 || row < 0 || column >= world.width_cells || row >= world.height_cells) return nullptr;
  return &world.plots[static_cast<std::size_t>(row) * static_cast<std::size_t>(world.width_cells) +
                      static_cast<std::size_t>(column)];
}

void add(FeatureDrawPlan& plan, const FeatureLayer& layer) {
  // The array has room for two layers, so a plan may get one shadow and one body at most.
  plan.layers[plan.layer_count++] = layer;
  plan.empty = false;
}

}  // namespace

FeatureDrawPlan plan_feature_draw(const WorldView& view, i32 column, i32 row) {
  const World& world = view.world;
  FeatureDrawPlan plan;
  const MapPlot* cell = plot_at(world, column, row);
  if (!cell || !world.feature_defs || cell->feature >= world.feature_def_count) return plan;
  const FeatureDef& def = world.feature_defs[cell->feature];
  i32 heights = 0;
  // Corners outside the map add nothing. Four heights of 40 sum to 160, and 160 / 8 lifts the
  // picture by 20 pixels, half the mean height.
  for (const i32 below : {0, 1})
    for (const i32 right : {0, 1})
      if (const MapPlot* corner = plot_at(world, column + right, row + below)) heights += corner->height;
  plan.x = plot_size * column + plot_size / 2 * def.footprint_x - view.camera_x + 128;
  plan.y = plot_size * row + plot_size / 2 * def.footprint_z - heights / 8 - view.camera_z + 32;

  const auto flag = [&def](u32 bit) { return static_cast<u8>(def.flags >> bit & 1); };
  const bool shadows = view.display_flags & display_feature_shadows;
  // The shadow goes in before the body on both paths. A plot with a record shows nothing unless
  // bit 0 of the definition is set.
  if (!(cell->flags & sim::feature_runtime::has_record)) {
    if (def.seq_name_shadow && shadows) add(plan, {FeatureLayer::shadow, flag(1), flag(3)});
    if (def.seq_name) add(plan, {FeatureLayer::body, flag(1), flag(2)});
  } else if (flag(0)) {
    // The slot is checked before the record is read; the body needs no record.
    const bool has_record = world.feature_records && cell->feature_slot < world.feature_record_count;
    if (shadows && has_record &&
        (world.feature_records[cell->feature_slot].flags & sim::feature_runtime::record_shadow))
      add(plan, {FeatureLayer::shadow, 2, 0});
    add(plan, {FeatureLayer::body, 2, 0});
  }
  return plan;
}

}  // namespace zq::present::model
