// Campaign state: the campaign that is played or chosen from, and the lists that the player chooses in.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "app/screens/campaign/briefing.h"
#include "data/campaigns/campaign.h"

namespace zq::app {

class Runtime;

struct CampaignState {
  CampaignState();

  data::campaign::CampaignFile campaign;     // with the mission that is bound
  data::campaign::CampaignFile map_session;  // the scenario of the skirmish's map
  data::campaign::CampaignFiles files;

  std::vector<std::string> campaign_names;   // of the chosen side
  std::vector<std::string> campaign_titles;  // the same in the player's language, as they are listed
  std::vector<std::string> mission_titles, mission_files;
  std::vector<i32> mission_numbers;  // in the campaign's file, whose missions without a map aren't listed
  std::size_t selected_campaign = 0, selected_mission = 0;  // rows
  BriefingState briefing;
  bool session_active = false;  // a mission is started or played
};

CampaignState& campaign_state(Runtime&);
data::campaign::CampaignEnv campaign_env(Runtime&);  // at the difficulty of the preferences

bool side_has_campaign(CampaignState&, AssetStore&, i32 side);
bool side_has_campaign(CampaignState&, AssetStore&, i32 side, std::string_view name);
// Those of the chosen side, and the missions of the one to begin with: the first listed, or the game's own.
void discover_campaigns(Runtime&, bool listed = false);
void load_campaign_missions(Runtime&, std::size_t campaign);
void fill_campaign_lists(Runtime&);  // on a screen that shows them

// False when there is no row under the pointer.
bool select_campaign_list_row(Runtime&, std::string_view list, f32 y);
void step_campaign_list(Runtime&, bool down);  // in the list that has the focus

// The scenario of the match that is set up; null without a map.
data::campaign::CampaignFile* match_map_context(Runtime&);

std::string bound_mission_title(Runtime&);
// The title may start with its number: "1: First Light".
std::string title_without_number(const std::string& title);
bool reload_campaign_file(Runtime&);                // both tell in the status text
bool bind_campaign_mission(Runtime&, i32 mission);  // why they fail. `mission`: its number in the file
bool bind_selected_mission(Runtime&);
void name_selected_mission(CampaignState&);                                 // though its map can't be read
void select_mission(CampaignState&, i32 mission);                           // the row of that number
std::optional<i32> mission_after(const CampaignState& state, i32 mission);  // the next one that has a map
const std::string& campaign_problem();  // the same in the readers' own words; empty when they had none

}  // namespace zq::app
