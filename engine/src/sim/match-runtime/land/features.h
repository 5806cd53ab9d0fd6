// Features of a match: trees, rocks and wrecks on its map.
#pragma once

#include <span>

#include "base/numbers.h"

namespace zq {
// Declares how the match fills its map with features, changes them, restores them from a saved
// game and copies plot data between the match's world and the land. place_map_features comes
// first, as the others work on the plots it has set up.
struct FeatureDef;
struct FixedVec3;
struct Unit;
}  // namespace zq
namespace zq::sim::feature_runtime {
struct Angles;
struct FeatureHost;
}  // namespace zq::sim::feature_runtime

namespace zq::sim::match_runtime {

class Match;

feature_runtime::FeatureHost feature_host(Match& match);
void place_map_features(Match& match);
void project_feature_plots(Match& match, i32 column, i32 row, i32 columns, i32 rows);
void adopt_plot_metal(Match& match);
// Copies from the land to the match, the opposite way to project_feature_plots, and empties the
// list of changed plots.
void project_plot_occupants(Match& match);
bool reclaim_feature(Match& match, zq::Unit& unit, const FixedVec3& position);
void place_saved_feature(Match& match, u32 cell, u16 feature, const FixedVec3* position,
                         const feature_runtime::Angles* angles);
void ignite_saved_feature(Match& match, i32 column, i32 row);
void restart_saved_feature_sequence(Match& match, i32 column, i32 row, bool reclaimed);
void adopt_feature_defs(Match& match, std::span<const FeatureDef> definitions);
void launch_meteor(Match& match, i32 weapon, const FixedVec3& position, const FixedVec3& velocity, bool share);

}  // namespace zq::sim::match_runtime
