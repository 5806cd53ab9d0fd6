// Movement maps: where the units of each movement class can go.
#pragma once

#include <optional>

#include "base/numbers.h"
#include "sim/orders/map/spatial-state.h"
#include "sim/orders/routes/ground-search.h"

namespace zq::sim::ground_orders {
struct MovementMap;
}
namespace zq::sim::spatial_state {
struct Unit;
}

namespace zq::sim::match_runtime {

class Match;

// Where units of one movement class can go.
struct MovementClassMap final : ground_orders::MovementMapSampler {
  u8 classify_cell(i32 column, i32 row) const override;
  u8 classify_plot(i32 column, i32 row) const override;
  spatial_state::CellClassifier classifier() const;

  Match* owner = nullptr;
  u64 key = 0;
  // All 0 while the place is free, as digests have it. The threshold is the map's.
  spatial_state::CellClassifier limits{{0, 0, 0, 0, 0, 0, 0, 0}};
  std::optional<ground_orders::MovementMap> map;  // none while the place is free
};

struct MapListeners final : spatial_state::Host {
  explicit MapListeners(Match& owner) : match(owner) {}
  void refresh_plot_height_range(spatial_state::PlotPair origin, spatial_state::PlotPair size) override;
  void notify_footprint_changed(spatial_state::PlotPair origin, spatial_state::PlotPair size) override;
  void notify_object_footprint_removed(spatial_state::Unit& unit, u32 previous_stamp) override;
  Match& match;
};

void build_movement_maps(Match& match);
MovementClassMap* movement_class_map(Match& match, u64 key);
const ground_orders::MovementMap* movement_map(const Match& match, u64 key);

}  // namespace zq::sim::match_runtime
