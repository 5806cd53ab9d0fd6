// Feature plots: what the sources of the feature runtime share about plots and their features.
#pragma once

#include <optional>

#include "data/legacy-defs.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::feature_runtime {

// Of `MapPlot::flags`.
constexpr u8 has_record = 1, owner_bits = 0x78;
constexpr u32 owner_shift = 3;
constexpr u8 no_owner = player_count;

inline bool in_map(const World& world, i32 column, i32 row) {
  return column >= 0 && row >= 0 && column < world.width_cells && row < world.height_cells;
}

inline const FeatureDef* definition_of(const World& world, u16 feature) {
  return feature <= feature_word::last_feature && feature < world.feature_def_count ? &world.feature_defs[feature]
                                                                                    : nullptr;
}

// The first plot of the feature that covers this one.
inline std::optional<u32> anchor_place(const World& world, u32 plot) {
  if (!world.plots || plot >= static_cast<u32>(world.width_cells * world.height_cells)) return std::nullopt;
  const MapPlot* const anchor = feature_anchor(world, world.plots[plot]);
  return anchor ? std::optional(static_cast<u32>(anchor - world.plots)) : std::nullopt;
}

}  // namespace zq::sim::feature_runtime
