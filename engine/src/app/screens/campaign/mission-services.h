// What the description of a mission or map asks of its match: who stands where, what may be built, and how computers
// play.
#pragma once

#include <string>

#include "base/numbers.h"

namespace zq {
struct UnitDef;
}
namespace zq::data::campaign {
struct CampaignFile;
}
namespace zq::sim::map_runtime {
struct FeatureDefHost;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::app {

class Runtime;
struct CampaignState;

std::string session_schema(Runtime&);  // the name of the section; empty without a map

// Features that the description places beside those of the terrain. Throws for one that the game does not have.
void load_mission_features(Runtime&, const sim::map_runtime::FeatureDefHost& host);

// Only for missions. The first leaves the units that the mission allows.
void mark_campaign_units(Runtime&, const data::campaign::CampaignFile& mission, UnitDef* records, u32 count);
void campaign_session_rules(const CampaignState&, i32 (&rules)[4]);  // commanders, mapping, line of sight, its kind
u32 spawn_campaign_units(Runtime&);  // with what their players own; answers how many. Throws when it can't.

void configure_computer_players(Runtime&);
void reload_computer_profiles(Runtime&);

// Throws what went wrong in the match, if anything did, and clears it.
void raise_match_fault(sim::match_runtime::Match& match);

}  // namespace zq::app
