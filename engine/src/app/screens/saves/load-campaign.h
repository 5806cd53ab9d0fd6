// Loading a saved game of a campaign: the mission that was played, or the briefing of the next one.
#pragma once

#include <functional>
#include <string>

#include "base/numbers.h"

namespace zq::data::campaign {
struct CampaignFile;
}
namespace zq::data::persist {
struct Bank;
}

namespace zq::app {

class Runtime;
struct CampaignState;
struct FrontendSession;

// The campaign with the mission that was played, whatever is played now. Throws when the game has none such.
data::campaign::CampaignFile saved_mission(Runtime&, data::persist::Bank& bank);

// `restore` gives the mission's match what was saved. Throws when the campaign can't go on. Answers the name of the
// mission whose briefing is open now, or nothing when a match runs.
std::string load_saved_campaign(Runtime&, data::persist::Bank& bank, const std::function<void()>& restore);

// Both read the summary, which must be selected.
u16 saved_unit_limit(const data::persist::Bank& bank);  // 0 when it names none that a match can have
void adopt_mission_results(FrontendSession&, const data::persist::Bank& bank);

}  // namespace zq::app
