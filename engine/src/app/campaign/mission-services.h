// What the map's own description asks of a match: its section, its features, and how computers play on it.
#pragma once

#include <string>

namespace zq::sim::map_runtime {
struct FeatureDefHost;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;

std::string session_schema(Runtime&);  // the name of the section; empty without a map

// Features that the description places beside those of the terrain. Throws for one that the game does not have.
void load_mission_features(Runtime&, const sim::map_runtime::FeatureDefHost& host);

std::string session_ai_profile_path(Runtime&);
std::string read_computer_profile(Runtime&);  // empty when the game has none
void configure_computer_players(Runtime&);
void reload_computer_profiles(Runtime&);

// Throws what went wrong in the match, if anything did, and clears it.
void raise_match_fault(sim::match_runtime::Match& match);

}  // namespace zq::app
