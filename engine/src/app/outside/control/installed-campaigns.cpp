/*
 * Merges the campaign names of ARM and CORE, so that a campaign which both have is listed once
 * with both flags set.
 */
#include "app/outside/control/installed-campaigns.h"

#include <algorithm>

#include "base/ascii.h"

namespace zq::app::local_control {

std::vector<CampaignChoice> installed_campaigns(const data::campaign::CampaignFiles& files) {
  std::vector<CampaignChoice> choices;
  for (const int side : {0, 1}) {
    for (const std::string& name : campaign_load_names(files, side ? "CORE" : "ARM")) {
      // A shared name keeps the spelling and place that side 0 gave it.
      const auto known = std::ranges::find_if(
          choices, [&](const CampaignChoice& other) { return base::same_letters(other.name, name); });
      (known != choices.end() ? *known : choices.emplace_back(CampaignChoice{name})).for_side[side] = true;
    }
  }
  return choices;
}

}  // namespace zq::app::local_control
