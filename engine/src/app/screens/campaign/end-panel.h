// The panel at the end of a match: the campaign's missions, the difficulty, and the way on.
#pragma once

#include <functional>
#include <string>

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;
struct CampaignState;
struct FrontendView;

void hide_end_panel(FrontendView&);
void open_end_panel(Runtime&);
void activate_end_panel_default(Runtime&);  // what Enter does: on with the campaign, else back to the main menu
void click_end_panel(Runtime&, const std::string& gadget);
void leave_end_panel(Runtime&);  // for the main menu, when the player is sure

bool loses_victory(const CampaignState&, AssetStore&);  // who leaves the campaign now
// Each asks first, and is false when there is nothing to lose, or no way to ask.
bool ask_to_lose_victory(Runtime&, const std::function<void()>& leave);
bool request_campaign_close(Runtime&);  // whether the program is to end between two missions

}  // namespace zq::app
