/*
 * Takes the match's calls about map features, from first placement through saved ones to
 * reclaiming, meteors and burning. Placing map features and projecting occupants return without
 * effect, and the host comes back value-initialised; the others hand their name to `unwritten`.
 */
#include "base/unwritten.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/feature-runtime.h"

namespace zq::sim::match_runtime {

feature_runtime::FeatureHost Match::feature_host() { return {}; }
void Match::place_map_features() {}
void Match::paint_feature_metal() { unwritten("paint_feature_metal"); }
void Match::project_feature_plots(i32, i32, i32, i32) { unwritten("project_feature_plots"); }
void Match::adopt_plot_metal() { unwritten("adopt_plot_metal"); }
// Leaves the occupants of the plots as they stand.
void Match::project_plot_occupants() {}
bool Match::reclaim_feature(zq::Unit&, const FixedVec3&) { unwritten("reclaim_feature"); }
void Match::place_saved_feature(u32, u16, const FixedVec3*, const feature_runtime::Angles*) {
  unwritten("place_saved_feature");
}
void Match::ignite_saved_feature(i32, i32) { unwritten("ignite_saved_feature"); }
void Match::restart_saved_feature_sequence(i32, i32, bool) { unwritten("restart_saved_feature_sequence"); }
void Match::adopt_feature_defs(std::span<const FeatureDef>) { unwritten("adopt_feature_defs"); }
void Match::launch_meteor(i32, const FixedVec3&, const FixedVec3&, bool) { unwritten("launch_meteor"); }
void Match::burn_weapon_blast(i32, const FixedVec3&) { unwritten("burn_weapon_blast"); }

}  // namespace zq::sim::match_runtime
