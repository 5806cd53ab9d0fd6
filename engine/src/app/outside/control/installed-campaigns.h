// Installed campaigns: those of both sides in one list, as a client of the control channel sees them.
#pragma once

#include <string>
#include <vector>

#include "data/campaigns/campaign.h"

namespace zq::app::local_control {

inline constexpr const char* faction_names[] = {"arm", "core"};  // of sides 0 and 1

struct CampaignChoice {
  std::string name;
  bool for_side[2] = {};
};

// The first side's come first.
std::vector<CampaignChoice> installed_campaigns(const data::campaign::CampaignFiles& files);

}  // namespace zq::app::local_control
