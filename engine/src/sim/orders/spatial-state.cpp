// Spatial state: taking plots, leaving them, and finding neighbours.
#include "sim/orders/spatial-state.h"

#include "base/unwritten.h"

namespace zq::sim::spatial_state {

// From here to the end of the namespace, each function passes its own name to `unwritten` and does
// nothing else. The parameters have no names, so no plot, unit or world is read or changed in
// these bodies. A function with a result has no return statement and therefore relies on
// `unwritten` not coming back: running off its end would be undefined.
Error occupy(Plot&, bool, Unit&, World&) { unwritten("occupy"); }
void begin_fill_round(World&, Unit&) { unwritten("begin_fill_round"); }
Error move_bucket(Unit&, std::optional<u64>, World&) { unwritten("move_bucket"); }
Error bucket_unlink(Bucket&, Unit&, World&) { unwritten("bucket_unlink"); }
void bucket_push_front(Bucket&, Unit&) { unwritten("bucket_push_front"); }
Error register_unit(Unit&, World&, Host&) { unwritten("register_unit"); }
Error update_occupancy(Unit&, World&) { unwritten("update_occupancy"); }
bool can_change_yard(const Unit&, bool, const World&) { unwritten("can_change_yard"); }
bool change_yard(Unit&, bool, World&, Host&) { unwritten("change_yard"); }
bool can_unload_at(const Unit&, i32, i32, bool, bool, const World&) { unwritten("can_unload_at"); }
// The text is a plain literal, so renaming a function means changing it by hand too.
OccupyAnswer can_occupy(const Unit&, u16, PlotPair, u8, const World&) { unwritten("can_occupy"); }
bool rectangles_overlap(PlotPair, PlotPair, PlotPair, PlotPair) { unwritten("rectangles_overlap"); }
Error visit_overlapping_units(PlotPair, PlotPair, World&, Visitor, void*) { unwritten("visit_overlapping_units"); }
Error refresh_footprint_occupancy(Unit&, World&, Host&) { unwritten("refresh_footprint_occupancy"); }
Error remove_occupancy(Unit&, World&, Host&) { unwritten("remove_occupancy"); }
Error remove_unit(Unit&, World&, Host&) { unwritten("remove_unit"); }
u8 footprint_build_height(i16, i16, std::span<const u8>, i8, i32, i32, const World&) {
  unwritten("footprint_build_height");
}
// The result is a reference, yet no bucket is chosen here; control must not get past the call.
Bucket& unit_bucket(World&, const Unit&) { unwritten("unit_bucket"); }
void build_buckets(World&) { unwritten("build_buckets"); }
u8 classify_movement_plot(const CellClassifier&, i32, i32, const World&) { unwritten("classify_movement_plot"); }
u8 classify_movement_cell(const CellClassifier&, i32, i32, const World&) { unwritten("classify_movement_cell"); }

}  // namespace zq::sim::spatial_state
