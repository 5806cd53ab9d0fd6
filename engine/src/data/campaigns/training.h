// Training: campaigns that teach the game. They stand before the others.
#pragma once

#include <string_view>

#include "data/campaigns/campaign-files.h"

namespace zq::data::campaign {

bool campaign_trains(const CampaignFiles& files, std::string_view name);  // its header says "training=1"

}  // namespace zq::data::campaign
