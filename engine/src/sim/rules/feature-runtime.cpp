// Feature runtime: records, fire, growth and reclaiming.
#include "sim/rules/feature-runtime.h"

#include "base/unwritten.h"

namespace zq::sim::feature_runtime {

// Gives the feature functions bodies that leave the world alone. Those with a harmless answer
// return it at once: a null record, a height of -1, false for a reclaim, or nothing. The others
// pass their own name to unwritten and have no result of their own. A caller can therefore run the
// tick, damage, ignition and placement calls without effect, but must not count on a record or a
// height coming back.
std::span<PlacedFeature> feature_records(const World&) { unwritten("feature_records"); }
PlacedFeature* feature_record(const World&, i32) { return nullptr; }
i32 feature_list_head(const World&, FeatureList) { unwritten("feature_list_head"); }
void set_feature_list_head(World&, FeatureList, i32) { unwritten("set_feature_list_head"); }
i32 reproduce_cursor(const World&) { unwritten("reproduce_cursor"); }
void set_reproduce_cursor(World&, i32) { unwritten("set_reproduce_cursor"); }
// Reports success although no pool is set up, so a true result does not mean that slots can be
// taken.
bool init_feature_pool(World&) { return true; }
void release_feature_objects(World&, const FeatureHost&) { unwritten("release_feature_objects"); }
u32 alloc_feature_slot(World&) { unwritten("alloc_feature_slot"); }
void move_feature_slot(World&, u32, FeatureList) { unwritten("move_feature_slot"); }
u8 plot_height(const World&, i32, i32) { unwritten("plot_height"); }
// The answer is -1 for every position, inside the map or not.
i32 sample_height(const World&, i32, i32) { return -1; }
i32 mean_plot_height(const World&, i32, i32) { return -1; }
FixedVec3 feature_center(const World&, i32, i32, const FeatureDef&) { unwritten("feature_center"); }
// The null result means that nothing was placed, so callers have to test it before using the
// record.
PlacedFeature* place_feature(World&, const FeatureHost&, u32, u16, const FixedVec3*, const Angles*, u8) {
  return nullptr;
}
bool clear_plot_feature(World&, const FeatureHost&, u32, bool) { unwritten("clear_plot_feature"); }
void clear_all_features(World&, const FeatureHost&) { unwritten("clear_all_features"); }
void replace_with_remnant(World&, const FeatureHost&, i32, i32, SequenceKind) { unwritten("replace_with_remnant"); }
void start_feature_sequence(World&, const FeatureHost&, i32, i32, SequenceKind) {}
void ignite_feature(World&, const FeatureHost&, i32, i32, bool) {}
void spread_fire(World&, const FeatureHost&, const FeatureDef&, i32, i32) { unwritten("spread_fire"); }
void burn_out_feature(World&, const FeatureHost&, PlacedFeature&) { unwritten("burn_out_feature"); }
FixedVec3 smoke_position(const World&, const FeatureHost&, const FeatureDef&, const PlacedFeature&) {
  unwritten("smoke_position");
}
void damage_feature(World&, const FeatureHost&, u32, i32, i32, const WeaponDef&) {}
// False tells the caller that nothing was reclaimed; the host is not called and no credit is
// given.
bool reclaim_feature(World&, const FeatureHost&, Unit&, const FixedVec3&) { return false; }
void tick_features(World&, const FeatureHost&) {}
void feature_placement_cell(const FeatureDef&, const FeaturePlacement&, i32&, i32&) {
  unwritten("feature_placement_cell");
}
void apply_feature_placements(World&, const FeatureHost&, std::span<const FeaturePlacement>, const FeatureFinder&) {}
void void_hidden_edges(World&, bool) {}

}  // namespace zq::sim::feature_runtime
