// Saved map: the metal, the features and what players have mapped of the ground.
#pragma once

#include <functional>

#include "base/numbers.h"

namespace zq {
struct World;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::data::persist {

struct Bank;

void save_write_metal_plotmap(const sim::match_runtime::Match& match, Bank& bank);
void save_write_player_features(const sim::match_runtime::Match& match, Bank& bank);
void save_write_terrain_mapping(const sim::match_runtime::Match& match, Bank& bank);
void save_write_features(const World& world, Bank& bank);

// Throws when there are more kinds of features than a plot can name.
void save_check_features(Bank& bank);
// What is missing or does not fit the map leaves the match as it is.
void save_read_metal_plotmap(sim::match_runtime::Match& match, Bank& bank);
void save_read_player_features(sim::match_runtime::Match& match, Bank& bank);
void save_read_terrain_mapping(sim::match_runtime::Match& match, Bank& bank);
// `feature_type` finds a kind of feature that the match doesn't know yet; 0xFFFF when there is none.
void save_read_features(sim::match_runtime::Match& match, Bank& bank,
                        const std::function<u16(const char* name)>& feature_type);

}  // namespace zq::data::persist
