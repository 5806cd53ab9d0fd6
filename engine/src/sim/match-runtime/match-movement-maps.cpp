/*
 * Gives the movement-map members of Match their bodies, which are of two kinds.
 * build_movement_maps and the three MapListeners calls return at once, so height and footprint
 * changes have no effect here. Lookups, cell and plot classes, and the refresh of a region go to
 * unwritten with their own names.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"

namespace zq::sim::match_runtime {

void Match::build_movement_maps() {}
Match::MovementClassMap* Match::movement_class_map(u64) { unwritten("movement_class_map"); }
const ground_orders::MovementMap* Match::movement_map(u64) const { unwritten("movement_map"); }
void Match::refresh_movement_maps(spatial_state::PlotPair, spatial_state::PlotPair) {
  unwritten("refresh_movement_maps");
}

u8 Match::MovementClassMap::classify_cell(i32, i32) const { unwritten("classify_cell"); }
u8 Match::MovementClassMap::classify_plot(i32, i32) const { unwritten("classify_plot"); }
spatial_state::CellClassifier Match::MovementClassMap::classifier() const { unwritten("classifier"); }
void Match::MapListeners::refresh_plot_height_range(spatial_state::PlotPair, spatial_state::PlotPair) {}
void Match::MapListeners::notify_footprint_changed(spatial_state::PlotPair, spatial_state::PlotPair) {}
void Match::MapListeners::notify_object_footprint_removed(spatial_state::Unit&, u32) {}

}  // namespace zq::sim::match_runtime
