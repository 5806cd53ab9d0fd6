// The start of a campaign's mission.
#pragma once

#include <functional>
#include <string>

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;
struct CampaignState;
struct SelectedMap;

void start_campaign_mission(Runtime&);  // the chosen one; a message says why it can't start
// The bound one. For a saved game, `restore` gives the match what was saved. Throws when it can't start.
void resume_campaign_mission(Runtime&, const std::function<void()>& restore);
bool load_campaign_map(const CampaignState&, SelectedMap&, AssetStore&,
                       const std::string& name);  // the mission's file; false when the map lacks one

}  // namespace zq::app
